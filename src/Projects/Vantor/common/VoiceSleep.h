// When the voice of a monophonic instrument may save most of its work.
#pragma once

#include "Projects/Vantor/common/Vantor_Messages.h"

#include <atomic>

// In the sleepy mode it sleeps as soon as it has fallen silent, else once it has been for a while:
// the oscillators keep time, so nobody can tell.
// Each of its modules keeps one of these and passes it all messages, on any thread.
class VoiceSleep {
public:
    void receiveMessage(AM_Message message) {
        if (const auto* mode = message.as<AM_Message_SleepyMode>())
            isSleepy_ = mode->isSleepy;
        else if (const auto* voice = message.as<AM_Message_VoiceIdle>())
            idleness_ = voice->idleness;
    }
    void wake() { idleness_ = VoiceIdleness::sounding; }

    bool isAsleep() const {
        const VoiceIdleness idleness = idleness_.load(std::memory_order_relaxed);
        return idleness == VoiceIdleness::longSilent ||
               (idleness == VoiceIdleness::silent && isSleepy_.load(std::memory_order_relaxed));
    }

private:
    std::atomic<bool> isSleepy_{false};
    std::atomic<VoiceIdleness> idleness_{VoiceIdleness::sounding};
};
