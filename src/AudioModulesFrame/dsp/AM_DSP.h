// Small signal-processing pieces that many modules share: noise, ramps, smoothers and filters.
#pragma once

#include "AudioModulesFrame/dsp/AM_Math.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <numbers>

// ---- noise ---------------------------------------------------------------------------------

// The engine's noise source.
struct NoiseGenerator {
    uint32_t state = 0;
    uint32_t counter = 0;

    // The next number, from 0 up to but not including 1.
    AM_INLINE float next() {
        counter += 0x3336A4C3u;
        state = (state ^ 0x8C52Fu) + counter;
        return std::bit_cast<float>((state & 0x7FFFFFu) | 0x3F800000u) - 1.0f;
    }
};

AM_INLINE float fastRandomRange(float low, float high, NoiseGenerator& noise) {
    return low + (high - low) * noise.next();
}

// Where each voice's noise starts, so far apart that no voice ever repeats another.
extern const std::array<NoiseGenerator, 42> noiseSeeds;

// ---- ramps and smoothers -------------------------------------------------------------------

// Moves a value to its target in equal steps; the user adds `increment` to `current` once per step.
struct LinearRamp {
    float current = 0.0f;
    float increment = 0.0f;

    // Returns whether the ramp moves. Nothing stops it at the target: after `steps` steps, set the
    // next target.
    AM_INLINE bool setTarget(float target, uint32_t steps) {
        bool moves = steps != 0 && target != current;
        increment = moves ? (target - current) / static_cast<float>(steps) : 0.0f;
        if (moves && target + increment == target) {  // too small a step to show beside the target
            increment = 0.0f;
            moves = false;
        }
        if (!moves)
            current = target;
        return moves;
    }

    // Makes four steps at once; the values after each.
    AM_INLINE AM_math::Float4 next4() {
        constexpr AM_math::Float4 steps = {1, 2, 3, 4};
        const AM_math::Float4 values = current + increment * steps;
        current += 4.0f * increment;  // values[3], but without waiting for it
        return values;
    }
};

// Cutoff knobs that count in semitones: 69 stands for 110 Hz.
AM_INLINE float getCutoffFrequency(float note) {
    return 110.0f * fastExp2((note - 69.0f) / 12.0f);
}

// A one-pole low-pass in double precision: y = a y + b x.
struct OnePoleSmoother {
    double a = 0.0;
    double b = 1.0;
    double y = 0.0;

    // In Hz.
    void setCutoff(float frequency, float secondsPerSample) {
        a = std::exp(-2.0f * std::numbers::pi_v<float> * frequency * secondsPerSample);
        b = 1.0 - a;
    }
};

AM_INLINE float onePoleTick(OnePoleSmoother& smoother, double x) {
    smoother.y = smoother.a * smoother.y + smoother.b * x;
    return static_cast<float>(smoother.y);
}

// How far a one-pole low-pass goes toward its input with each sample.
AM_INLINE float getOnePoleShare(float frequency, float sampleRate) {
    const float cutoff = std::clamp(frequency, 0.0001f, 0.5f * sampleRate);
    return 1.0f - std::exp(-2.0f * std::numbers::pi_v<float> * cutoff / sampleRate);
}

// Signal is a float, or a vector of signals that are filtered alike.
template <typename Signal>
class BasicOnePole {
public:
    AM_INLINE void setCutoff(float frequency, float sampleRate) {
        share_ = getOnePoleShare(frequency, sampleRate);
    }
    AM_INLINE void setShare(float share) { share_ = share; }
    AM_INLINE void clear() { low_ = Signal{}; }

    AM_INLINE Signal tickLowpass(Signal x) {
        low_ += share_ * (x - low_);
        return low_;
    }
    AM_INLINE Signal tickHighpass(Signal x) { return x - tickLowpass(x); }

private:
    Signal low_ = {};
    float share_ = 0.0f;
};

// The pole of a follower that covers 99 % of a step in so many milliseconds: with it, the follower
// keeps that share of its distance from one sample to the next.
AM_INLINE float getFollowerPole(float milliseconds, float sampleRate) {
    constexpr float logOfRest = -4.6051702f;
    return std::exp(logOfRest / (0.001f * milliseconds * sampleRate));
}

// y = x + a y', where y' is the result before, for four samples at a time.
class OnePoleRecursion {
public:
    AM_INLINE void setPole(float a) {
        powers_ = AM_math::Float4{a, a * a, a * a * a, a * a * a * a};
    }

    AM_INLINE AM_math::Float4 next4(AM_math::Float4 x) {
        constexpr AM_math::Float4 zero = {};
        x += powers_[0] * __builtin_shufflevector(x, zero, 4, 0, 1, 2);
        x += powers_[1] * __builtin_shufflevector(x, zero, 4, 4, 0, 1);
        const AM_math::Float4 y = x + powers_ * last_;
        last_ = y[3];
        return y;
    }

    AM_INLINE float getLast() const { return last_; }

private:
    AM_math::Float4 powers_ = {};  // what a result keeps of the first, second ... one before it
    float last_ = 0.0f;
};

// ---- state-variable filter -----------------------------------------------------------------

enum class SvfType : uint32_t {
    lowpass,
    bandpass,
    highpass,
    notch,
    peak,
    lowShelf,
    highShelf,
    bell,
    gain,
    lowpassBandpass,
    highpassBandpass,
    allpass,
    tilt
};

// A trapezoidal state-variable filter: its state, its coefficients and the mix of its outputs.
// Signal is a float, or a vector of signals that are filtered alike.
template <typename Signal>
struct BasicSvf {
    Signal ic1eq = {};
    Signal ic2eq = {};
    float g = 0.0f;  // tan(pi * cutoff / sample rate)
    float a1 = 0.0f;
    float a2 = 0.0f;
    float a3 = 0.0f;
    float k = 0.0f;  // damping, 1 / Q
    float m0 = 0.0f;
    float m1 = 0.0f;
    float m2 = 0.0f;

    AM_INLINE void clear() { ic1eq = ic2eq = Signal{}; }

    AM_INLINE Signal tick(Signal x) {
        const Outputs y = advance(x);
        return m0 * x + m1 * y.band + m2 * y.low;
    }
    // The plain outputs, whatever the mix.
    AM_INLINE Signal tickLowpass(Signal x) { return advance(x).low; }
    AM_INLINE Signal tickHighpass(Signal x) {
        const Outputs y = advance(x);
        return x - k * y.band - y.low;
    }

private:
    struct Outputs {
        Signal band;
        Signal low;
    };

    AM_INLINE Outputs advance(Signal x) {
        const Signal d = x - ic2eq;
        const Signal band = a1 * ic1eq + a2 * d;
        const Signal low = ic2eq + a2 * ic1eq + a3 * d;
        ic1eq = 2.0f * band - ic1eq;
        ic2eq = 2.0f * low - ic2eq;
        return {band, low};
    }
};

using SvfCoefficients = BasicSvf<float>;

// The `g` of a filter; cutoffs from Nyquist upward count as just below it.
AM_INLINE float warpCutoff(float frequency, float sampleRate) {
    return std::tan(std::numbers::pi_v<float> * std::min(frequency / sampleRate, 0.499f));
}

// Sets everything but the integrators, so a running filter may change without a click. `g` is
// already warped; `gain` scales the output, or is the amplitude (the root of the gain) of a shelf
// or bell. A type beyond the last keeps the damping and the mix.
template <typename Signal>
AM_INLINE void setFilterTypeCoefficients(BasicSvf<Signal>& filter, SvfType type, float g, float q,
                                         float gain) {
    const auto mix = [&filter](float k, float m0, float m1, float m2) {
        filter.k = k;
        filter.m0 = m0;
        filter.m1 = m1;
        filter.m2 = m2;
    };
    const float k = 1.0f / q;
    switch (type) {
        case SvfType::lowpass:
            mix(k, 0.0f, 0.0f, gain);
            break;
        case SvfType::bandpass:
            mix(k, 0.0f, gain, 0.0f);
            break;
        case SvfType::highpass:
            mix(k, gain, -k * gain, -gain);
            break;
        case SvfType::notch:
            mix(k, gain, -k * gain, 0.0f);
            break;
        case SvfType::peak:
            mix(k, gain, -k * gain, -2.0f * gain);
            break;
        case SvfType::lowShelf:
            g /= std::sqrt(gain);
            mix(k, 1.0f, k * (gain - 1.0f), gain * gain - 1.0f);
            break;
        case SvfType::highShelf:
            g *= std::sqrt(gain);
            mix(k, gain * gain, k * gain * (1.0f - gain), 1.0f - gain * gain);
            break;
        case SvfType::bell: {
            const float narrowed = 1.0f / (q * gain);
            mix(narrowed, 1.0f, narrowed * (gain * gain - 1.0f), 0.0f);
            break;
        }
        case SvfType::gain:
            mix(k, gain, 0.0f, 0.0f);
            break;
        case SvfType::lowpassBandpass:
            mix(k, 0.0f, gain, gain);
            break;
        case SvfType::highpassBandpass:
            mix(k, gain, gain - k * gain, -gain);
            break;
        case SvfType::allpass:
            mix(k, gain, -2.0f * k * gain, 0.0f);
            break;
        case SvfType::tilt:  // the treble rises by as much as the bass falls
            mix(k, gain, k * (1.0f - gain), 1.0f / gain - gain);
            break;
    }
    filter.g = g;
    filter.a1 = 1.0f / ((g + filter.k) * g + 1.0f);
    filter.a2 = g * filter.a1;
    filter.a3 = g * filter.a2;
}
