// A minimal instrument in the render harness: notes reach a module as lanes, gates and events. Also
// the shortest example of how a sound module is tested.
#include "support/RenderHarness.h"

#include "Projects/Vantor/waveforms/Vantor_BLEP.h"
#include "support/Measure.h"
#include "support/TestFolder.h"

#include <gtest/gtest.h>
#include <vector>

namespace RenderHarness_test {

constexpr ParamInfo toneParameters[] = {
    {"Level", "Level", ParamKind::continuous, 0, 1, 0.5, ParamFlag::knob},
    {"OutCh", "Output Channel", ParamKind::integer, 0, 20, 0, ParamFlag::internal},
};

// A saw without a filter, gated by its key.
class Tone : public AM_AudioObject {
public:
    explicit Tone(AM_AudioMan* owner) : AM_AudioObject(owner, "Tone: A Saw") {
        addTypeFlags(AM_TYPE_MidiEvents | AM_TYPE_GateEvents);
        setParameterTable(toneParameters);
        setNumSources(1);
    }
    uint32_t getStateMemorySize() const override { return sizeof(State); }
    void initialize() override {
        forEachState<State>([](State& state) { state = State(); });
    }
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override {
        State& state = record.getState<State>();
        const float* key = globals.lane(RenderHarness::keyLane);
        const float* gate = globals.lane(RenderHarness::gateLane);
        float* output = globals.channelOut(record.outputChannel, record.integer(1));
        for (uint32_t i = first * AM_SIZE_SUBBLOCK; i < (first + count) * AM_SIZE_SUBBLOCK; ++i) {
            const float pitch = 64.0f * key[i / 4] + 64.0f;
            state.core.increment =
                110.0 * std::exp2((pitch - 57.0) / 12.0) * globals.exactSecondsPerSample;
            const Waveforms naive = state.core.tick();
            state.core.flush(table_, state.ring);
            output[i] = state.ring.exchange(naive).saw() * gate[i / 4] * record.value(0);
        }
        globals.laneOut(static_cast<int32_t>(getFirstSource()))[first * 4] = 1.0f;
    }
    bool handleEvent(const AM_MidiEvent& event, uint32_t offset) override {
        events.push_back(offset);
        return true;
    }
    bool handleGateEvent(const GateEvent& event, globalData&) override {
        gates.push_back(event.voice);
        return true;
    }

    std::vector<uint32_t> events, gates;

private:
    struct State {
        OscillatorCore core;
        BLEPRing<32> ring;
    };
    const BLEPFloat& table_ = BLEPFloat::shared(32, 512, 0.4f);
};

TEST(RenderHarness, PlaysNotesOnEveryVoice) {
    constexpr double rate = 48000.0;
    RenderHarness harness(rate, 2);
    auto& tone = harness.add<Tone>();
    harness.start();
    harness.set(tone, "OutCh", RenderHarness::mix);
    harness.play({{.start = 0.1, .length = 1.5, .key = 57},
                  {.start = 0.1, .length = 1.5, .key = 69, .voice = 1}});
    harness.render(1.6);
    for (uint32_t voice = 0; voice < 2; ++voice) {
        const std::vector<float>& sound = harness.getChannel(RenderHarness::mix, voice);
        const auto startSample = static_cast<size_t>(0.1 * rate);
        EXPECT_EQ(Measure::peak({sound.data(), startSample - 4}), 0.0);
        EXPECT_GT(Measure::peak({sound.data(), startSample + 1000}), 0.4);
        const Measure::Spectrum spectrum({sound.data() + startSample, 65536}, rate);
        EXPECT_NEAR(Measure::cents(spectrum.strongest().frequency, voice == 0 ? 220.0 : 440.0), 0.0,
                    0.01);
    }
    EXPECT_EQ(tone.events, (std::vector<uint32_t>{0, 0}));  // sample 4,800 starts a chunk
    EXPECT_EQ(tone.gates, (std::vector<uint32_t>{0, 1}));
    EXPECT_EQ(harness.getLane(static_cast<int32_t>(tone.getFirstSource()), 1)[16], 1.0f);
    EXPECT_LT(harness.getLoad(), 1.0);
    EXPECT_TRUE(harness.saveWav(testFolder() / "RenderHarness.wav", {RenderHarness::mix}));
}

}  // namespace RenderHarness_test
