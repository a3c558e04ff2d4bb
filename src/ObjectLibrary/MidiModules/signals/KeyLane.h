// What the lanes hold that tell modules a key: 0 for key 64, and 1 more for 64 semitones.
#pragma once

// Oscillators and filters expect the key an octave up: Vantor_MIDI writes it so, and in Vantor-5
// the module Vantor_Pitch adds the octave.
namespace KeyLane {

inline constexpr float semitonesPerUnit = 64.0f;

// A note may have a fraction, and both functions also take a vector.
template <typename Value>
constexpr Value fromNote(Value note) {
    return note / semitonesPerUnit - 1.0f;
}
template <typename Value>
constexpr Value toNote(Value key) {
    return semitonesPerUnit * (1.0f + key);
}

}  // namespace KeyLane
