// The modulation matrix: one source, shaped and scaled, moves one parameter.
#pragma once

#include "AudioModulesFrame/modules/AM_ParameterProcessor.h"

#include <array>

class AM_ModMatrix : public AM_ParameterProcessor {
public:
    AM_ModMatrix(AM_AudioMan* owner, std::string_view name, AM_ParameterProcessor* previous);

    uint32_t getNumSlots() const override { return 1; }
    int32_t getSlotTarget(uint32_t slot) const override;

    // A note that starts on a voice triggers that voice's sample-and-hold and slew limiter.
    void handleGateValues(uint32_t voice, int32_t state, float value, float secondValue,
                          globalData& globals) override;

protected:
    void prepareSlots(const globalData& globals) override;
    void compileSlot(uint32_t slot, const globalData& globals, ModulationStep& step) override;

private:
    // What one voice remembers between two runs. On a cache line of its own, since the voices
    // render on several threads.
    struct alignas(AM_CACHE_LINE) VoiceState {
        bool triggered = true;
        bool waitingForHigh = false;  // after a sample, until the trigger lane exceeds 0.2
        float previousTrigger = 0.0f;
        float heldValue = 0.0f;
        float slewedValue = 1e-10f;
        float randomValue = 0.0f;
        uint64_t randomState = 0;

        // Whether a trigger has come since the last run; `lane` is the trigger lane's value.
        bool takeTrigger(float lane);
        float nextRandom();  // -1 to 1
    };

    static float computeSlot(const ModulationStep& step, const ModulationRun& run,
                             const float* settings, float base);

    std::array<ParamInfo, 11> descriptors_;  // their names contain the module's
    std::array<VoiceState, maxModulationInstances> voices_;
    std::array<float, 3> slewCoefficients_{};  // fast, smooth, slow
    float slewSampleRate_ = 0.0f;
};
