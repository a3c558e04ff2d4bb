// The sustain pedal: notes sound on while it is down, although their keys went up.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "ObjectLibrary/MidiModules/input/MPE.h"
#include "ObjectLibrary/MidiModules/keys/NoteTable.h"

#include <array>

// Holds note-offs back until the pedal comes up. What it hands on is in balance: one note-off for
// each note-on, and none without. Audio thread only.
class AM_MIDI_Hold : public AM_AudioObject, public IMasterChannelListener {
public:
    enum class Mode {
        polyphonic,
        // A key that is down when the pedal comes up keeps all its presses. What the pedal lets go
        // of stands between AMET_ReleaseBegin and AMET_ReleaseEnd.
        monophonic,
    };

    AM_MIDI_Hold(AM_AudioMan* owner, Mode mode);

    // With a master channel, its pedal holds the notes of all channels.
    void setMasterChannel(bool on) override;

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    // All notes have ended by then; the pedals stay where they are.
    void reset() override { keys_.clear(); }
    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }
    void receiveValues(int32_t type, int32_t id, float field1, float field2,
                       uint32_t offset) override;

private:
    struct Key {
        int32_t presses = 0;  // that the player hasn't released
        int32_t held = 0;     // that he has, but not the pedal
    };

    bool isSustained(int32_t channel) const { return pedals_[hasMasterChannel_ ? 0 : channel]; }
    void movePedal(int32_t channel, bool down, uint32_t offset);
    void press(int32_t channel, int32_t key);
    void release(int32_t channel, int32_t key, uint32_t offset);
    void letGo(int32_t channel, uint32_t offset);
    void sendNoteOffs(int32_t channel, int32_t key, int32_t count, uint32_t offset);

    const Mode mode_;
    NoteTable<Key> keys_;
    std::array<bool, NoteTable<Key>::numChannels> pedals_{};
    bool hasMasterChannel_ = false;
};
