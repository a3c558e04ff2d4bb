// The meters show what a signal measures, and the peak holds for four seconds.
#include "AudioModulesFrame/blocks/AM_LevelMeters.h"

#include <cmath>
#include <gtest/gtest.h>
#include <vector>

namespace AM_LevelMeters_test {

TEST(LevelMeters, showLevelsPeaksAndMissingChannels) {
    std::vector<float> sine(4800);
    for (size_t i = 0; i < sine.size(); ++i)
        sine[i] = 0.5f * std::sin(static_cast<float>(i) * 0.0576f);
    const float* const channels[] = {sine.data(), nullptr};
    AM_LevelMeters meters;
    for (int block = 0; block < 200; ++block)
        meters.measureInputs(channels, 2, static_cast<int>(sine.size()));
    // Blocks add up to the root mean square times the square root of 0.03 / (1 - 0.93)^2.
    EXPECT_NEAR(meters.getInputs().level[0], 0.5 * std::sqrt(0.5) * std::sqrt(0.03) / 0.07, 0.01);
    EXPECT_NEAR(meters.getInputs().peak[0], 0.5, 0.05);
    EXPECT_NEAR(meters.getInputs().peakDb, -6.0, 1.0);
    EXPECT_EQ(meters.getInputs().level[1], -1.0f);
    meters.clearInputs();
    EXPECT_EQ(meters.getInputs().levelDb, -100.0f);

    const float* const outputs[] = {sine.data()};
    const std::vector<float> silence(4800);
    const float* const silentOutputs[] = {silence.data()};
    meters.measureOutputs(outputs, 1, 4800, 1.0 / 48000.0);
    const float held = meters.getHeldOutputPeak();
    EXPECT_GT(held, 0.4f);
    for (int block = 0; block < 39; ++block)
        meters.measureOutputs(silentOutputs, 1, 4800, 1.0 / 48000.0);
    EXPECT_EQ(meters.getHeldOutputPeak(), held);
    for (int block = 0; block < 5; ++block)
        meters.measureOutputs(silentOutputs, 1, 4800, 1.0 / 48000.0);
    EXPECT_LT(meters.getHeldOutputPeak(), held);
}

}  // namespace AM_LevelMeters_test
