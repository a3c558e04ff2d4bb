// Makes one note of a key that several sources press at once.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"
#include "ObjectLibrary/MidiModules/keys/NoteTable.h"

// Hands on the first press of a key and its last release, for each MIDI channel by itself. Audio
// thread only.
class Vantor_MIDINoteMerger : public AM_AudioObject {
public:
    explicit Vantor_MIDINoteMerger(AM_AudioMan* owner);

    void reset() override { presses_.clear(); }
    ProcessFunction getProcessFunction(globalData&) override { return nullptr; }
    void receiveValues(int32_t type, int32_t id, float field1, float field2,
                       uint32_t offset) override;

private:
    bool isHandedOn(int32_t channel, int32_t key, bool isPress);

    NoteTable<int32_t> presses_;
};
