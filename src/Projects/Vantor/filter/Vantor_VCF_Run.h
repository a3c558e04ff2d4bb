// One voice of the filter within one call of its routine.
#pragma once

#include "AudioModulesFrame/dsp/AM_DSP.h"
#include "AudioModulesFrame/dsp/AM_Polyphase.h"
#include "AudioModulesFrame/modules/AM_Circuit.h"
#include "Projects/Vantor/filter/Vantor_LadderCore.h"
#include "Projects/Vantor/filter/Vantor_VCF.h"

#include <limits>
#include <span>

// Where the knobs stand, as the ladder understands them.
struct Vantor_VCF::Knobs {
    float cutoff = 0.0f;  // semitones
    float keyAmount = 0.0f;
    float envelopeAmount = 0.0f;
    float resonance = 0.0f;
    float mixerFeedback = 0.0f;
};

// What the filter keeps of a voice. Cleared memory is a voice that restarts.
struct Vantor_VCF::Voice {
    static constexpr int numStages = 3;  // for 8 steps a sample
    MonoHalfbandStage upStages[numStages];
    MonoHalfbandStage downStages[numStages];
    MonoHalfbandStage modulationStages[numStages];
    MonoHalfbandStage voltageStages[numStages];
    uint32_t modulationLeft;  // samples until modulationStages have forgotten all modulation

    LadderParts parts;
    LadderCircuit<float> circuit;  // made of them
    LadderMemory<float> ladder;
    NoiseGenerator noise;

    // States of one-pole low-passes
    float redNoise;
    float globalModulation;

    // Where the last call left what glides
    Knobs knobs;
    float volumeCurve;
    float gain;
    OnePoleSmoother smoother;  // of the gain

    uint32_t numResets;  // of the module, when the voice restarted
    float age;           // seconds since then
    bool hasUnsolvedSteps;

    void restart(uint32_t voice);
    bool isFinite() const;
};

class Vantor_VCF::Run {
public:
    void start(uint32_t first, uint32_t count, circuitModule& record, globalData& globals);
    // Voices of one kind may be filtered together.
    bool isLike(const Run& other) const {
        return model_ == other.model_ && factor_ == other.factor_ &&
               numSamples_ == other.numSamples_;
    }
    static void filter(std::span<Run> voices);
    void finish();

private:
    static constexpr uint32_t samplesInPosition = LadderCore::samplesInPosition;
    static constexpr float semitonesOfModulation = 48.7f;

    // Moves a value to its target within a number of steps. What is further away gets there at
    // once, and so does everything while the voice restarts.
    LadderRamp<float> glide(float& value, float target, uint32_t numSteps,
                            float longestWay = std::numeric_limits<float>::infinity()) const;

    float value(uint32_t parameter) const { return record_->value(parameter); }
    const float* getInput(uint32_t parameter) const {
        return globals_->channel(record_->inputChannel, record_->integer(parameter)) + firstSample_;
    }
    float* getOutput(uint32_t parameter) const {
        return globals_->channelOut(record_->outputChannel, record_->integer(parameter)) +
               firstSample_;
    }
    const float* getLane(uint32_t parameter) const {
        return globals_->lane(record_->integer(parameter)) + firstSample_ / samplesInPosition;
    }
    bool isVoiceSilent() const;
    bool isSmooth() const { return model_ == LadderModel::poly || model_ == LadderModel::coupled; }
    int32_t getModulationChannel() const;
    bool hasVoltage() const;
    void writeCutoff();

    void chooseOversampling();
    void readInputs();
    LadderParts readParts() const;
    Knobs readKnobs() const;
    void setControl();
    void addGlobalModulation();
    void addNoise();
    void reportUnsolved(bool hasUnsolvedSteps);
    void amplify(float* signal);
    void smooth(float* gains);

    const Vantor_VCF* module_ = nullptr;
    const circuitModule* record_ = nullptr;
    globalData* globals_ = nullptr;
    Voice* voice_ = nullptr;
    uint32_t firstSample_ = 0;
    uint32_t numSamplesOfCall_ = 0;
    uint32_t numSamples_ = 0;  // of which the filter runs; none while the voice rests
    bool isRestarting_ = false;
    bool isSilent_ = false;

    LadderModel model_ = LadderModel::single;
    bool isHighQuality_ = false;
    uint32_t factor_ = 1;
    LadderPosition<float> positions_[AM_SIZE_LANE];

    bool isModulated_ = false;

    // Inputs, then outputs
    float signal_[AM_SIZE_BUFFER];
    float cutoffVoltage_[AM_SIZE_BUFFER];
};
