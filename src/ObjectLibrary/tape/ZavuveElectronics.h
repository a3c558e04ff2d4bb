// What the record and the playback electronics of the tape machine are built of. Left and right are
// the first two lanes of a frame.
#pragma once

#include "AudioModulesFrame/dsp/AM_DSP.h"
#include "ObjectLibrary/tape/PiecewiseTable.h"

using OnePole = BasicOnePole<AM_math::Float4>;

// The upper end of the electronics' range, alike at every sample rate.
class BandLimit {
public:
    void setSampleRate(float rate) {
        // Sample rate: cutoff, and how much of what lies above it gets through.
        static constexpr PiecewiseTable<2>::Point points[] = {
            {44100.0f, {22000.0f, 0.0f}},       {48000.0f, {19175.08f, 0.41698f}},
            {88200.0f, {16027.34f, 0.75773f}},  {96000.0f, {15970.19f, 0.76851f}},
            {176400.0f, {15833.98f, 0.81395f}}, {192000.0f, {15839.44f, 0.8177f}},
        };
        const auto [cutoff, highShare] = PiecewiseTable<2>{points}.read(rate);
        lowpass_.setCutoff(cutoff, rate);
        highShare_ = highShare;
    }
    AM_math::Float4 tick(AM_math::Float4 x) {
        const AM_math::Float4 low = lowpass_.tickLowpass(x);
        return low + highShare_ * (x - low);
    }

private:
    OnePole lowpass_;
    float highShare_ = 0.0f;
};

// Limits softly to -1 / drive and 1 / drive.
inline AM_math::Float4 saturate(AM_math::Float4 x, float drive) {
    constexpr AM_math::Float4 one = {1.0f, 1.0f, 1.0f, 1.0f};
    constexpr float slope = 0.6942f;
    const AM_math::Float4 u = AM_math::max(AM_math::min(slope * drive * x, one), -one);
    return u * (1.5f - 0.5f * u * u) / drive;
}
