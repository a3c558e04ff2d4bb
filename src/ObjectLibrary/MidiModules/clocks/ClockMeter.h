// The light that flashes with every beat of a clock and fades away.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

// Written by the audio thread.
class ClockMeter {
public:
    void flash() { pulse_ = 1.0f; }

    // Once per call of the module's routine.
    void advance(uint32_t samples, float sampleRate) {
        constexpr float halfLife = 0.1f;  // seconds
        constexpr float smoothingHalfLife = 0.001f;
        const float seconds = static_cast<float>(samples) / sampleRate;
        pulse_ *= std::exp2(-seconds / halfLife);
        smoothed_ = pulse_ + (smoothed_ - pulse_) * std::exp2(-seconds / smoothingHalfLife);
        value = 100.0f * std::clamp(2.0f * smoothed_ - 0.5f, 0.0f, 1.0f);
    }

    float value = 0.0f;  // percent; a meter parameter may point here

private:
    float pulse_ = 0.0f;
    float smoothed_ = 0.0f;
};
