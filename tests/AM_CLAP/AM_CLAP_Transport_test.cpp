// What the engine's clock is told of the host's transport.
#include "AM_CLAP/AM_CLAP_Transport.h"

#include "Projects/Vantor/editions/Vantor1_AudioMan.h"

#include <gtest/gtest.h>

namespace AM_CLAP_Transport_test {

// Hands transport reports to the adapter and reads from the engine's global data what arrived
// there. The members depend on their order: the engine comes first, engaging it yields the
// globals, and the adapter is built on the engaged engine. The constructor then fills one report
// that the tests vary: tempo 90, 7/8 time, and beat 16.25 in a bar that began at 14. startBlock
// takes a report at once, while changeWithinBlock holds it for the next block.
class Transport : public testing::Test {
protected:
    Transport() {
        globals.setSampleRate(48000.0);
        report.flags = Clap::HasTempo | Clap::HasBeats | Clap::HasTimeSignature;
        report.tempo = 90.0;
        report.numerator = 7;
        report.denominator = 8;
        // Beats travel as fixed-point integers, scaled by beatFactor.
        report.songBeats = static_cast<int64_t>(16.25 * Clap::beatFactor);
        report.barStart = static_cast<int64_t>(14 * Clap::beatFactor);
    }

    static globalData& engage(AM_AudioMan& engine) {
        engine.engage();
        return *engine.getGlobalData();
    }

    Vantor1_AudioMan engine{pluginCode("Xk_1")};
    globalData& globals = engage(engine);
    AM_CLAP_Transport transport{engine};
    Clap::TransportEvent report{};
};

TEST_F(Transport, IsTakenOverWithEveryBlock) {
    transport.startBlock(nullptr);
    // Without a report the clock falls back to a tempo of 110 and four quarters per bar.
    EXPECT_EQ(globals.tempo, 110.0);
    EXPECT_EQ(globals.quartersPerBar, 4.0f);

    report.flags |= Clap::IsPlaying | Clap::IsLooping;
    report.loopEndBeats = static_cast<int64_t>(28 * Clap::beatFactor);
    transport.startBlock(&report);
    EXPECT_EQ(globals.tempo, 90.0);
    // Seven eighths make 7 * 4 / 8 = 3.5 quarters.
    EXPECT_EQ(globals.quartersPerBar, 3.5f);
    EXPECT_EQ(globals.currentQuarter, 16.25);
    EXPECT_EQ(globals.barStart, 14.0);
    EXPECT_TRUE(globals.playing && globals.playingChanged);
    EXPECT_TRUE(globals.loopActive);
    EXPECT_EQ(globals.loopEnd, 28.0);

    // The flags for tempo and time signature are gone, so the zeros below must not be used, least
    // of all as a divisor. The defaults apply again.
    report.flags = Clap::HasBeats;
    report.tempo = 0.0;
    report.denominator = 0;
    transport.startBlock(&report);
    EXPECT_FALSE(globals.playing || globals.loopActive);
    EXPECT_EQ(globals.tempo, 110.0);
    EXPECT_EQ(globals.quartersPerBar, 4.0f);

    report.flags = Clap::IsPlaying;  // without a position
    transport.startBlock(&report);
    EXPECT_TRUE(globals.playing);
    transport.startBlock(nullptr);
    EXPECT_FALSE(globals.playing);
}

// Some hosts report changes as events alone.
TEST_F(Transport, FollowsChangesWithinABlock) {
    report.flags |= Clap::IsPlaying;
    transport.startBlock(nullptr);
    // At 48000 Hz, 32000 frames last two thirds of a second, which is one quarter at tempo 90. The
    // next block must therefore start at 16.25 + 1 = 17.25.
    transport.changeWithinBlock(report, 32000);  // one quarter before the block's end
    EXPECT_FALSE(globals.playing);
    transport.startBlock(nullptr);
    EXPECT_TRUE(globals.playing);
    EXPECT_NEAR(globals.currentQuarter, 17.25, 1e-9);
    // Once a change has come as an event, a block without a report keeps the tempo instead of
    // returning to 110.
    transport.startBlock(nullptr);
    EXPECT_EQ(globals.tempo, 90.0);
}

}  // namespace AM_CLAP_Transport_test
