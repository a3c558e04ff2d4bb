// The names of an octave's twelve notes.
#pragma once

namespace AM_STD {

inline constexpr const char* noteNames[] = {"C",  "C#", "D",  "D#", "E",  "F",
                                            "F#", "G",  "G#", "A",  "A#", "B"};

}  // namespace AM_STD
