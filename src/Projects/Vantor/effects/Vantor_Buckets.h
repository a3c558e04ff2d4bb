// The delay among the effects, built like an analogue one: the time sets the clock of a line of
// buckets, and with it how bright and how clean the echoes are.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <atomic>

class Vantor_Buckets : public AM_AudioObject {
public:
    explicit Vantor_Buckets(AM_AudioMan* owner);

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    uint32_t getStateMemorySize() const override;
    void initialize() override;
    void reset() override;
    ProcessFunction getProcessFunction(globalData& globals) override;

private:
    struct State;

    static void delay(uint32_t first, uint32_t count, circuitModule& record, globalData& globals);

    std::atomic<bool> isHighQuality_{false};
};
