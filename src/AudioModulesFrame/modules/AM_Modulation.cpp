// Applies compiled modulation to the parameters of a module that is about to run.
#include "AudioModulesFrame/modules/AM_Modulation.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/modules/AM_ParameterProcessor.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

// Processors may modulate each other, in a circle too.
constexpr uint32_t maxNesting = 4;

void apply(const ModulationList& modulation, const ModulationRun& run, float* parameters,
           uint32_t nesting);

float computeAmount(const ModulationStep& step, const ModulationRun& run, float base,
                    uint32_t nesting) {
    const AM_ParameterProcessor& processor = *step.processor;
    const float* const settings = processor.getParameterMemory();
    if (processor.getModulation().count == 0 || nesting == maxNesting)
        return step.compute(step, run, settings, base);

    std::array<float, AM_ParameterProcessor::maxSettings> modulated;
    std::copy_n(settings, processor.getParameterMemorySize() / sizeof(float), modulated.begin());
    apply(processor.getModulation(), run, modulated.data(), nesting + 1);
    return step.compute(step, run, modulated.data(), base);
}

void traceNaN(const ModulationStep& step, const ModulationRun& run, float base, float result) {
    AM_STD::trace("isnan %s AM_ModMatrix::performSlot %s %s %d %d %f -> %f",
                  step.processor->getName(), step.processor->getTargetModule(step.slot)->getName(),
                  step.processor->getTargetDescriptor(step.slot)->longName, step.slot, run.position,
                  base, result);
}

void apply(const ModulationList& modulation, const ModulationRun& run, float* parameters,
           uint32_t nesting) {
    for (uint32_t i = 0; i < modulation.count; ++i) {
        const ModulationStep& step = modulation.steps[i];
        float& target = parameters[step.word];
        float result = target + computeAmount(step, run, target, nesting);
        if (step.clamps)
            result = std::clamp(result, step.minimum, step.maximum);
        if (std::isnan(result))
            traceNaN(step, run, target, result);
        else
            target = result;
    }
}

}  // namespace

void applyModulation(const ModulationList& modulation, const ModulationRun& run,
                     float* parameters) {
    apply(modulation, run, parameters, 0);
}
