// The real Fourier transform of the framework, for 256 to 16,384 points.
#pragma once

// A spectrum of N points takes N floats: the real parts of bins 0 to N/2 - 1, then the negated real
// part of bin N/2, then the negated imaginary parts of bins 1 to N/2 - 1.
//
// The first object builds the tables, which all share; from then on any number of threads may
// transform at once. A transform takes up to 64 KB of stack.
class AM_FFT {
public:
    static constexpr int smallestOrder = 8;
    static constexpr int largestOrder = 14;

    AM_FFT();

    // The spectrum of 2^order samples, scaled by 2/N, into `target` or, without one, in place.
    // Without a transform of that order, both return false and leave everything as it is.
    bool forward(int order, float* data, float* target = nullptr) const;
    // The samples of a spectrum: gives back what `forward` started from.
    bool inverse(int order, float* data, float* target = nullptr) const;

private:
    struct Tables;
    static const Tables& sharedTables();

    const Tables* tables_;
};
