// From recordings to curves, and from a set of curves to the frames of a wavetable.
#pragma once

#include "AM_View/geometry/UnoSpline.h"

#include <vector>

// Whole numbers, as the palette's cells have them.
struct ImportSettings {
    enum Reticulator { match, smooth, linear };

    int tolerance = 4;  // 0..10
    int maxPoints = 50;
    int reticulator = smooth;
    int optimizesEnds = 0;
    int optimizesPhase = 0;
    int dissimilarity = 0;
    int precision = 2;  // 0..3
    int maxFrames = 10;
    int takesAllFrames = 0;  // or only those with a pitch
};

// Up to this many samples are one cycle.
inline constexpr std::size_t longestSingleCycle = 10000;

// One cycle of samples within -1..1; nothing when no curve comes of it.
std::optional<UnoSpline::Array> fitCurveToCycle(std::span<const double> samples,
                                                const ImportSettings& settings);
// The typical cycles of a recording, in the order of time; none when it can't be analysed.
std::vector<UnoSpline::Array> wavefile_2_multiple(std::span<const double> samples,
                                                  uint32_t sampleRate,
                                                  const ImportSettings& settings);

inline constexpr int numExportedFrames = 101;
inline constexpr int samplesPerExportedFrame = 2048;

// At least one curve, in the order of their `curvePosition`, which is each one's frame. The frames
// between two are morphs.
std::vector<float> renderCurveWavetable(std::span<const UnoSpline::Array> curves);
