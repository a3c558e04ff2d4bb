// The tape machine's meters: level, peak, and how hard its stages limit.
#pragma once

#include "ObjectLibrary/tape/ZavuveElectronics.h"

#include <array>
#include <span>

class ZavuveMeters {
public:
    // What a meter shows without a signal.
    static constexpr float floor = 1e-10f;

    // Levels of the left and the right channel, their peaks, what the tape's electronics and the
    // output limit; the last one has no source.
    using Values = std::array<float, 7>;
    static constexpr Values silence = {floor, floor, floor, floor, floor, floor, floor};

    void setSampleRate(float rate);

    // The signal that the level meters show. Their needles take their time, also when they show the
    // mean power instead.
    void measureLevel(std::span<const AM_math::Float4> frames, bool showsPower);
    // By how much the electronics limited the signal in a call, and the output.
    void measureLimiting(float saturation, float outputClip, float callRate);

    // `reference` is the level in dB that stands for 0 VU.
    Values read(float reference, bool showsPower) const;

private:
    AM_math::Float4 levels_ = {floor, floor, floor, floor};  // left, right, their peaks
    AM_math::Float4 risePoles_ = {};
    AM_math::Float4 fallPoles_ = {};
    OnePole power_;
    float saturation_ = floor;
    float outputClip_ = floor;
};
