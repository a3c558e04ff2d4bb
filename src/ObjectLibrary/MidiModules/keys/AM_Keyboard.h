// The table of held keys, and the one that can latch them.
#pragma once

#include "ObjectLibrary/MidiModules/keys/GatePublisher.h"

#include <array>
#include <cstdint>

// Which keys are down, and how hard they were struck. Audio thread only. After every change it
// publishes whether any key is down.
class AM_Keyboard : public IGatePublisher {
public:
    static constexpr int numNotes = 128;
    static constexpr int none = -1;

    void subscribeForGateStateChanges(IGateSubscriber* subscriber) override;
    void unsubscribeFromGateStateChanges(IGateSubscriber* subscriber) override;

    // A key pressed twice stays down until it was released twice; a release without a press is
    // ignored. The velocity is 1 to 127.
    void onKeyDown(int note, int velocity);
    void onKeyRelease(int note);

    virtual void releaseAll();
    void clear();

    // A note, or none.
    virtual int getLowestKey() const;
    virtual int getHighestKey() const;
    virtual int getNextKeyAbove(int note) const;
    virtual int getNextKeyBelow(int note) const;
    static constexpr int getMaxNote() { return numNotes - 1; }

    // 0 when the key is up.
    virtual int getVelocityForKey(int note) const;
    virtual int getNumKeysDown() const;
    bool isKeyDown(int note) const;

private:
    void publish() { publisher_.publishGateState(getNumKeysDown() != 0); }

    std::array<uint8_t, numNotes> velocities_{};  // 0: the key is up
    std::array<uint16_t, numNotes> presses_{};
    int numKeysDown_ = 0;
    GatePublisher publisher_;
};

// A keyboard whose keys can stay down after they were released, for the arpeggiator. Its queries
// answer for held and latched keys together.
class AM_LatchKeyboard : public AM_Keyboard {
public:
    void releaseAll() override;
    int getLowestKey() const override;
    int getHighestKey() const override;
    int getNextKeyAbove(int note) const override;
    int getNextKeyBelow(int note) const override;
    int getVelocityForKey(int note) const override;
    int getNumKeysDown() const override;

    // Only while latch mode and hold are both on.
    void latchKey(int note, int velocity);

    // Switching on with hold latches what is down; switching off lets go of all latched keys.
    void setLatchMode(bool mode, bool hold);
    void setHold(bool hold) { hold_ = hold; }
    bool getLatchMode() const { return latchMode_; }
    void clearLatched() { latched_.clear(); }
    int getNumLatchedKeys() const { return latched_.getNumKeysDown(); }
    int getNumHeldKeys() const { return AM_Keyboard::getNumKeysDown(); }

private:
    AM_Keyboard latched_;
    bool hold_ = false;
    bool latchMode_ = false;
};
