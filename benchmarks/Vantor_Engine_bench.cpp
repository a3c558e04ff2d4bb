// What whole instruments cost. "load" is the share of one core that an instance takes at best, and
// "first" the most that any block takes while an instance starts to play, both as parts of the time
// that the blocks last.
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "Projects/Vantor/editions/BuiltInPresets.h"
#include "support/EditionPlayer.h"
#include "support/EffectOrder.h"

#include <benchmark/benchmark.h>
#include <chrono>

namespace {

constexpr double sampleRate = 48000.0;

class TimedPlayer : public EditionPlayer {
public:
    // Plays the edition's first built-in sound.
    explicit TimedPlayer(Edition edition) : EditionPlayer(edition, sampleRate) {
        engine.states().setStateInfo(getBuiltInPreset(edition, 0), LoadMode::preset);
        render(0.1);
    }

    void arrange(std::initializer_list<const char*> effects) { arrangeEffects(engine, effects); }
    void playChord(int numNotes, double length) {
        for (int i = 0; i < numNotes; ++i)
            play({{0.0, length, 40 + 4 * i}});
    }

    // Returns what the engine took, as a part of the time that the block lasts.
    double renderBlock(int32_t samples) {
        for (std::vector<float>& output : outputs)
            output.clear();
        render(samples / sampleRate, samples);
        return seconds_ * sampleRate / samples;
    }

private:
    void renderEngine() override {
        using Clock = std::chrono::steady_clock;
        const auto start = Clock::now();
        engine.render();
        seconds_ = std::chrono::duration<double>(Clock::now() - start).count();
    }

    double seconds_ = 0.0;
};

// Blocks of 256, a few in a row.
void measure(benchmark::State& state, TimedPlayer& player) {
    constexpr int numBlocks = 4;
    double load = 1.0;
    for (auto _ : state) {
        double sum = 0.0;
        for (int i = 0; i < numBlocks; ++i)
            sum += player.renderBlock(256);
        state.SetIterationTime(sum * 256 / sampleRate);
        load = std::min(load, sum / numBlocks);
    }
    state.counters["load"] = load;
}

void hold(benchmark::State& state, Edition edition, int numNotes,
          std::initializer_list<const char*> effects) {
    TimedPlayer player(edition);
    player.arrange(effects);
    player.playChord(numNotes, 1e6);
    player.render(1.0);
    measure(state, player);
}

// The start sound as it is, with its effects.
void startSound(benchmark::State& state, Edition edition, int numNotes) {
    TimedPlayer player(edition);
    player.playChord(numNotes, 1e6);
    player.render(numNotes == 0 ? 60.0 : 1.0);
    measure(state, player);
}

void release(benchmark::State& state, Edition edition) {
    TimedPlayer player(edition);
    player.arrange({});
    player.set("Globals", "Sleepy", 1.0f);
    player.playChord(1, 0.1);
    player.render(5.0);
    measure(state, player);
}

void start(benchmark::State& state, Edition edition) {
    double least = 100.0;
    for (auto _ : state) {
        TimedPlayer player(edition);
        player.playChord(edition == Edition::vantor5 ? 8 : 1, 1.0);
        double most = 0.0;
        for (int i = 0; i < 200; ++i)
            most = std::max(most, player.renderBlock(64));
        state.SetIterationTime(most * 64 / sampleRate);
        least = std::min(least, most);
    }
    state.counters["first"] = least;
}

#define PLAYED UseManualTime()->Iterations(3000)
BENCHMARK_CAPTURE(startSound, vantor5_silent, Edition::vantor5, 0)->PLAYED;
BENCHMARK_CAPTURE(startSound, vantor5_one_note, Edition::vantor5, 1)->PLAYED;
BENCHMARK_CAPTURE(startSound, vantor5_eight_notes, Edition::vantor5, 8)->PLAYED;
BENCHMARK_CAPTURE(startSound, vantor1_silent, Edition::vantor1, 0)->PLAYED;
BENCHMARK_CAPTURE(startSound, vantor1_one_note, Edition::vantor1, 1)->PLAYED;
BENCHMARK_CAPTURE(hold, vantor1_one_note, Edition::vantor1, 1, {})->PLAYED;
BENCHMARK_CAPTURE(release, vantor1_asleep, Edition::vantor1)->PLAYED;
BENCHMARK_CAPTURE(hold, vantor5_eight_notes, Edition::vantor5, 8, {})->PLAYED;
BENCHMARK_CAPTURE(hold, vantor5_eight_notes_and_effects, Edition::vantor5, 8,
                  {"Zavuve", "Vadazod", "VorA", "Devava", "ZazoRar"})
    ->PLAYED;
BENCHMARK_CAPTURE(start, vantor1, Edition::vantor1)->UseManualTime()->Iterations(20);
BENCHMARK_CAPTURE(start, vantor5, Edition::vantor5)->UseManualTime()->Iterations(20);

}  // namespace
