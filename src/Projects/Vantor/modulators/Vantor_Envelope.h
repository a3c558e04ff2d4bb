// The envelopes of filter and amplifier, charged and discharged like the capacitor of a circuit.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <array>

// Runs at lane rate, on the thread that renders the voice; its level is a modulation source.
class Vantor_Envelope : public AM_AudioObject {
public:
    // Values of the parameter "Mode": what the key does.
    enum class Mode : int32_t { gated, oneShot, piano };

    // The envelope of an amplifier also reports when its voice has fallen silent.
    Vantor_Envelope(AM_AudioMan* owner, std::string_view name, bool isForAmplifier);

    // --- Set-up, before the modules are initialized

    // The lanes of gate, trigger and velocity, 0 or below for none. Without gate or trigger the
    // envelope stays silent; without velocity all notes are equally loud.
    void setSources(int32_t gate, int32_t trigger, int32_t velocity);
    // By how much the three are delayed.
    void setInputDelay(float milliseconds) { inputDelay_ = milliseconds; }
    // How the silence of a released voice is reported: each change as AM_Message_VoiceIdle to all
    // modules, or by ending the voice. `threshold` is the level below which it is silent.
    enum class SilenceReport { broadcast, endsVoice };
    void setSilenceReport(SilenceReport report, float threshold);

    uint32_t getStateMemorySize() const override;
    void getModSourceName(uint32_t index, ModSourceName& out) override;
    void reinitialize(globalData& globals) override { globals_ = &globals; }
    void initialize() override;
    void reset() override;
    ProcessFunction getProcessFunction(globalData& globals) override;

private:
    // How far the parts of a voice's circuit are off, as a share of their nominal values.
    struct Tolerances {
        float attack = 0.0f;
        float decay = 0.0f;
        float sustain = 0.0f;
        float release = 0.0f;
        float maximum = 0.0f;
    };
    struct Voice;
    template <Mode mode>
    class Run;

    template <Mode mode>
    static void render(uint32_t first, uint32_t count, circuitModule& record, globalData& globals);
    void drawTolerances();
    void reportSilence(Voice& voice, uint32_t numSubBlocks, circuitModule& record);

    const bool isForAmplifier_;
    int32_t gateLane_ = 0;
    int32_t triggerLane_ = 0;
    int32_t velocityLane_ = 0;
    float inputDelay_ = 0.0f;  // milliseconds
    SilenceReport silenceReport_ = SilenceReport::broadcast;
    float silenceThreshold_ = 1e-6f;
    std::array<Tolerances, 8> tolerances_;
    const globalData* globals_ = nullptr;
};
