// Three filters that are an equaliser, or three resonances.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

class Vantor_EQ : public AM_AudioObject {
public:
    explicit Vantor_EQ(AM_AudioMan* owner);

    void reset() override;
    ProcessFunction getProcessFunction(globalData& globals) override;

private:
    struct Filters;

    static void filter(uint32_t first, uint32_t count, circuitModule& record, globalData& globals);
};
