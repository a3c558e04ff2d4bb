// Text messages between the engine and its editor.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "AudioModulesFrame/engine/AM_InterCom.h"
#include "AudioModulesFrame/preferences/AM_PreferencesAudio.h"

void AM_EnginePreferences::messageToInterCom(std::string_view addressees, std::string_view command,
                                             std::string_view value) {
    if (manager_.getInterCom())
        manager_.getInterCom()->queueMessage(addressees, command, value);
    else
        AM_STD::trace("AM_AudioMan::messageToInterCom can't send InterCom is NULL");
}

// Compares the command with the known ones in turn; an unknown command is ignored without a trace.
void AM_EnginePreferences::receiveCom(std::string_view command, const char* value) {
    const auto announceState = [this] {
        manager_.sendMessage(AM_TYPE_AudioObject, AM_Message_PluginInitState{});
    };
    if (command == "COM_SET_AUDIO_PREF") {
        // The value must not be null here, since the view measures it up to its terminating zero.
        const std::string_view text = value;
        // The first colon separates key and value, so "Key:a:b" sets "Key" to "a:b", and "Key:"
        // passes on an empty value name.
        const size_t colon = text.find(':');
        if (colon != text.npos)
            setPreference(text.substr(0, colon), text.substr(colon + 1));
        else
            AM_STD::trace(
                "error: AM_PreferencesAudio::decodeIntercomMessage no "
                "delimiter ':' found");
    } else if (command == "COM_REQUEST_AUDIO_PREF") {
        reportPreference(value);
    } else if (command == "PRESET_CHANGED_VIA_GUI") {
        announceState();
    } else if (command == "SET_PLUGIN_INIT_STATE") {
        // Applied before the announcement, so that modules which react to the message find the new
        // state.
        manager_.applyPluginInitState(value);
        announceState();
    } else if (command == "COM_VIEW_INITIALIZED") {
        askForMissingFolders();
    }
}

void AM_EnginePreferences::reportPreference(const char* key) {
    // Brings in what other instances or programs have changed, so that the value looked up next is
    // the current one.
    followPreferences();  // the editor keeps the answer
    if (const AudioPrefEnum* const value = getPreference(key))
        messageToInterCom("ViewMan", "COM_AUDIO_PREF_STATE_REPORT",
                          std::string(key) + ':' + value->getName());
    else
        AM_STD::trace(
            "AM_AudioMan received INTERCOM_MESSAGE_REQUEST_AUDIO_PREF "
            "but didn't find matching "
            "preference for message: %s",
            key);
}

void AM_EnginePreferences::askForMissingFolders() {
    // One request is enough even if both folders are missing: the first gap found asks and ends
    // the loop. If both exist, the editor's start goes by without a question.
    for (const FolderKind kind : {FolderKind::data, FolderKind::support}) {
        if (getDataFolderPath(kind, FolderDomain::user, &manager_.getProcessDescription()))
            continue;
        askForDataFolder(manager_.getProcessDescription());
        return;
    }
}
