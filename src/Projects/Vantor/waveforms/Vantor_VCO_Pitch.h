// The pitch of an oscillator as its key, its knobs and its drift say.
//
// Pitches are counted in semitones. To the key lane's octave "Oct" adds another one at its default,
// where key 69 gives 440 Hz.
#pragma once

#include "Projects/Vantor/waveforms/Vantor_BLEP.h"
#include "Projects/Vantor/waveforms/Vantor_VCO_Parameters.h"

#include <cstdint>

inline constexpr float pitchOf440Hz = 93.0f;
inline constexpr float pitchWithoutKey = 72.0f;

struct PitchSource {
    const OscParamBlock& parameters;
    RandomDrift& drift;
    const float* keys;  // key lane; null if the oscillator ignores the keyboard
    float lastTuning;   // at the end of the last call
    float tuning;
};

// Writes a pitch for each lane step of a call. Returns how far the oscillator has drifted, from -1
// to 1.
float followPitch(const PitchSource& source, uint32_t numLaneSteps, float sampleRate,
                  float* pitches);
