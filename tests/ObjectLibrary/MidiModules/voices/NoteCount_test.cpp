// When hosts are told that a note has ended.
#include "ObjectLibrary/MidiModules/voices/NoteCount.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <map>
#include <vector>

namespace NoteCount_test {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;
using testing::UnorderedElementsAre;

using ChannelAndKey = std::pair<int32_t, int32_t>;

struct Voices : iNoteCountOperator {
    uint32_t countSoundingVoices(int32_t channel, int32_t key) override {
        return sounding[{channel, key}];
    }
    void noteEnded(int32_t channel, int32_t key) override { ended.emplace_back(channel, key); }

    std::map<ChannelAndKey, uint32_t> sounding;
    std::vector<ChannelAndKey> ended;
};

TEST(NoteCount, ReportsAKeyOnceItsLastVoiceHasEnded) {
    Voices voices;
    AM_MultiChannelMIDI_NoteCount count(voices);
    const auto send = [&](int channel, float key, float velocity) {
        count.countNoteEvent(AM_MidiEvent::make(AMET_Note, channel, key, velocity, 0));
        count.update();
    };

    voices.sounding[{2, 60}] = 1;
    send(2, 60, 100);
    send(2, 60, 100);
    send(2, 60, 0);  // one of two presses is up, and one voice plays on
    EXPECT_THAT(voices.ended, IsEmpty());
    send(2, 60, 0);  // rings out
    EXPECT_THAT(voices.ended, IsEmpty());
    voices.sounding.clear();
    count.update();
    count.update();
    EXPECT_THAT(voices.ended, ElementsAre(Pair(2, 60)));

    send(2, 60, 0);  // a stray release
    EXPECT_EQ(voices.ended.size(), 1u);

    voices.ended.clear();
    send(0, 50, 100);
    send(1, 51, 100);
    send(-1, -1, 0);  // all keys of all channels
    EXPECT_THAT(voices.ended, UnorderedElementsAre(Pair(0, 50), Pair(1, 51)));

    // Without note-offs, and those that follow after all are stray ones.
    voices.ended.clear();
    send(0, 50, 100);
    count.releaseAll();
    send(0, 50, 0);
    send(0, 50, 0);
    EXPECT_THAT(voices.ended, ElementsAre(Pair(0, 50)));
}

}  // namespace NoteCount_test
