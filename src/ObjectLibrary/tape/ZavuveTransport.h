// Moves the tape past the heads, never quite evenly: wow and flutter, as a delay that changes.
#pragma once

#include "AudioModulesFrame/dsp/AM_DSP.h"
#include "ObjectLibrary/tape/TwoFrames.h"
#include "ObjectLibrary/tape/ZavuveSettings.h"

#include <array>
#include <cstdint>

class ZavuveTransport {
public:
    static constexpr uint32_t framesInStep = 16;  // between two looks at the speed

    // Begins at full speed, as `set` has told.
    void reset();
    void set(const ZavuveSettings& settings, float frameRate);

    // Replaces interleaved stereo frames; their number is a multiple of framesInStep.
    void process(float* frames, uint32_t numFrames);

    // 1 on average; the noise of the moving tape follows it.
    float getNoiseLevel() const { return noiseLevel_; }

private:
    using Stereo = std::array<float, 2>;

    void advance();

    FrameLoop<8192> loop_;
    Stereo delays_ = {};  // in frames
    Stereo movements_ = {};
    std::array<NoiseGenerator, 2> noises_ = {noiseSeeds[0], noiseSeeds[1]};
    float noiseLevel_ = 1.0f;

    // Two parts of the machine rotate; positions in turns.
    std::array<float, 2> positions_ = {};
    std::array<float, 2> turnsInStep_ = {};

    float depth_ = 0.0f;  // in frames
    float movementShare_ = 0.0f;
    float delayShare_ = 0.0f;
};
