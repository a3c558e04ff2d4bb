// The last effect: it sets level and width, shapes attacks and keeps the output below full scale.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

class Vantor_Conditioner : public AM_AudioObject {
public:
    explicit Vantor_Conditioner(AM_AudioMan* owner);

    void* getParameterPointer(uint32_t index) override;
    void reset() override;
    ProcessFunction getProcessFunction(globalData& globals) override;

private:
    struct State;

    static void condition(uint32_t first, uint32_t count, circuitModule& record,
                          globalData& globals);

    float clippedShare_ = 0.0f;  // written by the audio thread, read by any
};
