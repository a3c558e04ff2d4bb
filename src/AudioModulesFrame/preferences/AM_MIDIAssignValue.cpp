#include "AudioModulesFrame/preferences/AM_MIDIAssignValue.h"

#include <algorithm>
#include <cmath>

namespace {

// Controllers of 7 and of 14 bits share one scale. It ends at 126, so that a value in the middle is
// a whole number of steps from both ends.
constexpr float highestPosition = 126 * 128;
constexpr int32_t lowBits = 127;

constexpr float octave = 12.0f;
constexpr float lowestOctave = -120.0f;

int32_t countSteps(MidiAssignType type, uint8_t data) {
    if (type == MidiAssignType::encoder64)
        return data - 64;
    return data < 64 ? data : data - 128;
}

// The smaller the range, the more steps of an encoder it takes to move on by one.
float moveByWholeSteps(int32_t steps, const AssignedValue& target, int32_t& remainder) {
    const float range = target.maximum - target.minimum;
    const int32_t stepsPerUnit =
        std::clamp(static_cast<int32_t>(128.0f / std::max(1.0f, range)), 1, 10);
    remainder += steps;
    const int32_t units = remainder / stepsPerUnit;
    remainder %= stepsPerUnit;
    return target.value + static_cast<float>(units);
}

float moveBySteps(MidiAssignMode mode, int32_t steps, const AssignedValue& target,
                  int32_t& remainder) {
    switch (mode) {
        case MidiAssignMode::fine:
            return target.value + static_cast<float>(steps) * 0.01f;
        case MidiAssignMode::octaves:
            return target.value + static_cast<float>(steps) * octave;
        case MidiAssignMode::semitone:
            return target.value + static_cast<float>(steps) * 0.1f;
        default:
            return moveByWholeSteps(steps, target, remainder);
    }
}

// Absolute controllers set the upper or, finely, the lower 7 bits of the position.
float moveToPosition(MidiAssignMode mode, MidiAssignType type, uint8_t data,
                     const AssignedValue& target) {
    const float range = target.maximum - target.minimum;
    if (range <= 0.0f)
        return target.minimum;
    const float share = std::clamp((target.value - target.minimum) / range, 0.0f, 1.0f);
    const int32_t current = static_cast<int32_t>(share * highestPosition + 0.5f);
    int32_t position = data * 128;
    if (mode == MidiAssignMode::fine)
        position = (current & ~lowBits) + data;
    else if (type == MidiAssignType::continuous14bit)
        position += current & lowBits;
    return static_cast<float>(position) * range / highestPosition + target.minimum;
}

float countOctaves(float value) {
    return std::floor((value - lowestOctave) / octave);
}

// The place within the octave around the current value, in tenths.
float placeInOctave(uint8_t data, float value) {
    constexpr int32_t places = 118;
    const float start = octave * std::floor((value + 126.0f) / octave) - 126.0f;
    return start + static_cast<float>(data * places / 127 + 1) * 0.1f;
}

float moveFreely(MidiAssignMode mode, MidiAssignType type, uint8_t data,
                 const AssignedValue& target, int32_t& remainder) {
    if (type == MidiAssignType::encoder127 || type == MidiAssignType::encoder64)
        return moveBySteps(mode, countSteps(type, data), target, remainder);
    if (mode == MidiAssignMode::semitone)
        return placeInOctave(data, target.value);
    if (mode == MidiAssignMode::fine && type == MidiAssignType::continuous7bit)
        return std::floor(target.value) + static_cast<float>(data * 100 / 127) * 0.01f;
    return moveToPosition(mode, type, data, target);
}

}  // namespace

float moveAssignedValue(MidiAssignMode mode, MidiAssignType type, uint8_t data,
                        const AssignedValue& target, int32_t& remainder) {
    float value = moveFreely(mode, type, data, target, remainder);
    if (mode == MidiAssignMode::integer) {
        value = target.value + std::floor(value - target.value + 0.5f);
    } else if (mode == MidiAssignMode::octaves) {
        value = target.value + octave * (countOctaves(value) - countOctaves(target.value));
        if (value < target.minimum || value > target.maximum)
            return target.value;
    }
    if (std::isnan(value))
        return target.minimum;
    return std::clamp(value, target.minimum, target.maximum);
}
