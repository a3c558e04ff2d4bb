#include "ObjectLibrary/MidiModules/input/MIDI_Feedback.h"

namespace {

enum Parameter : uint32_t {
    internalNote,
    internalVelocity,
    keysPressed,
    modWheel,
    modWheelMeter,
    pitchWheel,
    pitchWheelMeter
};

constexpr ParamInfo parameters[] = {
    ScreenKeyboard::note,
    ScreenKeyboard::velocity,
    ScreenKeyboard::keys,
    ScreenKeyboard::modWheel,
    ScreenKeyboard::modWheelMeter,
    ScreenKeyboard::pitchWheel,
    ScreenKeyboard::pitchWheelMeter,
};

constexpr int32_t numMidiChannels = 16;

}  // namespace

AM_MIDI_Feedback::AM_MIDI_Feedback(AM_AudioMan* owner)
    : AM_AudioObject(owner, "MIDI: MIDI Feedback") {
    addTypeFlags(AM_TYPE_MidiEvents);
    setParameterTable<parameters, pitchWheelMeter>();
}

void* AM_MIDI_Feedback::getParameterPointer(uint32_t index) {
    return ScreenKeyboard::keepsRow(index) ? screen_.getParameterPointer(index)
                                           : AM_AudioObject::getParameterPointer(index);
}

std::span<const std::byte> AM_MIDI_Feedback::getParameterData(uint32_t index) {
    return index == keysPressed ? screen_.readKeys(*getOwner()) : std::span<const std::byte>();
}

void AM_MIDI_Feedback::setParameter(uint32_t index, float value) {
    const int32_t numChannels = hasMasterChannel_ ? 1 : numMidiChannels;
    if (index == internalVelocity)
        ScreenKeyboard::play(*getOwner(), getParameterValue(internalNote), value);
    else if (index == modWheel)
        ScreenKeyboard::moveWheel(*getOwner(), AMET_ModWheel, value, numChannels);
    else if (index == pitchWheel)
        ScreenKeyboard::moveWheel(*getOwner(), AMET_PitchBend, value, numChannels);
}

void AM_MIDI_Feedback::handleValues(int32_t type, int32_t, float field1, float field2, uint32_t) {
    switch (type) {
        case AMET_Note:
            if (field1 < 1.0f)
                return;
            if (field2 > 0.0f)
                keyboard_.onKeyDown(static_cast<int>(field1), static_cast<int>(field2));
            else
                keyboard_.onKeyRelease(static_cast<int>(field1));
            screen_.showKeys(keyboard_);
            break;
        case AMET_AllNotesOff:
            allNotesOff();
            break;
        case AMET_PitchBend:
            screen_.pitchWheelReading = 100.0f * field2;
            break;
        case AMET_ModWheel:
            screen_.modWheelReading = 100.0f * field2;
            break;
        default:
            break;
    }
}

void AM_MIDI_Feedback::allNotesOff() {
    keyboard_.releaseAll();
    screen_.showKeys(keyboard_);
}
