// The LFO as a signal and as a clock.
#include "Projects/Vantor/modulators/Vantor_LFO.h"

#include "Projects/Vantor/waveforms/Vantor_Summer.h"
#include "support/Measure.h"
#include "support/RenderHarness.h"

#include <cmath>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <string>
#include <utility>
#include <vector>

namespace Vantor_LFO_test {

using testing::ElementsAre;
using testing::Pair;

// Checks the LFO's output channel, its lane and the clock edges it sends. A Player puts three
// modules into one harness: a SongPhase that writes a phase for the LFO to follow, the LFO itself,
// and a ClockListener that turns edges into absolute sample positions. Tests compare the signal
// with formulas and spectra, and the edges with exact positions or spacings.
constexpr double rate = 48000.0;
constexpr int32_t channel = RenderHarness::lfo;

// Notes the clock's edges by the sample at which they come.
class ClockListener : public AM_AudioObject {
public:
    explicit ClockListener(AM_AudioMan* owner) : AM_AudioObject(owner, "Clock: Listener") {
        addTypeFlags(AM_TYPE_MidiEvents);
    }
    void handleValues(int32_t type, int32_t, float, float, uint32_t offset) override {
        // The offset counts from the start of the chunk being rendered, and position holds the
        // samples before it; the sum is the sample since the start.
        if (type == AMET_ClockRisingEdge || type == AMET_ClockFallingEdge)
            edges.emplace_back(type == AMET_ClockRisingEdge ? "up" : "down", position + offset);
    }
    void process(uint32_t, uint32_t count, circuitModule&, globalData&) override {
        // Edges of a chunk have to arrive before this moves on, or they would be noted a chunk
        // late. The very first edge, expected at 0, shows that they do.
        position += count * AM_SIZE_SUBBLOCK;
    }
    std::vector<std::pair<std::string, uint64_t>> edges;
    uint64_t position = 0;
};

// The phase of a song, as the host's tempo drives it.
class SongPhase : public AM_AudioObject {
public:
    explicit SongPhase(AM_AudioMan* owner) : AM_AudioObject(owner, "Song: Phase") {
        setNumSources(1);
    }
    void process(uint32_t first, uint32_t count, circuitModule&, globalData& globals) override {
        float* const lane = globals.laneOut(static_cast<int32_t>(getFirstSource()));
        // Each sub-block has four lane values and each value spans four samples, hence the two
        // factors of 4. The count of cycles is kept whole in double precision and only its
        // fraction is written, so wrapping adds no error.
        for (uint32_t i = first * 4; i < (first + count) * 4; ++i, cycles += 4.0 * cyclesPerSample)
            lane[i] = static_cast<float>(cycles - std::floor(cycles));
    }
    double cycles = 0.0;
    double cyclesPerSample = 0.0;
};

struct Player {
    explicit Player(double sampleRate = rate)
        : harness(sampleRate),
          song(harness.add<SongPhase>()),
          lfo(harness.add<Vantor_LFO>()),
          clock(harness.add<ClockListener>()) {
        harness.start();
        set("OutCh", channel);
    }
    void set(const char* parameter, float value) { harness.set(lfo, parameter, value); }
    const std::vector<float>& signal() const { return harness.getChannel(channel); }

    // The references below are initialised from what this harness makes, so it has to be declared
    // first.
    RenderHarness harness;
    SongPhase& song;
    Vantor_LFO& lfo;
    ClockListener& clock;
};

// The LFO's mixes were measured, the oscillator's circuit is computed: they have to agree.
TEST(LFO, MixesItsWaveformsAsTheOscillatorDoes) {
    constexpr float toOutput = 0.294498763f;
    for (int row = 0; row < 8; ++row) {
        // The bits of the row switch triangle, saw and pulse, so the eight rows are all the
        // mixtures, from none of them to all three.
        const float triangle = row & 4 ? 1 : 0, saw = row & 2 ? 1 : 0, pulse = row & 1;
        Player player;
        player.set("Triang", triangle);
        player.set("Saw", saw);
        player.set("Sqre", pulse);
        player.set("Freq", 44);  // 0.8 Hz: its edges stay as they are
        player.harness.render(1.3);
        const WaveformLevels levels = summerLevelsB1({}, {triangle, saw, pulse});
        // The knob moves exponentially between 0.05 and 28 Hz: 0.05 * 560 to the power of 0.44 is
        // 0.809 Hz, or about 59,302 samples a cycle.
        const double increment = 0.05 * std::pow(28.0 / 0.05, 0.44) / rate;
        // The last sample is 59,100, just before the first cycle ends, and those around its
        // middle, 29,100 and 30,100, keep well clear of the pulse's edge.
        for (size_t sample = 100; sample < 60000; sample += 1000) {
            // The output lags 15 samples behind the phase.
            const double cycles = increment * static_cast<double>(sample - 15);
            const double phase = cycles - std::floor(cycles);
            // Over a cycle the saw climbs from 0 to 1, the pulse is on for the first half, and the
            // triangle peaks in the middle.
            const double expected = levels.saw * phase + (phase < 0.5 ? levels.pulse : 0.0f) +
                                    levels.triangle * (1.0 - std::abs(2.0 * phase - 1.0)) +
                                    levels.offset;
            ASSERT_NEAR(player.signal()[sample], toOutput * expected, 2e-4) << row << ' ' << sample;
        }
    }
}

TEST(LFO, PlaysFreelyBetweenItsLimits) {
    const struct {
        float knob;
        double frequency;
    } cases[] = {{50, 1.1832}, {85, 10.85}, {100, 28.0}};
    for (const auto& [knob, frequency] : cases) {
        Player player;
        player.set("Freq", knob);
        player.set("NoDC", 1);
        player.harness.render(6.0);
        const Measure::Spectrum spectrum(player.signal(), rate);
        EXPECT_NEAR(spectrum.strongest(0.5).frequency / frequency, 1.0, 0.002);
        // Without its mean the waveform swings evenly around 0, so its peak is half of its full
        // height: about 0.736.
        EXPECT_NEAR(Measure::peak(player.signal()), 0.5 * 4.995 * 0.2945, 0.001);
        const auto& lane =
            player.harness.getLane(static_cast<int32_t>(player.lfo.getFirstSource()));
        // The lane has every fourth sample of the signal.
        EXPECT_EQ(lane[1000], player.signal()[4000]);
    }
    // Limits of 0, as a preset may set them, don't stop it for ever.
    Player player;
    player.set("FMin", 0);
    player.harness.render(0.1);
    player.set("FMin", 0.05f);
    player.set("Freq", 100);
    player.harness.render(1.0);
    EXPECT_TRUE(Measure::isFinite(player.signal()));
    // At 28 Hz one second has 56 edges, two for each cycle, so the LFO must have picked up speed
    // almost at once.
    EXPECT_GT(player.clock.edges.size(), 50u);
}

TEST(LFO, AliasesStayFarBelowItsFastestSaw) {
    Player player;
    player.set("Triang", 0);
    player.set("Saw", 1);
    player.set("Freq", 100);
    player.harness.render(4.0);
    const Measure::Spectrum spectrum(player.signal(), rate);
    const Measure::Spectrum::Partial saw = spectrum.strongest(10.0, 40.0);
    const double alias = spectrum.strongestAlias(saw.frequency, 100.0, 16000.0).amplitude;
    EXPECT_LT(Measure::toDecibels(alias / saw.amplitude), -90.0);
}

TEST(LFO, ClockEdgesMarkTheHalvesAndRestarts) {
    Player player;
    player.set("FMin", 10);
    player.set("Freq", 0);
    player.harness.render(0.12);  // 90 chunks
    // A cycle is 4800 samples; the edges come one sample before its middle and its end.
    EXPECT_THAT(player.clock.edges,
                ElementsAre(Pair("up", 0), Pair("down", 2399), Pair("up", 4799)));
    player.clock.edges.clear();
    player.lfo.restart();
    player.harness.render(0.08);
    // Sample 5760 lies in the first half of a cycle, where the clock is up. The restart therefore
    // sends it down first, so that a new rising edge can follow at the same sample. The half cycle
    // after it ends 2400 samples later, at 8160.
    EXPECT_THAT(player.clock.edges,
                ElementsAre(Pair("down", 5760), Pair("up", 5760), Pair("down", 8160)));
}

TEST(LFO, FollowsTheSong) {
    Player player;
    player.set("Mode", 1);
    player.set("ExtPh", static_cast<float>(player.song.getFirstSource()));
    player.set("Triang", 0);
    player.set("Saw", 1);
    // Ten minutes would drift or stumble if rounding mattered: one cycle in 10007 samples.
    player.song.cyclesPerSample = 1.0 / 10007.0;
    // Sixty seconds of signal aren't needed, since the listener notes the edges either way.
    player.harness.setRecording(false);
    player.harness.render(60.0);
    const auto& edges = player.clock.edges;
    ASSERT_NEAR(static_cast<double>(edges.size()), 2.0 * 60.0 * rate / 10007.0, 2.0);
    for (size_t i = 1; i < edges.size(); ++i) {
        // Edges have to alternate: two of a kind in a row would mean that one was lost or sent
        // twice.
        ASSERT_NE(edges[i].first, edges[i - 1].first);
        ASSERT_NEAR(static_cast<double>(edges[i].second - edges[i - 1].second), 5003.5, 2.0);
    }

    // A song that jumps takes the LFO along at once; one that stands holds it.
    player.harness.setRecording(true);
    player.song.cycles = 0.25;
    player.song.cyclesPerSample = 0.0;
    player.harness.render(0.1);
    // Nothing was recorded before the jump, so this is 1000 samples after it. A quarter of the
    // saw's height, scaled to the output, is 0.365.
    EXPECT_NEAR(player.signal()[1000], 0.25 * 4.96203 * 0.2945, 0.001);
    EXPECT_EQ(player.signal()[4000], player.signal()[1000]);
}

}  // namespace Vantor_LFO_test
