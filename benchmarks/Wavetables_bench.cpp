// How long the editor waits for a script of 256 frames, and for the analysis of a minute of sound.
#include "wavetables/analysis/WavetableAnalysis.h"
#include "wavetables/script/AM_WavLoader.h"

#include <benchmark/benchmark.h>

namespace {

void runScript(benchmark::State& state, const char* text) {
    for (auto _ : state) {
        AM_WavLoader loader;
        if (loader.runScript(256, text) != AM_WavLoader::Result::ok)
            state.SkipWithError(loader.info.c_str());
    }
}

BENCHMARK_CAPTURE(runScript, Formulas,
                  "Wave 'sin(2*pi*phase + 3*table*sin(4*pi*phase))'\n"
                  "Wave 'lowpass(x, table, 0.5)'\nSpectrum 'x / sqrt(index)'\nNormalize dB=-6")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(runScript, MorphOfNoise,
                  "Wave End=0 'rand'\nWave Start=255 'rand'\nInterpolate Type=Morph1")
    ->Unit(benchmark::kMillisecond);

// A sawtooth with vibrato and a little noise, so that no two cycles are alike.
std::vector<double> recordMinute(double frequency, uint32_t rate) {
    std::vector<double> signal(60 * rate);
    NoiseGenerator noise;
    double phase = 0.0;
    for (size_t i = 0; i < signal.size(); ++i) {
        phase += frequency * (1.0 + 0.01 * std::sin(30.0 * static_cast<double>(i) / rate)) / rate;
        signal[i] = phase - std::floor(phase) - 0.5 + 0.01 * noise.next();
    }
    return signal;
}

// The arguments are the pitch in Hz and the mode of the selection.
void analyseMinute(benchmark::State& state) {
    constexpr uint32_t rate = 44100;
    const std::vector<double> signal = recordMinute(static_cast<double>(state.range(0)), rate);
    for (auto _ : state) {
        WavetableAnalysis analysis = analyzeSignalToWavetable(signal, 32, rate, 0.04, 1024);
        benchmark::DoNotOptimize(
            analyzePeaks(analysis, 10, 1024, false, static_cast<SelectionMode>(state.range(1))));
        state.counters["frames"] = static_cast<double>(analysis.frames_.size());
    }
}

BENCHMARK(analyseMinute)
    ->Args({55, 0})
    ->ArgsProduct({{440}, {0, 1, 2, 3, 4}})
    ->Unit(benchmark::kSecond);

}  // namespace
