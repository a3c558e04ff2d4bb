// What an instance costs whose editor is never opened: the library as it ships, in a small host.
#include "Memory.h"
#include "hosts/ClapHost.h"

#include <benchmark/benchmark.h>

namespace {

// The first of a run finds the library unloaded; the argument is the plug-in's number.
void loadAndPlay(benchmark::State& state) {
    constexpr uint32_t block = 256;
    const double before = residentMegabytes();
    for (auto _ : state) {
        const ClapLibrary library(VANTOR_CLAP);
        const auto instance = library.create(library.pluginIds().at(state.range(0)));
        instance->activate(48000.0, block);
        instance->process(block);
        instance->idle();
        state.counters["MB added"] = residentMegabytes() - before;
    }
}
BENCHMARK(loadAndPlay)->DenseRange(0, 1)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
