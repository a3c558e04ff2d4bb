// The resistor networks that mix the waveforms of an oscillator.
#pragma once

// How much of each waveform an oscillator puts out, and the constant voltage that comes with it.
struct WaveformLevels {
    float triangle = 0.0f;
    float saw = 0.0f;
    float pulse = 0.0f;
    float offset = 0.0f;
};

// Which waveforms are switched on, each 0 or 1.
struct WaveformSwitches {
    float triangle;
    float saw;
    float pulse;
};

// The tolerances of the resistors, from -10 to 10; one step changes a resistor by 1.5 %. They stand
// in this order in the parameter block of an oscillator.
struct SummerParts {
    float triangle = 0.0f;          // "R_T"
    float triangleToGround = 0.0f;  // "R_TG"
    float saw = 0.0f;               // "R_S"
    float pulse = 0.0f;             // "R_R", of oscillator A "R_R1"
    float secondPulse = 0.0f;       // "R_R2", oscillator A only
    float pulseToGround = 0.0f;     // "R_RG"
    float plusToGround = 0.0f;      // "R_PG"
    float minusToGround = 0.0f;     // "R_MG"
    float feedback = 0.0f;          // "R_F"
};
static_assert(sizeof(SummerParts) == 9 * sizeof(float));

// Oscillator A has no triangle; its switch is ignored.
WaveformLevels summerLevelsA1(const SummerParts& parts, const WaveformSwitches& switches);
WaveformLevels summerLevelsA2(const SummerParts& parts, const WaveformSwitches& switches);
WaveformLevels summerLevelsB1(const SummerParts& parts, const WaveformSwitches& switches);
WaveformLevels summerLevelsB2(const SummerParts& parts, const WaveformSwitches& switches);
