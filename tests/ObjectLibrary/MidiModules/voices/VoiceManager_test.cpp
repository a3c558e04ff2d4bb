// Which voice plays which key, in every way of playing.
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "ObjectLibrary/MidiModules/voices/AM_VoiceManager.h"
#include "ObjectLibrary/MidiModules/voices/HxVoiceLogic.h"

#include <bit>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>

namespace VoiceManager_test {

using namespace AM_VoiceManager;
using testing::Each;
using testing::ElementsAre;

// Doubles as a key number, so a test that played key 0 could not tell it from silence. The tests
// here stay at 36 and above.
constexpr int silent = 0;

// Stands in for a sounding voice and remembers the key it was last started with, until it is
// stopped. The count of starts shows notes that are started again although the key at the end
// looks right.
class TestVoice : public AVoiceHandle {
public:
    using AVoiceHandle::AVoiceHandle;
    void noteOn(uint32_t, const Note& started, bool) override {
        playing = static_cast<int>(started.key);
        ++numStarts;
    }
    void noteOff(uint32_t) override { playing = silent; }

    int playing = silent;
    int numStarts = 0;
};

// Connects a Control to eight recording voices and to two logics. The polyphonic one is active at
// first and asks the unison one for the note priority, so both need their buffers before a test
// plays anything.
class VoiceManagerTest : public testing::Test {
protected:
    VoiceManagerTest() {
        std::vector<AVoiceHandle*> handles;
        for (uint32_t i = 0; i < maxVoices; ++i) {
            voices.push_back(std::make_unique<TestVoice>(i));
            handles.push_back(voices.back().get());
        }
        control.setVoices(handles);

        std::byte* state = nullptr;
        std::byte* parameters = parameterMemory;
        unison.assignBuffers(state, parameters, globals);
        poly.assignBuffers(state, parameters, globals);
        poly.setPriorityLogic(&unison);
        setReallocation(true);
        setPriority(NotePriority::last);
        control.setLogic(&poly);
    }

    // The parameter slot is a float, but it carries the bits of the integer. Storing
    // static_cast<float>(value) instead would give the logic a different number for anything but
    // 0.
    static void set(AM_AudioObject& logic, int32_t value) {
        logic.getParameterMemory()[0] = std::bit_cast<float>(value);
    }
    void setReallocation(bool on) { set(poly, on); }
    // The priority is written to the unison logic even when the polyphonic one plays, which gets
    // it through setPriorityLogic.
    void setPriority(NotePriority priority) { set(unison, static_cast<int32_t>(priority)); }

    void press(int key, int channel = 0) { control.noteOn(0, channel, key, 100); }
    // Falling back to a key that is still held waits for the end of the sample, so without
    // finishSample the voices would not show it yet.
    void release(int key, int channel = 0) {
        control.noteOff(0, channel, key);
        control.finishSample();
    }

    std::vector<int> playing() const {
        std::vector<int> keys;
        for (const auto& voice : voices)
            keys.push_back(voice->playing);
        return keys;
    }

    // Both logics take the address of the manager in their initialisers, so it has to be declared
    // before them.
    AM_AudioMan manager;
    globalData globals;
    alignas(AM_CACHE_LINE) std::byte parameterMemory[4 * AM_CACHE_LINE] = {};
    std::vector<std::unique_ptr<TestVoice>> voices;
    Control control;
    HxUnisonVoiceLogic unison{&manager};
    HxVoiceLogic poly{&manager};
};

TEST_F(VoiceManagerTest, NinthKeyStealsTheOldestStart) {
    for (int key = 60; key < 68; ++key)
        press(key);
    EXPECT_THAT(playing(), ElementsAre(60, 61, 62, 63, 64, 65, 66, 67));
    release(60);
    press(60);  // now the newest: 61 is the oldest
    // All eight voices are busy. Key 61 in voice 1 has the oldest start, since 60 was started
    // anew, so 70 lands in voice 1.
    press(70);
    EXPECT_THAT(playing(), ElementsAre(60, 70, 62, 63, 64, 65, 66, 67));
    release(61);  // stolen before: nothing stops
    EXPECT_THAT(playing(), ElementsAre(60, 70, 62, 63, 64, 65, 66, 67));
}

TEST_F(VoiceManagerTest, KeysReturnToTheirVoiceOnlyWhenReallocated) {
    for (const bool reallocates : {true, false}) {
        // Both rounds have to begin without held keys and with voice 0 next in turn, or the voice
        // numbers below would not hold.
        control.reset();
        setReallocation(reallocates);
        press(60);
        press(62);
        release(60);
        press(60);
        EXPECT_EQ(voices[0]->playing, reallocates ? 60 : silent);
        // Keys 60 and 62 took voices 0 and 1. Without reallocation the second 60 moves on to voice
        // 2, although voice 0 is free again.
        EXPECT_EQ(voices[2]->playing, reallocates ? silent : 60);
    }
}

TEST_F(VoiceManagerTest, OneNoteAtATimeFollowsThePriority) {
    struct Case {
        NotePriority priority;
        int afterPresses;  // 64, 60, 67
        int afterRelease;  // of the one that sounds
    };
    const Case cases[] = {
        {NotePriority::low, 60, 64},
        {NotePriority::last, 67, 60},
        {NotePriority::high, 67, 64},
    };
    for (const bool isUnison : {false, true}) {
        control.setLogic(isUnison ? static_cast<AVoiceLogic*>(&unison) : &poly);
        // A polyphonic logic with a single voice must choose its note just as unison does with all
        // of them.
        control.getLogic()->setNumVoices(isUnison ? maxVoices : 1);
        for (const Case& c : cases) {
            control.reset();
            setPriority(c.priority);
            for (const int key : {64, 60, 67})
                press(key);
            EXPECT_EQ(voices[0]->playing, c.afterPresses);
            // With low priority 60 sounds, and of 64 and 67 the lower one follows. With last, 67
            // gives way to 60, the newest still held. With high, 67 gives way to 64.
            release(c.afterPresses);
            EXPECT_EQ(voices[0]->playing, c.afterRelease);
            EXPECT_EQ(voices[7]->playing, isUnison ? c.afterRelease : silent);
        }
    }
}

// Of keys that go up together, none is heard again; what is still held is heard once.
TEST_F(VoiceManagerTest, OneNoteAtATimeFallsBackOnce) {
    for (const bool isUnison : {false, true}) {
        control.setLogic(isUnison ? static_cast<AVoiceLogic*>(&unison) : &poly);
        control.getLogic()->setNumVoices(isUnison ? maxVoices : 1);
        control.reset();
        for (const int key : {48, 72, 60})
            press(key);
        voices[0]->numStarts = 0;
        for (const int key : {60, 72})
            control.noteOff(10, 0, key);
        EXPECT_EQ(voices[0]->numStarts, 0);
        // This event settles the releases at 10 first: 48 is started as the only key left, then 64
        // takes over, which makes two starts.
        control.noteOn(20, 1, 64, 100);  // a later event comes behind it
        EXPECT_EQ(voices[0]->numStarts, 2);
        EXPECT_EQ(voices[0]->playing, 64);
        control.noteOff(30, 1, 64);
        // Both remaining keys go up at the same position, so 48 must not start for a moment after
        // 64 ends.
        control.noteOff(30, 0, 48);
        control.finishSample();
        EXPECT_EQ(voices[0]->numStarts, 2);
        EXPECT_EQ(voices[0]->playing, silent);
    }
}

TEST_F(VoiceManagerTest, AReleaseWithoutKeyOrChannelMeansAllThatMatch) {
    press(60, 0);
    press(64, 0);
    press(60, 3);
    press(67, 3);
    // -1 matches any channel here and any key below. Key 60 ends in voices 0 and 2, then channel 3
    // loses its 67, while 64 on channel 0 plays on.
    release(60, -1);
    EXPECT_THAT(playing(), ElementsAre(0, 64, 0, 67, 0, 0, 0, 0));
    release(-1, 3);
    EXPECT_THAT(playing(), ElementsAre(0, 64, 0, 0, 0, 0, 0, 0));
}

// Whatever is switched while keys are held: once all of them are up, nothing sounds.
TEST_F(VoiceManagerTest, NoNoteHangs) {
    // The standard fixes the sequence of this generator, so a failing round comes back in every
    // run.
    std::minstd_rand random(1);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    for (int round = 0; round < 200; ++round) {
        std::vector<int> held;
        for (int step = 0; step < 60; ++step) {
            // Half of the steps press a key, three in ten release one, one in ten changes the
            // number of voices and one in ten the logic. A release with nothing held switches the
            // logic too.
            const int action = below(10);
            if (action < 5) {
                held.push_back(36 + below(24));
                press(held.back());
            } else if (action < 8 && !held.empty()) {
                // Moves a random entry to the end, where it can be popped. The list has one entry
                // for each press, so a key pressed twice is also released twice.
                std::swap(held[below(static_cast<int>(held.size()))], held.back());
                release(held.back());
                held.pop_back();
            } else if (action == 8) {
                control.getLogic()->setNumVoices(1 + below(maxVoices));
            } else {
                control.setLogic(below(2) == 0 ? static_cast<AVoiceLogic*>(&unison) : &poly);
            }
            for (const auto& voice : voices)
                ASSERT_EQ(voice->isSounding(), voice->playing != silent);
        }
        for (const int key : held)
            release(key);
        // Rounds follow each other without a reset, so a note left over would disturb the next
        // ones. The assertion stops at the first such round.
        ASSERT_THAT(playing(), Each(silent)) << "round " << round;
        ASSERT_EQ(control.getNumNotes(), 0u);
    }
}

}  // namespace VoiceManager_test
