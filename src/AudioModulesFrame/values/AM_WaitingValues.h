// Values on their way to parameters that only the main thread may set.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"

#include <atomic>
#include <limits>
#include <map>
#include <span>

class AM_IParameterProvider;

// Each such parameter has one place, so nothing overflows: the newest value counts.
class AM_WaitingValues {
public:
    // Once, before anything is put.
    void makePlaces(std::span<const ParamInfo> table);

    // Any thread. False for a parameter that need not wait.
    bool put(AM_ParamIndex index, float value);
    // Main thread.
    void deliver(AM_IParameterProvider& parameters);

private:
    static constexpr float noValue = std::numeric_limits<float>::quiet_NaN();
    std::map<AM_ParamIndex, std::atomic<float>> places_;
};
