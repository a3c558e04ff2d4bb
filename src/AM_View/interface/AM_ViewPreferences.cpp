#include "AM_View/manager/AM_ViewPreferences.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_DeferredBox.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/manager/AM_ViewMan.h"

AM_PreferencesView* AM_ViewPreferences::getPreferencesView() const {
    return viewMan_.getInstanceRecord().preferences;
}

AM_PreferenceEntry* AM_ViewPreferences::findEntry(std::string_view section, std::string_view key,
                                                  uint32_t id) {
    AM_PreferencesView* const preferences = getPreferencesView();
    return preferences ? preferences->findPreference(section, key, id) : nullptr;
}

void AM_ViewPreferences::loadPreferences() {
    if (AM_PreferencesView* const preferences = getPreferencesView())
        preferences->loadPreferences(viewMan_.getProcessDescription());
}

void AM_ViewPreferences::followPreferences() {
    if (AM_PreferencesView* const preferences = getPreferencesView())
        preferences->followPreferences(viewMan_.getProcessDescription());
}

void AM_ViewPreferences::followStoring() {
    AM_PreferencesView* const preferences = getPreferencesView();
    if (preferences && preferences->getUnstored().isAttemptDue())
        preferences->savePreferences(viewMan_.getProcessDescription());
    if (!UnstoredSettings::takeNews())
        return;
    AM_Locale& locale = viewMan_.prompts().getLocale();
    showBoxLater(viewMan_, locale.getString("Saving settings failed!"),
                 locale.getString("Your settings are stored as soon as the disk allows it.\nPlease "
                                  "check its free space and your permissions."),
                 AM_Dialog::Icon::error);
}

void AM_ViewPreferences::setPreference(std::string_view section, std::string_view key,
                                       std::string_view value, uint32_t id,
                                       AM_PreferenceType type) {
    setPreference(section, key, value, id, type, AM_PreferenceUpdate::storeAndNotify);
}

void AM_ViewPreferences::setPreference(std::string_view section, std::string_view key,
                                       std::string_view value, uint32_t id, AM_PreferenceType type,
                                       AM_PreferenceUpdate update) {
    using enum AM_PreferenceUpdate;
    if (AM_PreferencesView* const preferences = getPreferencesView())
        preferences->setPreferenceValue(section, key, value, id, type,
                                        viewMan_.getProcessDescription(),
                                        update == store || update == storeAndNotify,
                                        update == notify || update == storeAndNotify);
}

const char* AM_ViewPreferences::getPreference(std::string_view section, std::string_view key,
                                              uint32_t id) {
    const AM_PreferenceEntry* const entry = findEntry(section, key, id);
    return entry ? entry->stored.value.c_str() : nullptr;
}

std::string AM_ViewPreferences::getDefaultString(std::string_view section, std::string_view key,
                                                 uint32_t id, std::string_view value,
                                                 AM_PreferenceType type) {
    if (const char* const stored = getPreference(section, key, id))
        return stored;
    setPreference(section, key, value, id, type);
    return std::string(value);
}

int AM_ViewPreferences::getDefaultInt(std::string_view section, std::string_view key, uint32_t id,
                                      int value, AM_PreferenceType type) {
    int32_t result = 0;
    AM_STD::SScanf(getDefaultString(section, key, id, std::to_string(value), type), "%d", &result);
    return result;
}

float AM_ViewPreferences::getDefaultFloat(std::string_view section, std::string_view key,
                                          uint32_t id, float value, AM_PreferenceType type) {
    float result = 0.0f;
    AM_STD::SScanf(getDefaultString(section, key, id, AM_STD::toText("%.6f", value), type), "%f",
                   &result);
    return result;
}

void AM_ViewPreferences::setPreferenceGUIInfo(std::string_view section, std::string_view key,
                                              uint32_t id, std::vector<std::string> choices) {
    AM_PreferenceEntry* const entry = findEntry(section, key, id);
    if (!entry) {
        AM_STD::trace("AM_ViewMan::setPreferenceGUIInfo -> no such prederence found: %s %s %d",
                      section, key, id);
        return;
    }
    entry->choices = std::move(choices);
    entry->guiIndex = AM_PreferenceEntry::choiceMenu;
}

void AM_ViewPreferences::registerPreferenceListener(std::string_view section, std::string_view key,
                                                    uint32_t id,
                                                    AM_View_IPreferenceListener& listener) {
    if (AM_PreferenceEntry* const entry = findEntry(section, key, id))
        getPreferencesView()->registerListenerToPreference(entry, &listener);
}

void AM_ViewPreferences::unregisterPreferenceListener(std::string_view section,
                                                      std::string_view key, uint32_t id,
                                                      AM_View_IPreferenceListener& listener) {
    if (AM_PreferenceEntry* const entry = findEntry(section, key, id))
        getPreferencesView()->unregisterListenerToPreference(entry, &listener);
}

void AM_ViewPreferences::setAuthor(std::string_view author) {
    AM_PreferencesView::setAuthor(author);
}

const std::string& AM_ViewPreferences::getPreferencesAuthor() {
    return AM_PreferencesView::getAuthor();
}
