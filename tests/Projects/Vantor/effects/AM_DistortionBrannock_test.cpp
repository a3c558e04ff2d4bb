// What the voices' distortion does to a signal.
#include "Projects/Vantor/effects/AM_DistortionBrannock.h"

#include "support/EffectPlayer.h"
#include "support/ModuleInstance.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <set>

namespace AM_DistortionBrannock_test {

using Player = EffectPlayer<AM_DistortionBrannock>;

enum Type { softClip, hardClip, foldback, corrode };

TEST(Distortion, AveragesOverThreeSamples) {
    Player player;
    player.set("Type", hardClip);
    player.set("Ovrsamp", 0);
    player.feed([](uint64_t) { return 0.5f; });
    player.harness.render(0.001);
    const std::vector<float> start(player.left().begin(), player.left().begin() + 4);
    EXPECT_THAT(start, testing::Pointwise(testing::FloatNear(1e-6f),
                                          {1 / 6.0f, 1 / 3.0f, 1 / 2.0f, 1 / 2.0f}));
}

TEST(Distortion, AliasesLieFarBelowThoseOfAPlainClipper) {
    constexpr double frequency = 5000.0;
    const auto measureAlias = [](std::span<const float> signal, double rate) {
        const Measure::Spectrum spectrum(signal, rate);
        return Measure::toDecibels(spectrum.strongestAlias(frequency).amplitude /
                                   spectrum.amplitudeAt(frequency));
    };
    for (const double rate : {44100.0, 96000.0}) {
        std::vector<float> plain(65536);
        for (size_t n = 0; n < plain.size(); ++n) {
            const double angle = 2.0 * std::numbers::pi * frequency * static_cast<double>(n) / rate;
            plain[n] = std::clamp(16.0f * static_cast<float>(std::sin(angle)), -1.0f, 1.0f);
        }
        for (const Type type : {softClip, hardClip, foldback}) {
            Player player(rate);
            player.set("Type", type);
            player.set("Amount", 30);
            player.feedSine(frequency, 0.5f);
            player.harness.render(1.6);
            EXPECT_LT(measureAlias(player.left(), rate), measureAlias(plain, rate) - 30.0)
                << rate << ' ' << type;
        }
    }
}

TEST(Distortion, ToneTiltsTheSpectrumAroundNeutral) {
    const auto measure = [](float tone, double frequency) {
        Player player;
        player.set("Tone", tone);
        return Measure::toDecibels(player.measureGain(frequency));
    };
    EXPECT_NEAR(measure(50, 100), 0.0, 0.1);
    EXPECT_NEAR(measure(50, 5000), 0.0, 0.1);
    EXPECT_GT(measure(0, 100), 6.0);
    EXPECT_LT(measure(0, 8000), -10.0);
    EXPECT_LT(measure(100, 100), -10.0);
    EXPECT_GT(measure(100, 8000), 10.0);
}

TEST(Distortion, CorrodeCoarsensLevelAndTime) {
    Player player;
    player.set("Type", corrode);
    player.set("Crush", 100);
    player.set("Amount", 60);  // has no say
    player.feedSine(100.0, 0.9f);
    player.harness.render(0.1);
    std::set<long> percents;
    for (const float sample : player.left())
        percents.insert(std::lround(100.0f * sample));
    EXPECT_EQ(percents, (std::set<long>{-100, -75, -50, -25, 0, 25, 50, 75, 100}));

    player.set("Crush", 0);
    player.set("Rate", 100);
    const auto held = player.render(0.1);
    int numChanges = 0;
    for (size_t i = 1; i < held.size(); ++i)
        numChanges += std::abs(held[i] - held[i - 1]) > 0.001f;
    EXPECT_NEAR(numChanges, 4800 / 200, 1);
}

// It makes a quiet signal loud, so there would be a hole if it stepped aside.
TEST(Distortion, SoundsOnWhileItsTypeIsSet) {
    ModuleInstance instance(
        [](AM_AudioMan& manager) { manager.addModule(new AM_DistortionBrannock(&manager)); });
    instance.set("Dist", "Amount", 30);
    constexpr int period = 320;
    struct Sound {
        double level;
        double roughness;
    };
    const auto play = [&] {
        std::vector<float> signal(period);
        for (int i = 0; i < period; ++i)
            signal[i] = 0.02f * std::sin(2.0f * std::numbers::pi_v<float> * i / period);
        signal = instance.play(signal);
        return Sound{Measure::rms(signal), Measure::roughness(signal)};
    };
    const auto settle = [&] {
        for (int i = 0; i < 50; ++i)
            play();
        return play();
    };
    Sound before = settle();
    for (const Type type : {hardClip, foldback, softClip, foldback, hardClip}) {
        instance.set("Dist", "Type", type);
        std::vector<Sound> changing(30);
        std::ranges::generate(changing, play);
        const Sound after = settle();
        for (const Sound& sound : changing) {
            EXPECT_GT(sound.level, 0.9 * std::min(before.level, after.level)) << type;
            EXPECT_LT(sound.roughness, 1.5 * std::max(before.roughness, after.roughness)) << type;
        }
        before = after;
    }
}

}  // namespace AM_DistortionBrannock_test
