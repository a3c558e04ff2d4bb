// Walks through the keys that are held, one with each tick of the clock.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

class AM_LatchKeyboard;

// Plays nothing itself: the keyboard logic calls it on each tick, and takes the key it has come to.
// A new direction counts from the next turning point on. Audio thread, unless noted.
class Vantor_Arpeggiator : public AM_AudioObject {
public:
    explicit Vantor_Arpeggiator(AM_AudioMan* owner);

    // The keyboard outlives the arpeggiator's last tick.
    void setKeyboard(AM_LatchKeyboard* keyboard) { keyboard_ = keyboard; }

    // Switched on, or switched off but not yet stopped.
    bool isRunning() { return getStatus() != Status::off || appliedStatus_ != Status::off; }
    bool isSwitchedOff() { return getStatus() == Status::off; }
    bool isLatching();

    void onClockTick();
    int getCurrentKey() const { return currentKey_; }
    // The next tick begins with the lowest key.
    void restart() { currentKey_ = 0; }
    void stop() { appliedStatus_ = Status::off; }
    // Sets "Status" and "Latch Mode".
    void switchOff();
    // Whether the latch was let go since the last call.
    bool takeLatchReleased();

    // Any thread.
    void setParameter(uint32_t index, float value) override;

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void handleRequest(uint32_t request, int32_t value) override;
    void reset() override { restart(); }

private:
    enum class Status : int32_t { upDown, off, up };

    Status getStatus();
    void startAtLowestKey();
    void takeOverStatus();
    int findNextKey() const;
    void walkUpAndDown();
    void walkUp();
    void moveTo(int key);
    void setLatchMode(bool latches);

    AM_LatchKeyboard* keyboard_ = nullptr;
    Status appliedStatus_ = Status::off;
    bool comesWithProject_ = false;  // and wasn't switched since
    bool walksUp_ = true;
    int currentKey_ = 0;
    bool latchReleased_ = false;
};
