// The counts of started and released notes.
#include "ObjectLibrary/MidiModules/voices/NoteCount.h"

#include <cmath>

namespace {

struct Range {
    int32_t first;
    int32_t last;  // below first: nothing
};

// The places of a table that a channel or key stands for; -1 stands for all.
Range placesOf(int32_t number, int32_t size) {
    if (number < 0)
        return {0, size - 1};
    return number < size ? Range{number, number} : Range{0, -1};
}

}  // namespace

void AM_MultiChannelMIDI_NoteCount::countNoteEvent(const AM_MidiEvent& event) {
    const auto key = static_cast<int32_t>(std::floor(event.field1 + 0.5f));
    if (event.type == AMET_Note && event.field2 > 0.0f) {
        if (event.id >= 0 && event.id < numChannels && key >= 0 && key < numKeys)
            ++channels_[event.id].keys[key].started;
        return;
    }
    const Range channels = placesOf(event.id, numChannels);
    const Range keys = placesOf(key, numKeys);
    for (int32_t channel = channels.first; channel <= channels.last; ++channel) {
        for (int32_t k = keys.first; k <= keys.last; ++k)
            release(channel, k);
    }
}

void AM_MultiChannelMIDI_NoteCount::release(int32_t channel, int32_t key) {
    Key& counts = channels_[channel].keys[key];
    if (counts.started <= counts.released)
        return;
    ++counts.released;
    channels_[channel].pending = true;
}

void AM_MultiChannelMIDI_NoteCount::releaseAll() {
    for (Channel& channel : channels_) {
        for (Key& key : channel.keys) {
            key.released = key.started;
            channel.pending |= key.started > 0;
        }
    }
}

void AM_MultiChannelMIDI_NoteCount::update() {
    for (int32_t channel = 0; channel < numChannels; ++channel) {
        if (!channels_[channel].pending)
            continue;
        channels_[channel].pending = false;
        for (int32_t key = 0; key < numKeys; ++key) {
            Key& counts = channels_[channel].keys[key];
            if (counts.released == 0)
                continue;
            const uint32_t sounding = voices_.countSoundingVoices(channel, key);
            while (sounding < counts.started && counts.released > 0) {
                --counts.started;
                --counts.released;
            }
            if (sounding == 0)
                voices_.noteEnded(channel, key);
            if (counts.released > 0)
                channels_[channel].pending = true;
        }
    }
}
