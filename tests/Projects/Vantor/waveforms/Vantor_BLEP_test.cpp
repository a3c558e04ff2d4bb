// The oscillator core, heard through the decimator as the oscillator modules use it.
#include "Projects/Vantor/waveforms/Vantor_BLEP.h"

#include "AudioModulesFrame/dsp/AM_Polyphase.h"
#include "support/Measure.h"

#include <cmath>
#include <functional>
#include <gtest/gtest.h>
#include <numbers>
#include <string>
#include <vector>

namespace Vantor_BLEP_test {

constexpr double rate = 44100.0;
constexpr int factor = 2;  // the default quality

// Plays 1.5 seconds; `tick` advances the core by one step of the oversampled rate.
std::vector<float> play(OscillatorCore& core, const std::function<Waveforms()>& tick,
                        const std::function<float(Waveforms)>& listen) {
    constexpr int n = 64;
    const BLEPFloat& table = BLEPFloat::shared(32, 512, 30000.0f / (46000.0f * factor));
    BLEPRing<32> ring;
    HalfbandStage stage;
    std::vector<float> output;
    for (int chunk = 0; chunk < 1060; ++chunk) {
        float buffer[2 * factor * n] = {};
        for (int i = 0; i < factor * n; ++i) {
            const Waveforms naive = tick();
            core.flush(table, ring);
            buffer[2 * i] = listen(ring.exchange(naive));
        }
        float left[n], right[n];
        AM_Polyphase::downsample2x(left, right, buffer, n, &stage, true);
        output.insert(output.end(), left, left + n);
    }
    return output;
}

double decibelsBelow(double amplitude, double reference) {
    return Measure::toDecibels(amplitude / reference);
}

TEST(OscillatorCore, PartialsAreExactAndAliasesInaudible) {
    constexpr double frequency = 3779.0;
    const double pi = std::numbers::pi;
    const struct {
        std::string name;
        float (*listen)(Waveforms);
        std::function<double(int)> partial;  // its amplitude
    } cases[] = {
        {"saw", [](Waveforms w) { return w.saw(); }, [&](int n) { return 1.0 / (pi * n); }},
        {"triangle", [](Waveforms w) { return w.triangle(); },
         [&](int n) { return n % 2 ? 4.0 / (pi * pi * n * n) : 0.0; }},
        {"pulse", [](Waveforms w) { return w.pulse(); },
         [&](int n) { return 2.0 / (pi * n) * std::abs(std::sin(pi * n * 0.3)); }},
    };
    for (const auto& [name, listen, partial] : cases) {
        OscillatorCore core;
        core.increment = frequency / (rate * factor);
        core.pulseWidth = 0.3f;
        const Measure::Spectrum spectrum(play(
                                             core, [&] { return core.tick(); }, listen),
                                         rate);
        for (int n = 1; n <= 5; ++n)
            EXPECT_NEAR(spectrum.amplitudeAt(n * frequency), partial(n), 1e-3) << name << ' ' << n;
        const double alias = spectrum.strongestAlias(frequency).amplitude;
        EXPECT_LT(decibelsBelow(alias, partial(1)), -120.0) << name;
    }
}

TEST(OscillatorCore, HardSyncAliasesNoMore) {
    OscillatorCore master, slave;
    master.increment = 1234.5 / (rate * factor);
    slave.increment = 3333.0 / (rate * factor);
    slave.slopeWidth = 0.02f;
    const auto tick = [&] {
        master.tick();
        const double position = master.getWrapPosition();
        return position >= 0.0 ? slave.tickWithSync(position, -0.2) : slave.tick();
    };
    for (auto listen :
         {+[](Waveforms w) { return w.saw(); }, +[](Waveforms w) { return w.pulse(); }}) {
        const Measure::Spectrum spectrum(play(slave, tick, listen), rate);
        EXPECT_LT(decibelsBelow(spectrum.strongestAlias(1234.5).amplitude, 1.0), -110.0);
    }
}

// Residuals of a very low cutoff leave no jump at all, so a jump that is missed or counted twice
// stands out, even while the pulse's edges overtake the phase.
TEST(OscillatorCore, LosesNoEventWhenEverythingMoves) {
    const BLEPFloat table(64, 512, 0.03f);
    NoiseGenerator noise;
    OscillatorCore core;
    BLEPRing<64> ring;
    Waveforms last;
    for (int i = 0; i < 500000; ++i) {
        if (i % 1000 == 0)
            core.increment = std::exp2(fastRandomRange(-15.0f, -6.0f, noise));
        core.pulseWidth = 0.5f + 0.6f * std::sin(0.02f * static_cast<float>(i));
        const Waveforms naive =
            i % 97 == 0 ? core.tickWithSync(noise.next(), -noise.next()) : core.tick();
        core.flush(table, ring);
        const Waveforms output = ring.exchange(naive);
        if (i > 64) {  // the ring has filled
            ASSERT_LT(std::abs(output.triangle() - last.triangle()), 0.3f) << i;
            ASSERT_LT(std::abs(output.saw() - last.saw()), 0.3f) << i;
            ASSERT_LT(std::abs(output.pulse() - last.pulse()), 0.3f) << i;
        }
        last = output;
    }
}

TEST(OscillatorCore, MovingPulseEdgesStayCleanToo) {
    constexpr double frequency = 440.0;
    const WaveformLevels levels{-5.0f, 7.0f, 4.0f, 2.7f};
    OscillatorCore core;
    core.increment = frequency / (rate * factor);
    core.slopeWidth = 0.01f;
    double time = 0.0;
    const std::function<Waveforms()> ticks[] = {
        [&] { return core.tickWithSelfPwm(levels, 0.4f); },
        [&] {
            time += core.increment;
            core.pulseWidth =
                0.5f + 0.3f * static_cast<float>(std::sin(2 * std::numbers::pi * time));
            return core.tick();
        }};
    for (const auto& tick : ticks) {
        const Measure::Spectrum spectrum(play(core, tick, [](Waveforms w) { return w.pulse(); }),
                                         rate);
        EXPECT_LT(decibelsBelow(spectrum.strongestAlias(frequency).amplitude, 1.0), -110.0);
    }
}

TEST(Summer, GivesTheLevelsOfTheModelledCircuit) {
    constexpr float levels[8][4] = {
        {0, 0, 0, 0},
        {0, 0, 3.3956f, 0},
        {0, 4.96203f, 0, 0},
        {0, 4.4144f, 2.64612f, 0},
        {-4.995f, 0, 0, 2.67857f},
        {-4.995f, 0, 5.39488f, 2.67857f},
        {-4.995f, 7.88361f, 0, 2.67857f},
        {-4.995f, 7.01353f, 4.20413f, 2.67857f},
    };
    for (int i = 0; i < 8; ++i) {
        const WaveformSwitches switches{i & 4 ? 1.0f : 0.0f, i & 2 ? 1.0f : 0.0f,
                                        i & 1 ? 1.0f : 0.0f};
        const WaveformLevels result = summerLevelsB1({}, switches);
        EXPECT_NEAR(result.triangle, levels[i][0], 1e-3f) << i;
        EXPECT_NEAR(result.saw, levels[i][1], 1e-3f) << i;
        EXPECT_NEAR(result.pulse, levels[i][2], 1e-3f) << i;
        EXPECT_NEAR(result.offset, levels[i][3], 1e-3f) << i;
    }
    // The other circuits put out waveforms of about the same size, each only when it is on.
    for (auto* summer : {summerLevelsA1, summerLevelsA2, summerLevelsB2}) {
        const WaveformLevels off = summer({}, {0, 0, 0});
        EXPECT_EQ(
            std::abs(off.triangle) + std::abs(off.saw) + std::abs(off.pulse) + std::abs(off.offset),
            0.0f);
        const WaveformLevels on = summer({}, {1, 1, 1});
        EXPECT_NEAR(on.saw, 4.5f, 2.0f);
        EXPECT_NEAR(std::abs(on.pulse), 4.5f, 2.5f);
        EXPECT_GT(summer({.saw = -10.0f}, {0, 1, 0}).saw, summer({}, {0, 1, 0}).saw);
    }
}

TEST(RandomDrift, WandersSlowlyWithinItsRange) {
    RandomDrift drift;
    double lowest = 0.0, highest = 0.0, last = 0.0;
    for (int chunk = 0; chunk < 20000; ++chunk) {
        drift.setPeriod(1000, true);
        drift.advance(64);
        for (int i = 0; i < 64; ++i) {
            const double value = drift.tick();
            ASSERT_LT(std::abs(value - last), 0.005);
            last = value;
            lowest = std::min(lowest, value);
            highest = std::max(highest, value);
        }
    }
    EXPECT_GT(lowest, -1.2);
    EXPECT_LT(lowest, -0.6);
    EXPECT_GT(highest, 0.6);
    EXPECT_LT(highest, 1.2);
}

}  // namespace Vantor_BLEP_test
