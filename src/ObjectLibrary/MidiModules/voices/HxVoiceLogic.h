// The two ways in which voices take notes: one voice for each, or all of them on one.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "ObjectLibrary/MidiModules/voices/AM_VoiceManager.h"

enum class NotePriority : int32_t { low, last, high };

namespace AM_VoiceManager {

// A voice logic that is a module too, so that its settings are parameters. It belongs to the voice
// circuit and works on the audio thread.
class VoiceLogicModule : public AVoiceLogic, public AM_AudioObject {
public:
    using AM_AudioObject::AM_AudioObject;

    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }

protected:
    // All voices of the group on one note: a new key sounds only if the priority says so, and the
    // key that goes up leaves the group to one that is still held.
    void playAlone(const Note& note, NotePriority priority);
    void fallBack(Group& group, NotePriority priority);
};

}  // namespace AM_VoiceManager

class HxUnisonVoiceLogic : public AM_VoiceManager::VoiceLogicModule {
public:
    explicit HxUnisonVoiceLogic(AM_AudioMan* owner);

    void noteOn(const AM_VoiceManager::Note& note) override;
    void noteOff(AM_VoiceManager::Group& group) override;
    void setNumVoices(uint32_t numVoices) override;
    void activate() override;

    NotePriority getNotePriority() const;
};

class HxVoiceLogic : public AM_VoiceManager::VoiceLogicModule {
public:
    explicit HxVoiceLogic(AM_AudioMan* owner);

    // With one voice in use, the unison logic's note priority decides.
    void setPriorityLogic(const HxUnisonVoiceLogic* logic) { priorityLogic_ = logic; }

    void noteOn(const AM_VoiceManager::Note& note) override;
    void noteOff(AM_VoiceManager::Group& group) override;
    void setNumVoices(uint32_t numVoices) override;
    void activate() override;

private:
    NotePriority getNotePriority() const;
    AM_VoiceManager::Group* findGroupOfKey(const AM_VoiceManager::Note& note) const;
    AM_VoiceManager::Group& findOldestGroup() const;

    const HxUnisonVoiceLogic* priorityLogic_ = nullptr;
};
