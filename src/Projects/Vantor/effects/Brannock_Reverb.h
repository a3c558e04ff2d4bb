// The reverb among the effects: a plate whose two outputs can be placed between left and right.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

class Brannock_Reverb : public AM_AudioObject {
public:
    explicit Brannock_Reverb(AM_AudioMan* owner);

    uint32_t getStateMemorySize() const override;
    void initialize() override;
    void reset() override;
    ProcessFunction getProcessFunction(globalData& globals) override;

private:
    struct State;

    static void reverberate(uint32_t first, uint32_t count, circuitModule& record,
                            globalData& globals);
};
