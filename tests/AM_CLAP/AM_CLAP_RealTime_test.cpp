// The audio thread's road through the plug-in, with events of every kind.
#include "hosts/ClapHost.h"
#include "support/RealTimeWatch.h"

#include <gtest/gtest.h>
#include <thread>
#include <vector>

namespace {

// Plays each plug-in of the library for 200 blocks on a thread of its own and lets expectNoCalls
// watch every process call and the closing reset. One Events object holds seven records; its
// constructor links them into a list once, and moveTo then only rewrites their fields. The plug-in
// reads that list through two callbacks that capture nothing and get at it by the context pointer.
constexpr uint32_t frames = 512;

// One event of each kind, moved on from block to block.
struct Events {
    template <class Record>
    void add(Clap::EventType type, Record& record) {
        // The record isn't in the list yet, so its time is 64 times the number of those before it:
        // 0 for the first, 384 for the seventh. The order of the add calls is thus the order in
        // time, and all of them fall within 512 frames.
        record.header = {sizeof record, 64 * static_cast<uint32_t>(list.size()),
                         Clap::coreEventSpace, type, 0};
        // The list points into this object's own members, so a copy of Events would still refer to
        // the records of the first one.
        list.push_back(&record.header);
    }
    Events() {
        add(Clap::NoteOn, on);
        add(Clap::NoteExpression, expression);
        add(Clap::ParameterValue, value);
        add(Clap::ParameterModulation, modulation);
        add(Clap::ParameterValue, unknown);
        add(Clap::Midi, midi);
        add(Clap::NoteOff, off);
    }
    void moveTo(int block) {
        on.key = expression.key = modulation.key = static_cast<int16_t>(40 + block % 40);
        // Releases the key that was struck ten blocks earlier: block 10 gives 40 + 40 % 40 = 40,
        // the key of block 0. Notes therefore overlap.
        off.key = static_cast<int16_t>(40 + (block + 30) % 40);
        expression.expression = block % 7;
        value.value = block % 100;
        modulation.parameterId = static_cast<uint32_t>(block % 100);
        // Steps through the status bytes 0x80 to 0xE0, the seven kinds of channel message, all on
        // the first channel.
        midi.data[0] = static_cast<uint8_t>(0x80 + 16 * (block % 7));
        midi.data[1] = static_cast<uint8_t>(block % 128);
    }

    Clap::NoteEvent on{{}, -1, 0, 0, 0, 0.7}, off{{}, -1, 0, 0, 0, 0.0};
    Clap::ExpressionEvent expression{{}, 0, -1, 0, 0, 0, 0.5};
    Clap::ParameterEvent value{{}, 0, nullptr, -1, -1, -1, -1, 0.0};
    Clap::ParameterEvent modulation{{}, 0, nullptr, -1, 0, 0, 0, 0.1};
    Clap::ParameterEvent unknown{{}, 100000, nullptr, -1, -1, -1, -1, 0.0};
    Clap::MidiEvent midi{{}, 0, {0, 0, 64}};
    std::vector<const Clap::EventHeader*> list;
};

}  // namespace

TEST(RealTime, NeitherAllocatesNorLocks) {
    const ClapLibrary library(VANTOR_CLAP);
    for (const std::string& id : library.pluginIds()) {
        const auto instance = library.create(id);
        instance->activate(48000.0, frames);
        const Clap::Plugin* const plugin = instance->plugin();
        Events events;
        events.value.parameterId = instance->findParameter("Filter/Cutoff");
        const Clap::InputEvents input{
            &events,
            [](const Clap::InputEvents* self) {
                return static_cast<uint32_t>(static_cast<Events*>(self->context)->list.size());
            },
            [](const Clap::InputEvents* self, uint32_t index) {
                return static_cast<Events*>(self->context)->list[index];
            }};
        const Clap::OutputEvents output{
            nullptr, [](const Clap::OutputEvents*, const Clap::EventHeader*) { return true; }};
        std::vector<float> left(frames), right(frames);
        float* channels[] = {left.data(), right.data()};
        Clap::AudioBuffer port{channels, nullptr, 2, 0, 0};
        Clap::TransportEvent transport{};
        const Clap::Process block{-1, frames, &transport, nullptr, &port, 0, 1, &input, &output};
        std::thread([&] {
            for (int i = 0; i < 200; ++i) {
                events.moveTo(i);
                // Plays for 25 blocks and stands still for 25, so the transport starts and stops
                // several times within the 200.
                transport.flags = i % 50 < 25 ? uint32_t{Clap::IsPlaying} : 0;
                // Only the plug-in's own call is watched; moving the events and the transport
                // stays outside.
                expectNoCalls([&] { plugin->process(plugin, &block); });
            }
            expectNoCalls([&] { plugin->reset(plugin); });
        }).join();
    }
}
