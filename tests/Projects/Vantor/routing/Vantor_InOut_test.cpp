// The multi-output edition's doors: control voltages in, any signal out.
#include "Projects/Vantor/routing/Vantor_InOut.h"

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ParameterSetup.h"
#include "Projects/Vantor/routing/Vantor_ExternalInputs.h"
#include "support/RenderHarness.h"

#include <algorithm>
#include <array>
#include <gtest/gtest.h>
#include <limits>
#include <vector>

namespace Vantor_InOut_test {

constexpr double rate = 48000.0;
constexpr int32_t inputChannel = 2;

// Plays a voltage that the test sets into one of the inputs.
template <typename Input>
struct VoltageReader {
    VoltageReader() : module(harness.add<Input>()) {
        harness.start();
        harness.set(module, "InCh", inputChannel);
        harness.setInput(inputChannel, [this](uint64_t) { return voltage; });
    }
    // What the source publishes in the next half second.
    std::vector<float> read(float newVoltage) {
        voltage = newVoltage;
        const auto& lane = harness.getLane(static_cast<int32_t>(module.getFirstSource()));
        const size_t start = lane.size();
        harness.render(0.5);
        return {lane.begin() + static_cast<std::ptrdiff_t>(start), lane.end()};
    }
    float voltage = 0.0f;
    RenderHarness harness{rate};
    Input& module;
};

TEST(ExternalInputs, GateAndTriggerKeepTheirDistanceFromTheThreshold) {
    VoltageReader<Vantor_GateAD> gate;
    VoltageReader<Vantor_TriggerAD> trigger;
    const struct {
        float voltage, state;
        int triggers;
    } cases[] = {{0.59f, 0, 0}, {0.61f, 1, 1}, {0.41f, 1, 0}, {0.39f, 0, 0}, {1.0f, 1, 1}};
    for (const auto& [voltage, state, triggers] : cases) {
        EXPECT_EQ(gate.read(voltage).back(), state) << voltage;
        EXPECT_EQ(std::ranges::count(trigger.read(voltage), 1.0f), triggers) << voltage;
    }
}

TEST(ExternalInputs, PitchLeavesNotesAloneUntilAVoltageComes) {
    VoltageReader<Vantor_PitchAD> pitch;
    EXPECT_EQ(pitch.read(0.0f).back(), 0.0f);
    pitch.harness.set(pitch.module, "Scale", 100);
    EXPECT_NEAR(pitch.read(0.2f).back(), 12.0 / 64.0, 1e-6);
    pitch.harness.set(pitch.module, "Offset", 0);
    EXPECT_NEAR(pitch.read(0.5f).back(), 0.40625, 1e-6);
    EXPECT_NEAR(pitch.read(3.0f).back(), 0.875, 1e-6);
}

TEST(Input, TakesNumbersWithinItsRailsAlone) {
    constexpr float infinity = std::numeric_limits<float>::infinity();
    constexpr float noNumber = std::numeric_limits<float>::quiet_NaN();
    const struct {
        float voltage, sound, pitch;
    } cases[] = {{-1.5f, -1.5f, -1.5f},
                 {7.0f, 2.0f, 7.0f},
                 {-40.0f, -2.0f, -10.0f},
                 {noNumber, 0.0f, 0.0f},
                 {infinity, 0.0f, 0.0f}};
    RenderHarness harness(rate);
    auto& input = harness.add<Vantor_Input>();
    harness.start();
    float voltage = 0.0f;
    harness.setInput(inputChannel, [&](uint64_t) { return voltage; });
    for (const char* const route : {"Ext", "Pitch"})
        harness.set(input, route, inputChannel);
    harness.set(input, "ExtCh", 0);
    harness.set(input, "PitchCH", 1);
    for (const auto& expected : cases) {
        voltage = expected.voltage;
        harness.render(0.01);
        EXPECT_EQ(harness.getChannel(0).back(), expected.sound) << voltage;
        EXPECT_EQ(harness.getChannel(1).back(), expected.pitch) << voltage;
    }
}

TEST(Input, RoutesCrossWithoutHarm) {
    RenderHarness harness(rate);
    auto& input = harness.add<Vantor_Input>();
    harness.start();
    for (int32_t channel = 0; channel < 4; ++channel)
        harness.setInput(channel, [channel](uint64_t) { return 1.0f + channel; });
    harness.set(input, "Gate", 1);
    harness.set(input, "GateCh", 0);
    harness.set(input, "Trig", 0);
    harness.set(input, "TrigCh", 1);
    harness.set(input, "PitchCH", 2);  // from nowhere
    harness.set(input, "Ext", 3);      // to nowhere
    harness.render(0.01);
    EXPECT_EQ(harness.getChannel(0).back(), 2.0f);
    EXPECT_EQ(harness.getChannel(1).back(), 1.0f);
    EXPECT_EQ(harness.getChannel(2).back(), 0.0f);
    EXPECT_EQ(harness.getChannel(3).back(), 4.0f);
}

// Fills each scratch channel with its number, and publishes five modulation sources.
class Signals : public AM_AudioObject {
public:
    explicit Signals(AM_AudioMan* owner) : AM_AudioObject(owner, "Sig: Signals") {
        setNumSources(static_cast<uint32_t>(values.size()));
    }
    void process(uint32_t first, uint32_t count, circuitModule&, globalData& globals) override {
        for (int32_t channel = 0; channel < 20; ++channel)
            std::fill_n(globals.channelOut(0, channel), AM_SIZE_BUFFER,
                        static_cast<float>(channel));
        for (uint32_t source = 0; source < values.size(); ++source) {
            float* lane = globals.laneOut(static_cast<int32_t>(getFirstSource() + source));
            std::fill_n(lane + 4 * first, 4 * count, values[source]);
        }
        values[3] *= 0.9f;  // a trigger fades away
    }
    // Envelope, mod wheel, gate, trigger, pitch
    std::array<float, 5> values{0.25f, 0.5f, 1.0f, 0.0f, 0.3f};
};

class MultiOutput : public AM_AudioMan {
public:
    MultiOutput() : AM_AudioMan(nullptr, 20) {
        getProcessDescription().channelsPerBus = 8;
        output().setDirectRouting(true);
        engage();
        getGlobalData()->setSampleRate(rate);
    }
    void createModules() override {
        addModule(signals = new Signals(this));
        addModule(new Vantor_Output(this));
    }
    void setupParameters() override {
        const std::pair<const char*, int> channels[] = {
            {"InAmp", 0},  {"InFlt", 1},    {"InMxr", 2},    {"InOscA", 3}, {"InOscB", 4},
            {"InCCV", 5},  {"InModD", 6},   {"InModW", 7},   {"InLFO", 9},  {"OutEnv", 8},
            {"OutMW", 10}, {"OutGate", 11}, {"OutTrig", 12}, {"OutCV", 13}, {"Bypass", 14}};
        for (const auto& [name, channel] : channels)
            setup().setParameterDefault("Out", name, static_cast<float>(channel));
        auto source = static_cast<float>(signals->getFirstSource());
        for (const char* name : {"InEnv", "InMW", "InGate", "InTrig", "InCV"})
            setup().setParameterDefault("Out", name, source++);
    }
    // One host block; the last sample of each output, or a whole one.
    std::vector<std::vector<float>> play(int32_t numSamples) {
        std::vector<std::vector<float>> outputs(8, std::vector<float>(numSamples));
        globalData& globals = *getGlobalData();
        for (size_t i = 0; i < outputs.size(); ++i)
            globals.outputs[i] = outputs[i].data();
        globals.hostBlockSamples = numSamples;
        render();
        return outputs;
    }
    Signals* signals = nullptr;
};

// Half the output level halves the first five, which are sound, and no control voltage.
TEST(Output, EachHostOutputCarriesWhatItsParameterNames) {
    const float expected[15] = {0, 0.5f, 1, 1.5f, 2, 0.25f, 9, 5, 6, 7, 1, 0.0f, 0.5f, 0.5f, 0};
    MultiOutput engine;
    engine.parameters().setParameterValue(engine.parameters().getParameterIndex("main", "CcOp"),
                                          50);
    engine.play(48000);  // the level glides
    for (int signal = 0; signal < 15; ++signal) {
        for (int output = 0; output < 8; ++output) {
            const std::string name = "Out" + std::to_string(output + 1);
            engine.parameters().setParameterValue(
                engine.parameters().getParameterIndex("Out", name.c_str()),
                static_cast<float>((signal + output) % 15));
        }
        engine.play(512);
        const auto outputs = engine.play(512);
        for (int output = 0; output < 8; ++output)
            EXPECT_FLOAT_EQ(outputs[output].back(), expected[(signal + output) % 15])
                << signal << ' ' << output;
    }
}

TEST(Output, ATriggerMakesOnePulseOfTheTimeThatIsSet) {
    MultiOutput engine;
    engine.parameters().setParameterValue(engine.parameters().getParameterIndex("Out", "Out1"), 11);
    engine.play(512);
    engine.signals->values[3] = 1.0f;
    const std::vector<float> output = engine.play(48000)[0];
    // The source keeps its 1 for a whole chunk, then fades.
    EXPECT_EQ(std::ranges::count(output, 1.0f), 60 + 240);
    EXPECT_EQ(std::ranges::count(output, 0.0f), 48000 - 300);
}

}  // namespace Vantor_InOut_test
