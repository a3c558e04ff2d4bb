// The tape machine: records the signal on a modelled tape and plays it back.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

#include <array>

class AM_Zavuve : public AM_AudioObject {
public:
    explicit AM_Zavuve(AM_AudioMan* owner);

    void* getParameterPointer(uint32_t index) override;
    void reset() override;
    ProcessFunction getProcessFunction(globalData& globals) override;

private:
    struct State;
    static constexpr uint32_t numMeters = 7;

    static void run(uint32_t first, uint32_t count, circuitModule& record, globalData& globals);

    void showMeters(const std::array<float, numMeters>& values);

    std::array<float, numMeters> meters_;  // written by the audio thread, read by any
};
