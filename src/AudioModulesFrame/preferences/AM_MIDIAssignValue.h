// What the message of an assigned MIDI controller makes of a parameter's value.
#pragma once

#include "AudioModulesFrame/preferences/AM_MIDIAssign.h"

#include <cstdint>

struct AssignedValue {
    float value = 0.0f;
    float minimum = 0.0f;
    float maximum = 0.0f;
};

// Returns the new value, within the range. `data` is the message's data byte; `remainder` keeps the
// steps of an encoder that haven't moved the value yet, one for each assignment.
float moveAssignedValue(MidiAssignMode mode, MidiAssignType type, uint8_t data,
                        const AssignedValue& target, int32_t& remainder);
