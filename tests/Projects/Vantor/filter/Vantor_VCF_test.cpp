// The filter sings in tune, the amplifier follows its envelope, and neither stays broken.
#include "Projects/Vantor/filter/Vantor_VCF.h"

#include "Projects/Vantor/common/Vantor_Messages.h"
#include "Projects/Vantor/routing/Vantor_Mixer.h"
#include "support/Measure.h"
#include "support/RenderHarness.h"

#include <cmath>
#include <gtest/gtest.h>
#include <limits>
#include <span>
#include <string>
#include <utility>
#include <vector>

namespace Vantor_VCF_test {

using Settings = std::vector<std::pair<std::string, float>>;

constexpr int32_t filterOutput = 12;
constexpr int32_t voltageInput = 13;
constexpr int32_t voltageOutput = 14;

// A filter whose envelopes are the gate.
class Filter {
public:
    explicit Filter(double sampleRate = 48000.0, uint32_t numVoices = 1, bool isPolyphonic = false)
        : harness(sampleRate, numVoices),
          mixer(harness.add<Vantor_Mixer>()),
          module(
              harness.add<Vantor_VCF>("Filter: Filter", "Amp: Amplifier", &mixer, isPolyphonic)) {
        harness.start();
        harness.set(mixer, "MixCh", RenderHarness::mix);
        harness.set(mixer, "OscACh", RenderHarness::oscillatorA);
        harness.set(mixer, "OscBCh", RenderHarness::oscillatorB);
        set({{"KeySrc1", RenderHarness::keyLane},
             {"KeySrc2", RenderHarness::plainKeyLane},
             {"VCFEnv", RenderHarness::gateLane},
             {"VCAEnv", RenderHarness::gateLane},
             {"InCh", RenderHarness::mix},
             {"FltCh", filterOutput},
             {"AmpChL", RenderHarness::leftOutput},
             {"AmpChR", RenderHarness::rightOutput},
             {"InCCV", voltageInput},
             {"OutCCV", voltageOutput},
             {"ModDCh", RenderHarness::directModulation},
             {"ModWCh", RenderHarness::wheelModulation}});
    }

    void set(const Settings& settings) {
        for (const auto& [name, value] : settings)
            harness.set(module, name, value);
    }

    // Noise from the mixer starts the filter singing.
    void sing(int key, double seconds = 0.7) {
        set({{"Reso", 100}, {"Cutoff", 20}, {"KeyAmt", 74.6f}});
        harness.play({{.length = 100.0, .key = key}});
        harness.render(seconds);
    }
    double getPitch(double sampleRate = 48000.0) const {
        return Measure::Spectrum(getOutput(), sampleRate).strongest().frequency;
    }

    std::span<const float> getOutput(int32_t channel = RenderHarness::leftOutput,
                                     uint32_t voice = 0) const {
        return harness.getChannel(channel, voice);
    }

    RenderHarness harness;
    Vantor_Mixer& mixer;
    Vantor_VCF& module;
};

std::function<float(uint64_t)> makeSaw(double increment) {
    return [=](uint64_t n) {
        return static_cast<float>(2.0 * std::fmod(static_cast<double>(n) * increment, 1.0) - 1.0);
    };
}

TEST(Vantor_VCF, SingsAlongWithTheKeyboard) {
    const auto getPitch = [](float model, double sampleRate, int key) {
        Filter filter(sampleRate);
        filter.set({{"Model", model}, {"ReScl", model == 1.0f ? 1.34f : 0.75f}});
        filter.sing(key);
        EXPECT_GT(Measure::rms(filter.getOutput().last(4096)), 0.1);
        return filter.getPitch(sampleRate);
    };
    for (const float model : {0.0f, 1.0f, 4.0f}) {
        const double reference = getPitch(model, 48000.0, 69);
        for (const double sampleRate : {44100.0, 48000.0, 96000.0, 192000.0}) {
            SCOPED_TRACE(testing::Message() << "model " << model << " at " << sampleRate);
            const double low = getPitch(model, sampleRate, 45);
            const double high = getPitch(model, sampleRate, 81);
            EXPECT_NEAR(Measure::cents(high, low), 3600.0, 30.0);
            EXPECT_NEAR(Measure::cents(high, reference), 1200.0, 15.0);
        }
    }
}

TEST(Vantor_VCF, EverythingMovesTheCutoffAsFarAsItShould) {
    struct Case {
        bool isPolyphonic;
        Settings settings;
        double semitones;  // away from the plain sound
    };
    constexpr float modulation = 0.05f;
    constexpr double modulated = 5.25 * 48.7 * modulation;
    const Case cases[] = {
        {false, {{"Cutoff", 30}}, 11.946},
        {false, {{"EnvAmt", 10}}, 11.79},
        {false, {{"EnvAmt", 10}, {"EnvPol", 1}}, -11.79},
        {false, {{"KTSrc", 1}}, -2.0},  // without the pitch wheel
        {false, {{"ModDW", 0}}, modulated},
        {false, {{"ModDW", 2}}, -modulated},
        {false, {{"VMod", 1}, {"GMod", 1}}, 0.0},
        {true, {{"VMod", 1}}, modulated},
        {true, {{"GMod", 1}}, -modulated},
    };
    const auto getPitch = [&](bool isPolyphonic, const Settings& settings) {
        Filter filter(48000.0, 1, isPolyphonic);
        filter.harness.setInput(RenderHarness::directModulation,
                                [](uint64_t) { return modulation; });
        filter.harness.setInput(RenderHarness::wheelModulation,
                                [](uint64_t) { return -modulation; });
        filter.harness.setLane(RenderHarness::pitchWheelLane, 1.0f);  // two semitones
        filter.sing(69, 0.1);
        filter.set(settings);
        filter.harness.render(0.7);
        return filter.getPitch();
    };
    const double plain = getPitch(false, {});
    for (const Case& test : cases) {
        const double pitch = getPitch(test.isPolyphonic, test.settings);
        EXPECT_NEAR(Measure::cents(pitch, plain), 100.0 * test.semitones, 20.0)
            << test.settings[0].first;
    }
}

TEST(Vantor_VCF, VoicesSoundTheSameTogetherAndAlone) {
    const auto play = [](bool together) {
        Filter filter(48000.0, 8, true);
        filter.set({{"Model", 1}, {"Reso", 80}, {"Cutoff", 30}, {"EnvAmt", 30}, {"VMod", 1}});
        filter.harness.setVoicesTogether(together);
        filter.harness.setInput(RenderHarness::oscillatorA, makeSaw(0.0031));
        filter.harness.setInput(RenderHarness::directModulation, makeSaw(0.01));
        std::vector<RenderHarness::Note> notes;
        for (uint32_t voice = 0; voice < 8; ++voice)
            notes.push_back({0.01 * voice, 0.1, 40 + 5 * static_cast<int>(voice), 1.0f, voice});
        filter.harness.play(notes);
        filter.harness.render(0.25);
        std::vector<std::vector<float>> voices;
        for (uint32_t voice = 0; voice < 8; ++voice)
            voices.push_back(filter.harness.getChannel(RenderHarness::leftOutput, voice));
        return voices;
    };
    const auto together = play(true);
    EXPECT_EQ(together, play(false));
    EXPECT_NE(together[0], together[1]);
}

TEST(Vantor_VCF, TheAmplifierFollowsItsEnvelope) {
    for (const float curve : {0.0f, 100.0f}) {
        Filter filter;
        filter.set({{"Vol", curve}});
        filter.harness.setInput(RenderHarness::oscillatorA, makeSaw(0.005));
        filter.harness.play({{.start = 0.1, .length = 0.1}});
        filter.harness.render(0.3);
        const auto left = filter.getOutput(RenderHarness::leftOutput);
        const auto right = filter.getOutput(RenderHarness::rightOutput);
        const auto unamplified = filter.getOutput(filterOutput);
        EXPECT_TRUE(std::equal(left.begin(), left.end(), right.begin()));
        EXPECT_EQ(Measure::peak(left.first(4800)), 0.0);
        EXPECT_GT(Measure::rms(unamplified.first(4800)), 0.1);
        for (size_t i = 5000; i < 9500; ++i)
            ASSERT_NEAR(left[i], unamplified[i], 1e-5) << i;
        EXPECT_LT(Measure::peak(left.subspan(9800)), 1e-6);
        EXPECT_LT(std::abs(left[0]), 1e-3);
    }
}

TEST(Vantor_VCF, WithoutALadderTheInputPasses) {
    Filter filter;
    filter.set({{"Model", 3}, {"ModDW", 0}});
    const auto constant = [](float value) { return [=](uint64_t) { return value; }; };
    filter.harness.setInput(RenderHarness::oscillatorA, constant(0.5f));
    filter.harness.setInput(voltageInput, constant(0.1f));
    filter.harness.setInput(RenderHarness::directModulation, constant(0.2f));
    filter.harness.render(0.1);
    EXPECT_NEAR(filter.getOutput(filterOutput).back(), 0.1711 * 0.7 * 0.5, 1e-4);
    EXPECT_NEAR(filter.getOutput(voltageOutput).back(), 60.0 * 0.1 + 48.7 * 0.2, 1e-3);
}

// A fifth of a volt for an octave, and 0 for note 60.
TEST(Vantor_VCF, SendsItsCutoffAsAVoltage) {
    Filter filter;
    const auto read = [&](float knob, float voltage) {
        filter.set({{"Cutoff", knob}, {"KeyAmt", 0}, {"ModDW", 1}});
        filter.harness.setInput(voltageInput, [=](uint64_t) { return voltage; });
        filter.harness.render(0.1);
        return filter.getOutput(voltageOutput).back();
    };
    const float closed = 1.1946f * (20.0f + 23.12f) / 60.0f - 1.0f;
    EXPECT_NEAR(read(20, 0.0f), closed, 1e-4);
    EXPECT_NEAR(read(70, 0.0f), closed + 1.1946f * 50.0f / 60.0f, 1e-4);
    EXPECT_NEAR(read(20, 0.01f), closed + 0.0525f, 1e-4);
}

TEST(Vantor_VCF, RecoversFromWhatIsNoNumber) {
    struct Case {
        float model;
        int32_t channel;
        float broken;
    };
    std::vector<Case> cases;
    for (const float model : {0.0f, 1.0f, 2.0f, 4.0f}) {
        for (const float broken :
             {std::numeric_limits<float>::quiet_NaN(), std::numeric_limits<float>::infinity()}) {
            cases.push_back({model, RenderHarness::oscillatorA, broken});
            cases.push_back({model, RenderHarness::directModulation, broken});
        }
    }
    for (const auto& [model, channel, broken] : cases) {
        SCOPED_TRACE(testing::Message()
                     << "model " << model << " channel " << channel << ' ' << broken);
        Filter filter;
        filter.set({{"Model", model}, {"ModDW", 0}});
        filter.harness.setInput(RenderHarness::oscillatorA, makeSaw(0.005));
        const auto signal =
            channel == RenderHarness::oscillatorA ? makeSaw(0.005) : [](uint64_t) { return 0.0f; };
        filter.harness.setInput(channel,
                                [=](uint64_t n) { return n == 4810 ? broken : signal(n); });
        filter.harness.play({{.length = 1.0}});
        filter.harness.render(0.5);
        const auto output = filter.getOutput();
        EXPECT_TRUE(Measure::isFinite(output));
        EXPECT_EQ(Measure::peak(output.subspan(4800, 64)), 0.0);
        EXPECT_NEAR(Measure::rms(output.last(4800)), Measure::rms(output.first(4800)), 0.05);
    }
}

TEST(Vantor_VCF, IdleVoicesSleep) {
    for (const bool isSleepy : {false, true}) {
        SCOPED_TRACE(isSleepy);
        Filter filter;
        filter.harness.setInput(RenderHarness::oscillatorA, makeSaw(0.005));
        filter.harness.render(0.1);
        filter.module.receiveMessage(nullptr, AM_Message_SleepyMode{isSleepy});
        filter.module.receiveMessage(nullptr, AM_Message_VoiceIdle{true});
        const size_t asleep = filter.getOutput().size();
        filter.harness.play({{.start = 0.1, .length = 0.2}});
        filter.harness.render(0.3);
        const auto unamplified = filter.getOutput(filterOutput).subspan(asleep);
        EXPECT_GT(Measure::peak(unamplified.first(8)), 0.1);
        EXPECT_EQ(Measure::peak(unamplified.subspan(8, 56)) == 0.0, isSleepy);
        EXPECT_EQ(Measure::peak(filter.getOutput().subspan(asleep, 4800)), 0.0);
        EXPECT_GT(Measure::rms(filter.getOutput().last(4800)), 0.1);  // the note woke it
    }
}

TEST(Vantor_VCF, TheMixerFeedsTheFilterBack) {
    const auto getLevel = [](float feedback) {
        Filter filter;
        filter.harness.set(filter.mixer, "NoiFB", 1);
        filter.harness.set(filter.mixer, "Noise", feedback);
        filter.harness.setInput(RenderHarness::oscillatorA, makeSaw(0.005));
        filter.harness.play({{.length = 1.0}});
        filter.harness.render(0.5);
        return Measure::rms(filter.getOutput().last(9600));
    };
    const double plain = getLevel(0.0f);
    const double fedBack = getLevel(100.0f);
    EXPECT_GT(std::abs(Measure::toDecibels(fedBack / plain)), 0.5);
}

}  // namespace Vantor_VCF_test
