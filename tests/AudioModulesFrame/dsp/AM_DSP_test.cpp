// Ramps, noise, filters and delays that many modules share.
#include "AudioModulesFrame/dsp/AM_DSP.h"

#include "AudioModulesFrame/dsp/AM_SampleDelay.h"

#include <cmath>
#include <complex>
#include <gtest/gtest.h>
#include <numbers>
#include <set>

namespace AM_DSP_test {

TEST(LinearRamp, ReachesItsTargetOrJumpsThere) {
    constexpr struct {
        float from, to;
        uint32_t steps;
        bool moves;
    } cases[] = {{0, 1, 4, true}, {0, 1, 0, false}, {1, 1, 64, false}, {0, 1e8f, 100000000, false}};
    for (const auto& [from, to, steps, moves] : cases) {
        LinearRamp ramp{from};
        EXPECT_EQ(ramp.setTarget(to, steps), moves);
        for (uint32_t i = 0; moves && i < steps; ++i)
            ramp.current += ramp.increment;
        EXPECT_EQ(ramp.current, to);
        EXPECT_EQ(ramp.increment == 0.0f, !moves);
    }
}

TEST(Noise, IsEvenWithinItsRangeAndDiffersFromVoiceToVoice) {
    EXPECT_EQ(noiseSeeds[2].state, 0xE92CD572u);
    std::set<float> firstValues;
    for (NoiseGenerator noise : noiseSeeds) {
        firstValues.insert(NoiseGenerator(noise).next());
        double sum = 0.0, squares = 0.0;
        for (int i = 0; i < 20000; ++i) {
            const float x = fastRandomRange(-1.0f, 1.0f, noise);
            ASSERT_TRUE(x >= -1.0f && x < 1.0f);
            sum += x;
            squares += x * x;
        }
        EXPECT_NEAR(sum / 20000, 0.0, 0.02);
        EXPECT_NEAR(squares / 20000, 1.0 / 3.0, 0.01);
    }
    EXPECT_EQ(firstValues.size(), noiseSeeds.size());
}

// The filter's gain at a frequency, as a fraction of the sample rate, from its impulse response.
double gainAt(SvfCoefficients filter, double frequency) {
    std::complex<double> sum = 0.0;
    for (int i = 0; i < 20000; ++i)
        sum += static_cast<double>(filter.tick(i == 0 ? 1.0f : 0.0f)) *
               std::polar(1.0, -2.0 * std::numbers::pi * frequency * i);
    return std::abs(sum);
}

TEST(StateVariableFilter, EveryTypeHasItsResponse) {
    constexpr double cutoff = 0.02;
    constexpr float q = 2.0f;
    constexpr float gain = 1.5f;  // a shelf or bell squares it
    constexpr struct {
        SvfType type;
        double low, centre, high;
    } cases[] = {
        {SvfType::lowpass, 1.5, 3.0, 0.0},    {SvfType::bandpass, 0.0, 3.0, 0.0},
        {SvfType::highpass, 0.0, 3.0, 1.5},   {SvfType::notch, 1.5, 0.0, 1.5},
        {SvfType::peak, 1.5, 6.0, 1.5},       {SvfType::lowShelf, 2.25, 1.5, 1.0},
        {SvfType::highShelf, 1.0, 1.5, 2.25}, {SvfType::bell, 1.0, 2.25, 1.0},
        {SvfType::gain, 1.5, 1.5, 1.5},       {SvfType::allpass, 1.5, 1.5, 1.5},
        {SvfType::tilt, 0.667, 1.944, 1.5},
    };
    for (const auto& [type, low, centre, high] : cases) {
        SvfCoefficients filter;
        const float g = static_cast<float>(std::tan(std::numbers::pi * cutoff));
        setFilterTypeCoefficients(filter, type, g, q, gain);
        const int number = static_cast<int>(type);
        EXPECT_NEAR(gainAt(filter, 0.00001), low, 0.01) << number;
        EXPECT_NEAR(gainAt(filter, cutoff), centre, 0.01) << number;
        EXPECT_NEAR(gainAt(filter, 0.49999), high, 0.01) << number;
    }
}

TEST(SampleDelay, ReturnsWhatWasWrittenBefore) {
    sampleDelay ring(16);
    EXPECT_EQ(ring.length(), 15);
    ring.set(5);
    for (int i = 0; i < 100; ++i)
        ring.write(static_cast<float>(i));
    EXPECT_EQ(ring.tap(0), 99.0f);
    EXPECT_EQ(ring.tap(ring.length()), 94.0f);
    EXPECT_EQ(ring.tap(15), 84.0f);
    ring.set(20);
    EXPECT_EQ(ring.length(), 15);
    ring.clear();
    EXPECT_EQ(ring.tap(3), 0.0f);
}

}  // namespace AM_DSP_test
