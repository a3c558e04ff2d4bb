// How the tape machine sounds, and what its meters say.
#include "ObjectLibrary/tape/AM_Zavuve.h"

#include "support/EffectPlayer.h"

#include <array>
#include <gtest/gtest.h>

namespace AM_Zavuve_test {

struct Player : EffectPlayer<AM_Zavuve> {
    using EffectPlayer::EffectPlayer;

    void setQuiet() {
        set("hiss", -120);
        set("mnoise", -100);
        set("wowfltr", 0);
    }
    float get(const char* parameter) { return harness.get(effect, parameter); }
    // The first second is thrown away to let the machine settle; the result is the RMS level of
    // the second one.
    double renderNoise() {
        harness.render(1.0);
        return Measure::toDecibels(Measure::rms(render(1.0)));
    }
};

constexpr std::array<double, 9> testTones = {50, 100, 300, 1000, 3000, 7000, 10000, 12500, 15000};

// The level of each tone behind the machine, in dB, for tones far below saturation.
std::array<double, testTones.size()> measureResponse(Player& player) {
    // Each tone is at -60 dB, and all nine together cannot exceed 0.009.
    constexpr double amplitude = 0.001;
    player.setQuiet();
    player.feed([rate = player.sampleRate](uint64_t n) {
        double sum = 0.0;
        for (const double frequency : testTones)
            sum += std::sin(2.0 * std::numbers::pi * frequency / rate * static_cast<double>(n));
        return static_cast<float>(amplitude * sum);
    });
    player.harness.render(0.5);
    const Measure::Spectrum spectrum(player.render(1.0), player.sampleRate);
    std::array<double, testTones.size()> levels;
    for (size_t i = 0; i < testTones.size(); ++i)
        levels[i] = Measure::toDecibels(spectrum.amplitudeAt(testTones[i]) / amplitude);
    return levels;
}

TEST(Tape, HasItsOwnResponseAndDistortion) {
    constexpr std::array expected = {2.85, 0.99, 1.04, 1.04, 1.25, 1.79, 1.51, 1.80, 1.24};
    Player player(44100);
    const auto levels = measureResponse(player);
    for (size_t i = 0; i < testTones.size(); ++i)
        EXPECT_NEAR(levels[i], expected[i], 0.1) << testTones[i];

    player.feedSine(1000, 0.1f);
    player.harness.render(0.5);
    const Measure::Spectrum spectrum(player.render(1.0), player.sampleRate);
    // 0.1 is -20 dB, and the response at 1 kHz adds about 1 dB. The second harmonic then lies some
    // 38 dB below the tone and must stay stronger than the third.
    EXPECT_NEAR(Measure::toDecibels(spectrum.amplitudeAt(1000)), -19.0, 0.1);
    EXPECT_NEAR(Measure::toDecibels(spectrum.amplitudeAt(2000)), -56.8, 0.3);
    EXPECT_LT(Measure::toDecibels(spectrum.amplitudeAt(3000)), -65.0);
}

TEST(Tape, SoundsAlikeAtEverySampleRate) {
    Player reference(48000);
    const auto expected = measureResponse(reference);
    // Even the lowest rate has its limit at 22050 Hz, well above the highest test tone, so the
    // whole list can be compared at each rate.
    for (const double rate : {44100.0, 88200.0, 96000.0, 176400.0, 192000.0}) {
        Player player(rate);
        const auto levels = measureResponse(player);
        for (size_t i = 0; i < testTones.size(); ++i)
            EXPECT_NEAR(levels[i], expected[i], 0.4) << testTones[i] << ' ' << rate;
    }
}

TEST(Tape, PlaybackUndoesTheEqualisationOfTheRecording) {
    // The numbers are values of the eqpre parameter. The loop compares 1 to 4 with the flat
    // setting at the same sample rate, so that differences between rates don't count here.
    enum { flat, aes = 4 };
    for (const double rate : {44100.0, 48000.0, 192000.0}) {
        Player plain(rate);
        plain.set("eqpre", flat);
        const auto expected = measureResponse(plain);
        for (int standard = flat + 1; standard <= aes; ++standard) {
            Player player(rate);
            player.set("eqpre", static_cast<float>(standard));
            const auto levels = measureResponse(player);
            for (size_t i = 0; i < testTones.size(); ++i) {
                EXPECT_NEAR(levels[i], expected[i], standard == aes ? 0.9 : 0.7)
                    << testTones[i] << ' ' << standard << ' ' << rate;
            }
        }
    }
}

TEST(Tape, NoiseReductionTakesNoiseAwayAndLeavesTheSignal) {
    // Returns the level of the noise alone and then that of a tone, both from the same player. The
    // tone is so far above the noise that the second figure is practically its own level.
    const auto play = [](float system) {
        Player player;
        player.set("hiss", -50);
        player.set("cm_pre", system);
        const double noise = player.renderNoise();
        player.feedSine(1000, 0.1f);
        return std::pair(noise, player.renderNoise());
    };
    const auto [plainNoise, plainLevel] = play(0);
    EXPECT_NEAR(plainNoise, -50.1, 0.5);
    // In dB, for systems 1 to 5, hence the index system - 1. System 1 has to bring the noise from
    // about -50 down to about -61 dB.
    constexpr double reductions[] = {10.7, 2.6, 6.2, 25.7, 30.8};
    for (int system = 1; system <= 5; ++system) {
        const auto [noise, level] = play(static_cast<float>(system));
        EXPECT_NEAR(plainNoise - noise, reductions[system - 1], 1.0) << system;
        EXPECT_NEAR(level, plainLevel, 3.5) << system;
    }
}

TEST(Tape, IsSilentWithoutASignalIfAsked) {
    Player player;
    EXPECT_NEAR(player.renderNoise(), -61.5, 0.5);
    player.set("hssmute", 1);
    EXPECT_LT(player.renderNoise(), -120.0);
    player.feedSine(1000, 0.01f);
    player.harness.render(0.5);
    const Measure::Spectrum spectrum(player.render(1.0), player.sampleRate);
    // The mute has to open for a signal: below the tone, from 200 to 900 Hz, something above 1e-5,
    // which is -100 dB, must be heard again.
    EXPECT_GT(spectrum.strongestAlias(1000, 200, 900).amplitude, 1e-5);
}

TEST(Tape, WowBendsThePitch) {
    // Taken relative to the tone itself, so the gain of the machine drops out. The band starts 5
    // Hz above the tone to keep the tone out of it.
    const auto measure = [](float depth) {  // the strongest side band of a tone
        Player player;
        player.setQuiet();
        player.set("wowfltr", depth);
        player.feedSine(3000, 0.1f);
        player.harness.render(0.5);
        const Measure::Spectrum spectrum(player.render(3.0), player.sampleRate);
        return Measure::toDecibels(spectrum.strongest(3005, 3050).amplitude /
                                   spectrum.strongest(2900, 3100).amplitude);
    };
    EXPECT_LT(measure(0), -80.0);
    EXPECT_GT(measure(100), measure(10) + 15.0);
}

TEST(Tape, StartsWithoutAThump) {
    Player player;
    player.set("speed", 30);
    player.setQuiet();
    // Nothing is rendered beforehand, unlike in the other tests, because the first moments are
    // what counts. The limit is -60 dB.
    EXPECT_LT(Measure::peak(player.render(0.5)), 0.001);
}

TEST(Tape, MetersShowInputOrOutput) {
    Player player;
    player.setQuiet();
    player.set("vuref", -6);
    player.set("ingain", 6);
    // Only the left channel gets a signal, so the second meter has to stay near zero.
    player.feed([](uint64_t n) { return 0.2f * static_cast<float>(std::sin(0.1309 * n)); },
                [](uint64_t) { return 0.0f; });
    // For a steady sine both settings of mvurms must lead to the same readings.
    for (const float showsPower : {0.0f, 1.0f}) {
        player.set("mvurms", showsPower);
        player.set("mtrsrc", 0);
        // Long enough for the meters to leave the reading of the previous source behind.
        player.harness.render(6.0);
        // 6 dB of gain make 0.4 out of 0.2. Its RMS value of 0.283, raised by the 6 dB of the
        // reference, reads about 0.56.
        EXPECT_NEAR(player.get("m_vu1"), 0.4 / std::numbers::sqrt2 * 1.995, 0.02);
        EXPECT_LT(player.get("m_vu2"), 0.01);
        EXPECT_NEAR(player.get("m_pk1"), 0.71 * 0.4, 0.01);

        // The machine takes half of the gain back.
        player.set("mtrsrc", 1);
        player.harness.render(6.0);
        // 1.413 is the 3 dB that remain of the gain, so the peak meter should show about 0.23.
        EXPECT_NEAR(player.get("m_pk1"), 0.71 * 0.2 * 1.413 * 1.15, 0.01);
    }
}

TEST(Tape, OutputClipsOrOnlySaysSo) {
    Player player;
    player.setQuiet();
    player.feedSine(1000, 2.0f);
    player.harness.render(0.5);
    const double loud = Measure::peak(player.render(0.1));
    EXPECT_GT(loud, 1.5);
    // Without clipping the output goes well beyond 1.0, and m_oclip reports that peak itself
    // rather than a mere yes or no.
    EXPECT_NEAR(player.get("m_oclip"), loud, 0.05);
    EXPECT_GT(player.get("m_cclip"), 0.05);
    player.set("outclp", 1);
    // Gives the new setting a moment to take effect, so that no louder samples from before fall
    // into the measurement.
    player.harness.render(0.1);
    EXPECT_LE(Measure::peak(player.render(0.5)), 1.0);
}

}  // namespace AM_Zavuve_test
