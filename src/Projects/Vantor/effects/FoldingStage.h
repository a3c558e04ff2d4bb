// The wavefolder's curve between two steep low-pass filters.
#pragma once

#include "AudioModulesFrame/dsp/AM_DSP.h"

#include <array>
#include <cstdint>

// The signal before the curve and the one behind it pass the same filter, side by side: left and
// right are the first two lanes, folded left and right the others. For that, the folded signal
// waits for one block.
//
// The number of ripples, 0, 2, 4 or 6, is that of arches on each side of the curve.
class FoldingStage {
public:
    static constexpr uint32_t blockSize = 16;  // frames

    // Settles at once for a constant frame; returns what becomes of it.
    AM_math::Float4 start(float frameRate, AM_math::Float4 frame, uint32_t numRipples);
    // Folds interleaved frames in place; a multiple of blockSize.
    void process(float* frames, uint32_t numFrames, uint32_t numRipples);

private:
    std::array<BasicSvf<AM_math::Float4>, 4> filter_;
    std::array<float, 2 * blockSize> folded_ = {};
};
