// Four ways to choose frames that differ from each other.
#pragma once

#include "wavetables/analysis/Dissimilarity.h"
#include "wavetables/analysis/WavetableAnalysis.h"

// Each gives at most `count` positions in the list of frames, in ascending order, for a count of at
// least 1. It throws std::invalid_argument when the list is too short for it.
using FrameSelector = FrameSelection (*)(std::span<const FrameSpectrum> frames, BinWeights weights,
                                         std::size_t count);

// From each of `count` equal segments, the frame that is least like the rest of it.
FrameSelection selectBySegmentSums(std::span<const FrameSpectrum> frames, BinWeights weights,
                                   std::size_t count);
// The same for the first segment; then the frame that is least like the one chosen before.
FrameSelection selectByChain(std::span<const FrameSpectrum> frames, BinWeights weights,
                             std::size_t count);
// Splits ranges, again and again, at the frame that is least like the rest of them.
FrameSelection selectByBisection(std::span<const FrameSpectrum> frames, BinWeights weights,
                                 std::size_t count);
// Starts with the first and the last frame, and splits where a range is least like its two bounds.
FrameSelection selectByAnchoredBisection(std::span<const FrameSpectrum> frames, BinWeights weights,
                                         std::size_t count);

// The positions of the `count` highest values, the highest last; of equal ones the later.
std::vector<std::size_t> findHighest(std::span<const double> values, std::size_t count);
