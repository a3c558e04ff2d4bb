// What the benchmarks of single modules share: the counter "load" is the share of one core that a
// module takes at best.
#pragma once

#include "support/RenderHarness.h"

#include <algorithm>
#include <benchmark/benchmark.h>

// Renders 10 ms in each iteration.
inline void measureLoad(benchmark::State& state, RenderHarness& harness) {
    constexpr double seconds = 0.01;
    harness.setRecording(false);
    double load = 1.0;
    for (auto _ : state) {
        harness.render(seconds);
        state.SetIterationTime(harness.getLoad() * seconds);
        load = std::min(load, harness.getLoad());
    }
    state.counters["load"] = load;
}

// The same for an effect, a second after two saws have started on its left and right.
inline void measureEffectLoad(benchmark::State& state, RenderHarness& harness) {
    for (const int32_t channel : {RenderHarness::leftOutput, RenderHarness::rightOutput}) {
        const auto period = static_cast<uint64_t>(400 + 100 * channel);
        harness.setInput(channel, [=](uint64_t n) {
            return static_cast<float>(n % period) / static_cast<float>(period) - 0.5f;
        });
    }
    harness.render(1.0);
    measureLoad(state, harness);
}
