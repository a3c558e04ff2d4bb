// The wavefolder among the effects: it drives a signal until its peaks fold back, up to six times.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <atomic>

// An envelope can move the folds. Vantor_WaveFolderEnv runs it early in the instrument's order, so
// that others hear it too; what it hasn't run, the wavefolder runs itself.
class Vantor_Wavefolder : public AM_AudioObject {
public:
    explicit Vantor_Wavefolder(AM_AudioMan* owner);

    // The lanes that open the envelope, 0 for none. Before rendering.
    void setSources(int32_t gate, int32_t trigger);
    // Audio thread: runs the envelope for these sub-blocks and writes its values. It goes on while
    // the wavefolder is off, and through a reset of the wavefolder alone.
    void runEnvelope(uint32_t first, uint32_t count, const globalData& globals, float* values);
    void resetEnvelope();

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void reset() override;
    ProcessFunction getProcessFunction(globalData& globals) override;

private:
    struct Envelope;
    struct State;

    static void fold(uint32_t first, uint32_t count, circuitModule& record, globalData& globals);

    int32_t gateLane_ = 0;
    int32_t triggerLane_ = 0;
    std::atomic<bool> isHighQuality_{false};
};
