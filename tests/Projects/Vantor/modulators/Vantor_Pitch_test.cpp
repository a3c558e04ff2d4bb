// The way of a pitch from the key to the oscillators.
#include "Projects/Vantor/modulators/Vantor_Pitch.h"

#include "ObjectLibrary/MidiModules/voices/BufferedVoiceCircuit.h"
#include "support/RenderHarness.h"

#include <cmath>
#include <gtest/gtest.h>

namespace Vantor_Pitch_test {

// Follows a key through Vantor_Glide and Vantor_Pitch and reads the result as a note number. Both
// modules work on the harness's plain key lane, and the pitch module also reads the pitch wheel
// lane. Tests queue notes, set the modules' parameters or the wheel, render, and ask noteAt for
// the note at a given time.
constexpr double rate = 48000.0;
constexpr double valuesPerSecond = rate / 4.0;

struct Player {
    Player() : glide(harness.add<Vantor_Glide>()), pitch(harness.add<Vantor_Pitch>()) {
        glide.setKeyLane(RenderHarness::plainKeyLane);
        pitch.setLanes(RenderHarness::plainKeyLane, RenderHarness::pitchWheelLane);
        harness.start();
        harness.setVoiceInfo(voice);
    }
    // The note that the oscillators hear.
    double noteAt(double seconds) const {
        const auto& lane = harness.getLane(static_cast<int32_t>(pitch.getFirstSource()));
        // The lane holds (note + 24) / 64 - 1, so 0.125 is note 48 and 0.5 is note 72.
        return 64.0 * (1.0 + lane.at(static_cast<size_t>(seconds * valuesPerSecond))) - 24.0;
    }

    // The chord test changes activeGroups after the constructor has handed this to the harness.
    VoiceInfo voice{.activeGroups = 1};
    RenderHarness harness{rate};
    Vantor_Glide& glide;
    Vantor_Pitch& pitch;
};

TEST(Pitch, GlidesEvenlyAndArrives) {
    Player player;
    player.harness.play(
        {{.start = 0.0, .length = 0.1, .key = 48}, {.start = 0.1, .length = 0.9, .key = 72}});
    player.harness.set(player.glide, "Amt", 50);
    player.harness.render(3.0);
    EXPECT_NEAR(player.noteAt(0.001), 48.0, 1e-4);  // the first note has nowhere to come from
    const double speed = (player.noteAt(0.3) - player.noteAt(0.2)) / 0.1;
    EXPECT_GT(speed, 10.0);
    // An even glide is as fast early as late. This also needs it to be still under way at 0.3
    // seconds.
    EXPECT_NEAR((player.noteAt(0.2) - player.noteAt(0.12)) / 0.08, speed, 0.01 * speed);
    // At more than 10 semitones a second, the 24 semitones take less than 2.4 seconds.
    EXPECT_NEAR(player.noteAt(2.9), 72.0, 1e-3);
    for (double time = 0.1; time < 2.9; time += 0.001)
        ASSERT_LT(player.noteAt(time), 72.0001);
}

TEST(Pitch, JumpsWithoutGlideAndInChords) {
    for (const bool isChord : {false, true}) {
        Player player;
        player.voice.activeGroups = isChord ? 8 : 1;
        // The chord has the longest glide set and must jump all the same; the single note jumps
        // because its glide is 0.
        player.harness.set(player.glide, "Amt", isChord ? 100 : 0);
        player.harness.play(
            {{.start = 0.0, .length = 0.1, .key = 48}, {.start = 0.1, .length = 0.9, .key = 72}});
        player.harness.render(0.3);
        EXPECT_NEAR(player.noteAt(0.0999), 48.0, 1e-4);
        EXPECT_NEAR(player.noteAt(0.1003), 72.0, 1e-3);
    }
}

TEST(Pitch, BendsByTheWheelsRangesAndTunesSmoothly) {
    const struct {
        // The range of 25 stands for 36 semitones upwards, while 7 downwards is just 7. Half the
        // wheel gives half the bend.
        float wheel;
        double bend;
    } cases[] = {{1.0f, 36.0}, {0.5f, 18.0}, {-1.0f, -7.0}, {0.0f, 0.0}};
    Player player;
    player.harness.set(player.pitch, "PWRng+", 25);
    player.harness.set(player.pitch, "PWRng-", 7);
    player.harness.play({{.start = 0.0, .length = 9.0, .key = 60}});
    double time = 0.0;
    for (const auto& [wheel, bend] : cases) {
        player.harness.setLane(RenderHarness::pitchWheelLane, wheel);
        player.harness.render(0.01);
        EXPECT_NEAR(player.noteAt(time + 0.005), 60.0 + bend, 1e-3);
        time += 480.0 / rate;
        // Rendering goes by whole chunks of 64 samples, so 480 samples become 512. Rounding up
        // keeps the time in step with the recording.
        time = std::ceil(time * rate / 64.0) * 64.0 / rate;
    }
    player.harness.set(player.pitch, "Tune", 8);
    player.harness.render(64.0 / rate);
    // The 16 values of a chunk share the way to the new tuning: the first has 8 / 16 of a
    // semitone, the last all 8. The added half keeps the truncated index on the value that is
    // meant.
    EXPECT_NEAR(player.noteAt(time + 0.5 / valuesPerSecond), 60.5, 1e-3);
    EXPECT_NEAR(player.noteAt(time + 15.5 / valuesPerSecond), 68.0, 1e-3);
}

}  // namespace Vantor_Pitch_test
