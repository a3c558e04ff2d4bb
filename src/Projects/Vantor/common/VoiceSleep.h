// When the voice of a monophonic instrument may save most of its work.
#pragma once

#include "Projects/Vantor/common/Vantor_Messages.h"

#include <atomic>

// It sleeps as soon as it has fallen silent, but only in the sleepy mode: the filter of a sleeper
// loses touch with the oscillators, and the next note may begin with a thump or a tick.
// Each of its modules keeps one of these and passes it all messages, on any thread.
class VoiceSleep {
public:
    void receiveMessage(AM_Message message) {
        if (const auto* mode = message.as<AM_Message_SleepyMode>())
            isSleepy_ = mode->isSleepy;
        else if (const auto* voice = message.as<AM_Message_VoiceIdle>())
            isIdle_ = voice->isIdle;
    }
    void wake() { isIdle_ = false; }

    bool isAsleep() const {
        return isIdle_.load(std::memory_order_relaxed) && isSleepy_.load(std::memory_order_relaxed);
    }

private:
    std::atomic<bool> isSleepy_{false};
    std::atomic<bool> isIdle_{false};
};
