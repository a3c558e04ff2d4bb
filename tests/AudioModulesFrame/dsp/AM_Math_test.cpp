// The approximations that audio loops use in place of library calls.
#include "AudioModulesFrame/dsp/AM_Math.h"

#include <cmath>
#include <gtest/gtest.h>
#include <vector>

namespace AM_Math_test {

using namespace AM_math;

TEST(Math, ConversionsStayCloseToTheExactOnes) {
    for (float x = -20.0f; x < 20.0f; x += 0.037f)
        ASSERT_NEAR(fastExp2(x) / std::exp2(x), 1.0f, 2e-4f) << x;
    for (float x = 0.001f; x < 1000.0f; x *= 1.07f)
        ASSERT_NEAR(fastLog2(x), std::log2(x), 0.01f) << x;

    EXPECT_EQ(dbToGainFast(-121.0f), 0.0f);
    EXPECT_EQ(dbToGainFast(0.0f), 1.0f);
    EXPECT_NEAR(dbToGainFast(6.0f), 1.9914f, 1e-4f);
    EXPECT_EQ(ampToDbFast(0.0f), -160.0f);
    EXPECT_NEAR(ampToDbFast(1.0f), 0.0f, 1e-6f);
    EXPECT_EQ(frequencyToNote(440.0f), 69.0f);
    EXPECT_EQ(frequencyToNote(880.0f), 81.0f);
    EXPECT_NEAR(frequencyToNote(0.0f), -36.433596f, 1e-4f);
}

TEST(Math, SinesAndCosinesAreExactToAFloat) {
    std::vector<float> angles, sines, cosines;
    for (float x = -30.0f; x < 30.0f; x += 0.013f)
        angles.push_back(x);
    sines.resize(angles.size());
    cosines.resize(angles.size());
    sinCosArray(sines.data(), cosines.data(), angles.data(), static_cast<int>(angles.size()));
    for (size_t i = 0; i < angles.size(); ++i) {
        ASSERT_NEAR(sines[i], std::sin(angles[i]), 2e-7f) << angles[i];
        ASSERT_NEAR(cosines[i], std::cos(angles[i]), 2e-7f) << angles[i];
    }
}

TEST(Math, EveryWindowIsSymmetricAndReachesOne) {
    for (auto* window : {window_hann, window_hamming, window_blackman, window_nuttall,
                         window_blackmann_nuttall, window_blackmann_harris, window_flatTop})
        EXPECT_TRUE(checkWindow(window));
    EXPECT_FALSE(checkWindow([](double x) { return x; }));
    EXPECT_FALSE(checkWindow([](double x) { return 2.0 * x; }));
}

}  // namespace AM_Math_test
