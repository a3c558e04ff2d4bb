// Where the voices stand.
#include "Projects/Vantor/routing/AM_StereoPan.h"

#include "AudioModulesFrame/modules/AM_ParaMod.h"
#include "support/EffectPlayer.h"

#include <gtest/gtest.h>

namespace AM_StereoPan_test {

using Player = EffectPlayer<AM_StereoPan>;

// Voice n plays key 60 + n on channel 2.
class Notes : public iProcessableParamVoiceManager {
public:
    bool getChannelAndNote(int32_t voice, int32_t& channel, int32_t& key, bool& active) override {
        channel = 2;
        key = 60 + voice;
        active = true;
        return true;
    }
};

TEST(StereoPan, EveryVoiceHasItsPlace) {
    Player player(48000.0, 3, 3u);
    player.feed([](uint64_t) { return 1.0f; });
    player.set("Pan1", -100);
    player.set("Pan3", 50);
    player.harness.render(0.1);
    const double centre = std::sqrt(0.5);
    const double places[3][2] = {{1, 0}, {centre, centre}, {0.3827, 0.9239}};
    for (uint32_t voice = 0; voice < 3; ++voice) {
        EXPECT_NEAR(player.left(voice).back(), places[voice][0], 1e-4);
        EXPECT_NEAR(player.right(voice).back(), places[voice][1], 1e-4);
    }
    EXPECT_LT(Measure::roughness(player.left(0)), 0.01) << "it glides there";
}

TEST(StereoPan, FollowsTheExpressionsOfItsNote) {
    Player player(48000.0, 2, 2u);
    Notes notes;
    player.effect.setVoiceInfoProvider(&notes);
    player.feed([](uint64_t) { return 1.0f; });
    const auto send = [&](int32_t type, int32_t key, double value) {
        player.effect.handleEvent(
            {.type = type, .noteNumber = key, .channel = 2, .noteID = 77, .value = value}, 0);
    };
    player.set("Pan2", 50);
    const struct {
        double pan;
        double volume;
        double left;
        double right;
    } cases[] = {{1.0, 1.0, 0, 1},
                 {0.0, 0.5, 0.5, 0},
                 {0.75, 2.0, 2 * std::cos(1.75 * std::numbers::pi / 4),
                  2 * std::sin(1.75 * std::numbers::pi / 4)}};
    for (const auto& [pan, volume, left, right] : cases) {
        send(AMET_NotePan, 61, pan);
        send(AMET_NoteVolume, 61, volume);
        player.harness.render(0.1);
        EXPECT_NEAR(player.left(1).back(), left, 1e-4);
        EXPECT_NEAR(player.right(1).back(), right, 1e-4);
        EXPECT_NEAR(player.left(0).back(), std::sqrt(0.5), 1e-4) << "another note";
    }
    send(AMET_NoteVolume, 61, std::numeric_limits<double>::quiet_NaN());
    player.harness.render(0.1);
    EXPECT_TRUE(Measure::isFinite(player.left(1)));

    player.effect.handleEvent(AM_MidiEvent::make(AMET_Note, 2, 61, 0, 0), 0);
    player.effect.handleGateEvent({.voice = 1, .state = 1, .note = 61, .channel = 2},
                                  player.harness.getGlobals());
    player.set("Pan2", 0);
    player.harness.render(0.1);
    EXPECT_NEAR(player.left(1).back(), std::sqrt(0.5), 1e-4) << "the next note on that key";
}

}  // namespace AM_StereoPan_test
