// Where the delay's echoes come, and how they sound.
#include "Projects/Vantor/effects/Vantor_Buckets.h"

#include "Projects/Vantor/common/Vantor_Messages.h"
#include "support/EffectPlayer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace Vantor_Buckets_test {

using Player = EffectPlayer<Vantor_Buckets>;
using testing::ElementsAre;

constexpr double clickTime = 0.01;

// Their times, in whole milliseconds after the click.
std::vector<long> findEchoes(const std::vector<float>& signal, double rate) {
    std::vector<long> echoes;
    const auto gap = static_cast<size_t>(0.01 * rate);
    const double threshold = 0.03 * Measure::peak(signal);
    for (size_t start = gap; start + gap < signal.size(); start += gap) {
        size_t loudest = start;
        for (size_t i = start - gap / 2; i < start + gap + gap / 2; ++i) {
            if (std::abs(signal[i]) > std::abs(signal[loudest]))
                loudest = i;
        }
        if (loudest >= start && loudest < start + gap && std::abs(signal[loudest]) > threshold)
            echoes.push_back(
                std::lround(1000.0 * (static_cast<double>(loudest) / rate - clickTime)));
    }
    return echoes;
}

TEST(Delay, PingPongAlternatesAtEverySampleRateAndQuality) {
    for (const double rate : {44100.0, 48000.0, 96000.0, 192000.0}) {
        for (const int quality : {0, 1}) {
            Player player(rate);
            player.set("Regen", 50);
            player.set("Mix", 100);
            player.effect.receiveMessage(nullptr, AM_Message_GlobalQuality{quality});
            player.feedClick(clickTime);
            player.harness.render(0.7);
            EXPECT_THAT(findEchoes(player.left(), rate), ElementsAre(125, 375, 625)) << rate;
            EXPECT_THAT(findEchoes(player.right(), rate), ElementsAre(250, 500)) << rate;
        }
    }
}

TEST(Delay, TimeModeAndTempoMoveTheEchoes) {
    const struct {
        float sync;
        float time;
        float mode;
        double tempo;
        long left;
        long right;
    } cases[] = {{0, 1, 0, 120, 5, 5},     {0, 4, 0, 120, 95, 95},  {1, 1, 0, 120, 250, 250},
                 {2, 3, 0, 120, 375, 375}, {2, 3, 0, 90, 500, 500}, {3, 1, 2, 120, 334, 500},
                 {3, 1, 3, 120, 375, 500}};
    for (const auto& [sync, time, mode, tempo, left, right] : cases) {
        Player player;
        player.set("Sync", sync);
        player.set("Time", time);
        player.set("Mode", mode);
        player.set("Mix", 100);
        player.harness.getGlobals().tempo = tempo;
        player.feedClick(clickTime);
        player.harness.render(0.7);
        EXPECT_THAT(findEchoes(player.left(), 48000.0), ElementsAre(left)) << sync << time;
        EXPECT_THAT(findEchoes(player.right(), 48000.0), ElementsAre(right)) << sync << time;
    }
}

TEST(Delay, EchoesComeOnTheOtherSideAndAsLoud) {
    for (const float flavour : {0.0f, 1.0f, 2.0f}) {
        Player player;
        player.set("Mode", 0);
        player.set("Mix", 100);
        player.set("Flave", flavour);
        const auto tone = [](uint64_t n) {
            constexpr uint64_t period = 160;
            return 0.1f * std::sin(6.2831853f * static_cast<float>(n % period) / period);
        };
        player.feed(tone, [](uint64_t) { return 0.0f; });
        player.harness.render(1.0);
        const auto left = player.render(0.5);
        const auto right = std::span(player.right()).last(left.size());
        EXPECT_NEAR(Measure::toDecibels(Measure::peak(right) / 0.1), 0.0, 0.1) << flavour;
        EXPECT_LT(Measure::toDecibels(Measure::peak(left)), -80.0) << "nothing but hiss";
    }
}

TEST(Delay, FullRegenerationFadesInCleanLinesAndSingsInBoundsInOthers) {
    for (const float flavour : {0.0f, 1.0f, 2.0f}) {
        Player player;
        player.set("Sync", 0);
        player.set("Mix", 100);
        player.set("Regen", 100);
        player.set("Flave", flavour);
        player.feedNoise(0.5f, 0.5);
        player.harness.render(10.0);
        const double level = Measure::toDecibels(Measure::rms(player.render(1.0)));
        if (flavour == 0.0f)
            EXPECT_LT(level, -80.0);
        else
            EXPECT_NEAR(level, -15.0, 5.0);
        EXPECT_LT(Measure::peak(player.left()), 1.5);
    }
}

TEST(Delay, ModulationAndTempoChangesDontClick) {
    Player player;
    player.set("Mod", 3);
    player.set("Regen", 50);
    player.feedSine(150.0, 0.3f);
    player.harness.render(2.0);
    const double calm = Measure::roughness(player.render(1.0));
    for (const double tempo : {121.0, 90.0, 110.0}) {
        player.harness.getGlobals().tempo = tempo;
        EXPECT_LT(Measure::roughness(player.render(1.0)), 3.0 * calm) << tempo;
    }
}

}  // namespace Vantor_Buckets_test
