// The controls' door to the preferences of their edition.
#pragma once

#include "AudioModulesFrame/preferences/AM_PreferencesView.h"

class AM_ViewMan;

// What follows a change of a preference.
enum class AM_PreferenceUpdate { quiet, store, notify, storeAndNotify };

class AM_ViewPreferences : public AM_IPreferencesStorage {
public:
    explicit AM_ViewPreferences(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // The storage's entry: writes the file and tells the listeners.
    void setPreference(std::string_view section, std::string_view key, std::string_view value,
                       uint32_t id, AM_PreferenceType type) override;
    void setPreference(std::string_view section, std::string_view key, std::string_view value,
                       uint32_t id, AM_PreferenceType type, AM_PreferenceUpdate update);
    const char* getPreference(std::string_view section, std::string_view key, uint32_t id) override;
    // A missing preference is created with the default.
    int getDefaultInt(std::string_view section, std::string_view key, uint32_t id, int value,
                      AM_PreferenceType type);
    float getDefaultFloat(std::string_view section, std::string_view key, uint32_t id, float value,
                          AM_PreferenceType type);
    std::string getDefaultString(std::string_view section, std::string_view key, uint32_t id,
                                 std::string_view value, AM_PreferenceType type);
    void setPreferenceGUIInfo(std::string_view section, std::string_view key, uint32_t id,
                              std::vector<std::string> choices);
    void registerPreferenceListener(std::string_view section, std::string_view key, uint32_t id,
                                    AM_View_IPreferenceListener& listener);
    void unregisterPreferenceListener(std::string_view section, std::string_view key, uint32_t id,
                                      AM_View_IPreferenceListener& listener);
    void loadPreferences();
    // Every tick: stores what couldn't be stored before, and tells the user about it once.
    void followStoring();
    // What other programs have written since.
    void followPreferences();
    // Null when too many editions are open.
    AM_PreferencesView* getPreferencesView() const;

    void setAuthor(std::string_view author) override;
    const std::string& getPreferencesAuthor();

private:
    AM_PreferenceEntry* findEntry(std::string_view section, std::string_view key, uint32_t id);

    AM_ViewMan& viewMan_;
};
