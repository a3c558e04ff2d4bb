// How fast values follow a player's pressure and expression.
#pragma once

#include "AudioModulesFrame/basics/AM_GlobalData.h"

#include <cmath>

// What the value gains with each lane value of a call that writes `numValues` of them. Unless the
// user has switched smoothing off, it never quite arrives, so that coarse steps melt together.
inline float getSmoothedStep(float distance, uint32_t numValues, const globalData& globals) {
    constexpr int32_t light = 1;
    constexpr int32_t smooth = 2;
    float share = 1.0f;  // of the distance, in this call
    if (globals.controllerSmoothing == light || globals.controllerSmoothing == smooth) {
        constexpr float nominalRate = 44100.0f;  // Hz
        share = std::exp(nominalRate * globals.secondsPerSample) *
                (globals.controllerSmoothing == smooth ? 0.025f : 0.2f);
    }
    return distance * share / static_cast<float>(numValues);
}
