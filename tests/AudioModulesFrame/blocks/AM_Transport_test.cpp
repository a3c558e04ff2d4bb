// The musical clock: the host's position, bar starts, and swing.
#include "AudioModulesFrame/blocks/AM_Transport.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <vector>

namespace AM_Transport_test {

struct Clock {
    Clock() { globals.setSampleRate(48000.0); }

    // Blocks of 64 samples from a host that plays at 120 beats per minute.
    template <typename Function>
    void play(double from, double to, Function&& eachChunk) {
        constexpr double quartersPerBlock = 64.0 / 24000.0;
        for (double position = from; position < to; position += quartersPerBlock) {
            setCurrentQuarter(globals, position, std::floor(position / 4.0) * 4.0, true);
            advanceTransport(globals, 64);
            eachChunk();
            finishTransportChunk(globals);
        }
    }

    globalData globals;
};

TEST(Transport, followsTheHostAndItsBars) {
    Clock clock;
    std::vector<double> barStarts;
    clock.play(0.0, 12.5, [&] {
        if (clock.globals.barStartEvent)
            barStarts.push_back(clock.globals.barEventPosition);
    });
    EXPECT_EQ(barStarts, (std::vector<double>{4.0, 8.0, 12.0}));
    EXPECT_NEAR(clock.globals.currentQuarter, 12.5, 0.01);
    EXPECT_EQ(clock.globals.subBlockCounter, 4 * static_cast<uint64_t>(std::ceil(12.5 * 375)));

    // A bar start behind the position, and a host that stands still
    setCurrentQuarter(clock.globals, 3.0, 10.0, true);
    EXPECT_EQ(clock.globals.barStart, 2.0);
    clock.globals.currentQuarter = 9.0;
    setCurrentQuarter(clock.globals, 3.0, 0.0, true);
    EXPECT_EQ(clock.globals.barStart, 8.0);
}

TEST(Transport, goesOnWhenAHostReportsNonsense) {
    constexpr double nonsense = std::numeric_limits<double>::quiet_NaN();
    Clock clock;
    clock.play(0.0, 1.0, [] {});
    const double before = clock.globals.currentQuarter;
    clock.globals.tempo = nonsense;
    setCurrentQuarter(clock.globals, nonsense, nonsense, true);
    advanceTransport(clock.globals, 64);
    EXPECT_EQ(clock.globals.tempo, 120.0);
    EXPECT_EQ(clock.globals.currentQuarter, before);
    EXPECT_EQ(clock.globals.barStart, 0.0);
}

TEST(Transport, swingBendsThePeriodButKeepsItsLength) {
    Clock clock;
    clock.globals.swingAmount = 100.0f;
    clock.globals.swingTrigger = 0;
    clock.globals.swingBase = 4;  // quarters: two of them are a period
    double lightOn = 0.0;
    double sumOfTempo = 0.0;
    int numChunks = 0;
    clock.play(0.0, 2.0, [&] {
        if (clock.globals.swingLight > 0.0f && lightOn == 0.0)
            lightOn = clock.globals.currentQuarter;
        sumOfTempo += clock.globals.effectiveTempo;
        ++numChunks;
    });
    // The second note starts where the square of the phase reaches one half.
    EXPECT_NEAR(lightOn, 2.0 * std::sqrt(0.5), 0.01);
    EXPECT_NEAR(sumOfTempo / numChunks, 120.0, 1.5);
}

TEST(Transport, aRestartCountsSwingFromThePresentPositionIfItsTriggerIsOn) {
    for (const auto& [trigger, phase] : {std::pair{0, 0.5}, {1, 0.25}}) {
        Clock clock;
        clock.globals.swingAmount = 50.0f;
        clock.globals.swingTrigger = trigger;
        clock.globals.swingBase = 4;
        clock.play(0.0, 0.5, [] {});
        restartSwing(clock.globals);
        clock.play(0.5, 1.0, [] {});
        EXPECT_NEAR(clock.globals.swingPhase, phase, 0.01) << trigger;
    }
}

}  // namespace AM_Transport_test
