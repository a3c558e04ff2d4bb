#include "AM_CLAP/AM_CLAP_Notes.h"

#include <algorithm>
#include <bit>

namespace {

constexpr int32_t noId = -1;

bool pushNoteEnd(const Clap::OutputEvents& events, uint32_t time, int32_t channel, int32_t key) {
    const Clap::NoteEvent event{{sizeof event, time, Clap::coreEventSpace, Clap::NoteEnd, 0},
                                noId,
                                0,
                                static_cast<int16_t>(channel),
                                static_cast<int16_t>(key),
                                0.0};
    return events.tryPush(&events, &event.header);
}

}  // namespace

AM_CLAP_Notes::AM_CLAP_Notes() {
    for (auto& channel : ids_)
        channel.fill(noId);
}

bool AM_CLAP_Notes::resolve(AM_CLAP_NoteAddress& note) const {
    if (note.port > 0 || note.channel >= numChannels || note.key >= numKeys)
        return false;
    if (note.noteId < 0 || (note.channel >= 0 && note.key >= 0))
        return true;
    for (int16_t channel = 0; channel < numChannels; ++channel) {
        const auto& keys = ids_[channel];
        const auto key = std::ranges::find(keys, note.noteId);
        if (key == keys.end())
            continue;
        note.channel = channel;
        note.key = static_cast<int16_t>(key - keys.begin());
        return true;
    }
    return false;
}

void AM_CLAP_Notes::start(const AM_CLAP_NoteAddress& note, const Clap::OutputEvents& events,
                          uint32_t time) {
    ids_[note.channel][note.key] = note.noteId;
    const int32_t place = note.channel * numKeys + note.key;
    const uint64_t bit = uint64_t{1} << place % keysPerWord;
    std::atomic<uint64_t>& word = ended_[place / keysPerWord];
    if ((word.fetch_and(~bit) & bit) != 0)
        pushNoteEnd(events, time, note.channel, note.key);
}

void AM_CLAP_Notes::markEnded(int32_t channel, int32_t key) {
    if (channel < 0 || channel >= numChannels || key < 0 || key >= numKeys)
        return;
    const int32_t place = channel * numKeys + key;
    ended_[place / keysPerWord].fetch_or(uint64_t{1} << place % keysPerWord);
}

void AM_CLAP_Notes::sendEnded(const Clap::OutputEvents& events, uint32_t time) {
    for (size_t i = 0; i < ended_.size(); ++i) {
        if (ended_[i].load(std::memory_order_relaxed) == 0)
            continue;
        for (uint64_t left = ended_[i].exchange(0); left != 0; left &= left - 1) {
            const int32_t place = static_cast<int32_t>(i) * keysPerWord + std::countr_zero(left);
            if (pushNoteEnd(events, time, place / numKeys, place % numKeys))
                continue;
            ended_[i].fetch_or(left);  // the host's list is full: the next time
            return;
        }
    }
}
