// What the monophonic oscillators read and remember, and the routines that render them.
#pragma once

#include "AudioModulesFrame/dsp/AM_Polyphase.h"
#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "Projects/Vantor/waveforms/Vantor_VCO_Circuit.h"
#include "Projects/Vantor/waveforms/Vantor_VCO_Parameters.h"
#include "Projects/Vantor/waveforms/Vantor_VCO_Signals.h"

namespace VCO1 {

inline constexpr uint32_t taps = 128;     // of the residuals
inline constexpr uint32_t shortTaps = 4;  // of those with which oscillator B modulates itself

// What the modulation inputs of the oscillators are switched to.
enum ModulationInput : int32_t { direct, off, wheel };

// One of the sources of modulation.
struct Source {
    float amount;      // percent
    float adjust;      // calibration, percent
    int32_t viaWheel;  // else it goes the direct way
};

// The module's parameter block.
struct Parameters {
    int32_t keySource;
    int32_t channelA;  // from the module's first output channel
    int32_t channelB;
    int32_t directChannel;
    int32_t wheelChannel;
    int32_t externalChannel;  // from its first input channel
    int32_t filterEnvelope;   // lane
    int32_t lfoChannel;
    int32_t modWheel;  // lane
    int32_t quality;
    Source lfo;
    Source oscB;
    Source envelope;
    Source external;
    OscParamBlock a;
    OscParamBlock b;
};

// The knobs that move smoothly from block to block.
struct Knobs : OscillatorKnobs {
    float lfoAmount = 0.0f;  // percent
    float oscBAmount = 0.0f;
    float envelopeAmount = 0.0f;
    float externalAmount = 0.0f;

    Knobs() = default;
    explicit Knobs(const Parameters& parameters)
        : OscillatorKnobs(parameters.a, parameters.b),
          lfoAmount(parameters.lfo.amount),
          oscBAmount(parameters.oscB.amount),
          envelopeAmount(parameters.envelope.amount),
          externalAmount(parameters.external.amount) {}
};

struct Oscillator {
    OscillatorCore core;
    RandomDrift drift;
    WaveTail<taps> tail;
    OscillatorCircuitState circuit;
    LaneInterpolator pitch;
};

struct SourceReaders {
    LaneInterpolator lfo;
    LaneInterpolator envelope;
    LaneInterpolator external;
    LaneInterpolator wheel;
};

struct Voice {
    Oscillator a;
    Oscillator b;
    SourceReaders readers;        // at the oversampled rate
    SourceReaders outputReaders;  // for the modulation outputs
    Knobs last;                   // at the end of the last block

    float pulseWidthA = 0.5f;  // smoothed
    float incrementB = 0.0f;   // smoothed
    BLEPRing<shortTaps> feedbackRing;
    float feedback = 0.0f;  // oscillator B as it modulates itself

    HalfbandStage stages[AM_Polyphase::maximumStages];
};

// ProcessFunctions: for every processor, and for those with AVX2.
void process(uint32_t first, uint32_t count, circuitModule& record, globalData& globals);
void processAVX2(uint32_t first, uint32_t count, circuitModule& record, globalData& globals);

}  // namespace VCO1
