// Reads tuning files (".tun") into a pitch per MIDI note.
#pragma once

#include <array>
#include <string_view>

// Semitones above MIDI note 0, by note number. Equal temperament holds each note's own number.
using TuningTable = std::array<float, 128>;

// Notes that the text doesn't mention keep equal temperament. Any thread.
TuningTable parseTuningText(std::string_view text);
