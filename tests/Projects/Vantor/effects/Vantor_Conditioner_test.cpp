// What the conditioner does to level, width and attacks.
#include "Projects/Vantor/effects/Vantor_Conditioner.h"

#include "support/EffectPlayer.h"

#include <gtest/gtest.h>

namespace Vantor_Conditioner_test {

using Player = EffectPlayer<Vantor_Conditioner>;

TEST(Conditioner, LeavesQuietSignalsAloneAndLoudOnesBelowFullScale) {
    Player player;
    const auto ramp = [](uint64_t n) { return static_cast<float>(n % 100) * 0.002f; };
    player.feed(ramp);
    player.harness.render(0.1);
    for (size_t n = 0; n < 4800; ++n)
        ASSERT_EQ(player.left()[n], ramp(n));
    EXPECT_EQ(player.harness.get(player.effect, "LoadLED"), 0.0f);

    player.set("Gain", 24);
    player.feedSine(200.0, 1.0f);
    player.harness.render(0.1);
    const auto loud = player.render(0.2);
    EXPECT_LT(Measure::peak(loud), 1.0);
    EXPECT_GT(Measure::rms(loud), 0.4);
    EXPECT_GT(player.harness.get(player.effect, "LoadLED"), 0.5f);
    player.feed([](uint64_t) { return 0.0f; });
    player.harness.render(2.0);
    EXPECT_LT(player.harness.get(player.effect, "LoadLED"), 0.01f);
}

TEST(Conditioner, WidthBlendsTheSides) {
    Player player;
    player.feed([](uint64_t) { return 0.2f; }, [](uint64_t) { return -0.1f; });
    for (const auto& [width, left] : {std::pair{100.0f, 0.2f}, {50.0f, 0.125f}, {0.0f, 0.05f}}) {
        player.set("Width", width);
        player.harness.render(0.1);
        EXPECT_NEAR(player.left().back(), left, 1e-6);
        EXPECT_NEAR(player.left().back() + player.right().back(), 0.1, 1e-6);
    }
}

// Else a loud sound on one side would move what is heard on the other.
TEST(Conditioner, LimitsBothSidesByTheLouderOne) {
    Player player;
    player.set("Gain", 12);
    player.feed([](uint64_t n) { return 0.9f * static_cast<float>(std::sin(0.1 * double(n))); },
                [](uint64_t n) { return 0.1f * static_cast<float>(std::sin(0.1 * double(n))); });
    player.harness.render(0.5);
    const double left = Measure::rms(player.render(0.1));
    const double right = Measure::rms(player.render(0.1, RenderHarness::rightOutput));
    EXPECT_LT(left, 0.7);
    EXPECT_GT(left / right, 6.0);  // 9, but for the soft clipping
}

TEST(Conditioner, ShapesAttacksOnly) {
    // Decibels that the first 4 ms of a note gain
    const struct {
        float transient;
        double change;
    } cases[] = {{12, 12}, {6, 6}, {-6, -12}, {-12, -24}};
    for (const auto& [transient, change] : cases) {
        const auto play = [](float shaping) {
            Player player;
            player.set("Trans", shaping);
            player.feed([](uint64_t n) {
                const double amplitude = n % 24000 < 4800 ? 0.05 : 0.0;
                return static_cast<float>(amplitude * std::sin(0.1 * static_cast<double>(n)));
            });
            player.harness.render(1.0);
            const auto note = player.render(0.1);
            return std::vector(note.begin(), note.end());
        };
        const std::vector<float> plain = play(0), shaped = play(transient);
        const auto attack = [](const std::vector<float>& note) {
            return Measure::toDecibels(Measure::rms(std::span(note).first(200)));
        };
        EXPECT_NEAR(attack(shaped) - attack(plain), change, 0.6);
        EXPECT_NEAR(shaped.back(), plain.back(), 1e-6);
    }
}

}  // namespace Vantor_Conditioner_test
