// What each effect costs.
#include "Loads.h"
#include "Projects/Vantor/effects/AM_DistortionBrannock.h"
#include "Projects/Vantor/effects/Brannock_Reverb.h"
#include "Projects/Vantor/effects/Vantor_Buckets.h"
#include "Projects/Vantor/effects/Vantor_Conditioner.h"
#include "Projects/Vantor/effects/Vantor_EQ.h"
#include "Projects/Vantor/effects/Vantor_Wavefolder.h"

#include <utility>
#include <vector>

namespace {

// Runs one effect alone in a harness. The effect has to be added before the harness starts, and
// the settings are given by name afterwards, so an empty list measures the effect as it starts.
template <typename Effect>
void play(benchmark::State& state, const std::vector<std::pair<const char*, float>>& settings) {
    // One rate for all the effects keeps their costs comparable.
    RenderHarness harness(48000.0);
    auto& effect = harness.add<Effect>();
    harness.start();
    for (const auto& [name, value] : settings)
        harness.set(effect, name, value);
    measureEffectLoad(state, harness);
}

void equalizer(benchmark::State& state) {
    play<Vantor_EQ>(state, {{"MidG", 6}});
}
void conditioner(benchmark::State& state) {
    play<Vantor_Conditioner>(state, {{"Trans", 6}, {"Gain", 6}});
}

void delay(benchmark::State& state) {
    play<Vantor_Buckets>(state, {{"Regen", 50}});
}
// The same effect class as in delay, with other settings: the two results show how much the cost
// depends on them.
void chorus(benchmark::State& state) {
    play<Vantor_Buckets>(state,
                         {{"Sync", 0}, {"Time", 1}, {"Regen", 50}, {"Mod", 3}, {"Flave", 2}});
}
void wavefolder(benchmark::State& state) {
    play<Vantor_Wavefolder>(state, {{"Ripples", 2}, {"Folds", 60}});
}
void reverb(benchmark::State& state) {
    play<Brannock_Reverb>(state, {});
}
void distortion(benchmark::State& state) {
    play<AM_DistortionBrannock>(state, {{"Amount", 20}});
}

// A fixed count keeps the library from choosing one by itself, so each effect is measured over
// equally many passes. Manual time means that the measuring code reports the duration of each
// pass.
BENCHMARK(equalizer)->UseManualTime()->Iterations(1000);
BENCHMARK(conditioner)->UseManualTime()->Iterations(1000);
BENCHMARK(delay)->UseManualTime()->Iterations(1000);
BENCHMARK(chorus)->UseManualTime()->Iterations(1000);
BENCHMARK(wavefolder)->UseManualTime()->Iterations(1000);
BENCHMARK(reverb)->UseManualTime()->Iterations(1000);
BENCHMARK(distortion)->UseManualTime()->Iterations(1000);

}  // namespace
