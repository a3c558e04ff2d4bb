// The held keys, the voices and their groups.
#include "ObjectLibrary/MidiModules/voices/AM_VoiceManager.h"

#include <algorithm>
#include <utility>

namespace AM_VoiceManager {

namespace {

bool matches(const Note& note, int32_t channel, int32_t key) {
    return (channel < 0 || note.channel == static_cast<uint32_t>(channel)) &&
           (key < 0 || note.key == static_cast<uint32_t>(key));
}

}  // namespace

Control::Control() {
    notes_.reserve(maxHeldNotes);
}

void Control::setVoices(const std::vector<AVoiceHandle*>& voices) {
    voices_ = voices;
    groups_.clear();
    groups_.resize(voices.size());
    for (uint32_t i = 0; i < groups_.size(); ++i) {
        groups_[i].index = i;
        groups_[i].voices.reserve(voices.size());
    }
    configureGroups(getNumVoices(), 1);
}

void Control::setLogic(AVoiceLogic* logic) {
    if (logic_)
        logic_->attachTo(nullptr);
    logic_ = logic;
    if (logic_) {
        logic_->attachTo(this);
        logic_->activate();
    }
}

void Control::noteOn(uint32_t time, uint32_t channel, uint32_t key, uint32_t velocity) {
    startEvent(time);
    if (notes_.size() >= maxHeldNotes)
        return;
    notes_.push_back({nextNoteId_++, channel, key, velocity});
    if (logic_)
        logic_->noteOn(notes_.back());
}

void Control::noteOff(uint32_t time, int32_t channel, int32_t key) {
    startEvent(time);
    const auto isReleased = [=](const Note& note) { return matches(note, channel, key); };
    const auto first = std::find_if(notes_.begin(), notes_.end(), isReleased);
    if (first == notes_.end())
        return;
    if (channel < 0 || key < 0)
        notes_.erase(std::remove_if(first, notes_.end(), isReleased), notes_.end());
    else
        notes_.erase(first);

    for (uint32_t i = 0; i < numGroups_; ++i) {
        Group& group = groups_[i];
        if (!group.isSounding() || isHeld(group.noteId))
            continue;
        releaseGroup(group);
        group.hasLostKey = true;
    }
}

void Control::startEvent(uint32_t time) {
    if (time != eventTime_)
        finishSample();
    eventTime_ = time;
}

void Control::finishSample() {
    for (uint32_t i = 0; i < numGroups_; ++i) {
        if (std::exchange(groups_[i].hasLostKey, false) && logic_)
            logic_->noteOff(groups_[i]);
    }
}

void Control::allNotesOff(uint32_t time) {
    notes_.clear();
    startEvent(time);
    for (Group& group : groups_)
        releaseGroup(group);
}

void Control::reset() {
    allNotesOff(0);
    // The same notes take the same voices after every reset.
    for (AVoiceHandle* voice : voices_)
        voice->note = {};
    for (Group& group : groups_)
        group.startOrder = 0;
    startCounter_ = 0;
    lastStartedVoice_ = -1;
    lastStartTime_ = 0;
}

void Control::startGroup(const Note& note, Group& group, bool retrigger) {
    releaseGroup(group);
    group.noteId = note.id;
    group.startOrder = ++startCounter_;
    for (AVoiceHandle* voice : group.voices) {
        voice->note = note;
        voice->state = VoiceState::sounding;
        voice->noteOn(eventTime_, note, retrigger);
        if (listener_)
            listener_->voiceStarted(*voice);
    }
    lastStartedVoice_ = static_cast<int32_t>(group.voices.front()->index);
    lastStartTime_ = eventTime_;
}

void Control::releaseGroup(Group& group) {
    for (AVoiceHandle* voice : group.voices)
        releaseVoice(*voice);
    group.noteId = 0;
}

void Control::releaseVoice(AVoiceHandle& voice) {
    if (!voice.isSounding())
        return;
    voice.state = VoiceState::idle;
    voice.noteOff(eventTime_);
    if (listener_)
        listener_->voiceReleased(voice);
}

void Control::configureGroups(uint32_t numGroups, uint32_t voicesPerGroup) {
    startEvent(0);
    voicesPerGroup_ = std::min(voicesPerGroup, getNumVoices());
    numGroups_ = voicesPerGroup_ == 0 ? 0 : std::min(numGroups, getNumVoices() / voicesPerGroup_);
    for (uint32_t i = 0; i < voices_.size(); ++i)
        bind(*voices_[i], i < getNumVoicesInUse() ? &groups_[i % numGroups_] : nullptr);
}

void Control::bind(AVoiceHandle& voice, Group* group) {
    if (voice.group == group)
        return;
    releaseVoice(voice);
    if (Group* old = voice.group) {
        std::erase(old->voices, &voice);
        for (uint32_t i = 0; i < old->voices.size(); ++i)
            old->voices[i]->position = i;
        if (old->voices.empty())
            old->noteId = 0;
    }
    voice.group = group;
    voice.state = group ? VoiceState::idle : VoiceState::unbound;
    if (group) {
        voice.position = static_cast<uint32_t>(group->voices.size());
        group->voices.push_back(&voice);
    }
}

bool Control::isHeld(int32_t channel, int32_t key) const {
    return std::any_of(notes_.begin(), notes_.end(),
                       [=](const Note& note) { return matches(note, channel, key); });
}

bool Control::isHeld(uint64_t noteId) const {
    return std::any_of(notes_.begin(), notes_.end(),
                       [=](const Note& note) { return note.id == noteId; });
}

}  // namespace AM_VoiceManager
