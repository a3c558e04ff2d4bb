// Two stereo frames at once, for loops at high sample rates: left, right, left, right.
#pragma once

#include "AudioModulesFrame/dsp/AM_DSP.h"

#include <algorithm>
#include <bit>
#include <cstdint>

using TwoFrames = AM_math::Float4;

// The second frame of `before` and the first one of x: the signal a frame ago.
AM_INLINE TwoFrames delayByFrame(TwoFrames before, TwoFrames x) {
    return __builtin_shufflevector(before, x, 2, 3, 4, 5);
}
AM_INLINE TwoFrames repeatFirst(TwoFrames x) {
    return __builtin_shufflevector(x, x, 0, 1, 0, 1);
}
AM_INLINE TwoFrames repeatSecond(TwoFrames x) {
    return __builtin_shufflevector(x, x, 2, 3, 2, 3);
}
AM_INLINE TwoFrames swapChannels(TwoFrames x) {
    return __builtin_shufflevector(x, x, 1, 0, 3, 2);
}
AM_INLINE TwoFrames joinChannels(TwoFrames left, TwoFrames right) {
    return __builtin_shufflevector(left, right, 0, 5, 2, 7);
}

// A one-pole low-pass.
class TwoFrameLowpass {
public:
    // How far it goes toward its input with each frame.
    void setShare(float share) {
        const float pole = 1.0f - share;
        share_ = share;
        powers_ = TwoFrames{pole, pole, pole * pole, pole * pole};
    }
    void clear() { last_ = TwoFrames{}; }

    AM_INLINE TwoFrames tick(TwoFrames x) {
        x *= share_;
        x += powers_[0] * delayByFrame(TwoFrames{}, x);
        x += powers_ * last_;
        last_ = repeatSecond(x);
        return x;
    }
    AM_INLINE TwoFrames tickHighpass(TwoFrames x) { return x - tick(x); }

private:
    TwoFrames last_ = {};    // the result before, twice
    TwoFrames powers_ = {};  // what the two results keep of it
    float share_ = 0.0f;
};

// White noise from four generators like NoiseGenerator, one for each value.
class TwoFrameNoise {
public:
    explicit TwoFrameNoise(uint32_t firstSeed) {
        for (uint32_t i = 0; i < 4; ++i) {
            states_[i] = noiseSeeds[firstSeed + i].state;
            counters_[i] = noiseSeeds[firstSeed + i].counter;
        }
    }
    // From -0.5 to 0.5.
    AM_INLINE TwoFrames next() {
        counters_ += 0x3336A4C3u;
        states_ = (states_ ^ 0x8C52Fu) + counters_;
        return std::bit_cast<TwoFrames>((states_ & 0x7FFFFFu) | 0x3F800000u) - 1.5f;
    }

private:
    using Words = uint32_t __attribute__((vector_size(16)));
    Words states_;
    Words counters_;
};

// Frames that come back later. The size is their number, a power of two.
template <uint32_t size>
class FrameLoop {
public:
    void clear() { std::fill(std::begin(pairs_), std::end(pairs_), TwoFrames{}); }
    AM_INLINE void write(TwoFrames x) {
        pairs_[next_ / 2] = x;
        if (next_ == 0)  // what lies behind the end repeats the start for `read`
            pairs_[size / 2] = x;
        next_ = (next_ + 2) % size;
    }
    // Two frames, the first of which was written `delay` frames before the next write; at least 2.
    AM_INLINE TwoFrames read(uint32_t delay) const {
        return AM_math::load(reinterpret_cast<const float*>(pairs_) + 2 * ((next_ - delay) % size));
    }

private:
    TwoFrames pairs_[size / 2 + 1] = {};
    uint32_t next_ = 0;
};
