/*
 * Measures rendered signals: level, loudness, changes of slope and the partials of a steady tone.
 * The free functions keep nothing between calls. A Spectrum windows and transforms the end of its
 * signal once, when constructed. Its searches then compare bins, and strongest() goes on to
 * refine(), which evaluates amplitudeAt() between the bins. Bins and amplitudeAt() share the
 * window and the scale, so their amplitudes can be compared.
 */
#include "support/Measure.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <numbers>
#include <numeric>

namespace Measure {
namespace {

constexpr double pi = std::numbers::pi;
constexpr double mainLobe = 8.0;  // bins from a partial to where its window has fallen to nothing

// Fourier transform in place, for a length that is a power of two: sorts the values by reversed
// index, then joins transforms of length 1 into ones of 2, 4 and so on.
void transform(std::vector<std::complex<double>>& x) {
    const size_t n = x.size();
    // j counts along with i, but with its bits reversed: for n = 8 it runs 0, 4, 2, 6, 1, 5, 3, 7.
    // Without the test i < j, each pair would be swapped twice and end where it was.
    for (size_t i = 1, j = 0; i < n; ++i) {
        size_t bit = n / 2;
        for (; j & bit; bit /= 2)
            j ^= bit;
        j ^= bit;
        if (i < j)
            std::swap(x[i], x[j]);
    }
    for (size_t length = 2; length <= n; length *= 2) {
        std::vector<std::complex<double>> twiddles(length / 2);
        for (size_t k = 0; k < length / 2; ++k)
            twiddles[k] = std::polar(1.0, -2.0 * pi * static_cast<double>(k) / length);
        for (size_t start = 0; start < n; start += length) {
            for (size_t k = 0; k < length / 2; ++k) {
                const std::complex<double> odd = x[start + k + length / 2] * twiddles[k];
                // The difference is stored first because it needs x[start + k] as it was.
                x[start + k + length / 2] = x[start + k] - odd;
                x[start + k] += odd;
            }
        }
    }
}

// A second-order filter, in the direct form 2 transposed.
struct Biquad {
    double b0, b1, b2, a1, a2;
    double s1 = 0.0, s2 = 0.0;

    double next(double x) {
        const double y = b0 * x + s1;
        // s1 takes the old s2, so it has to be updated first.
        s1 = b1 * x - a1 * y + s2;
        s2 = b2 * x - a2 * y;
        return y;
    }
};

// The power of each tenth of a second, as the ear weighs it.
std::vector<double> weighPower(std::span<const float> signal) {
    // 4800 samples are a tenth of a second at 48 kHz, the rate the coefficients below are for as
    // well. Samples after the last full tenth are left out.
    constexpr size_t span = 4800;
    Biquad head{1.53512485958697, -2.69169618940638, 1.19839281085285, -1.69065929318241,
                0.73248077421585};
    Biquad highPass{1.0, -2.0, 1.0, -1.99004745483398, 0.99007225036621};
    std::vector<double> powers(signal.size() / span);
    for (size_t i = 0; i < powers.size() * span; ++i) {
        const double x = highPass.next(head.next(signal[i]));
        powers[i / span] += x * x / span;
    }
    return powers;
}

// Mean of the powers above the gate, or 0 if there are none: the divisor is then 1 instead of 0.
double meanAbove(const std::vector<double>& powers, double gate) {
    double sum = 0.0, count = 0.0;
    for (const double power : powers) {
        if (power > gate) {
            sum += power;
            ++count;
        }
    }
    return sum / std::max(count, 1.0);
}

// Kaiser's window, whose side lobes lie below -150 dB.
std::vector<double> makeWindow(size_t size) {
    constexpr double beta = 17.0;
    std::vector<double> window(size);
    for (size_t i = 0; i < size; ++i) {
        // x runs from -1 to just under 1, with the window's top at i = size / 2. The window is not
        // normalised; Spectrum divides by its sum.
        const double x = 2.0 * static_cast<double>(i) / size - 1.0;
        window[i] = std::cyl_bessel_i(0.0, beta * std::sqrt(1.0 - x * x));
    }
    return window;
}

}  // namespace

double toDecibels(double amplitude) {
    // The floor keeps silence finite, at -300 dB.
    return 20.0 * std::log10(std::max(amplitude, 1e-15));
}

double peak(std::span<const float> signal) {
    double result = 0.0;
    for (float x : signal)
        result = std::max(result, std::abs(static_cast<double>(x)));
    return result;
}

double rms(std::span<const float> signal) {
    double sum = 0.0;
    for (double x : signal)
        sum += x * x;
    return std::sqrt(sum / static_cast<double>(signal.size()));
}

double mean(std::span<const float> signal) {
    return std::accumulate(signal.begin(), signal.end(), 0.0) / static_cast<double>(signal.size());
}

double truePeak(std::span<const float> signal) {
    constexpr int oversampling = 4, reach = 12;
    double result = peak(signal);
    for (int phase = 1; phase < oversampling; ++phase) {
        std::array<double, 2 * reach> sinc;
        for (int i = 0; i < 2 * reach; ++i) {
            // Distance from tap i to a point that lies so many quarters after tap 11. For phase 1
            // it runs from -11.25 to 11.75, so it is never 0 and the division below is defined.
            // The cosine would reach 0 at 12.
            const double x = i - reach + 1 - static_cast<double>(phase) / oversampling;
            sinc[i] = std::sin(pi * x) / (pi * x) * std::pow(std::cos(0.5 * pi * x / reach), 2);
        }
        // A signal shorter than the 24 taps skips this loop and yields its sample peak.
        for (size_t start = 0; start + sinc.size() <= signal.size(); ++start) {
            const double value =
                std::inner_product(sinc.begin(), sinc.end(), signal.begin() + start, 0.0);
            result = std::max(result, std::abs(value));
        }
    }
    return toDecibels(result);
}

double loudness(const std::vector<std::vector<float>>& channels) {
    constexpr size_t tenthsPerBlock = 4;
    const auto toPower = [](double level) { return std::pow(10.0, 0.1 * (level + 0.691)); };
    std::vector<double> blocks;
    for (const std::vector<float>& channel : channels) {
        const std::vector<double> tenths = weighPower(channel);
        // Blocks of four tenths start at each tenth, so 10 tenths give 7 blocks. The subtraction
        // is unsigned: a channel needs at least four tenths for a block to exist.
        blocks.resize(tenths.size() - tenthsPerBlock + 1);
        for (size_t i = 0; i < blocks.size(); ++i)
            blocks[i] +=
                std::accumulate(&tenths[i], &tenths[i] + tenthsPerBlock, 0.0) / tenthsPerBlock;
    }
    // Blocks up to -70 LUFS are dropped first. A tenth of the mean power of the rest then lies 10
    // dB below that mean, so a mean of -20 sets the gate at -30. If nothing passes, the result is
    // about -150.7.
    const double gate = std::max(toPower(-70.0), 0.1 * meanAbove(blocks, toPower(-70.0)));
    return 10.0 * std::log10(std::max(meanAbove(blocks, gate), 1e-15)) - 0.691;
}

// A straight ramp gives 0, a full-scale sine of 1 kHz at 48 kHz about 0.017, and a step from 0 to
// 1 gives 1. Fewer than three samples give 0.
double roughness(std::span<const float> signal) {
    double result = 0.0;
    for (size_t i = 2; i < signal.size(); ++i)
        result = std::max(
            result, std::abs(static_cast<double>(signal[i]) - 2.0 * signal[i - 1] + signal[i - 2]));
    return result;
}

bool isFinite(std::span<const float> signal) {
    return std::all_of(signal.begin(), signal.end(), [](float x) { return std::isfinite(x); });
}

double cents(double frequency, double reference) {
    return 1200.0 * std::log2(frequency / reference);
}

Spectrum::Spectrum(std::span<const float> signal, double sampleRate) : sampleRate_(sampleRate) {
    const size_t size = std::bit_floor(signal.size());
    signal_.assign(signal.end() - static_cast<std::ptrdiff_t>(size), signal.end());
    window_ = makeWindow(size);
    bins_.resize(size);
    for (size_t i = 0; i < size; ++i)
        bins_[i] = window_[i] * signal_[i];
    transform(bins_);
    bins_.resize(size / 2 + 1);
    // Half of a sine's amplitude lies at the negative frequency, hence the 2, and the window's sum
    // takes out its gain. A sine of 0.5 reads 0.5, while a constant 0.5 reads 1 at 0 Hz.
    scale_ = 2.0 / std::accumulate(window_.begin(), window_.end(), 0.0);
}

double Spectrum::amplitudeAt(double frequency) const {
    // Turning the phase by a fixed step saves a sine and a cosine per sample. The frequency need
    // not fall on a bin.
    const std::complex<double> turn = std::polar(1.0, -2.0 * pi * frequency / sampleRate_);
    std::complex<double> phase = 1.0;
    std::complex<double> sum = 0.0;
    for (size_t i = 0; i < signal_.size(); ++i) {
        sum += phase * (window_[i] * signal_[i]);
        phase *= turn;
    }
    return std::abs(sum) * scale_;
}

Spectrum::Partial Spectrum::refine(size_t bin) const {
    const double width = sampleRate_ / static_cast<double>(signal_.size());
    double low = (static_cast<double>(bin) - 1.0) * width;
    double high = low + 2.0 * width;
    for (int i = 0; i < 40; ++i) {  // the window's main lobe has a single top
        // Each step keeps two thirds of the range, so 40 steps shrink it to about 9e-8 of two
        // bins. At 48 kHz and 16384 samples that is less than a millionth of a hertz.
        const double third = (high - low) / 3.0;
        if (amplitudeAt(low + third) < amplitudeAt(high - third))
            low += third;
        else
            high -= third;
    }
    return {0.5 * (low + high), amplitudeAt(0.5 * (low + high))};
}

Spectrum::Partial Spectrum::strongest(double from, double to) const {
    const double width = sampleRate_ / static_cast<double>(signal_.size());
    // 0 stands for nothing found. Bin 0 and the last one are not searched, so refine() has a
    // neighbour on either side. Its result can lie up to a bin outside the limits.
    size_t best = 0;
    for (size_t i = 1; i + 1 < bins_.size(); ++i) {
        const double frequency = static_cast<double>(i) * width;
        if (frequency >= from && frequency <= to &&
            (best == 0 || binAmplitude(i) > binAmplitude(best)))
            best = i;
    }
    return best == 0 ? Partial{} : refine(best);
}

Spectrum::Partial Spectrum::strongestAlias(double fundamental, double from, double to) const {
    const double width = sampleRate_ / static_cast<double>(signal_.size());
    Partial result;
    for (size_t i = 1; i + 1 < bins_.size(); ++i) {
        const double frequency = static_cast<double>(i) * width;
        // Distance to the nearest multiple: with a fundamental of 200 Hz, 1030 Hz is 30 Hz off. At
        // 48 kHz and 16384 samples the main lobe takes 23.4 Hz, so that bin counts, but one 10 Hz
        // off does not. The distance is at most half the fundamental, so a fundamental below 16
        // bins leaves nothing and the result stays zero.
        const double distance = std::abs(std::remainder(frequency, fundamental));
        if (frequency >= from && frequency <= to && distance > mainLobe * width &&
            binAmplitude(i) > result.amplitude)
            result = {frequency, binAmplitude(i)};
    }
    return result;
}

}  // namespace Measure
