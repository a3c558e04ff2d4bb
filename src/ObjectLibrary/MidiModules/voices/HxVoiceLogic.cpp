// Polyphonic and unison play.
#include "ObjectLibrary/MidiModules/voices/HxVoiceLogic.h"

#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_MainThread.h"

#include <bit>

using AM_VoiceManager::Group;
using AM_VoiceManager::Note;

namespace {

constexpr ValueName priorityNames[] = {"Low", "Last", "High"};

constexpr ParamInfo polyphonicParameters[] = {
    {"ReAlloc", "Reallocate Voices", ParamKind::integer, 0, 1, 1, ParamFlag::automatable,
     offOnNames},
};
constexpr ParamInfo unisonParameters[] = {
    {"Prio", "Note Priority", ParamKind::integer, 0, 2, 1, ParamFlag::automatable, priorityNames},
};

int32_t readSetting(const AM_AudioObject& logic) {
    return std::bit_cast<int32_t>(logic.getParameterMemory()[0]);
}

// Whether a key sounds in place of another; of equal keys the one that sounds stays.
bool takesOver(const Note& key, const Note& other, NotePriority priority) {
    switch (priority) {
        case NotePriority::low:
            return key.key < other.key;
        case NotePriority::high:
            return key.key > other.key;
        case NotePriority::last:
            break;
    }
    return key.id > other.id;
}

}  // namespace

namespace AM_VoiceManager {

void VoiceLogicModule::playAlone(const Note& note, NotePriority priority) {
    Group& group = control->getGroup(0);
    const AVoiceHandle& voice = *group.voices.front();
    if (!voice.isSounding() || takesOver(note, voice.note, priority))
        control->startGroup(note, group, true);
}

void VoiceLogicModule::fallBack(Group& group, NotePriority priority) {
    if (control->getNumNotes() == 0)
        return;
    const Note* chosen = &control->getNote(0);
    for (size_t i = 1; i < control->getNumNotes(); ++i) {
        if (takesOver(control->getNote(i), *chosen, priority))
            chosen = &control->getNote(i);
    }
    if (chosen->id != group.noteId)
        control->startGroup(*chosen, group, true);
}

}  // namespace AM_VoiceManager

// Unison

HxUnisonVoiceLogic::HxUnisonVoiceLogic(AM_AudioMan* owner)
    : VoiceLogicModule(owner, "Logic2: HxUnison") {
    setParameterTable(unisonParameters);
}

NotePriority HxUnisonVoiceLogic::getNotePriority() const {
    return static_cast<NotePriority>(readSetting(*this));
}

void HxUnisonVoiceLogic::activate() {
    control->configureGroups(1, control->getNumVoices());
}

void HxUnisonVoiceLogic::setNumVoices(uint32_t numVoices) {
    control->configureGroups(1, numVoices);
}

void HxUnisonVoiceLogic::noteOn(const Note& note) {
    playAlone(note, getNotePriority());
}

void HxUnisonVoiceLogic::noteOff(Group& group) {
    fallBack(group, getNotePriority());
}

// Polyphonic

HxVoiceLogic::HxVoiceLogic(AM_AudioMan* owner) : VoiceLogicModule(owner, "Logic1: HxPoly") {
    setParameterTable(polyphonicParameters);
}

NotePriority HxVoiceLogic::getNotePriority() const {
    return priorityLogic_ ? priorityLogic_->getNotePriority() : NotePriority::last;
}

void HxVoiceLogic::activate() {
    control->configureGroups(control->getNumVoices(), 1);
}

void HxVoiceLogic::setNumVoices(uint32_t numVoices) {
    control->configureGroups(numVoices, 1);
    getOwner()->mainThread().sendHostNotification(
        AM_HostNotification::voiceCounts,
        static_cast<int32_t>(control->getNumVoices() << 16 | control->getNumGroups()));
}

void HxVoiceLogic::noteOn(const Note& note) {
    if (control->getNumGroups() < 2) {
        playAlone(note, getNotePriority());
        return;
    }
    const bool reallocates = readSetting(*this) == 1;
    Group* sameKey = reallocates ? findGroupOfKey(note) : nullptr;
    control->startGroup(note, sameKey ? *sameKey : findOldestGroup(), true);
}

void HxVoiceLogic::noteOff(Group& group) {
    if (control->getNumGroups() == 1)
        fallBack(group, getNotePriority());
}

// The voice that plays the key, or played it last.
Group* HxVoiceLogic::findGroupOfKey(const Note& note) const {
    for (uint32_t i = 0; i < control->getNumGroups(); ++i) {
        Group& group = control->getGroup(i);
        const Note& played = group.voices.front()->note;
        if (played.id != 0 && played.key == note.key && played.channel == note.channel)
            return &group;
    }
    return nullptr;
}

// The least recently started of the free groups; of all groups when none is free.
Group& HxVoiceLogic::findOldestGroup() const {
    Group* oldest = &control->getGroup(0);
    for (uint32_t i = 1; i < control->getNumGroups(); ++i) {
        Group& group = control->getGroup(i);
        const bool isFreer = oldest->isSounding() && !group.isSounding();
        const bool isAsFree = oldest->isSounding() == group.isSounding();
        if (isFreer || (isAsFree && group.startOrder < oldest->startOrder))
            oldest = &group;
    }
    return *oldest;
}
