// MIDI's numbers as VST 3 tells them: values from 0 to 1.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>

inline constexpr int32_t lastMidiValue = 127;

inline uint8_t toMidiValue(double value) {
    return static_cast<uint8_t>(std::floor(std::clamp(value, 0.0, 1.0) * lastMidiValue + 0.5));
}
constexpr double fromMidiValue(int32_t value) {
    return value / double{lastMidiValue};
}
