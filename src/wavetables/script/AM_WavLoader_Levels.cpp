// The commands that measure frames: Normalize and Scriptify.
#include "AM_STD/AM_Trace.h"
#include "wavetables/script/AM_WavLoader.h"

#include <numeric>

namespace {

using Metric = WaveScript::Normalization::Metric;

// One pass gathers what the metrics need. The sums are doubles, so that long blocks of single
// samples do not lose the small ones. An empty block gives 0/0, not a number, for rms and average,
// which normalizeBlock turns away.
float measureLevel(std::span<const float> block, Metric metric) {
    double sum = 0.0;
    double sumOfSquares = 0.0;
    float largest = 0.0f;
    float smallest = 10.0f;
    for (const float sample : block) {
        const float magnitude = std::fabs(sample);
        sum += magnitude;
        sumOfSquares += static_cast<double>(sample) * sample;
        largest = std::max(largest, magnitude);
        smallest = std::min(smallest, magnitude);
    }
    const auto count = static_cast<double>(block.size());
    if (metric == Metric::rms)
        return static_cast<float>(std::sqrt(sumOfSquares / count));
    if (metric == Metric::average)
        return static_cast<float>(sum / count);
    return metric == Metric::peak ? largest : largest - smallest;
}

void normalizeBlock(std::span<float> block, const WaveScript::Normalization& settings) {
    const float measured = measureLevel(block, settings.metric);
    // With a level of 0 dB, the target is 1, so a measured peak of 0.25 gives a gain of 4.
    const float gain = static_cast<float>(WaveScript::decibelsToLinear(settings.level)) / measured;
    // Written as a negation so that NaN fails too. Silence and levels so small that the gain
    // overflows leave the block as it is.
    if (!(measured > 0.0f) || !std::isfinite(gain))
        return;
    for (float& sample : block)
        sample *= gain;
}

// In ascending order, and at least one. The first and the last bin take no part.
std::vector<size_t> findStrongestBins(const WaveScript::PolarSpectrum& spectrum, int count) {
    // Needs at least three magnitudes: the subtraction is unsigned, and scriptify reads the front
    // of the result. 1025 magnitudes give the bins 1 to 1023.
    std::vector<size_t> bins(spectrum.magnitudes.size() - 2);
    std::iota(bins.begin(), bins.end(), 1);
    std::ranges::stable_sort(bins, std::greater(),
                             [&](size_t bin) { return spectrum.magnitudes[bin]; });
    // A count of zero or less still gives one bin; one that is too high gives all of them.
    bins.resize(std::min(bins.size(), static_cast<size_t>(std::max(count, 1))));
    std::ranges::sort(bins);
    return bins;
}

}  // namespace

void AM_WavLoader::normalize() {
    const int frames = getFrameSpan() + 1;
    // For four frames, Base=All makes one block of four with a common gain, which keeps their
    // relative levels. Base=Each makes four blocks, each with its own gain.
    const int together =
        settings_.normalization.base == WaveScript::Normalization::Base::all ? frames : 1;
    for (int offset = 0; offset < frames; offset += together) {
        normalizeBlock(table(settings_.target).frames(getFirstFrame() + offset, together),
                       settings_.normalization);
    }
}

// Traces the lines that rebuild the frame; the first replaces frame 0, so it is always written.
void AM_WavLoader::scriptify() const {
    const auto spectrum =
        WaveScript::PolarSpectrum::of(getTable(settings_.source).frame(settings_.startFrame));
    const double threshold = WaveScript::decibelsToLinear(settings_.scriptifyThreshold);
    const std::vector<size_t> bins = findStrongestBins(spectrum, settings_.maxHarmonics);
    for (const size_t bin : bins) {
        // The first is the lowest of the chosen bins, not the strongest. It passes whatever the
        // threshold says.
        const bool isFirst = bin == bins.front();
        if (!isFirst && spectrum.magnitudes[bin] < threshold)
            continue;
        // Phases are written in turns, because the formula multiplies by 2*pi again: pi/2 becomes
        // 0.25.
        AM_STD::trace("Wave end=0 %s\"db_lin(%.6f)*sin(2*pi*(%d*phase + %.6f))\" // Bin %d",
                      isFirst ? "" : "blend=add ",
                      WaveScript::linearToDecibels(spectrum.magnitudes[bin]), bin,
                      spectrum.phases[bin] / (2.0 * std::numbers::pi), bin);
    }
}
