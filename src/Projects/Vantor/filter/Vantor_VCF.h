// The filter and the amplifier: the mixer's signal through a nonlinear ladder, then shaped by the
// amplifier's envelope.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "Projects/Vantor/common/ParameterContainer.h"
#include "Projects/Vantor/common/VoiceSleep.h"
#include "Projects/Vantor/filter/Vantor_VCF_Parameters.h"

#include <array>
#include <atomic>

class Vantor_Mixer;

// One voice or, in the polyphonic edition, one per voice of the voice circuit, computed together.
class Vantor_VCF : public AM_AudioObject, private ParameterContainerOwner {
public:
    // The mixer, which may be missing, says how much of the filtered signal comes back.
    Vantor_VCF(AM_AudioMan* owner, std::string_view filterName, std::string_view amplifierName,
               const Vantor_Mixer* mixer, bool isPolyphonic);

    void* getParameterPointer(uint32_t index) override;
    uint32_t getParameterMemorySize() const override;
    uint32_t getStateMemorySize() const override;

    // Quality, sleepy mode and silence reach the audio thread with its next chunk.
    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void reset() override;

    ProcessFunction getProcessFunction(globalData& globals) override;
    GroupProcessFunction getGroupProcessFunction(globalData& globals) override;

private:
    struct Knobs;
    struct Voice;
    class Run;  // a voice within one call

    static void processVoice(uint32_t first, uint32_t count, circuitModule& record,
                             globalData& globals);
    static void processVoices(uint32_t first, uint32_t count, circuitModule* const* records,
                              globalData* const* globals, uint32_t numVoices);
    void* getContainerParameterPointer(const ParameterContainerModule& container,
                                       uint32_t index) override;

    const Vantor_Mixer* mixer_;
    const bool isPolyphonic_;
    const ParameterContainerModule* amplifier_;
    std::array<float, FilterParameter::graphSize> graph_ = {};

    std::atomic<uint32_t> numResets_{1};  // each voice compares it with its own
    std::atomic<bool> isHighQuality_{false};
    VoiceSleep sleep_;
};
