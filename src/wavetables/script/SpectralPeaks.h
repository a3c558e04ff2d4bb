// Cuts a magnitude spectrum into the regions of its peaks, and moves such regions.
#pragma once

#include <span>
#include <vector>

// Between two neighbouring peaks both regions overlap, with tapers that sum to 1.
struct SpectralPeak {
    int peakBin = 0;      // of a flat top, the middle
    float octave = 0.0f;  // log2 of the peak's position
    float magnitude = 0.0f;
    float leftStep = 0.0f;  // how the taper falls per bin; 0 on a side without a neighbour
    float rightStep = 0.0f;
    int firstBin = 0;
    int lastBin = 0;
};

// In ascending order. The first bin is never looked at, and the last counts as 0.
std::vector<SpectralPeak> findSpectralPeaks(std::span<const float> spectrum);

// Adds the source's tapered region so that its peak lands at the position, which is 0 or more and
// may lie between two bins.
void addShiftedPeak(std::span<float> destination, std::span<const float> source, float position,
                    const SpectralPeak& peak, float gain);
