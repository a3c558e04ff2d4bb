// What the tape machine costs.
#include "Loads.h"
#include "ObjectLibrary/tape/AM_Zavuve.h"

namespace {

// Arguments: the sample rate, and the system of noise reduction.
void tape(benchmark::State& state) {
    RenderHarness harness(static_cast<double>(state.range(0)));
    auto& machine = harness.add<AM_Zavuve>();
    harness.start();
    harness.set(machine, "cm_pre", static_cast<float>(state.range(1)));
    measureEffectLoad(state, harness);
}

BENCHMARK(tape)->ArgsProduct({{48000, 96000, 192000}, {0}})->UseManualTime()->Iterations(1000);
BENCHMARK(tape)->ArgsProduct({{48000}, {1, 3, 5}})->UseManualTime()->Iterations(1000);

}  // namespace
