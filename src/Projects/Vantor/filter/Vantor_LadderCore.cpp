#include "Projects/Vantor/filter/Vantor_LadderCore.h"

#include "Projects/Vantor/filter/Vantor_LadderCore_Alone.h"

#include <cmath>
#include <numbers>

uint32_t LadderCore::run(LadderModel model, const LadderVoice* voices, uint32_t numVoices,
                         uint32_t numPositions, uint32_t factor) {
    const auto routine = processorHasAVX2() ? LadderAVX2::run : runVoices;
    return routine(model, voices, numVoices, numPositions, factor);
}

uint32_t LadderCore::runAlone(LadderModel model, const LadderVoice& voice, uint32_t numPositions,
                              uint32_t factor) {
    if (model != LadderModel::single)
        return run(model, &voice, 1, numPositions, factor);
    const auto routine = processorHasAVX2() ? LadderAVX2::runAlone : runVoiceAlone;
    return routine(voice, numPositions, factor);
}

// Something that isn't finite in the others reaches these at once.
bool isFinite(const LadderMemory<float>& memory) {
    float sum = memory.outputs[1] + memory.feedback + memory.pitch + memory.dc + memory.shelf;
    for (const float integrator : memory.integrators)
        sum += integrator;
    return std::isfinite(sum);
}

LadderCircuit<float> makeLadderCircuit(const LadderParts& parts) {
    constexpr double lowestCutoffInExponents = -5.623;  // of the pitch 69 at the nominal rate
    constexpr double nominalRate = 352800.0;
    const double rate = double{parts.sampleRate} * parts.factor;
    const auto share = [](double cutoff, double atRate) {
        const double g = std::tan(std::numbers::pi * cutoff / atRate);
        return static_cast<float>(g / (1.0 + g));
    };
    const double ratio = std::exp2(double{parts.ratio});
    const double drive = ratio * std::exp2(double{parts.ratio} + double{parts.loopRatio});
    const double stageGain = parts.stageGain;
    const double gainOfStages =
        parts.model == LadderModel::coupled ? 1.0 : stageGain * stageGain * stageGain;
    const double pitchOffset = 12.0 * std::log2(nominalRate / rate) - 69.0;

    LadderCircuit<float> circuit;
    circuit.inputGain = static_cast<float>(8.0 / ratio);
    circuit.mixerFeedbackGain = static_cast<float>(1.0 / ratio);
    circuit.stageGain = parts.stageGain;
    circuit.outputGain = static_cast<float>(ratio / gainOfStages);
    circuit.saturationDrive = static_cast<float>(drive);
    circuit.saturationGain = static_cast<float>(1.0 / drive);
    circuit.saturationBias = 0.01f * parts.loopBias;
    circuit.saturatedBias = std::tanh(circuit.saturationBias);
    circuit.modulationScale = parts.modulationScale;
    circuit.exponentOffset =
        static_cast<float>(0.6900005 * pitchOffset / 12.0 + lowestCutoffInExponents);
    circuit.exponentLimit = parts.isHighQuality ? -1.08f : -0.5f;
    circuit.correctorShift = parts.correctorShift;
    circuit.corrector = static_cast<float>(0.0001 * parts.correctorAmount / ratio);
    circuit.feedbackShare = share(parts.loopCutoff, rate);
    circuit.pitchShare = share(2000.0, rate);
    circuit.dcShare = share(2.0, rate);
    circuit.shelfShare = share(2.0 * parts.shelfCutoff, rate);
    circuit.shelfMix = 0.01f * parts.shelfMix;
    return circuit;
}
