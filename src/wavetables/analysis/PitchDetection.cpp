// The YIN method: difference function, its normalised form, the first dip, and a parabola.
#include "wavetables/analysis/PitchDetection.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <bit>

namespace {

constexpr double dipThresholds[] = {0.1, 0.15, 0.2, 0.25, 0.3, 0.35, 0.45};

// Padded so far that no wanted lag wraps round, and to a power of two, whose plan is there already.
std::vector<double> autocorrelation(std::span<const double> excerpt, size_t longestLag,
                                    Fourier& fourier) {
    std::vector<double> padded(std::bit_ceil(excerpt.size() + longestLag));
    std::ranges::copy(excerpt, padded.begin());
    HalfSpectrum power = fourier.rfft(padded);
    for (auto& bin : power)
        bin = bin.real() * bin.real() + bin.imag() * bin.imag();
    return fourier.irfft(power, padded.size());
}

// For each lag, the sum of (x[j] - x[j + lag])^2.
std::vector<double> differenceFunction(std::span<const double> x, size_t longestLag,
                                       Fourier& fourier) {
    std::vector<double> energyBefore(x.size() + 1);
    for (size_t i = 0; i < x.size(); ++i)
        energyBefore[i + 1] = energyBefore[i] + x[i] * x[i];
    std::vector<double> difference = autocorrelation(x, longestLag, fourier);
    difference.resize(longestLag + 1);
    for (size_t lag = 0; lag <= longestLag; ++lag) {
        difference[lag] = energyBefore.back() - energyBefore[lag] + energyBefore[x.size() - lag] -
                          2.0 * difference[lag];
    }
    return difference;
}

// Each value over the mean of those up to it.
std::vector<double> normaliseDifference(std::span<const double> difference) {
    std::vector<double> normalised(difference.size(), 1.0);
    double sum = 0.0;
    for (size_t lag = 1; lag < difference.size(); ++lag) {
        sum += difference[lag];
        if (sum > 0.0)
            normalised[lag] = difference[lag] * static_cast<double>(lag) / sum;
    }
    return normalised;
}

std::optional<size_t> findDip(std::span<const double> values) {
    for (const double threshold : dipThresholds) {
        for (size_t lag = 1; lag + 2 < values.size(); ++lag) {
            if (values[lag] < threshold && values[lag - 1] > values[lag] &&
                values[lag + 1] >= values[lag])
                return lag;
        }
    }
    return std::nullopt;
}

// Of the parabola through the value there and its two neighbours.
double vertexAround(std::span<const double> values, size_t at) {
    const double bend = values[at - 1] - 2.0 * values[at] + values[at + 1];
    return static_cast<double>(at) + (values[at - 1] - values[at + 1]) / (2.0 * bend);
}

}  // namespace

std::optional<double> detectPitch(std::span<const double> excerpt, double lowestFrequency,
                                  double sampleRate, Fourier& fourier) {
    if (std::ranges::all_of(excerpt, [](double sample) { return sample == 0.0; })) {
        AM_STD::trace("No Pitch detected ( zero-array )");
        return std::nullopt;
    }
    const double longestLag = std::min(std::ceil(sampleRate / lowestFrequency),
                                       static_cast<double>(excerpt.size()) - 2.0);
    if (!(longestLag >= 3.0))
        return std::nullopt;
    const auto difference = differenceFunction(excerpt, static_cast<size_t>(longestLag), fourier);
    const auto dip = findDip(normaliseDifference(difference));
    if (!dip)
        return std::nullopt;
    const double period = vertexAround(difference, *dip);
    return period >= 1.0 && period <= longestLag ? std::optional(period) : std::nullopt;
}
