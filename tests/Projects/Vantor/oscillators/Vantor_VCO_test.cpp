// The oscillators of both editions, judged by what they put out.
#include "ObjectLibrary/MidiModules/voices/BufferedVoiceCircuit.h"
#include "Projects/Vantor/common/Vantor_Messages.h"
#include "Projects/Vantor/oscillators/Vantor_VCO1_Voice.h"
#include "Projects/Vantor/oscillators/Vantor_VCO5_Voice.h"
#include "support/Measure.h"
#include "support/Oscillators.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <functional>
#include <gtest/gtest.h>
#include <set>
#include <string>

namespace Vantor_VCO_test {

// Plays the monophonic and the polyphonic oscillators in a render harness and judges the recorded
// channels by spectrum, mean, level or comparison with a second run. The struct Oscillators sets
// up one edition and finds its two oscillators, so that most tests run the same steps on both.
// Settings go in before play, which starts a held note, renders it and returns the spectrum of one
// channel. Later tests subclass the modules, either to supply voice information or to force
// particular processing routines.
constexpr int channelA = RenderHarness::oscillatorA;
constexpr int channelB = RenderHarness::oscillatorB;

enum class Edition { mono, poly };

// One edition's oscillators that hold a note.
struct Oscillators {
    // The two helpers return references to different classes, so one is cast to the common base
    // for the conditional to have a single type. The initialisers depend on the order of the
    // members: the harness makes the module, and the module is searched for its parts.
    Oscillators(Edition edition, double sampleRate, const Settings& circuit = idealCircuit)
        : harness(sampleRate),
          rate(sampleRate),
          module(edition == Edition::mono
                     ? static_cast<Vantor_VCO&>(addMonophonic(harness, circuit))
                     : addPolyphonic(harness, circuit)),
          a(findPart(module, "OscA")),
          b(findPart(module, "OscB")) {}

    // The spectrum covers everything recorded on the channel so far, not just this call's share.
    // With a note of 1000 seconds the key stays down through all later renders.
    Measure::Spectrum play(int channel, int key, double seconds = 1.6) {
        harness.play({{.length = 1000.0, .key = key}});
        harness.render(seconds);
        return Measure::Spectrum(harness.getChannel(channel), rate);
    }
    double playPitch(int channel, int key) { return play(channel, key).strongest().frequency; }

    RenderHarness harness;
    double rate;
    Vantor_VCO& module;
    AM_AudioObject& a;
    AM_AudioObject& b;
};

double keyToFrequency(double key) {
    return 440.0 * std::exp2((key - 69.0) / 12.0);
}

TEST(Oscillators, PlayInTuneAtEveryRate) {
    for (const Edition edition : {Edition::mono, Edition::poly}) {
        for (const double rate : {8000.0, 44100.0, 48000.0, 50000.0, 96000.0, 192000.0}) {
            for (const int channel : {channelA, channelB}) {
                // Each measurement gets a fresh set of oscillators, so neither phase nor recording
                // carries over from one channel to the next. The bound of 0.1 cents is about 0.025
                // Hz at 440 Hz.
                const double frequency = Oscillators(edition, rate).playPitch(channel, 69);
                EXPECT_LT(std::abs(Measure::cents(frequency, 440.0)), 0.1) << rate;
            }
        }
    }
}

TEST(Oscillators, PutOutNothingButTheirPartials) {
    const Settings saw = {{"SawOn", 1}};
    const Settings triangle = {{"SawOn", 0}, {"TriOn", 1}};
    const Settings pulse = {{"SawOn", 0}, {"RectOn", 1}, {"PWidth", 30}};
    const Settings all = {{"TriOn", 1}, {"RectOn", 1}, {"PWidth", 30}};
    const struct {
        std::string name;
        Edition edition;
        int channel;
        const Settings& circuit;
        Settings settings;  // of this oscillator; the other one plays a saw
    } cases[] = {
        {"saw", Edition::mono, channelA, idealCircuit, saw},
        {"saw", Edition::poly, channelA, idealCircuit, saw},
        {"triangle", Edition::mono, channelB, idealCircuit, triangle},
        {"triangle", Edition::poly, channelB, idealCircuit, triangle},
        {"pulse", Edition::poly, channelB, idealCircuit, pulse},
        {"all, with a circuit", Edition::mono, channelB, analogueCircuit, all},
        {"all, with a circuit", Edition::poly, channelB, analogueCircuit, all},
        {"hard sync", Edition::mono, channelA, idealCircuit, {{"Sync", 1}, {"Freq", 7.3f}}},
        {"hard sync", Edition::poly, channelA, idealCircuit, {{"Sync", 1}, {"Freq", 7.3f}}},
        {"pulse width by itself",
         Edition::mono,
         channelB,
         idealCircuit,
         {{"RectOn", 1}, {"PWM", 0}}},
    };
    for (const auto& [name, edition, channel, circuit, settings] : cases) {
        SCOPED_TRACE(name + (edition == Edition::mono ? ", monophonic" : ", polyphonic"));
        Oscillators oscillators(edition, 44100.0, circuit);
        // These go in first, because the settings below are to win: Freq and Drift of oscillator B
        // end up the same in every case, which fixes the fundamental that aliases are told from.
        apply(oscillators.harness, channel == channelA ? oscillators.a : oscillators.b, settings);
        if (edition == Edition::mono)
            oscillators.harness.set(oscillators.module, "OscBAmt", 20);
        // 3,779 Hz, without drift: that would blur the partials.
        apply(oscillators.harness, oscillators.b, {{"Freq", 0.23f}, {"Drift", 0}});
        apply(oscillators.harness, oscillators.a, {{"Drift", 0}});
        // A synced oscillator A keeps the 7.3 semitones of its case. Its waveform restarts with
        // each cycle of B, so its partials are multiples of B's frequency whatever its own is.
        const bool isSynced = oscillators.harness.get(oscillators.a, "Sync") != 0.0f;
        if (!isSynced)
            oscillators.harness.set(oscillators.a, "Freq", 0.23f);
        const Measure::Spectrum spectrum = oscillators.play(channel, 106);
        // Oscillator B serves as the reference in every case. For a synced A the strongest partial
        // needn't be the fundamental, so it can't be taken from A's own spectrum.
        const Measure::Spectrum master(oscillators.harness.getChannel(channelB), 44100.0);
        const double fundamental = master.strongest(3000, 4500).frequency;
        EXPECT_NEAR(fundamental, 3779.0, 1.0);
        const double loudest = spectrum.strongest().amplitude;
        EXPECT_GT(loudest, 0.04);
        const double alias = spectrum.strongestAlias(fundamental).amplitude;
        EXPECT_LT(Measure::toDecibels(alias / loudest), -90.0);
        if (name == "saw") {
            // A saw's partials fall as 1 / n, so each one times n equals the first. Five is as far
            // as this goes: at 44,100 Hz the sixth, at about 22,670 Hz, would lie above half the
            // sample rate.
            for (int n = 2; n <= 5; ++n)
                EXPECT_NEAR(spectrum.amplitudeAt(n * fundamental) * n / loudest, 1.0, 0.01) << n;
        }
    }
}

// Levels that the modelled parts come to, worked out sample by sample from their formulas.
TEST(Oscillators, PutOutWhatTheirCircuitLeavesOfTheWaveforms) {
    const struct {
        Edition edition;
        Settings settings;  // of oscillator B, beside the ideal circuit and its saw
        double mean;
        double rms;
    } cases[] = {
        {Edition::mono, {{"InvSaw", 1}, {"TriOn", 1}}, 0.2749, 0.3282},
        {Edition::mono, {{"NoDC", 1}, {"RectOn", 1}, {"PWidth", 20}}, -0.0529, 0.0817},
        {Edition::mono, {{"SawOn", 0}, {"BleedOf", 5}, {"BleedFc", 0}}, 0.0, 0.0035},
        {Edition::mono, {{"BEQG", 100}}, 0.3703, 0.3832},
        {Edition::mono, {{"OPATrg", 3}, {"OPASlp", 1}}, 0.1569, 0.1780},
        {Edition::poly, {{"OPATrg", 3}, {"OPASlp", 1}}, 0.1370, 0.1513},
        {Edition::poly,
         {{"Summer", 1}, {"RectOn", 1}, {"TriOn", 1}, {"PWidth", 20}},
         0.1060,
         0.2176},
    };
    for (const auto& [edition, settings, mean, rms] : cases) {
        Oscillators oscillators(edition, 48000.0);
        apply(oscillators.harness, oscillators.b, settings);
        oscillators.play(channelB, 45, 0.7);
        const std::vector<float>& signal = oscillators.harness.getChannel(channelB);
        // Key 45 is 110 Hz, so half a second has whole cycles only, and neither mean nor rms
        // depends on where the cut falls. Of the 0.7 seconds rendered, the first 0.2 are left out
        // to let the filters settle.
        const std::span cycles(signal.end() - 24000, signal.end());  // 55 of them
        EXPECT_NEAR(Measure::mean(cycles), mean, 3e-4) << settings[0].first;
        EXPECT_NEAR(Measure::rms(cycles), rms, 3e-4) << settings[0].first;
    }
}

TEST(Oscillators, HigherQualityLowersAliases) {
    for (const Edition edition : {Edition::mono, Edition::poly}) {
        double aliases[2];
        for (const int quality : {0, 1}) {
            Oscillators oscillators(edition, 44100.0);
            // Saturation makes partials that no residual knows of.
            apply(oscillators.harness, oscillators.a, {{"OPATrg", 4}, {"OPASlp", 2}});
            oscillators.module.receiveMessage(nullptr, AM_Message_GlobalQuality{quality});
            const Measure::Spectrum spectrum = oscillators.play(channelA, 106);
            aliases[quality] =
                spectrum.strongestAlias(spectrum.strongest(3000, 4500).frequency).amplitude;
        }
        // The quality has to bring the aliases down to less than a third, as -10 dB is a factor of
        // 0.316.
        EXPECT_LT(Measure::toDecibels(aliases[1] / aliases[0]), -10.0);
    }
}

TEST(Oscillators, StartWithTheirFullFundamental) {
    for (const Edition edition : {Edition::mono, Edition::poly}) {
        Oscillators oscillators(edition, 48000.0);
        const double a = oscillators.play(channelA, 57, 0.2).amplitudeAt(220.0);
        const std::vector<float>& b = oscillators.harness.getChannel(channelB);
        // A copy, since B is added to it below, while b refers to the harness's own recording.
        std::vector<float> sum = oscillators.harness.getChannel(channelA);
        for (size_t i = 0; i < sum.size(); ++i)
            sum[i] += b[i];
        const double apart = a + Measure::Spectrum(b, 48000.0).amplitudeAt(220.0);
        // Two equal partials keep 0.8 of their joint amplitude when they are up to about 74
        // degrees apart, as the cosine of half that angle is 0.8. Oscillators that started in
        // opposition would nearly cancel the fundamental.
        EXPECT_GT(Measure::Spectrum(sum, 48000.0).amplitudeAt(220.0), 0.8 * apart);
    }
}

// The last chunk of a host's block may have any number of sub-blocks.
TEST(Oscillators, SoundTheSameHoweverTheChunkIsDivided) {
    for (const Edition edition : {Edition::mono, Edition::poly}) {
        for (const int quality : {0, 1, 2}) {
            std::vector<float> signals[2];
            for (const bool isDivided : {false, true}) {
                Oscillators oscillators(edition, 48000.0);
                oscillators.module.receiveMessage(nullptr, AM_Message_GlobalQuality{quality});
                // 48 samples are three sub-blocks of 16 instead of the usual four. Routines that
                // handle sub-blocks in pairs or fours have to get through the odd one without a
                // change in sound.
                oscillators.harness.setSpan(isDivided ? 48 : 64);
                oscillators.play(channelA, 69, 0.05);
                signals[isDivided] = oscillators.harness.getChannel(channelA);
            }
            for (size_t i = 0; i < signals[0].size(); ++i)
                ASSERT_NEAR(signals[0][i], signals[1][i], 1e-5) << quality << ' ' << i;
        }
    }
}

TEST(Oscillators, FollowOrIgnoreTheKeyboard) {
    // Key 69 is played throughout. Oct 0 is an octave down and Fine counts in hundredths, so the
    // first case gives 69 - 12 + 7 + 0.2 = 64.2. Without KPitch the oscillator stays at 60. LowFrq
    // puts it 36 semitones lower, and there the editions differ: with Freq at 12 the monophonic
    // one reaches 69 + 12, the polyphonic one 69 - 36.
    const struct {
        Edition edition;
        Settings settings;  // of oscillator B
        double key;         // that it plays
    } cases[] = {
        {Edition::mono, {{"Oct", 0}, {"Freq", 7}, {"Fine", 20}}, 69 - 12 + 7.2},
        {Edition::mono, {{"KPitch", 0}}, 60},
        {Edition::mono, {{"LowFrq", 1}}, 69 - 36},
        {Edition::mono, {{"LowFrq", 1}, {"Freq", 12}}, 69 + 12},
        {Edition::poly, {{"KPitch", 0}}, 60},
        {Edition::poly, {{"LowFrq", 1}, {"Freq", 12}}, 69 - 36},
    };
    for (const auto& [edition, settings, key] : cases) {
        Oscillators oscillators(edition, 48000.0);
        apply(oscillators.harness, oscillators.b, settings);
        const double frequency = oscillators.playPitch(channelB, 69);
        EXPECT_LT(std::abs(Measure::cents(frequency, keyToFrequency(key))), 0.5) << key;
    }
}

TEST(MonophonicOscillators, ModulateAsRouted) {
    // The amounts meet the inputs set below: LFO 1, external 0.5, filter envelope 0.8 and wheel
    // 0.5. So the wheel halves the LFO's 3.22582 semitones once LfoDW is on, EnvAdj 5 adds 5 % to
    // the envelope's share, which comes to 3.30, and the external signal gives 100 * tanh(0.1 *
    // 0.5), or 4.996.
    const struct {
        Settings modulation;
        int input;         // of oscillator A's pitch: direct, off or wheel
        double semitones;  // by which it rises
    } cases[] = {
        {{{"LfoAmt", 10}}, 0, 3.22582},
        {{{"LfoAmt", 10}}, 1, 0.0},
        {{{"LfoAmt", 10}}, 2, 0.0},
        {{{"LfoAmt", 10}, {"LfoDW", 1}}, 2, 0.5 * 3.22582},
        {{{"EnvAmt", 10}, {"EnvAdj", 5}}, 0, 1.05 * 3.931 * 0.8},
        {{{"ExtAmt", 10}}, 0, 100.0 * std::tanh(0.05)},
    };
    for (const auto& [modulation, input, semitones] : cases) {
        Oscillators oscillators(Edition::mono, 48000.0);
        RenderHarness& harness = oscillators.harness;
        apply(harness, oscillators.module,
              {{"ExtCh", RenderHarness::mix}, {"FltEnv", RenderHarness::pressureLane}});
        // Comes after the wiring, which is the same for all cases, so that each case adds just its
        // own amounts.
        apply(harness, oscillators.module, modulation);
        harness.set(oscillators.a, "FM", static_cast<float>(input));
        harness.setInput(RenderHarness::lfo, [](uint64_t) { return 1.0f; });
        harness.setInput(RenderHarness::mix, [](uint64_t) { return 0.5f; });
        harness.setLane(RenderHarness::pressureLane, 0.8f);
        harness.setLane(RenderHarness::modWheelLane, 0.5f);
        const double frequency = oscillators.playPitch(channelA, 60);
        EXPECT_NEAR(Measure::cents(frequency, keyToFrequency(60)), 100.0 * semitones, 1.0);
        // The filter gets the same.
        const int output =
            input == 2 ? RenderHarness::wheelModulation : RenderHarness::directModulation;
        // A pitch that stays put doesn't mean an empty channel: with the input off, oscillator A
        // ignores a direct modulation that is still sent. The other cases find a hundredth of the
        // semitones there, 0.0323 for the first one.
        if (semitones != 0.0) {
            EXPECT_NEAR(harness.getChannel(output).back(), 0.01 * semitones, 1e-4);
        }
    }
}

TEST(MonophonicOscillators, OscillatorBModulatesItselfAndTheOther) {
    Oscillators oscillators(Edition::mono, 48000.0);
    apply(oscillators.harness, oscillators.module, {{"OscBAmt", 5}});
    oscillators.harness.set(oscillators.a, "FM", 0);
    oscillators.harness.set(oscillators.b, "FM", 0);
    oscillators.harness.set(oscillators.a, "Freq", 12);
    const Measure::Spectrum a = oscillators.play(channelA, 48);
    const Measure::Spectrum b(oscillators.harness.getChannel(channelB), 48000.0);
    // Both are periodic with oscillator B, whose mean raises its pitch.
    const double fundamental = b.strongest().frequency;
    EXPECT_GT(Measure::cents(fundamental, keyToFrequency(48)), 50.0);
    EXPECT_LT(Measure::toDecibels(b.strongestAlias(fundamental).amplitude), -90.0);
    // Oscillator A runs an octave above B, so its own partials are even multiples of B's
    // frequency. The one looked for here, A's strongest plus B's fundamental, falls between them
    // and can only come from the modulation.
    EXPECT_GT(a.amplitudeAt(a.strongest().frequency + fundamental), 0.002);
    EXPECT_GT(Measure::rms(oscillators.harness.getChannel(RenderHarness::directModulation)), 0.001);
}

TEST(MonophonicOscillators, SleepOnceTheVoiceIsIdle) {
    Oscillators oscillators(Edition::mono, 48000.0);
    oscillators.play(channelA, 60, 0.1);
    const auto render = [&](bool isIdle) {
        oscillators.module.receiveMessage(nullptr, AM_Message_SleepyMode{true});
        oscillators.module.receiveMessage(nullptr, AM_Message_VoiceIdle{isIdle});
        oscillators.harness.render(0.01);
        const std::vector<float>& signal = oscillators.harness.getChannel(channelA);
        uint32_t written = 0;
        for (size_t i = signal.size() - 64; i < signal.size(); ++i)
            written += signal[i] != signal[i - 64];
        return written;
    };
    // A few changed samples are allowed for the sleeper, but far fewer than the 64 that were
    // compared.
    EXPECT_LE(render(true), 8u);
    EXPECT_GT(render(false), 60u);
}

// Nobody can tell from the next note how long the silence before it has lasted.
TEST(MonophonicOscillators, KeepTimeInTheirSleep) {
    std::vector<float> signals[2][2];
    for (const bool sleeps : {false, true}) {
        Oscillators oscillators(Edition::mono, 48000.0);
        // The two runs differ in nothing else: both hear the same idle and active messages at the
        // same times, and only one may act on them.
        oscillators.module.receiveMessage(nullptr, AM_Message_SleepyMode{sleeps});
        const auto render = [&](bool isIdle, double seconds) {
            oscillators.module.receiveMessage(nullptr, AM_Message_VoiceIdle{isIdle});
            oscillators.harness.render(seconds);
        };
        oscillators.harness.set(oscillators.b, "LowFrq", 1);
        oscillators.play(channelA, 60, 0.1);
        render(true, 3.0);
        render(false, 0.1);
        for (const int32_t channel : {channelA, channelB}) {
            const std::vector<float>& signal = oscillators.harness.getChannel(channel);
            // Keeps the last 50 ms, after the waking itself is over. Oscillator A passes some 785
            // cycles in the three seconds of silence, so a clock that stood still or counted
            // carelessly would show up as a shifted waveform.
            signals[sleeps][channel == channelB].assign(signal.end() - 2400, signal.end());
        }
    }
    for (const int oscillator : {0, 1}) {
        std::vector<float>& difference = signals[1][oscillator];
        // Writes the difference over the sleeper's signal, which isn't needed any more. The signal
        // of the run without sleep stays whole as the measure for the bound below.
        std::ranges::transform(difference, signals[0][oscillator], difference.begin(),
                               std::minus());
        EXPECT_LT(Measure::rms(difference), 0.02 * Measure::rms(signals[0][oscillator]))
            << oscillator;
    }
}

// Adds what the voice circuit would say about a voice.
class VoiceOscillators : public Vantor_VCO5 {
public:
    using Vantor_VCO5::Vantor_VCO5;
    ProcessFunction getProcessFunction(globalData&) override {
        // The lambda captures nothing, so what it needs has to be static: the voice information,
        // which the record goes on pointing to after the call, and isSounding, which a test
        // switches between renders.
        return [](uint32_t first, uint32_t count, circuitModule& record, globalData& globals) {
            static constexpr VoiceInfo info{.activeGroups = 4};
            record.voiceInfo = &info;
            record.sounding = isSounding;
            // Naming the class turns off virtual dispatch. A plain call would come back to this
            // override and hand out this same lambda, which would then call itself without end.
            static_cast<Vantor_VCO5*>(record.module)
                ->Vantor_VCO5::getProcessFunction(globals)(first, count, record, globals);
        };
    }
    // With no routine for groups, the voices go one by one through the function above, which fills
    // in their records.
    GroupProcessFunction getGroupProcessFunction(globalData&) override { return nullptr; }
    // Shared by all instances and tests, so whoever sets it to false has to set it back.
    static inline bool isSounding = true;
};

TEST(PolyphonicOscillators, SpreadTheirVoices) {
    RenderHarness harness(48000.0, 4);
    auto& module = harness.add<VoiceOscillators>();
    wirePolyphonic(harness, module, idealCircuit);
    harness.set(module, "Amount", 100);
    for (uint32_t voice = 0; voice < 4; ++voice)
        harness.play({{.length = 10.0, .key = 69, .voice = voice}});
    harness.render(1.6);
    // What Amount 100 does to four voices: pairs to either side of the key, the outer ones three
    // times as far. On top of that, oscillators A and B lie 2.35 cents below and above their
    // voice, 4.7 apart.
    constexpr double cents[4] = {20, -20, 60, -60};
    for (uint32_t voice = 0; voice < 4; ++voice) {
        const Measure::Spectrum a(harness.getChannel(channelA, voice), 48000.0);
        const Measure::Spectrum b(harness.getChannel(channelB, voice), 48000.0);
        EXPECT_NEAR(Measure::cents(a.strongest().frequency, 440.0), cents[voice] - 2.35, 0.3);
        EXPECT_NEAR(Measure::cents(b.strongest().frequency, 440.0), cents[voice] + 2.35, 0.3);
        const float lane = harness.getLane(RenderHarness::plainKeyLane, voice).back();
        // The lane counts 12 above the key, so 69 reads as 81. It has the spread of the voice but
        // not the offsets of its two oscillators: for voice 2 the difference is 0.6 semitones.
        EXPECT_NEAR((lane + 1.0f) * 64.0f - 81.0f, 0.01 * cents[voice], 1e-3);
    }
}

// The mixer counts on them.
TEST(PolyphonicOscillators, KnowTheMeansOfWhatTheyPutOut) {
    const Settings pulse = {{"SawOn", 0}, {"RectOn", 1}, {"PWidth", 20}};
    const Settings triangle = {{"SawOn", 0}, {"TriOn", 1}};
    const Settings all = {{"TriOn", 1}, {"RectOn", 1}, {"PWidth", 70}};
    const Settings synced = {{"Sync", 1}, {"Oct", 2}, {"Freq", 3}, {"RectOn", 1}, {"PWidth", 60}};
    const struct {
        Settings a;
        Settings b;
    } cases[] = {{{}, pulse}, {pulse, triangle}, {synced, all}, {{{"Sync", 1}, {"Freq", -5}}, {}}};
    for (const Settings& circuit : {idealCircuit, analogueCircuit}) {
        for (const auto& [a, b] : cases) {
            RenderHarness harness(48000.0);
            Vantor_VCO5& module = addPolyphonic(harness, circuit);
            apply(harness, findPart(module, "OscA"), a);
            apply(harness, findPart(module, "OscB"), b);
            harness.play({{.length = 10.0, .key = 69}});
            harness.render(1.0);
            // One second has 440 cycles of key 69, so the measured mean covers whole ones. The
            // module states its means by voice, with oscillator A first and B second.
            EXPECT_NEAR(module.getMeans(0)[0], Measure::mean(harness.getChannel(channelA)), 0.002);
            EXPECT_NEAR(module.getMeans(0)[1], Measure::mean(harness.getChannel(channelB)), 0.002);
        }
    }
}

TEST(PolyphonicOscillators, OscillatorBKeepsMovingInSilenceAsAnLFO) {
    std::vector<float> signals[2];
    for (const bool pauses : {false, true}) {
        RenderHarness harness(48000.0);
        auto& module = harness.add<VoiceOscillators>();
        wirePolyphonic(harness, module, idealCircuit);
        apply(harness, findPart(module, "OscB"), {{"LowFrq", 1}, {"Freq", 3}});
        harness.play({{.length = 10.0, .key = 69}});
        harness.render(0.1);
        VoiceOscillators::isSounding = !pauses;
        harness.render(1.0);
        // The last half second sounds in both runs. It also leaves the shared switch on for
        // whatever test comes next.
        VoiceOscillators::isSounding = true;
        harness.render(0.5);
        const std::vector<float>& signal = harness.getChannel(channelB);
        // Leaves out the first 4000 samples after the pause and compares the rest. Had the slow
        // oscillator stood still for that second, its waveform would be shifted against the run
        // without a pause.
        signals[pauses].assign(signal.end() - 20000, signal.end());
    }
    for (size_t i = 0; i < signals[0].size(); i += 100)
        EXPECT_NEAR(signals[0][i], signals[1][i], 0.01) << i;
}

// Everything that can move, moves.
void playRichly(RenderHarness& harness, Vantor_VCO5& module) {
    apply(harness, module, {{"OscBAmt", 30}, {"EnvAmt", 20}});
    apply(harness, findPart(module, "OscA"),
          {{"RectOn", 1}, {"Sync", 1}, {"VModFM", 1}, {"VModPWM", 1}, {"GModFM", 1}, {"PTM", 50}});
    apply(harness, findPart(module, "OscB"),
          {{"RectOn", 1}, {"TriOn", 1}, {"GModPWM", 1}, {"PTT", 9}});
    harness.set(module, "FltEnv", RenderHarness::velocityLane);
    harness.setInput(RenderHarness::wheelModulation, [](uint64_t i) {
        // 62,832 steps of 0.001 are 20 pi, ten full turns, so the sine goes on without a jump when
        // the index wraps, and the float never grows large enough to lose precision.
        return 0.3f * std::sin(0.001f * static_cast<float>(i % 62832));
    });
    // Keys 40 to 89 in steps of 7 give each voice its own pitch, so that a mix-up between voices
    // would be heard.
    for (uint32_t voice = 0; voice < 8; ++voice)
        harness.play({{.length = 10.0, .key = 40 + 7 * static_cast<int>(voice), .voice = voice}});
    harness.render(0.3);
}

TEST(PolyphonicOscillators, SoundTheSameTogetherAndAlone) {
    for (const double rate : {48000.0, 192000.0}) {
        RenderHarness together(rate, 8), alone(rate, 8);
        alone.setVoicesTogether(false);
        for (RenderHarness* harness : {&together, &alone})
            playRichly(*harness, addPolyphonic(*harness, analogueCircuit));
        for (uint32_t voice = 0; voice < 8; ++voice) {
            for (const int channel : {channelA, channelB, +RenderHarness::directModulation}) {
                // Guards the next line, as two silent channels would be equal too.
                EXPECT_GT(Measure::rms(together.getChannel(channel, voice)), 0.001);
                // Equal to the last bit: a voice must not depend on whether others are worked out
                // beside it.
                EXPECT_EQ(together.getChannel(channel, voice), alone.getChannel(channel, voice))
                    << voice << ' ' << channel;
            }
        }
    }
}

// The routines for every processor, on one that would choose the others.
class PlainPolyphonic : public Vantor_VCO5 {
public:
    using Vantor_VCO5::Vantor_VCO5;
    // Returns a fixed routine where the base class would choose one, while everything else about
    // the module stays as it is.
    GroupProcessFunction getGroupProcessFunction(globalData&) override { return VCO5::process; }
};
class PlainMonophonic : public Vantor_VCO1 {
public:
    using Vantor_VCO1::Vantor_VCO1;
    ProcessFunction getProcessFunction(globalData&) override { return VCO1::process; }
};

TEST(Oscillators, SoundAlikeOnEveryProcessor) {
    RenderHarness poly(48000.0, 8), plainPoly(48000.0, 8);
    auto& plain = plainPoly.add<PlainPolyphonic>();
    wirePolyphonic(plainPoly, plain, analogueCircuit);
    playRichly(plainPoly, plain);
    playRichly(poly, addPolyphonic(poly, analogueCircuit));
    const auto expectAlike = [](const std::vector<float>& x, const std::vector<float>& y) {
        double difference = 0.0;
        for (size_t i = 0; i < x.size(); ++i)
            difference += std::abs(x[i] - y[i]);
        // Unlike voices of one routine, different routines may round differently, so only the
        // average difference counts. A sample that deviates next to a steep edge doesn't fail the
        // test, a lasting difference does.
        EXPECT_LT(difference / static_cast<double>(x.size()), 1e-3);
    };
    for (uint32_t voice = 0; voice < 8; ++voice)
        expectAlike(poly.getChannel(channelA, voice), plainPoly.getChannel(channelA, voice));

    RenderHarness mono, plainMono;
    wireMonophonic(plainMono, plainMono.add<PlainMonophonic>("Oscs", "OscA", "OscB"),
                   analogueCircuit);
    addMonophonic(mono, analogueCircuit);
    for (RenderHarness* harness : {&mono, &plainMono}) {
        harness->play({{.length = 1.0, .key = 50}});
        harness->render(0.3);
    }
    expectAlike(mono.getChannel(channelA), plainMono.getChannel(channelA));
    expectAlike(mono.getChannel(channelB), plainMono.getChannel(channelB));
}

TEST(Oscillators, SurviveAnySettings) {
    for (const Edition edition : {Edition::mono, Edition::poly}) {
        Oscillators oscillators(edition, 48000.0);
        oscillators.harness.play({{.length = 100.0, .key = 60}});
        // One generator feeds both inputs and also picks the parameters and their values, so the
        // choices in a round depend on how many samples were rendered before it.
        NoiseGenerator noise;
        oscillators.harness.setInput(RenderHarness::lfo,
                                     [&](uint64_t) { return 2.0f * noise.next(); });
        oscillators.harness.setInput(RenderHarness::wheelModulation,
                                     [&](uint64_t) { return 2.0f * noise.next() - 1.0f; });
        for (int round = 0; round < 400; ++round) {
            // Goes through the module's parts and changes one parameter of each in every round.
            // The module's own parameters keep their values.
            for (AM_AudioObject* part = oscillators.module.getFirstChildModule(); part;
                 part = part->getNextModule()) {
                // Truncation gives an index from 0 to one below the count, provided that next()
                // stays below 1.
                const uint32_t index = static_cast<uint32_t>(
                    noise.next() * static_cast<float>(part->getNumParameters()));
                const ParamInfo& info = *part->getParameterInfo(index);
                oscillators.harness.set(*part, info.shortName,
                                        fastRandomRange(info.minValue, info.maxValue, noise));
            }
            // Two milliseconds a round make 0.8 seconds in all. Settings pile up from round to
            // round, so later rounds meet combinations far from the defaults.
            oscillators.harness.render(0.002);
        }
        for (const int channel : {channelA, channelB, +RenderHarness::directModulation}) {
            ASSERT_TRUE(Measure::isFinite(oscillators.harness.getChannel(channel)));
            EXPECT_LT(Measure::peak(oscillators.harness.getChannel(channel)), 10.0);
        }
    }
}

TEST(Oscillators, EveryParameterHasAPlaceOfItsOwn) {
    for (const Edition edition : {Edition::mono, Edition::poly}) {
        Oscillators oscillators(edition, 48000.0);
        std::set<void*> places;
        std::string counts;  // by module: stored sounds have them all, so none may go
        size_t count = 0;
        const auto collect = [&](AM_AudioObject& module) {
            counts += fmt::format("{} {} ", module.getShortName(), module.getNumParameters());
            count += module.getNumParameters();
            for (uint32_t i = 0; i < module.getNumParameters(); ++i)
                places.insert(module.getParameterPointer(i));
            // One past the last index has to give null, so a caller can notice the end.
            EXPECT_EQ(module.getParameterPointer(module.getNumParameters()), nullptr);
        };
        collect(oscillators.module);
        for (AM_AudioObject* part = oscillators.module.getFirstChildModule(); part;
             part = part->getNextModule())
            collect(*part);
        // Adding a parameter changes these numbers as well as removing one, and the string then
        // has to follow. The order is that of the module first and its parts after it.
        EXPECT_EQ(counts, edition == Edition::mono ? "Oscs 10 OscA 29 OscB 37 Mod 12 "
                                                   : "Oscs 7 OscA 34 OscB 40 VMod 4 VDetune 1 ");
        // A set keeps equal pointers once, so two parameters that shared a variable would make it
        // smaller than the count: 88 for the monophonic edition, 86 for the polyphonic one.
        EXPECT_EQ(places.size(), count);
        EXPECT_FALSE(places.contains(nullptr));
    }
}

}  // namespace Vantor_VCO_test
