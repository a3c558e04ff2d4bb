// Finding peaks in one pass over the bins, and depositing their regions elsewhere.
#include "wavetables/script/SpectralPeaks.h"

#include <cmath>

namespace {

void joinNeighbours(SpectralPeak& lower, SpectralPeak& upper) {
    // For peaks at bins 10 and 14 the step is 0.25. The shared bins are 11 to 13, and bin 11 gives
    // 0.75 to the lower peak and 0.25 to the upper.
    lower.rightStep = upper.leftStep = 1.0f / static_cast<float>(upper.peakBin - lower.peakBin);
    lower.lastBin = upper.peakBin - 1;
    upper.firstBin = lower.peakBin + 1;
}

// The position must not be negative, as it is cut to an unsigned index. An amount at 5.25 goes to
// bin 5 by 0.75 and to bin 6 by 0.25; what falls beyond the end is lost.
void depositBetweenBins(std::span<float> spectrum, float position, float amount) {
    const auto bin = static_cast<size_t>(position);
    const float fraction = position - static_cast<float>(bin);
    if (bin < spectrum.size())
        spectrum[bin] += (1.0f - fraction) * amount;
    if (bin + 1 < spectrum.size())
        spectrum[bin + 1] += fraction * amount;
}

}  // namespace

std::vector<SpectralPeak> findSpectralPeaks(std::span<const float> spectrum) {
    std::vector<SpectralPeak> peaks;
    float previous = 0.0f;
    float top = 1.0f;  // where the present rise has got to
    bool isRising = true;
    bool isAfterZero = true;  // no peak has come since
    int lastZero = 0;

    const int lastBin = static_cast<int>(spectrum.size()) - 1;
    for (int bin = 1; bin <= lastBin; ++bin) {
        // The closing 0 ends a rise that is still open and gives the last peak its final bin.
        const float value = bin < lastBin ? spectrum[static_cast<size_t>(bin)] : 0.0f;
        if (isRising && previous > value) {
            // A flat top over bins 4 and 5 has its middle at 4.5: the octave keeps the fraction,
            // while the bin is cut to 4. The last bin is provisional until the next peak or zero
            // sets it.
            SpectralPeak peak{.peakBin = static_cast<int>(top),
                              .octave = std::log2(top),
                              .magnitude = spectrum[static_cast<size_t>(top)],
                              .firstBin = lastZero + 1,
                              .lastBin = bin};
            // Peaks with a zero between them don't overlap, so their steps stay 0 and they keep
            // their full weight up to the edge.
            if (!isAfterZero)
                joinNeighbours(peaks.back(), peak);
            peaks.push_back(peak);
            isRising = isAfterZero = false;
        }
        if (value == 0.0f) {
            if (!isAfterZero)
                peaks.back().lastBin = bin - 1;
            lastZero = bin;
            isAfterZero = true;
        } else if (value > previous) {
            top = static_cast<float>(bin);
            // Each further equal bin moves the middle of the plateau by half a bin.
            isRising = true;
        } else if (value == previous && isRising)
            top += 0.5f;
        previous = value;
    }
    return peaks;
}

void addShiftedPeak(std::span<float> destination, std::span<const float> source, float position,
                    const SpectralPeak& peak, float gain) {
    for (int bin = peak.firstBin; bin <= peak.lastBin; ++bin) {
        const auto distance = static_cast<float>(bin - peak.peakBin);
        // The distance is negative on the left, so the step's sign is turned to make the taper
        // fall on both sides.
        const float taper = 1.0f - distance * (distance < 0.0f ? -peak.leftStep : peak.rightStep);
        if (position + distance >= 0.0f) {
            depositBetweenBins(destination, position + distance,
                               gain * taper * source[static_cast<size_t>(bin)]);
        }
    }
}
