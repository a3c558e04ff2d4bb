// The preferences of an edition as its editors show and follow them.
#pragma once

#include "AudioModulesFrame/preferences/AM_MIDIAssign.h"
#include "AudioModulesFrame/preferences/AM_Preferences.h"
#include "AudioModulesFrame/preferences/PreferenceDescriptor.h"
#include "AudioModulesFrame/preferences/UnstoredSettings.h"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

class AM_View_IPreferenceListener {
public:
    virtual ~AM_View_IPreferenceListener() = default;

    // Appends the preferences that the listener declares.
    virtual void collectPreferences(std::vector<const PreferenceDescriptor*>& /*descriptors*/) {}
    // Whether it is to be registered for one of them.
    virtual bool wantsPreference(std::string_view /*key*/) const { return false; }
    virtual void preferenceChanged(std::string_view /*key*/, std::string_view /*value*/) {}
};

struct AM_PreferenceEntry {
    static constexpr int32_t choiceMenu = 2;  // the `guiIndex` of an entry with choices

    AM_StoredPreference stored;
    AM_PreferenceType type = AM_PreferenceType::ordinary;
    // What the preferences page shows, set by the editor
    int32_t guiIndex = -1;
    std::string description;
    std::vector<std::string> choices;

    std::vector<AM_View_IPreferenceListener*> listeners;
};

// One registry for each edition, shared by all its editors. Entries stay where they are; those that
// the file keeps, as long as the registry. GUI thread only.
class AM_PreferencesView {
public:
    // The edition's registry, made on first use; null when 32 editions have one already.
    static AM_PreferencesView* findOrCreate(std::string_view editionName);
    static void destroy(AM_PreferencesView* registry);

    AM_PreferenceEntry* findPreference(std::string_view section, std::string_view key, uint32_t id);
    // Those that the file keeps, and the others, which skins keep as their defaults; newest first.
    std::vector<AM_PreferenceEntry*> getPreferences() const { return select(true); }
    std::vector<AM_PreferenceEntry*> getDefaultProperties() const { return select(false); }
    // Of these, the ones that no listener follows.
    void forgetDefaultProperties();
    // Sets or creates an entry; `store` writes the file, `notify` tells the listeners. Values have
    // at most 255 characters, as file names do.
    void setPreferenceValue(std::string_view section, std::string_view key, std::string_view value,
                            uint32_t id, AM_PreferenceType type,
                            const ProcessDescription& description, bool store, bool notify);
    void savePreferences(const ProcessDescription& description);
    // Tries again, now and then, what no editor is left for. Every engine's tick; any thread.
    static void saveLeftBehind();
    // What the file doesn't have because it couldn't be written.
    const UnstoredSettings& getUnstored() const { return unstored_; }
    // Reads the file and tells the listeners every value; those that the user has set and that
    // couldn't be written yet stay.
    void loadPreferences(const ProcessDescription& description);
    // Every second: what other programs have written since, and only that.
    void followPreferences(const ProcessDescription& description);

    // A listener may come and go while it is being told of a change.
    void registerListenerToPreference(AM_PreferenceEntry* entry,
                                      AM_View_IPreferenceListener* listener);
    void unregisterListenerToPreference(AM_PreferenceEntry* entry,
                                        AM_View_IPreferenceListener* listener);
    // From every entry; before the listener goes.
    void unregisterListener(AM_View_IPreferenceListener* listener);

    // The editors' copy of the MIDI assignments, read from the same file as the engine's.
    MidiAssignMap& getMidiAssignMap() { return midiAssigns_; }

    // The name that preference files and new presets carry; one for the process, at most 126
    // characters.
    static void setAuthor(std::string_view author);
    static const std::string& getAuthor();

private:
    explicit AM_PreferencesView(std::string_view editionName) : editionName_(editionName) {}

    std::vector<AM_PreferenceEntry*> select(bool areStored) const;
    void take(const AM_PreferenceContent& content, const ProcessDescription& description,
              bool onlyNews);

    std::string editionName_;
    MidiAssignMap midiAssigns_;
    UnstoredSettings unstored_;
    AM_Platform::FileStamp knownFile_;
    std::string storedAuthor_;                                  // as the file has it
    std::vector<std::unique_ptr<AM_PreferenceEntry>> entries_;  // newest first
};

// "none" and the names of the MIDI controllers 1 to 119, as the engine's options name them.
const std::vector<std::string>& makeDefaultControllerList();
