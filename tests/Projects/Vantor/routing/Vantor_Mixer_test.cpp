// The mixer's sum, its noise, and the feedback that it offers the filter.
#include "Projects/Vantor/routing/Vantor_Mixer.h"

#include "support/Measure.h"
#include "support/RenderHarness.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <vector>

namespace Vantor_Mixer_test {

struct Player {
    explicit Player(double sampleRate = 48000.0, uint32_t numVoices = 1)
        : harness(sampleRate, numVoices), mixer(harness.add<Vantor_Mixer>()) {
        harness.start();
        set("OscACh", RenderHarness::oscillatorA);
        set("OscBCh", RenderHarness::oscillatorB);
        set("MixCh", RenderHarness::mix);
    }
    void set(const char* parameter, float value) { harness.set(mixer, parameter, value); }
    const std::vector<float>& sum(uint32_t voice = 0) const {
        return harness.getChannel(RenderHarness::mix, voice);
    }

    RenderHarness harness;
    Vantor_Mixer& mixer;
};

TEST(Mixer, AddsItsInputsAndMovesLevelsSmoothly) {
    Player player;
    player.harness.setInput(RenderHarness::oscillatorA, [](uint64_t) { return 1.0f; });
    player.harness.setInput(RenderHarness::oscillatorB, [](uint64_t) { return -0.25f; });
    player.harness.setInput(9, [](uint64_t) { return 2.0f; });
    player.set("OscA", 100);
    player.set("OscB", 100);
    player.set("Ext", 25);
    player.harness.render(0.01);
    EXPECT_NEAR(player.sum().back(), 0.75, 0.001);
    player.set("ExtCh", 9);
    player.harness.render(0.01);
    EXPECT_NEAR(player.sum().back(), 1.25, 0.001);

    const size_t end = player.sum().size();
    player.set("OscA", 0);
    player.harness.render(0.01);
    EXPECT_NEAR(player.sum().back(), 0.25, 0.001);
    EXPECT_LT(Measure::roughness({player.sum().data() + end - 1, 100}), 0.03);
}

TEST(Mixer, NoiseSoundsAlikeAtEverySampleRateAndUnlikeInEveryVoice) {
    double reference[3] = {};
    for (const double rate : {48000.0, 96000.0, 192000.0}) {
        Player player(rate, 2);
        player.set("Noise", 100);
        player.harness.render(3.0);
        EXPECT_NEAR(Measure::mean(player.sum()), 0.0, 1e-3);
        // The spectrum in three bands, from many short spectra
        const double bands[3] = {500.0, 3000.0, 9000.0};
        for (int band = 0; band < 3; ++band) {
            double power = 0.0;
            const auto length = static_cast<size_t>(rate * 0.05);
            for (size_t start = 0; start + length < player.sum().size(); start += length) {
                double real = 0.0, imaginary = 0.0;
                for (size_t i = 0; i < length; ++i) {
                    const double angle =
                        2.0 * std::numbers::pi * bands[band] / rate * static_cast<double>(i);
                    real += player.sum()[start + i] * std::cos(angle);
                    imaginary += player.sum()[start + i] * std::sin(angle);
                }
                power += (real * real + imaginary * imaginary) / (length * length);
            }
            const double level = 0.5 * Measure::toDecibels(power);
            if (reference[band] == 0.0)
                reference[band] = level;
            EXPECT_NEAR(level, reference[band], 3.0) << rate << ' ' << bands[band];
        }
        double product = 0.0, energy = 0.0;
        for (size_t i = 0; i < player.sum().size(); ++i) {
            product += player.sum(0)[i] * player.sum(1)[i];
            energy += player.sum(0)[i] * player.sum(0)[i];
        }
        EXPECT_LT(std::abs(product / energy), 0.05);
    }
}

TEST(Mixer, OneKnobIsNoiseOrFeedback) {
    Player player;
    player.set("Noise", 80);
    player.set("Ext", 30);
    player.harness.render(0.5);
    const double noise = Measure::rms(player.sum());
    EXPECT_EQ(player.mixer.getFeedbackAmount(0), 30.0f);
    EXPECT_GT(noise, 0.01);

    player.set("NoiFB", 1);
    player.harness.render(0.5);
    EXPECT_EQ(player.mixer.getFeedbackAmount(0), 80.0f);
    const size_t half = player.sum().size() / 2;
    const double floor = Measure::rms({player.sum().data() + half + 64, half - 64});
    EXPECT_NEAR(floor / noise, 0.12 / 80.12, 0.0002);
}

}  // namespace Vantor_Mixer_test
