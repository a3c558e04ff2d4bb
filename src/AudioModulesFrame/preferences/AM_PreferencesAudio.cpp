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

// Only what is new in the file: an instance may have left an option for the session.
void AM_PreferencesAudio::followPreferences(const ProcessDescription& description) {
    const std::lock_guard guard(followLock_);
    AM_PreferenceContent content;
    if (!AM_Preferences::followPreferences(description, content, knownFile_))
        return;
    AudioPreferenceExtractor extractor(*this);
    for (const AM_StoredPreference& entry : content.entries) {
        if (std::ranges::find(stored_, entry) == stored_.end())
            extractor.setPreference(entry.section, entry.key, entry.value, entry.id,
                                    AM_Preferences::typeOfSection(entry.section));
    }
    stored_ = std::move(content.entries);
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

void AM_PreferencesAudio::editMidiAssigns(const AM_IParameterProvider& provider,
                                          iMessageSender* interCom,
                                          const std::function<void(MidiAssignMap&)>& edit) {
    const auto file = getMidiAssignPath(names_);
    const bool isWritten = midiAssigns_.editFile(file, provider, [&] { edit(midiAssigns_); });
    unstored_.note(isWritten || !file);
    if (!isWritten)
        AM_STD::trace("ERROR: Can't write MIDI Assign file.");
    announceMidiAssigns(interCom);
}

void AM_PreferencesAudio::followMidiAssigns(const AM_IParameterProvider& provider,
                                            iMessageSender* interCom) {
    const auto file = getMidiAssignPath(names_);
    if (file && midiAssigns_.followFile(*file, provider))
        announceMidiAssigns(interCom);
}

void AM_PreferencesAudio::announceMidiAssigns(iMessageSender* interCom) {
    if (!interCom)
        return;
    const std::string version = std::to_string(MidiAssignMap::getWriteCounter());
    for (const char* const addressee :
         {"ViewMan", "Preferences", "MidiLearnPane", "MidiAssignMenu"})
        interCom->queueMessage(addressee, "MIDI_ASSIGN_MAP_CHANGED", version);
    interCom->tellAudioMan(AM_Message_MidiAssignChanged{});
}

// An editor names a record by its position in the map as this process knows it. Other programs may
// have moved it since.
void AM_PreferencesAudio::editMidiAssign(int32_t position, const AM_IParameterProvider& provider,
                                         iMessageSender* interCom,
                                         const std::function<void(int32_t)>& edit) {
    const std::vector<MidiAssign> known = midiAssigns_.getContent().assigns;
    if (position < 0 || position >= std::ssize(known))
        return AM_STD::trace("error: there is no MIDI assign %d", position);
    editMidiAssigns(provider, interCom, [&](const MidiAssignMap& map) {
        if (const auto place = map.findAssign(known[position], position))
            edit(*place);
    });
}

void AM_PreferencesAudio::receiveCom(std::string_view command, std::string_view value,
                                     iMessageSender* interCom,
                                     const AM_IParameterProvider& provider) {
    int32_t position = -1;
    if (command == "SINGLE_MIDI_ASSIGN_CHANGED") {
        const size_t delimiter = value.find("->");
        if (delimiter == value.npos) {
            AM_STD::trace("ERROR: AM_PreferencesAudio::receiveCom no delimiter '->' found");
            return;
        }
        AM_STD::SScanf(value.substr(0, delimiter), "%d", &position);
        if (const auto assign =
                MidiAssignMap::parseAssignLine(value.substr(delimiter + 2), provider))
            editMidiAssign(position, provider, interCom,
                           [&](int32_t place) { midiAssigns_.setAssign(place, *assign); });
    } else if (command == "ADD_MIDI_ASSIGN") {
        // Also when the map is full: the editor has to learn that its record wasn't taken.
        if (const auto assign = MidiAssignMap::parseAssignLine(value, provider))
            editMidiAssigns(provider, interCom,
                            [&](MidiAssignMap& map) { map.addAssign(*assign); });
    } else if (command == "SINGLE_MIDI_ASSIGN_DELETED") {
        AM_STD::SScanf(value, "%d", &position);
        editMidiAssign(position, provider, interCom,
                       [&](int32_t place) { midiAssigns_.removeAssign(place); });
    }
}
