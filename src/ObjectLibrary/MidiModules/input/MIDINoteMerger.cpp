#include "ObjectLibrary/MidiModules/input/MIDINoteMerger.h"

#include <cmath>

Vantor_MIDINoteMerger::Vantor_MIDINoteMerger(AM_AudioMan* owner)
    : AM_AudioObject(owner, "Merge: MIDI Merge") {
    addTypeFlags(AM_TYPE_MidiEvents);
}

void Vantor_MIDINoteMerger::receiveValues(int32_t type, int32_t id, float field1, float field2,
                                          uint32_t offset) {
    if (type == AMET_AllNotesOff)
        presses_.clear();
    const bool isNote = type == AMET_Note || type == AMET_NoteOff;
    const bool isPress = type == AMET_Note && field2 > 0.0f;
    if (!isNote || isHandedOn(id, static_cast<int32_t>(std::floor(field1 + 0.5f)), isPress))
        passValues(type, id, field1, field2, offset);
}

bool Vantor_MIDINoteMerger::isHandedOn(int32_t channel, int32_t key, bool isPress) {
    const bool isForMany = channel == -1 || key == -1;
    bool isHandedOn = true;
    presses_.forEach(channel, key, [&](int32_t, int32_t, int32_t& presses) {
        if (isPress)
            isHandedOn = ++presses == 1;
        else if (isForMany || presses <= 1)
            presses = 0;
        else
            isHandedOn = --presses == 0;
    });
    return isHandedOn;
}
