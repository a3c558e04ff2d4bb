// How far the pitch wheel bends, as its two range parameters count it.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"

#include <algorithm>
#include <cstdint>

inline constexpr ValueName pitchWheelRangeNames[] = {
    "0",  "1",  "2",  "3",  "4",  "5",  "6",  "7",  "8",  "9",  "10", "11", "12", "13",
    "14", "15", "16", "17", "18", "19", "20", "21", "22", "23", "24", "36", "48"};
inline constexpr int32_t maxPitchWheelRange = 26;

// Semitones; every octave above two counts as one step.
constexpr float getPitchWheelRange(int32_t value) {
    const int32_t step = std::clamp(value, 0, maxPitchWheelRange);
    return static_cast<float>(step <= 24 ? step : 24 + 12 * (step - 24));
}
