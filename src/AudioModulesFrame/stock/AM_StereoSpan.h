// What every stereo effect begins with: its input, made safe, and the place of its output.
#pragma once

#include "AudioModulesFrame/dsp/AM_DSP.h"
#include "AudioModulesFrame/modules/AM_Circuit.h"

#include <cmath>

// One call of an effect's routine. The input is a copy, so the output may be written at any time.
struct StereoSpan {
    StereoSpan(uint32_t first, uint32_t count, const circuitModule& record, globalData& globals)
        : numSamples(count * AM_SIZE_SUBBLOCK),
          outputLeft(globals.channelOut(record.outputChannel, 0) + first * AM_SIZE_SUBBLOCK),
          outputRight(globals.channelOut(record.outputChannel, 1) + first * AM_SIZE_SUBBLOCK) {
        copySafely(globals.channel(record.inputChannel, 0) + first * AM_SIZE_SUBBLOCK, left);
        copySafely(globals.channel(record.inputChannel, 1) + first * AM_SIZE_SUBBLOCK, right);
    }

    uint32_t numSamples;
    float left[AM_SIZE_BUFFER];
    float right[AM_SIZE_BUFFER];
    float* outputLeft;
    float* outputRight;

private:
    // What is no number, or louder than any signal, becomes silence: it would never leave a filter
    // or a feedback loop again.
    void copySafely(const float* input, float* copy) const {
        constexpr float loudest = 1000.0f;
        for (uint32_t i = 0; i < numSamples; ++i)
            copy[i] = std::abs(input[i]) <= loudest ? input[i] : 0.0f;
    }
};

// What an effect that remembers its input should take of it. While the effect comes in, that grows
// from nothing to all: echoes would repeat a sudden start as a click.
class InputShare {
public:
    explicit InputShare(const circuitModule& record)
        : ramp_{1.0f - record.dryLevel, -record.dryStep} {}

    // The fade ends within a span, but the ramp doesn't.
    AM_math::Float4 next4() {
        constexpr AM_math::Float4 all = {1, 1, 1, 1};
        return AM_math::max(AM_math::Float4{}, AM_math::min(ramp_.next4(), all));
    }

private:
    LinearRamp ramp_;
};
