// What filter and amplifier cost: "load" is the share of one core that they take at best.
#include "Loads.h"
#include "Projects/Vantor/filter/Vantor_VCF.h"
#include "support/RenderHarness.h"

#include <benchmark/benchmark.h>

namespace {

// Measures a filter with its amplifier while all voices sound. One voice runs it monophonic with
// Smooth at 100, more voices polyphonic with Smooth at 0.
void play(benchmark::State& state, uint32_t numVoices, float model, float resonance) {
    constexpr double sampleRate = 48000.0;
    const bool isPolyphonic = numVoices > 1;
    RenderHarness harness(sampleRate, numVoices);
    auto& filter =
        harness.add<Vantor_VCF>("Filter: Filter", "Amp: Amplifier", nullptr, isPolyphonic);
    harness.start();
    const std::pair<const char*, float> settings[] = {{"KeySrc1", RenderHarness::keyLane},
                                                      {"VCFEnv", RenderHarness::gateLane},
                                                      {"VCAEnv", RenderHarness::gateLane},
                                                      {"InCh", RenderHarness::mix},
                                                      {"Cutoff", 40},
                                                      {"Reso", resonance},
                                                      {"Model", model},
                                                      {"Smooth", isPolyphonic ? 0.0f : 100.0f}};
    for (const auto& [name, value] : settings)
        harness.set(filter, name, value);
    // A sawtooth that repeats every 400 samples, 120 Hz at this rate. It climbs from -0.5 at n = 0
    // to 0.4975 at n = 399; the cast to float comes before the division, which would otherwise
    // give 0.
    harness.setInput(RenderHarness::mix, [](uint64_t n) {
        constexpr uint64_t period = 400;
        return static_cast<float>(n % period) / period - 0.5f;
    });
    // Eight voices hold the keys 40, 44 and so on up to 68. The voice is cast because an unsigned
    // result could not initialize the int key within braces.
    for (uint32_t voice = 0; voice < numVoices; ++voice)
        harness.play({{.length = 1e6, .key = 40 + 4 * static_cast<int>(voice), .voice = voice}});
    measureLoad(state, harness);
}

// The numbers are voices, model and resonance. This run differs from the next in model as well as
// in voices.
BENCHMARK_CAPTURE(play, one_voice, 1, 0, 30)->UseManualTime()->Iterations(5000);
BENCHMARK_CAPTURE(play, eight_voices, 8, 1, 30)->UseManualTime()->Iterations(5000);
// Differs from eight_voices only in resonance, 95 instead of 30.
BENCHMARK_CAPTURE(play, eight_ringing_voices, 8, 1, 95)->UseManualTime()->Iterations(5000);
BENCHMARK_CAPTURE(play, eight_highpass_voices, 8, 2, 30)->UseManualTime()->Iterations(5000);
BENCHMARK_CAPTURE(play, eight_exact_voices, 8, 4, 30)->UseManualTime()->Iterations(5000);

}  // namespace
