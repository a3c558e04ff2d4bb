// The display names of the MIDI controllers that a user can choose.
#pragma once

#include <span>
#include <string>

struct MidiControllerName {
    int number;
    std::string name;  // "CC 1 Mod Wheel"; at most 31 characters
};

// Controllers 1 to 119 in ascending order. Built on the first call, by any thread.
std::span<const MidiControllerName> getMidiCCNames();
