// What the product's modules tell each other.
#pragma once

#include "AudioModulesFrame/basics/AM_Message.h"

using AM_Message_LFOWrapped = AM_Notice<81>;
// An offset to the modules' quality levels.
struct AM_Message_GlobalQuality {
    static constexpr uint32_t number = 193;
    int32_t quality;
};
struct AM_Message_SleepyMode {
    static constexpr uint32_t number = 194;
    bool isSleepy;
};
struct AM_Message_VoiceIdle {
    static constexpr uint32_t number = 195;
    bool isIdle;
};
