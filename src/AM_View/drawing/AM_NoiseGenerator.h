// The small random generator behind the editor's noise.
#pragma once

#include <bit>
#include <cstdint>

class AM_NoiseGenerator {
public:
    constexpr explicit AM_NoiseGenerator(int32_t seed = 0)
        : counter_(static_cast<uint32_t>(seed) * 0x4600E) {}

    // The one that goes on from use to use, for the calling thread.
    static AM_NoiseGenerator& running() {
        thread_local AM_NoiseGenerator generator;
        return generator;
    }

    // From 0 to below 1.
    float next() {
        counter_ += 0x3336A4C3;
        state_ = (state_ ^ 0x8C52F) + counter_;
        return std::bit_cast<float>((state_ & 0x7FFFFF) | 0x3F800000) - 1.0f;
    }

private:
    uint32_t counter_;
    uint32_t state_ = 0;
};
