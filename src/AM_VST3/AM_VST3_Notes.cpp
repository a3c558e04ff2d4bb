#include "AM_VST3/AM_VST3_Notes.h"

#include "AudioModulesFrame/AM_AudioManager.h"

#include <algorithm>
#include <cmath>
#include <numeric>

using Steinberg::Vst::Event;

namespace {

constexpr float lastMidiValue = 127.0f;

int toChannel(int channel) {
    return channel >= 0 && channel < 16 ? channel : 0;
}

int toPitch(int pitch) {
    return std::clamp(pitch, 0, 127);
}

// What is no number becomes the least value.
float limit(float value, float least, float most) {
    return std::fmin(std::fmax(value, least), most);
}

// A note that starts may be soft, but it isn't the end of one.
float toVelocity(float velocity) {
    return limit(velocity * lastMidiValue, 1.0f, lastMidiValue);
}

}  // namespace

AM_VST3_Notes::AM_VST3_Notes() {
    for (auto& channel : keys_)
        std::iota(channel.begin(), channel.end(), 0.0f);
}

void AM_VST3_Notes::receive(AM_AudioMan& engine, Steinberg::Vst::IEventList& events) {
    const int32_t count = events.getEventCount();
    for (int32_t i = 0; i < count; ++i) {
        Event event{};
        if (events.getEvent(i, event) == Steinberg::kResultOk)
            receive(engine, event);
    }
}

void AM_VST3_Notes::receive(AM_AudioMan& engine, const Event& event) {
    const auto position = static_cast<uint32_t>(std::max(event.sampleOffset, 0));
    switch (event.type) {
        case Event::kNoteOnEvent: {
            const int channel = toChannel(event.noteOn.channel);
            const int pitch = toPitch(event.noteOn.pitch);
            const float tuning = event.noteOn.tuning;  // cents
            const float semitones = std::isfinite(tuning) ? tuning * 0.01f : 0.0f;
            float& key = keys_[channel][pitch];
            key = std::clamp(static_cast<float>(pitch) + semitones, 0.0f, lastMidiValue);
            engine.createMidiEvent(AMET_Note, channel, key, toVelocity(event.noteOn.velocity),
                                   position);
            break;
        }
        case Event::kNoteOffEvent: {
            const int channel = toChannel(event.noteOff.channel);
            const float key = keys_[channel][toPitch(event.noteOff.pitch)];
            engine.createMidiEvent(AMET_Note, channel, key, 0.0f, position);
            break;
        }
        case Event::kPolyPressureEvent: {
            const int channel = toChannel(event.polyPressure.channel);
            const float key = keys_[channel][toPitch(event.polyPressure.pitch)];
            engine.createMidiEvent(AMET_Pressure, channel, key,
                                   limit(event.polyPressure.pressure, 0.0f, 1.0f), position);
            break;
        }
        default:
            break;
    }
}
