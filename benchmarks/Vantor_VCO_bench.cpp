// What the oscillators cost: "load" is the share of one core that they take at best.
#include "Loads.h"
#include "Projects/Vantor/oscillators/Vantor_VCO1.h"
#include "Projects/Vantor/oscillators/Vantor_VCO5.h"
#include "support/Oscillators.h"

#include <benchmark/benchmark.h>

namespace {

// Holds one long note on each voice, four keys apart, and then measures. With eight voices a
// lowest key of 40 reaches 68, and one of 76 reaches 104.
void play(benchmark::State& state, RenderHarness& harness, uint32_t numVoices, int lowestKey) {
    for (uint32_t voice = 0; voice < numVoices; ++voice)
        harness.play(
            {{.length = 1e6, .key = lowestKey + 4 * static_cast<int>(voice), .voice = voice}});
    measureLoad(state, harness);
}

void monophonic(benchmark::State& state, const Settings& modulation) {
    RenderHarness harness;
    Vantor_VCO1& oscillators = addMonophonic(harness, analogueCircuit);
    apply(harness, findPart(oscillators, "Mod"), modulation);
    // FM and PWM of OscB are 0 in both monophonic runs, so these differ only in the settings
    // passed as `modulation`.
    apply(harness, findPart(oscillators, "OscB"), {{"FM", 0}, {"PWM", 0}});
    play(state, harness, 1, 60);
}

void polyphonic(benchmark::State& state, uint32_t numVoices, int lowestKey,
                const Settings& modulation) {
    // The harness needs as many voices as play() will address, hence the same number for both.
    RenderHarness harness(48000.0, numVoices);
    Vantor_VCO5& oscillators = addPolyphonic(harness, analogueCircuit);
    apply(harness, findPart(oscillators, "VMod"), modulation);
    // Set without modulation too, so that eight_low and modulated differ in OscBAmt alone.
    apply(harness, findPart(oscillators, "OscA"), {{"VModFM", 1}, {"VModPWM", 1}});
    play(state, harness, numVoices, lowestKey);
}

// Empty, so applying it changes no parameter.
const Settings noModulation;
const Settings oscillatorB = {{"OscBAmt", 20}};

BENCHMARK_CAPTURE(monophonic, plain, noModulation)->UseManualTime()->Iterations(10000);
BENCHMARK_CAPTURE(monophonic, modulated, oscillatorB)->UseManualTime()->Iterations(10000);
// The numbers are voices and lowest key: eight_low and eight_high differ only in pitch.
BENCHMARK_CAPTURE(polyphonic, one_note, 1, 60, noModulation)->UseManualTime()->Iterations(10000);
BENCHMARK_CAPTURE(polyphonic, eight_low, 8, 40, noModulation)->UseManualTime()->Iterations(10000);
BENCHMARK_CAPTURE(polyphonic, eight_high, 8, 76, noModulation)->UseManualTime()->Iterations(10000);
BENCHMARK_CAPTURE(polyphonic, modulated, 8, 40, oscillatorB)->UseManualTime()->Iterations(10000);

}  // namespace
