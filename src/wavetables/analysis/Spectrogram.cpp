// One windowed transform per frame.
#include "wavetables/analysis/Spectrogram.h"

#include "wavetables/analysis/Fourier.h"

#include <algorithm>
#include <map>

namespace {

// The spectrum has one bin more than the column, as computeSpectrogram transforms 2 * bins
// samples; the last bin, at half the sample rate, is left out.
void fillColumn(std::span<double> column, const HalfSpectrum& spectrum) {
    double largest = 0.0;
    for (size_t bin = 0; bin < column.size(); ++bin) {
        const double real = spectrum[bin].real();
        const double imaginary = spectrum[bin].imag();
        column[bin] = std::sqrt(real * real + imaginary * imaginary);
        largest = std::max(largest, column[bin]);
    }
    // The floor applies after the scaling, so it is relative to the column's own peak; without a
    // peak, the scale of 0 sends every value to it.
    const double scale = largest > 0.0 ? 1.0 / largest : 0.0;
    for (double& value : column)
        value = std::max(value * scale, Spectrogram::floor);
}

}  // namespace

Spectrogram computeSpectrogram(std::span<const double> signal, std::span<const SignalFrame> frames,
                               size_t bins) {
    Spectrogram spectrogram(bins, frames.size());
    Fourier fourier;
    std::map<size_t, std::vector<double>> windows;  // by their lengths
    for (size_t i = 0; i < frames.size(); ++i) {
        // Longer frames shrink to the size of the transform; shorter ones keep their length and
        // get zeros after the window is applied. With 1024 bins, 3000 samples become 2048, while
        // 600 stay 600 and get 1448 zeros.
        const size_t length = std::min(frames[i].length(), 2 * bins);
        std::vector<double>& window = windows[length];
        if (window.empty())
            window = hannWindow(length);
        std::vector<double> samples = fourier.resample(frames[i].in(signal), length);
        std::ranges::transform(samples, window, samples.begin(), std::multiplies());
        samples.resize(2 * bins);
        fillColumn(spectrogram.column(i), fourier.rfft(samples));
    }
    return spectrogram;
}
