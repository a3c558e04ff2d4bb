// What the sustain pedal and the merger of keys make of the notes that pass through them.
#include "ObjectLibrary/MidiModules/input/MIDINoteMerger.h"
#include "ObjectLibrary/MidiModules/input/MIDI_Hold.h"

#include <array>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>
#include <vector>

namespace MidiFilters_test {

using testing::ElementsAre;

constexpr int numChannels = 16;

// Plays into a module and listens behind it. Notes read as their key, note-offs as its negative,
// the marks around a release as 1000 and 2000.
class Player : public AM_MidiEventChain {
public:
    explicit Player(AM_AudioObject& module) : module_(module) { module.setNextMidiLink(this); }

    void press(int key, int channel = 0) { send(AMET_Note, channel, key, 100); }
    void release(int key, int channel = 0) { send(AMET_Note, channel, key, 0); }
    void movePedal(bool down, int channel = 0) { send(AMET_Sustain, channel, 64, down ? 64 : 63); }
    void silence(int channel = 0) { send(AMET_AllNotesOff, channel, 123, 0); }
    void send(int type, int channel, int field1, int field2) {
        module_.receiveValues(type, channel, static_cast<float>(field1), static_cast<float>(field2),
                              0);
    }

    void handleValues(int32_t type, int32_t id, float field1, float field2, uint32_t) override {
        const int key = static_cast<int>(field1);
        if (type == AMET_Note) {
            heard.push_back(field2 > 0.0f ? key : -key);
            if (key < 0)
                return;
            open[id][key] += field2 > 0.0f ? 1 : -1;
            numWrong += open[id][key] < 0;
        } else if (type == AMET_AllNotesOff) {
            open = {};
        } else {
            heard.push_back(type == AMET_ReleaseBegin ? 1000 : 2000);
        }
    }
    std::vector<int> takeHeard() { return std::exchange(heard, {}); }

    std::vector<int> heard;
    std::array<std::array<int, 128>, numChannels> open{};  // note-ons less note-offs
    int numWrong = 0;                                      // note-offs that end nothing

private:
    AM_AudioObject& module_;
};

TEST(NoteMerger, MakesOneNoteOfSeveralPresses) {
    Vantor_MIDINoteMerger merger(nullptr);
    Player player(merger);
    player.press(60);
    player.press(60);
    player.press(60, 1);
    player.release(60);
    player.release(60);
    player.release(60, 1);
    EXPECT_THAT(player.takeHeard(), ElementsAre(60, 60, -60, -60));

    player.press(60);
    player.press(60);
    player.send(AMET_Note, 0, -1, 0);  // releases everything on the channel
    player.press(60);
    EXPECT_THAT(player.takeHeard(), ElementsAre(60, 1, 60));
}

TEST(Hold, KeepsNotesWhileThePedalIsDown) {
    AM_MIDI_Hold hold(nullptr, AM_MIDI_Hold::Mode::monophonic);
    Player player(hold);
    player.movePedal(true);
    player.press(60);
    player.release(60);
    EXPECT_THAT(player.takeHeard(), ElementsAre(60));
    player.movePedal(false);
    EXPECT_THAT(player.takeHeard(), ElementsAre(1000, -60, 2000));

    // A key that is down again keeps what the pedal held of it.
    player.movePedal(true);
    player.press(60);
    player.release(60);
    player.press(60);
    player.movePedal(false);
    EXPECT_THAT(player.takeHeard(), ElementsAre(60, 60, 1000, 2000));
    player.release(60);
    EXPECT_THAT(player.takeHeard(), ElementsAre(-60, -60));
}

TEST(Hold, FollowsTheMasterChannel) {
    AM_MIDI_Hold hold(nullptr, AM_MIDI_Hold::Mode::polyphonic);
    Player player(hold);
    hold.setMasterChannel(true);
    player.movePedal(true);
    player.press(60, 3);
    player.press(64, 0);
    player.release(60, 3);
    player.release(64, 0);
    EXPECT_THAT(player.takeHeard(), ElementsAre(60, 64));
    hold.setMasterChannel(false);
    EXPECT_THAT(player.takeHeard(), ElementsAre(-60));
    player.movePedal(false);
    EXPECT_THAT(player.takeHeard(), ElementsAre(-64));
}

// Whatever is done, nothing ends that didn't begin, and nothing sounds on once keys and pedals are
// up.
TEST(Hold, LeavesNoNoteHanging) {
    std::minstd_rand random(1);
    const auto below = [&](int limit) { return static_cast<int>(random() % limit); };
    for (const auto mode : {AM_MIDI_Hold::Mode::polyphonic, AM_MIDI_Hold::Mode::monophonic}) {
        AM_MIDI_Hold hold(nullptr, mode);
        Player player(hold);
        bool hasMaster = false;
        for (int step = 0; step < 100'000; ++step) {
            const int channel = below(3);
            const int key = 60 + below(3);
            switch (below(40)) {
                case 0:
                    player.silence(channel);
                    break;
                case 1:
                    hold.setMasterChannel(hasMaster = !hasMaster);
                    break;
                case 2:
                    player.send(AMET_Note, below(2) ? -1 : channel, -1, 0);
                    break;
                default:
                    if (step % 3 == 0)
                        player.press(key, channel);
                    else if (step % 3 == 1)
                        player.release(key, channel);
                    else
                        player.movePedal(below(2) != 0, hasMaster ? 0 : channel);
            }
            if (step % 1000 != 999)
                continue;
            for (int c = 0; c < 3; ++c)
                player.movePedal(false, c);
            player.send(AMET_Note, -1, -1, 0);
            for (const auto& keys : player.open)
                ASSERT_THAT(keys, testing::Each(0)) << "step " << step;
        }
        EXPECT_EQ(player.numWrong, 0);
    }
}

}  // namespace MidiFilters_test
