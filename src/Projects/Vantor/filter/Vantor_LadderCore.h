// The nonlinear ladder filter: four stages and the feedback around them, solved as one system of
// equations at every step of an oversampled signal, for up to eight voices side by side.
#pragma once

#include "AudioModulesFrame/basics/AM_GlobalData.h"

#include <cstdint>

// The circuits, in the order of the parameter "Model".
enum class LadderModel : int32_t {
    single,   // for one voice
    poly,     // the same with a smoothed cutoff, without DC and with a low shelf
    coupled,  // stages that hand on their current, which makes a resonant high-pass
    none,     // no filter at all
    exact,    // as single, with exponentials that hold at any level
};

// The records below hold a float for each value of one voice, and a vector while the values of
// several voices are computed. Rates are those of the oversampled signal.

template <typename Value>
struct LadderRamp {
    Value start;
    Value increment;  // per step
};

// What a voice's ladder remembers. Cleared memory is a filter at rest.
template <typename Value>
struct LadderMemory {
    Value integrators[4];
    Value solutions[4][4];  // the stages at the last four steps, oldest first
    Value outputs[2];       // of the last two
    // States of one-pole filters
    Value feedback;
    Value pitch;
    Value dc;
    Value shelf;

    // While tangents take the place of Newton's method: what each stage's exponential has above its
    // line at the last step, and the guesses for that step and the next two...
    Value bends[4];
    Value guesses[3][4];
    // ...the loop's inputs at the last three steps, the newest first, and its tangents for the next
    // two.
    Value loopInputs[3];
    Value loopVoltages[2];
    Value loopSlopes[2];
    Value followsTangents;     // 0 or 1
    Value positionsForNewton;  // for how long that is still needed
};
bool isFinite(const LadderMemory<float>& memory);

// The circuit as one call finds it.
template <typename Value>
struct LadderCircuit {
    Value inputGain;
    Value mixerFeedbackGain;
    Value stageGain;  // from one stage to the next
    Value outputGain;
    Value saturationDrive;  // in the feedback path
    Value saturationGain;
    Value saturationBias;
    Value saturatedBias;

    // A pitch p becomes the cutoff exp(min(0.0575 p + exponentOffset, exponentLimit)).
    Value modulationScale;
    Value exponentOffset;
    Value exponentLimit;
    Value correctorShift;
    Value corrector;

    // Of one-pole filters: g / (1 + g) with g = tan(pi * cutoff / rate)
    Value feedbackShare;
    Value pitchShare;
    Value dcShare;
    Value shelfShare;
    Value shelfMix;
};

// What moves the filter while a lane keeps its value.
template <typename Value>
struct LadderPosition {
    LadderRamp<Value> pitch;  // semitones
    LadderRamp<Value> knob;   // what the cutoff knob gives to it
    Value resonance;
    Value mixerFeedback;  // how much of the output comes back to the input
    Value noise;          // on the cutoff and in the feedback
    Value unused;
};

// The values of the circuit's parts, as the calibration presets set them.
struct LadderParts {
    LadderModel model = LadderModel::single;
    float sampleRate = 0.0f;  // of the host
    float factor = 1.0f;      // of the oversampling
    bool isHighQuality = false;

    float ratio = 0.0f;       // octaves
    float loopRatio = 0.0f;   // octaves
    float loopBias = 0.0f;    // percent
    float loopCutoff = 0.0f;  // Hz, like the other cutoffs
    float stageGain = 1.0f;
    float correctorShift = 0.0f;
    float correctorAmount = 0.0f;
    float modulationScale = 0.0f;
    float shelfCutoff = 0.0f;
    float shelfMix = 0.0f;  // percent

    bool operator==(const LadderParts&) const = default;
};

LadderCircuit<float> makeLadderCircuit(const LadderParts& parts);

struct LadderVoice {
    LadderMemory<float>* memory;
    const LadderCircuit<float>* circuit;
    const LadderPosition<float>* positions;
    float* signal;            // in place
    const float* modulation;  // of the cutoff; null for none
    float* voltage;  // where the exact model puts the cutoff as a control voltage; null for nowhere
};

namespace LadderCore {

inline constexpr uint32_t maxVoices = 8;
inline constexpr uint32_t maxFactor = 8;
inline constexpr uint32_t samplesInPosition = AM_SIZE_BUFFER / AM_SIZE_LANE;

// Runs the voices for a number of lane positions; `factor` steps make a sample. The same to the bit
// whoever shares the call. Returns a bit for each voice with a step that couldn't be solved.
uint32_t run(LadderModel model, const LadderVoice* voices, uint32_t numVoices,
             uint32_t numPositions, uint32_t factor);

// The same but for rounding, in half the time, for an instrument that only ever has one voice.
uint32_t runAlone(LadderModel model, const LadderVoice& voice, uint32_t numPositions,
                  uint32_t factor);

}  // namespace LadderCore
