/*
 * Turns the edition's shared preferences into numeric overrides and manager calls for one engine
 * instance. At engage, attachPreferences finds the shared preferences and puts them in the
 * instance record; loadPreferences later applies them, then the public parameter table, the
 * initial state and a default preset. From then on followPreferences compares the shared values
 * with those last applied and hands the differences to applyPreference. Overrides are atomics, so
 * any thread can read them. What several instances share sits in the instance record and is filled
 * in under that record's lock.
 */
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/description/AM_ProductFolders.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_ControllerInput.h"
#include "AudioModulesFrame/engine/AM_EngineHost.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EngineStates.h"
#include "AudioModulesFrame/engine/AM_InterCom.h"
#include "AudioModulesFrame/engine/AM_MidiPrograms.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_CustomParams.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "AudioModulesFrame/preferences/AM_PreferencesAudio.h"

#include <filesystem>

namespace fs = std::filesystem;

AM_EnginePreferences::AM_EnginePreferences(AM_AudioMan& manager) : manager_(manager) {
    // Until preferences say otherwise, a block may have any length.
    overrides_[AM_Override_BaseLatency] = 1;
    // All other overrides start at 0, from the initializer in the class.
    overrides_[AM_Override_LaneSmoothing] = 2;
}

// ---- overrides ----------------------------------------------------------------------------------

void AM_EnginePreferences::setOverride(uint32_t index, uint32_t value) {
    if (index >= AM_numOverrides)
        return;
    // Stored before the switch, so that whatever is called from there already reads the new value
    // through getOverride.
    overrides_[index] = value;
    // An override may be set while there is no parameter manager yet. Then the array alone keeps
    // the value and the core parameter stays as it is.
    const auto setCoreValue = [=, this](CoreParameter parameter) {
        if (manager_.getParaMan())
            manager_.getParaMan()->setCoreValue(parameter, static_cast<float>(value));
    };
    switch (index) {
        case AM_Override_GuiEditor:
            // This can switch the flag on but not off: after a 1, a later 0 leaves guiEditor true.
            manager_.getProcessDescription().guiEditor |= value == 1;
            break;
        case AM_Override_BaseLatency:
            manager_.host().updateLatency();
            break;
        case AM_Override_PrintParameters:
            // The value isn't looked at: setting this override to 0 prints the list too.
            printPublishedParameters();
            break;
        case AM_Override_EditorWidth:
            setCoreValue(CoreParameter::editorWidth);
            break;
        case AM_Override_EditorHeight:
            setCoreValue(CoreParameter::editorHeight);
            break;
        default:
            break;
    }
}

// Writes the array directly, since setOverride would call the host's updateLatency on the audio
// thread. The value goes in before the flag, so a main thread that sees the flag also sees the 1.
void AM_EnginePreferences::forceBaseLatency() {
    overrides_[AM_Override_BaseLatency] = 1;
    latencyForced_ = true;
}

void AM_EnginePreferences::reportForcedLatency() {
    // Reads and clears the flag in one step. A request that arrives after it stays for the next
    // call, and several requests before it make one report.
    if (!latencyForced_.exchange(false))
        return;
    manager_.host().updateLatency();
    // This changes the shared preferences, so the edition's other instances can pick it up in
    // their own followPreferences. Without preferences it does nothing, which is why the host is
    // told separately above.
    setPreference("BaseLatencyBuffer16", "YES");
    messageToInterCom("ViewMan", "COM_LATENCY_EMERGENCY", "reset");
}

void AM_EnginePreferences::printPublishedParameters() const {
    for (int index = 0; index < manager_.parameters().getNumPublishedParameters(); ++index) {
        const ParamInfo& info = *manager_.parameters().getParamInfo(AM_HostIndex(index));
        // Checks the mapping in both directions: the parameter found under a host index must
        // itself carry that index. A mismatch is traced and the listing goes on.
        if (info.publishedIndex.number() != index)
            AM_STD::trace("WRONG! %d != %d", info.publishedIndex.number(), index);
        const ModuleInfo& module = *manager_.modules().getModuleInfo(info.moduleID);
        AM_STD::trace("%d: %s:%s:\"%s\"\t\t//%s->%s", index, module.shortName, info.shortName,
                      info.longName, module.longName, info.longName);
    }
}

// ---- preferences --------------------------------------------------------------------------------

AM_PreferencesAudio* AM_EnginePreferences::getShared() const {
    const AM_InstanceRecord* const record = manager_.getInstanceRecord();
    return record ? record->preferences : nullptr;
}

const AudioPrefEnum* AM_EnginePreferences::getPreference(std::string_view key) const {
    const AM_PreferencesAudio* const shared = getShared();
    return shared ? shared->findPreference(key) : nullptr;
}

bool AM_EnginePreferences::isPreferenceOn(std::string_view key) const {
    const AudioPrefEnum* const preference = getPreference(key);
    // The first value of a preference, index 0, counts as off and every other one as on.
    return preference && preference->getIndex() != 0;
}

void AM_EnginePreferences::setPreference(std::string_view key, std::string_view valueName) {
    AM_PreferencesAudio* const shared = getShared();
    if (!shared)
        return;
    // A null result doesn't tell whether the key or the value was unknown, so both traces below
    // are written.
    if (const auto* value = shared->setPreference(key, valueName)) {
        applyPreference(*value);
        return;
    }
    AM_STD::trace(
        "AM_AudioMan::setPreference called but didn't find matching "
        "preference value for \"%s\"",
        valueName);
    AM_STD::trace(
        "AM_AudioMan setPreference called but didn't find matching "
        "preference for \"%s\"",
        key);
}

void AM_EnginePreferences::applyPreference(const AudioPrefEnum& value) {
    // A negative index marks a preference without an override. The override is set first, so that
    // preferenceChanged already meets the new number.
    if (value.getOverrideIndex() >= 0)
        setOverride(value.getOverrideIndex(), value.getIndex());
    manager_.preferenceChanged(value);
}

void AM_EnginePreferences::followPreferences() {
    AM_PreferencesAudio* const shared = getShared();
    if (!shared)
        return;
    shared->followPreferences(manager_.getProcessDescription());
    shared->followMidiAssigns(manager_.parameters(), manager_.getInterCom());
    // Values are compared by position and by pointer. With {a, b} applied and {a, c, d} now
    // shared, c differs and d lies beyond the old end, so these two are applied. On the first call
    // nothing has been applied yet and all values go through.
    const std::vector<const AudioPrefEnum*> values = shared->getPreferences();
    for (size_t i = 0; i < values.size(); ++i) {
        if (i >= appliedPreferences_.size() || appliedPreferences_[i] != values[i])
            applyPreference(*values[i]);
    }
    // setPreference doesn't update this list, so a value changed there is applied once more by the
    // next call here.
    appliedPreferences_ = values;
}

// ---- engage -------------------------------------------------------------------------------------

void AM_EnginePreferences::attachPreferences() {
    AM_InstanceRecord& record = *manager_.getInstanceRecord();
    const ProcessDescription& description = manager_.getProcessDescription();
    {
        // Instances with the same plug-in code may engage at the same time; the lock makes one of
        // them look up the preferences and the others find them. The record must exist by now, as
        // it is dereferenced without a check.
        const std::lock_guard guard(record.lock);
        if (!record.preferences)
            record.preferences = findAudioPreferences(description);
    }
    if (record.preferences)
        record.preferences->followPreferences(description);
    else
        AM_STD::trace("AudioMan::engage: No preferences yet?!?");
}

void AM_EnginePreferences::loadPreferences() {
    AM_STD::trace("loadPreferences() - %s", manager_.getProcessDescription().subProductName);
    AM_InstanceRecord& record = *manager_.getInstanceRecord();
    {
        // Held until the shared settings are complete: a second instance waits here, then finds
        // publicParameters set and skips the loading.
        const std::lock_guard guard(record.lock);
        if (!record.publicParameters)
            loadSharedSettings(record);
        manager_.programs().adoptMidiPrograms();
    }
    followPreferences();
    // Each instance applies the shared table to its own parameter manager, whether or not it was
    // the one that built it.
    manager_.getParaMan()->applyPublicParamTable(*record.publicParameters);
    manager_.setInitialState();
    // Comes after setInitialState, so that the initial state doesn't overwrite the preset's
    // values.
    loadDefaultPreset();
    manager_.controllers().exchangeMidiSettings();
}

// The first instance of an edition does it for all.
void AM_EnginePreferences::loadSharedSettings(AM_InstanceRecord& record) {
    manager_.programs().createMidiPrograms();
    if (record.preferences)
        record.preferences->loadMidiAssigns(manager_.parameters());
    // The table is built aside and moved into the record as the last step, so a non-null
    // publicParameters means a finished table.
    auto table = std::make_unique<CustomParamTable>();
    table->fillFromProvider(manager_.parameters());
    table->createCrossReference(manager_.getPublicParameters(), manager_);
    manager_.getParaMan()->applyPublicParamTable(*table);
    // Now in the product's order, which a damaged file can't lose.
    table->fillFromProvider(manager_.parameters());
    table->createCrossReference(manager_);
    record.publicParameters = std::move(table);
}

// A preset that the user has put among the factory presets; it may set overrides.
void AM_EnginePreferences::loadDefaultPreset() {
    const ProcessDescription& description = manager_.getProcessDescription();
    const auto folder = getDataFolderPath(FolderKind::presets, FolderDomain::common, &description,
                                          CreationMode::mustExist);
    // With an error code, exists doesn't throw; a folder that can't be read counts as one without
    // the file.
    std::error_code error;
    if (!folder || !fs::exists(*folder / "default.qpf", error))
        return;
    // Editor lines are accepted for this one load. loadPreset turns standard exceptions into
    // false, so the reset below is also reached after a file that can't be read.
    manager_.getParaMan()->setAcceptEditorLines(true);
    // To the user it is what a new instance sounds like.
    if (manager_.states().loadPreset(*folder / "default.qpf"))
        manager_.states().setPresetName("initialize");
    manager_.getParaMan()->setAcceptEditorLines(false);
}
