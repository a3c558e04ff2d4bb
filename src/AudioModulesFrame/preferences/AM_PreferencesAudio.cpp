#include "AudioModulesFrame/preferences/AM_PreferencesAudio.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_EngineInterfaces.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"

#include <algorithm>

AM_PreferencesAudio::AM_PreferencesAudio(const ProcessDescription& description)
    : names_(productNames(description)) {
    for (const AudioPrefEnum* value : makeDefaultAudioPreferences(description))
        current_[numOptions_++] = value;
}

std::vector<const AudioPrefEnum*> AM_PreferencesAudio::getPreferences() const {
    return {current_.begin(), current_.begin() + numOptions_};
}

const AudioPrefEnum* AM_PreferencesAudio::findPreference(std::string_view key) const {
    for (size_t i = 0; i < numOptions_; ++i) {
        const AudioPrefEnum* const value = current_[i];
        if (key == value->getKey())
            return value;
    }
    return nullptr;
}

const AudioPrefEnum* AM_PreferencesAudio::setPreference(std::string_view key,
                                                        std::string_view valueName) {
    for (size_t i = 0; i < numOptions_; ++i) {
        const AudioPrefEnum* const old = current_[i];
        if (key != old->getKey())
            continue;
        const AudioPrefEnum* const value = old->find(valueName);
        if (value)
            current_[i] = value;
        return value;
    }
    return nullptr;
}

void AudioPreferenceExtractor::setPreference(std::string_view, std::string_view key,
                                             std::string_view value, uint32_t,
                                             AM_PreferenceType type) {
    if (type != AM_PreferenceType::audio || preferences_.setPreference(key, value))
        return;
    if (preferences_.findPreference(key))
        AM_STD::trace(
            "Warning! AudioPreferenceExtractor::setPreference didn't "
            "find matching preference "
            "value for \"%s\"",
            value);
    AM_STD::trace(
        "Warning! AudioPreferenceExtractor::setPreference didn't find "
        "matching preference for "
        "\"%s\"",
        key);
}

// ---- MIDI assignments ---------------------------------------------------------------------------

void AM_PreferencesAudio::loadMidiAssigns(const AM_IParameterProvider& provider) {
    if (const auto file = getMidiAssignPath(names_))
        midiAssigns_.readMidiAssignFile(*file, provider);
}

void AM_PreferencesAudio::saveMidiAssigns(const AM_IParameterProvider& provider,
                                          iMessageSender* interCom) {
    const auto file = getMidiAssignPath(names_);
    const bool isWritten = file && midiAssigns_.writeMidiAssignFile(*file, provider);
    unstored_.note(isWritten || !file);
    if (!isWritten)
        AM_STD::trace("ERROR: Can't write MIDI Assign file.");
    if (!interCom)
        return;
    const std::string version = std::to_string(MidiAssignMap::getWriteCounter());
    for (const char* const addressee :
         {"ViewMan", "Preferences", "MidiLearnPane", "MidiAssignMenu"})
        interCom->queueMessage(addressee, "MIDI_ASSIGN_MAP_CHANGED", version);
    interCom->tellAudioMan(AM_Message_MidiAssignChanged);
}

void AM_PreferencesAudio::receiveCom(std::string_view command, std::string_view value,
                                     iMessageSender* interCom,
                                     const AM_IParameterProvider& provider) {
    int32_t position = -1;
    bool isDone = false;
    if (command == "SINGLE_MIDI_ASSIGN_CHANGED") {
        const size_t delimiter = value.find("->");
        if (delimiter == value.npos) {
            AM_STD::trace("ERROR: AM_PreferencesAudio::receiveCom no delimiter '->' found");
            return;
        }
        AM_STD::SScanf(value.substr(0, delimiter), "%d", &position);
        const auto assign = MidiAssignMap::parseAssignLine(value.substr(delimiter + 2), provider);
        isDone = assign && midiAssigns_.setAssign(position, *assign);
        if (!isDone)
            AM_STD::trace("ERROR: AM_PreferencesAudio::receiveCom -> wtf are you sending me?");
    } else if (command == "ADD_MIDI_ASSIGN") {
        // Also when the map is full: the editor has to learn that its record wasn't taken.
        const auto assign = MidiAssignMap::parseAssignLine(value, provider);
        isDone = assign.has_value();
        if (assign)
            midiAssigns_.addAssign(*assign);
    } else if (command == "SINGLE_MIDI_ASSIGN_DELETED") {
        AM_STD::SScanf(value, "%d", &position);
        isDone = midiAssigns_.removeAssign(position);
    }
    if (isDone)
        saveMidiAssigns(provider, interCom);
}
