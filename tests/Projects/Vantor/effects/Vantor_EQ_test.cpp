// The equaliser's gains, and the resonances.
#include "Projects/Vantor/effects/Vantor_EQ.h"

#include "support/EffectPlayer.h"

#include <gtest/gtest.h>

namespace Vantor_EQ_test {

using Player = EffectPlayer<Vantor_EQ>;

double toFrequency(double note) {
    return 110.0 * std::pow(2.0, (note - 69.0) / 12.0);
}

TEST(EQ, ReturnsItsInputWhileNothingIsRaised) {
    Player player;
    player.feedNoise(0.5f, 1.0);
    player.harness.render(0.1);
    NoiseGenerator noise;
    for (const float sample : player.left())
        ASSERT_EQ(sample, fastRandomRange(-0.5f, 0.5f, noise));
}

TEST(EQ, EveryBandReachesExactlyItsGain) {
    for (const double rate : {44100.0, 96000.0}) {
        for (const float gain : {-18.0f, 12.0f}) {
            for (const float quality : {0.0f, 100.0f}) {
                Player bell(rate);
                bell.set("MidG", gain);
                bell.set("MidF", 40);
                bell.set("Q/Res", quality);
                const double centre = toFrequency(0.9 * 40 + 55);
                EXPECT_NEAR(Measure::toDecibels(bell.measureGain(centre)), gain, 0.05);
            }
            // The shelves reach theirs at the ends of the spectrum.
            Player bass(rate);
            bass.set("BassG", gain);
            bass.feed([](uint64_t) { return 0.01f; });
            bass.harness.render(0.5);
            EXPECT_NEAR(Measure::toDecibels(bass.left().back() / 0.01), gain, 0.05);
            Player high(rate);
            high.set("HighG", gain);
            high.feed([](uint64_t n) { return n % 2 ? 0.01f : -0.01f; });
            high.harness.render(0.5);
            EXPECT_NEAR(Measure::toDecibels(high.left().back() / 0.01), gain, 0.05);
        }
    }
}

TEST(EQ, ResonatesAtThreeFrequencies) {
    Player player;
    player.set("Mode", 1);
    player.set("Q/Res", 100);
    player.set("BassVol", 0);
    player.set("MidVol", 100);
    player.set("HighVol", 0);
    const double centre = toFrequency(0.9 * 50 + 55);
    EXPECT_NEAR(player.measureGain(centre), 4.0 * 13.0, 1.0);
    EXPECT_LT(player.measureGain(2.0 * centre), 4.0);
    player.set("MidVol", 0);
    player.harness.render(0.5);  // it rings out
    EXPECT_LT(Measure::peak(player.render(0.1)), 1e-6);
}

}  // namespace Vantor_EQ_test
