// Held and latched keys, and the one of them that sounds.
#include "ObjectLibrary/MidiModules/keys/KeyPriority.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <vector>

namespace Keyboard_test {

using testing::ElementsAre;

struct GateListener : IGateSubscriber {
    void gateStateChanged(bool gate) override { states.push_back(gate); }
    std::vector<bool> states;
};

TEST(Keyboard, CountsPressesOfEachKey) {
    AM_Keyboard keyboard;
    GateListener listener;
    keyboard.subscribeForGateStateChanges(&listener);
    keyboard.subscribeForGateStateChanges(&listener);

    keyboard.onKeyRelease(64);  // never pressed: no other key may suffer
    keyboard.onKeyDown(60, 100);
    keyboard.onKeyDown(60, 90);
    keyboard.onKeyRelease(64);
    EXPECT_EQ(keyboard.getNumKeysDown(), 1);
    keyboard.onKeyRelease(60);
    EXPECT_EQ(keyboard.getVelocityForKey(60), 90);
    keyboard.onKeyRelease(60);
    EXPECT_EQ(keyboard.getNumKeysDown(), 0);
    EXPECT_THAT(listener.states, ElementsAre(false, true, true, true, true, false));

    listener.states.clear();
    keyboard.unsubscribeFromGateStateChanges(&listener);
    keyboard.onKeyDown(60, 100);
    EXPECT_THAT(listener.states, testing::IsEmpty());
}

TEST(Keyboard, AnswersForHeldAndLatchedKeysTogether) {
    AM_LatchKeyboard keyboard;
    keyboard.onKeyDown(64, 80);
    keyboard.setLatchMode(true, true);
    keyboard.onKeyRelease(64);
    keyboard.onKeyDown(60, 100);

    EXPECT_EQ(keyboard.getNumKeysDown(), 2);
    EXPECT_EQ(keyboard.getLowestKey(), 60);
    EXPECT_EQ(keyboard.getHighestKey(), 64);
    EXPECT_EQ(keyboard.getNextKeyAbove(60), 64);
    EXPECT_EQ(keyboard.getNextKeyBelow(64), 60);
    EXPECT_EQ(keyboard.getNextKeyAbove(64), AM_Keyboard::none);
    EXPECT_EQ(keyboard.getVelocityForKey(64), 80);

    keyboard.setLatchMode(false, true);
    EXPECT_EQ(keyboard.getNumKeysDown(), 1);
    EXPECT_FALSE(keyboard.getLatchMode());
}

TEST(KeyPriority, ChoosesAmongHeldKeys) {
    AM_Keyboard keyboard;
    for (const int key : {60, 67, 64})
        keyboard.onKeyDown(key, 127);
    EXPECT_EQ(HighestNoteKeyPriority().getNote(keyboard), 67);
    EXPECT_EQ(LowestNotePriority().getNote(keyboard), 60);
    EXPECT_FLOAT_EQ(LowestNotePriority().getVelocity(keyboard), 1.0f);

    LastNotePriority last;
    last.noteOn(60, 0.5f);
    last.noteOn(64, 0.6f);
    last.noteOn(67, 0.7f);
    last.noteOff(64);  // didn't sound: nothing changes
    EXPECT_EQ(last.getNote(keyboard), AM_Keyboard::none);
    last.noteOff(67);
    EXPECT_EQ(last.getNote(keyboard), 60);
    EXPECT_FLOAT_EQ(last.getVelocity(keyboard), 0.5f);
    last.noteOff(60);
    EXPECT_EQ(last.getNote(keyboard), AM_Keyboard::none);

    // A long legato line over one held key doesn't push it out.
    last.noteOn(36, 1.0f);
    last.noteOn(60, 1.0f);
    for (int i = 0; i < 500; ++i) {
        last.noteOn(61 + i % 2, 1.0f);
        last.noteOff(i == 0 ? 60 : 61 + (i + 1) % 2);
    }
    last.noteOff(62);
    EXPECT_EQ(last.getNote(keyboard), 36);
}

}  // namespace Keyboard_test
