// What a listener would notice, in numbers: level, pitch, partials, aliases, clicks.
#pragma once

#include <complex>
#include <span>
#include <vector>

namespace Measure {

double toDecibels(double amplitude);

double peak(std::span<const float> signal);
double rms(std::span<const float> signal);
double mean(std::span<const float> signal);
// dBFS, of the curve between the samples too.
double truePeak(std::span<const float> signal);
// LUFS of the whole (ITU-R BS.1770, with its gates), of channels at 48 kHz.
double loudness(const std::vector<std::vector<float>>& channels);
// The largest change of slope from one sample to the next: a click stands out by far.
double roughness(std::span<const float> signal);
// Whether every sample is a finite number.
bool isFinite(std::span<const float> signal);

// Cents from `reference` up to `frequency`.
double cents(double frequency, double reference);

// The spectrum of a steady signal. Its window hides nothing that is louder than -140 dB below the
// strongest partial, if that lies more than eight bins away.
class Spectrum {
public:
    // Uses the last 2^n samples.
    Spectrum(std::span<const float> signal, double sampleRate);

    // Amplitude of a sine at this frequency.
    double amplitudeAt(double frequency) const;
    struct Partial {
        double frequency = 0.0;
        double amplitude = 0.0;
    };
    // The strongest partial between two frequencies, to a small fraction of a cent.
    Partial strongest(double from = 10.0, double to = 1e9) const;
    // The strongest between two frequencies that is no multiple of the fundamental, 0 Hz included.
    Partial strongestAlias(double fundamental, double from = 20.0, double to = 20000.0) const;

private:
    double binAmplitude(size_t bin) const { return std::abs(bins_[bin]) * scale_; }
    Partial refine(size_t bin) const;

    std::vector<float> signal_;
    std::vector<double> window_;
    std::vector<std::complex<double>> bins_;
    double sampleRate_;
    double scale_ = 0.0;
};

}  // namespace Measure
