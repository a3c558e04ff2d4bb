// How little a voice does while nobody hears it.
#pragma once

#include "AudioModulesFrame/dsp/AM_Kernels.h"

#include <cstdint>

// A sleeping voice moves on for a few samples now and then and rests in between. So it costs next
// to nothing, and wakes up with filters that are settled.
class SleepRhythm {
public:
    // Once per call of the routine: whether the voice rests.
    AM_INLINE bool rests(bool isAsleep) {
        constexpr uint32_t callsPerMove = 8;
        if (!isAsleep) {
            numCalls_ = 0;
            return false;
        }
        return numCalls_++ % callsPerMove != 0;
    }

private:
    uint32_t numCalls_ = 0;  // since the voice fell asleep
};
