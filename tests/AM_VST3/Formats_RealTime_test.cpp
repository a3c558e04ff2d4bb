// The audio thread's road through the VST 3, VST 2 and AAX plug-ins, with events of every kind.
#include "AM_AAX/AaxHost.h"
#include "AM_VST3/Vst3Host.h"
#include "AM_VST3/Vst3Lists.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "Projects/Vantor/editions/Vantor1_AudioMan.h"
#include "hosts/Vst2Host.h"
#include "support/Measure.h"
#include "support/RealTimeWatch.h"

#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <string>
#include <thread>

using namespace Steinberg;

namespace {

constexpr double sampleRate = 48000.0;
constexpr int32_t frames = 512;
constexpr int numBlocks = 200;

struct Buffers {
    std::array<std::array<float, frames>, 16> samples{};
    std::array<float*, 16> channels{};
    Buffers() {
        for (size_t i = 0; i < channels.size(); ++i)
            channels[i] = samples[i].data();
    }
};

// Takes no reports: a list of the host would allocate.
class Reports : public Vst3HostObject<Vst::IParameterChanges> {
public:
    int32 PLUGIN_API getParameterCount() override { return 0; }
    Vst::IParamValueQueue* PLUGIN_API getParameterData(int32) override { return nullptr; }
    Vst::IParamValueQueue* PLUGIN_API addParameterData(const Vst::ParamID&, int32&) override {
        return nullptr;
    }
};

void fillBlock(int block, Vst3Changes& changes, Vst3Events& events) {
    constexpr uint32_t firstController = 200000, program = 400001, unknown = 300000;
    changes.clear();
    const auto controller = static_cast<uint32_t>(firstController + block % 130 * 16);
    for (const uint32_t id : {static_cast<uint32_t>(block % 100), controller, program, unknown}) {
        int32 place = 0;
        changes.addParameterData(id, place)->addPoint(0, block % 11 / 10.0, place);
    }
    events.events.assign(3, Vst::Event{});
    events.events[0].type = Vst::Event::kNoteOnEvent;
    events.events[0].noteOn.pitch = static_cast<int16>(40 + block % 40);
    events.events[0].noteOn.velocity = 0.7f;
    events.events[1].type = Vst::Event::kPolyPressureEvent;
    events.events[1].polyPressure.pitch = static_cast<int16>(40 + block % 40);
    events.events[1].polyPressure.pressure = 0.5f;
    events.events[2].type = Vst::Event::kNoteOffEvent;
    events.events[2].noteOff.pitch = static_cast<int16>(40 + (block + 30) % 40);
}

intptr_t answerInRealTime(int32_t opcode, int32_t, void*) {
    return opcode == Vst2::GetProcessLevel ? Vst2::Realtime : 0;
}

}  // namespace

TEST(RealTime, Vst3NeitherAllocatesNorLocks) {
    const Vst3Library library(VANTOR_VST3);
    for (const char* const edition : {"Vantor-1", "Vantor-5"}) {
        Vst3Instance instance(library, edition);
        instance.activate(sampleRate, frames, Vst::kRealtime);
        Buffers buffers;
        Vst::AudioBusBuffers bus;
        bus.numChannels = 2;
        bus.channelBuffers32 = buffers.channels.data();
        Vst3Changes changes;
        Vst3Events events;
        Reports reports;
        Vst::ProcessContext context{};
        Vst::ProcessData data;
        data.numSamples = frames;
        data.numOutputs = 1;
        data.outputs = &bus;
        data.inputParameterChanges = &changes;
        data.inputEvents = &events;
        data.outputParameterChanges = &reports;
        data.processContext = &context;
        std::thread([&] {
            for (int i = 0; i < numBlocks; ++i) {
                fillBlock(i, changes, events);
                context.state = i % 50 < 25 ? uint32{Vst::ProcessContext::kPlaying} : 0;
                expectNoCalls([&] { instance.processor().process(data); });
            }
        }).join();
    }
}

TEST(RealTime, Vst2NeitherAllocatesNorLocks) {
    for (const char* const edition : {"Vantor-1", "Vantor-5", "Vantor-1M"}) {
        Vst2Instance instance(std::string(VANTOR_VST) + edition + ".so");
        instance.onCall = answerInRealTime;
        instance.activate(sampleRate, frames);
        Buffers inputs, outputs;
        Vst2::Effect* const effect = instance.effect();
        std::thread([&] {
            for (int i = 0; i < numBlocks; ++i) {
                instance.setTransport(i % 50 < 25, 120.0);
                Vst2::MidiEvent event{};
                event.header = {Vst2::midiEventType, sizeof(event), i, 0};
                event.data[0] = static_cast<uint8_t>(0x80 + 16 * (i % 7));
                event.data[1] = static_cast<uint8_t>(i % 128);
                event.data[2] = 64;
                Vst2::EventList list{1, 0, {&event.header, nullptr}};
                expectNoCalls([&] {
                    instance.call(Vst2::ProcessEvents, 0, 0, &list);
                    effect->setParameter(effect, i % effect->numParameters, 0.3f);
                    effect->processReplacing(effect, inputs.channels.data(),
                                             outputs.channels.data(), frames);
                });
            }
            expectNoCalls([&] {
                instance.call(Vst2::StopProcess);
                instance.call(Vst2::StartProcess);
            });
        }).join();
    }
}

TEST(RealTime, AaxNeitherAllocatesNorLocks) {
    const AaxLibrary library(VANTOR_CLAP);
    for (const char* const edition : {"Vantor-1", "Vantor-5"}) {
        AaxInstance instance(library, edition);
        instance.activate(sampleRate, frames);
        instance.transport().isPlaying = true;
        const std::string cutoff =
            instance.findParameter("Filter:Cutoff") + instance.findParameter("VCF:Cutoff");
        ASSERT_FALSE(cutoff.empty());
        const std::string bypass = "MasterBypassID";
        std::thread([&] {
            expectNoCalls([&] {
                for (int block = 0; block < numBlocks; ++block) {
                    instance.automate(cutoff, block % 11 / 10.0);
                    instance.automate(bypass, block % 50 > 45);
                    instance.midi(0, 0x90, static_cast<uint8_t>(40 + block % 40), 90);
                    instance.midi(9, 0xB0, static_cast<uint8_t>(block % 120), 64);
                    instance.process(frames);
                }
            });
        }).join();
    }
}

// A host may name any of them, also those that it isn't told of, and the first behind the last.
TEST(RealTime, EveryParameterCanBeSetOnTheAudioThread) {
    const std::pair<const char*, Edition> editions[] = {{"Vantor-1", Edition::vantor1},
                                                        {"Vantor-5", Edition::vantor5},
                                                        {"Vantor-1M", Edition::vantor1M}};
    for (const auto& [name, edition] : editions) {
        Vantor1_AudioMan reference(static_cast<uint32_t>(edition));
        reference.engage();
        Vst2Instance instance(std::string(VANTOR_VST) + name + ".so");
        instance.onCall = answerInRealTime;
        instance.activate(sampleRate, frames);
        instance.midi(0, 0x90, 57, 100);
        instance.process(frames);
        const std::string state = instance.saveState();
        Buffers inputs, outputs;
        Vst2::Effect* const effect = instance.effect();
        std::thread([&] {
            for (int index = 0; index <= reference.parameters().getNumInternalParameters();
                 ++index) {
                SCOPED_TRACE(instance.text(Vst2::GetParameterName, 10000 + index));
                const float before = effect->getParameter(effect, 10000 + index);
                expectNoCalls([&] {
                    for (const float value : {1.0f, 0.0f, NAN, before}) {
                        effect->setParameter(effect, 10000 + index, value);
                        effect->processReplacing(effect, inputs.channels.data(),
                                                 outputs.channels.data(), 64);
                    }
                });
            }
        }).join();
        instance.loadState(state);  // one of the parameters has randomized the sound
        for (int block = 0; block < 16; ++block)
            instance.process(frames);
        instance.midi(0, 0x90, 69, 100);
        for (int block = 0; block < 100; ++block)
            instance.process(frames);
        EXPECT_GT(Measure::rms(instance.process(frames)[0]), 1e-3) << name;
    }
}
