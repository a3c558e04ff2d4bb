// The table of the browser's switches.
#include "presets/lists/PresetBrowserPreferences.h"

#include "AM_View/interface/PreferencesSyncedValue.h"

namespace {

struct BrowserSwitch {
    const PreferenceDescriptor* descriptor;
    bool isOnPreferencesPage = false;
};
constexpr BrowserSwitch browserSwitches[] = {
    {&AM_Presets::Preferences::showJunk},
    {&AM_Presets::Preferences::showEmptyFolders},
    {&AM_Presets::Preferences::showTagInspector},
    {&AM_Presets::Preferences::showPresetInspector},
    {&AM_Presets::Preferences::alwaysSaveIntoUserFolder, true},
    {&AM_Presets::Preferences::generationalSave, true},
    {&AM_Presets::Preferences::scanOnStartup, true},
    {&AM_Presets::Preferences::profilePresetScan},
    {&AM_Presets::Preferences::slowPresetScan},
    {&AM_Presets::Preferences::consolidateLibrary},
    {&AM_Presets::Preferences::hideSearchHistoryFolder},
    {&AM_Presets::Preferences::hideSavedSearchesFolder},
    {&AM_Presets::Preferences::hideBankFolder},
    {&AM_Presets::Preferences::hideFavouritesFolder},
    {&AM_Presets::Preferences::hideJunkFolder},
    {&AM_Presets::Preferences::hideTagsFolder},
    {&AM_Presets::Preferences::hideAuthorFolder},
    {&AM_Presets::Preferences::hideDuplicateNamesFolder},
};

}  // namespace

PresetBrowserPreferences::PresetBrowserPreferences(AM_ViewMan& viewMan, const Callback& callback) {
    for (const BrowserSwitch& each : browserSwitches)
        values_[each.descriptor->key] = std::make_unique<PreferencesSyncedValue<bool>>(
            viewMan, *each.descriptor, [callback, each](bool) { callback(*each.descriptor); });
}

PresetBrowserPreferences::~PresetBrowserPreferences() = default;

bool PresetBrowserPreferences::get(const PreferenceDescriptor& preference) const {
    return values_.at(preference.key)->get();
}

void PresetBrowserPreferences::set(const PreferenceDescriptor& preference, bool isOn) {
    values_.at(preference.key)->set(isOn);
}

void getPresetBrowserPreferences(std::vector<const PreferenceDescriptor*>& descriptors) {
    for (const BrowserSwitch& each : browserSwitches)
        descriptors.push_back(each.descriptor);
}

std::vector<const PreferenceDescriptor*> makePresetBrowserPreferenceList() {
    std::vector<const PreferenceDescriptor*> descriptors;
    for (const BrowserSwitch& each : browserSwitches)
        if (!each.isOnPreferencesPage)
            descriptors.push_back(each.descriptor);
    return descriptors;
}
