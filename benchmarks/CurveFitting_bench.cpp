// The fit of a long sampled wave, which runs on the editor's thread.
#include "AM_View/geometry/AM_CurveFitting.h"

#include <benchmark/benchmark.h>

namespace {

// The argument is the number of points.
void fitTenThousandSamples(benchmark::State& state) {
    constexpr int count = 10'000;
    AM_Path samples;
    for (int i = 0; i < count; ++i) {
        const float x = static_cast<float>(i) / (count - 1);
        samples.push_back({x, 0.5f + 0.3f * std::sin(20 * x) + 0.2f * std::sin(130 * x * x)});
    }
    for (auto _ : state) {
        SplineFitter fitter;
        fitter.samples = samples;
        fitter.iterations = fitter.maxSubset = 1000;
        fitter.approximateSamples(static_cast<int>(state.range(0)), 1e-5f);
        benchmark::DoNotOptimize(fitter.curve);
    }
}
BENCHMARK(fitTenThousandSamples)->Arg(20)->Arg(100)->Arg(256)->Unit(benchmark::kMillisecond);

}  // namespace
