// Noise, sample and hold, and the mod wheel.
#include "Projects/Vantor/modulators/Vantor_GlobalMod.h"

#include "Projects/Vantor/modulators/Vantor_LFO.h"
#include "support/Measure.h"
#include "support/RenderHarness.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <vector>

namespace Vantor_GlobalMod_test {

// Runs a Vantor_GlobalMod behind a real Vantor_LFO and checks what it writes to its output
// channel. The Player connects the two through the harness's LFO channel and lets the mod wheel
// lane, fully open, set the amount. Tests change parameters or lanes, render, and compare the
// recorded output with the LFO, with another run or with statistical bounds.
constexpr double rate = 48000.0;
constexpr int32_t output = 10;

struct Player {
    Player() : lfo(harness.add<Vantor_LFO>()), modulation(harness.add<Vantor_GlobalMod>()) {
        modulation.setChannels(RenderHarness::lfo, output);
        modulation.setAmountLane(RenderHarness::modWheelLane);
        harness.start();
        harness.set(lfo, "OutCh", RenderHarness::lfo);
        // With Freq at 0 the LFO runs at its lower limit, here 10 Hz or 4800 samples a cycle.
        harness.set(lfo, "FMin", 10);
        harness.set(lfo, "Freq", 0);
        harness.setLane(RenderHarness::modWheelLane, 1.0f);
    }
    void set(const char* parameter, float value) { harness.set(modulation, parameter, value); }
    const std::vector<float>& signal() const { return harness.getChannel(output); }

    RenderHarness harness{rate};
    Vantor_LFO& lfo;
    Vantor_GlobalMod& modulation;
};

TEST(GlobalMod, TheWheelOpensBetweenItsLimits) {
    Player player;
    player.set("LowLim", 20);
    player.set("UppLim", 60);
    size_t sample = 0;
    for (const float wheel : {0.0f, 0.5f, 1.0f}) {
        player.harness.setLane(RenderHarness::modWheelLane, wheel);
        player.harness.render(0.02);
        sample = player.signal().size() - 1;
        const double lfo = player.harness.getChannel(RenderHarness::lfo)[sample];
        // The limits become gains of 0.2 and 0.6, so the wheel positions give 0.2, 0.4 and 0.6.
        // Both channels are read at the same sample, the last one, when the new wheel position has
        // had 0.02 seconds to take effect.
        EXPECT_NEAR(player.signal()[sample], 1.00663 * lfo * (0.2 + 0.4 * wheel), 1e-5);
    }
}

// The LFO opens it here, since a wheel rests within a chunk.
TEST(GlobalMod, SoundsTheSameInSpansOfAnyLength) {
    const auto play = [](uint32_t span) {
        Player player;
        player.modulation.setAmountLane(static_cast<int32_t>(player.lfo.getFirstSource()));
        player.harness.setSpan(span);
        player.harness.render(0.1);
        return player.signal();
    };
    const std::vector<float> whole = play(64);
    // Without this, two silent signals would pass as equal.
    EXPECT_GT(Measure::rms(whole), 0.1);
    EXPECT_THAT(play(16), testing::Pointwise(testing::FloatNear(1e-4f), whole));
}

TEST(GlobalMod, StepsAtEachCycleOfTheLFOTheSameAfterEveryReset) {
    Player player;
    player.set("SrcMix", 100);
    player.set("NoiseSH", 1);
    const auto playSteps = [&] {
        player.lfo.reset();
        player.modulation.reset();
        // The signal goes on growing from run to run, so each run looks only at what it has added.
        const size_t start = player.signal().size();
        player.harness.render(0.95);
        std::vector<float> steps;
        for (size_t i = start; i < player.signal().size(); ++i) {
            // Runs of equal samples count as one step.
            if (steps.empty() || player.signal()[i] != steps.back())
                steps.push_back(player.signal()[i]);
        }
        return steps;
    };
    const std::vector<float> steps = playSteps();
    // 0.95 seconds at 10 Hz are nine and a half cycles, and the tenth step has begun.
    EXPECT_EQ(steps.size(), 10u);
    // Random values that repeat after a reset show that their generator starts anew with it.
    EXPECT_EQ(playSteps(), steps);
    const auto [lowest, highest] = std::ranges::minmax(steps);
    EXPECT_GT(highest - lowest, 0.5f);
    EXPECT_GE(lowest, -1.0f);
    EXPECT_LE(highest, 1.0f);
}

TEST(GlobalMod, NoiseIsSlowAndCentred) {
    Player player;
    player.set("SrcMix", 100);
    // Slow noise needs a long time before its mean settles, hence ten seconds for a bound of 0.01.
    player.harness.render(10.0);
    EXPECT_NEAR(Measure::mean(player.signal()), 0.0, 0.01);
    EXPECT_GT(Measure::rms(player.signal()), 0.03);
    EXPECT_LT(Measure::peak(player.signal()), 1.0);
}

}  // namespace Vantor_GlobalMod_test
