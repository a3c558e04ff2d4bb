// The browser's switches, as one list follows them.
#pragma once

#include "presets/basics/BrowserVocabulary.h"

#include <functional>
#include <map>
#include <memory>
#include <vector>

class AM_ViewMan;
template <typename Value>
class PreferencesSyncedValue;

// Each switch is one of AM_Presets::Preferences.
class PresetBrowserPreferences {
public:
    using Callback = std::function<void(const PreferenceDescriptor& changed)>;

    // The callback hears of changes by any editor.
    PresetBrowserPreferences(AM_ViewMan& viewMan, const Callback& callback);
    ~PresetBrowserPreferences();

    bool get(const PreferenceDescriptor& preference) const;
    void set(const PreferenceDescriptor& preference, bool isOn);

private:
    std::map<std::string_view, std::unique_ptr<PreferencesSyncedValue<bool>>> values_;
};

// Appends all the switches.
void getPresetBrowserPreferences(std::vector<const PreferenceDescriptor*>& descriptors);
// Those that only the browser's own menus set, and the preferences page leaves out.
std::vector<const PreferenceDescriptor*> makePresetBrowserPreferenceList();
