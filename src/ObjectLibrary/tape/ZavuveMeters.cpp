/*
 * Turns blocks of stereo frames into smoothed values for read(). measureLevel() moves four
 * followers at once, two for the needles and two for the peaks, while measureLimiting() moves its
 * own two once per call. In power mode levels_ holds squares until read() takes the root, so both
 * must get the same showsPower.
 */
#include "ObjectLibrary/tape/ZavuveMeters.h"

using AM_math::dbToGain;
using AM_math::Float4;

void ZavuveMeters::setSampleRate(float rate) {
    const float rise = getFollowerPole(300.0f, rate);
    const float fall = getFollowerPole(1500.0f, rate);
    const float peakFall = getFollowerPole(2000.0f, rate);
    risePoles_ = Float4{rise, rise, 0.0f, 0.0f};
    fallPoles_ = Float4{fall, fall, peakFall, peakFall};
    power_.setCutoff(0.4f, rate);
}

void ZavuveMeters::measureLevel(std::span<const Float4> frames, bool showsPower) {
    constexpr float peakScale = 0.71f;
    for (const Float4& frame : frames) {
        const Float4 size = AM_math::fabs(frame);
        const Float4 level = showsPower ? power_.tickLowpass(frame * frame) : size;
        // Scaled by 0.71, the peak of a sine of amplitude 1 shows near its RMS value. The rise
        // pole of the peaks is 0, so they jump up at once and fall slowly.
        const Float4 x = __builtin_shufflevector(level, peakScale * size, 0, 1, 4, 5);
        levels_ = x + (x > levels_ ? risePoles_ : fallPoles_) * (levels_ - x);
    }
}

void ZavuveMeters::measureLimiting(float saturation, float outputClip, float callRate) {
    const float fall = getFollowerPole(1000.0f, callRate);
    const auto follow = [fall](float& meter, float value) {
        meter = std::max(value, value + fall * (meter - value));
    };
    follow(saturation_, saturation);
    follow(outputClip_, outputClip);
}

ZavuveMeters::Values ZavuveMeters::read(float reference, bool showsPower) const {
    // So that a sine shows the same either way.
    constexpr float needleLoss = 1.3f;  // dB
    const auto getLevel = [&](float level) {
        return showsPower ? dbToGain(-reference) * std::sqrt(std::max(level, floor))
                          : dbToGain(-reference - needleLoss) * level;
    };
    return {getLevel(levels_[0]), getLevel(levels_[1]), levels_[2], levels_[3],
            saturation_,          outputClip_,          floor};
}
