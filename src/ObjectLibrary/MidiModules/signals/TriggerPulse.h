// The signal that tells envelopes to start.
#pragma once

#include "AudioModulesFrame/basics/AM_GlobalData.h"

#include <algorithm>
#include <cmath>

// It is 1 only where a note starts, a little less for one half-life, and then fades.
class TriggerPulse {
public:
    void setSampleRate(float sampleRate) {
        constexpr float halfLife = 0.004f;  // seconds
        constexpr float samplesPerValue = AM_SAMPLES_PER_LANE_VALUE;
        decay_ = std::exp2(-samplesPerValue / (sampleRate * halfLife));
    }

    // The value for the next four samples.
    float next(bool starts) {
        constexpr float tail = 0.95f;
        level_ = starts ? 2.0f : level_ * decay_;
        return starts ? 1.0f : std::min(level_, tail);
    }

private:
    float level_ = 0.0f;
    float decay_ = 0.0f;
};
