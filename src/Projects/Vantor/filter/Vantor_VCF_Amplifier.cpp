// The amplifier behind the filter.
#include "Projects/Vantor/filter/Vantor_VCF_Run.h"

#include <algorithm>
#include <cmath>

namespace Parameter = FilterParameter;

// Half-wave rectification with a round corner.
static float softKneeRectifier(float level, float gain, float threshold) {
    const float t = 5.0f * (level * gain - threshold);
    if (t < 0.0f)
        return 0.0f;
    return t < 0.5f ? 0.2f * t * t : 0.2f * (t - 0.25f);
}

void Vantor_VCF::Run::amplify(float* signal) {
    const uint32_t numPositions = numSamplesOfCall_ / samplesInPosition;
    const LadderRamp<float> curve =
        glide(voice_->volumeCurve, 0.01f * value(Parameter::volumeCurve), numPositions);
    const float threshold = 0.001f * value(Parameter::amplifierOffset);
    const float* const envelope = getLane(Parameter::amplifierEnvelope);

    static_assert(samplesInPosition == 4);
    float gains[AM_SIZE_BUFFER];
    for (uint32_t position = 0; position < numPositions; ++position) {
        const float bend =
            0.9f * (curve.start + static_cast<float>(position + 1) * curve.increment) + 0.1f;
        const float gain = softKneeRectifier(envelope[position], bend, threshold) /
                           std::max(softKneeRectifier(1.0f, bend, threshold), 0.001f);
        const float step = (gain - voice_->gain) / samplesInPosition;
        AM_math::store(gains + position * samplesInPosition,
                       LinearRamp{voice_->gain, step}.next4());
        voice_->gain = gain;
    }
    smooth(gains);
    for (uint32_t i = 0; i < numSamplesOfCall_; i += 4)
        AM_math::store(signal + i, AM_math::load(signal + i) * AM_math::load(gains + i));
    if (isRestarting_) {
        for (uint32_t i = 0; i < numSamplesOfCall_; ++i)
            signal[i] *= static_cast<float>(i + 1) / static_cast<float>(numSamplesOfCall_);
    }
}

// Takes the corners off the amplifier's gains.
void Vantor_VCF::Run::smooth(float* gains) {
    constexpr double halfLife = 0.0001;  // seconds
    const float share = 0.01f * value(Parameter::smoothing);
    OnePoleSmoother& smoother = voice_->smoother;
    if (share == 0.0f) {
        smoother.y = voice_->gain;
        return;
    }
    smoother.a = std::exp2(-1.0 / std::max(1.0, globals_->exactSampleRate * halfLife));
    smoother.b = 1.0 - smoother.a;
    for (uint32_t i = 0; i < numSamplesOfCall_; ++i)
        gains[i] += share * (onePoleTick(smoother, gains[i]) - gains[i]);
}
