// Fourier transforms of any length in double precision, and what is done with them.
#pragma once

#include <complex>
#include <memory>
#include <span>
#include <vector>

// Of n samples: the bins 0 to n / 2.
using HalfSpectrum = std::vector<std::complex<double>>;

// Keeps its plans for every length that it has met; one thread at a time.
class Fourier {
public:
    Fourier();
    ~Fourier();

    // Unscaled. There is at least one sample.
    HalfSpectrum rfft(std::span<const double> samples);
    // Gives back the `length` samples that rfft started from.
    std::vector<double> irfft(const HalfSpectrum& spectrum, std::size_t length);
    // One cycle at another length and the same level.
    std::vector<double> resample(std::span<const double> samples, std::size_t length);

private:
    class Plans;
    std::unique_ptr<Plans> plans_;
};

// From the spectrum of a cycle to that of the same cycle at another length.
void resampleSpectrum(const HalfSpectrum& from, std::size_t fromLength, HalfSpectrum& to,
                      std::size_t toLength);

// Symmetric: both ends are 0.
std::vector<double> hannWindow(std::size_t length);
