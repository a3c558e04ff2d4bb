// The preferences that a control declares: created, followed and read again.
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPreferences.h"

namespace {

std::vector<const PreferenceDescriptor*> declaredPreferences(AM_ViewControl& control) {
    std::vector<const PreferenceDescriptor*> descriptors;
    control.collectPreferences(descriptors);
    return descriptors;
}

// Empty for a preference that isn't the control's to create.
std::string_view sectionOfPreference(const AM_ViewControl& control,
                                     const PreferenceDescriptor& preference) {
    switch (preference.type) {
        case AM_PreferenceType::ordinary:
            return control.getName();
        case AM_PreferenceType::view:
            return control.getTypeName();
        case AM_PreferenceType::control:
            return "All";
        default:
            return {};
    }
}

void declarePreference(AM_ViewMan& viewMan, std::string_view section,
                       const PreferenceDescriptor& preference) {
    if (!viewMan.preferences().getPreference(section, preference.key, preference.id)) {
        const AM_PreferenceType type = preference.type == AM_PreferenceType::ordinary
                                           ? AM_PreferenceType::ordinary
                                           : AM_PreferenceType::view;
        viewMan.preferences().setPreference(section, preference.key, preference.defaultValue,
                                            preference.id, type, AM_PreferenceUpdate::quiet);
    }
    std::vector<std::string> choices;
    for (const ValueName& choice : preference.choices)
        choices.emplace_back(choice.text);
    viewMan.preferences().setPreferenceGUIInfo(section, preference.key, preference.id,
                                               std::move(choices));
}

}  // namespace

void AM_ViewControl::registerPreferences(std::vector<const PreferenceDescriptor*>& list) {
    unsubscribe();
    for (const PreferenceDescriptor* preference : declaredPreferences(*this)) {
        const std::string_view section = sectionOfPreference(*this, *preference);
        if (section.empty())
            continue;
        declarePreference(viewMan_, section, *preference);
        if (std::ranges::count(list, preference) == 0)
            list.push_back(preference);
        if (wantsPreference(preference->key)) {
            viewMan_.preferences().registerPreferenceListener(section, preference->key,
                                                              preference->id, *this);
            followsPreferences_ = true;
        }
    }
    for (AM_ViewControl& child : subControls())
        child.registerPreferences(list);
}

void AM_ViewControl::unregisterPreferences() {
    forEachControl([](AM_ViewControl& control) { control.unsubscribe(); });
}

void AM_ViewControl::unsubscribe() {
    if (!std::exchange(followsPreferences_, false))
        return;
    if (AM_PreferencesView* preferences = viewMan_.preferences().getPreferencesView())
        preferences->unregisterListener(this);
}

void AM_ViewControl::reloadPreferences() {
    for (const PreferenceDescriptor* preference : declaredPreferences(*this)) {
        const std::string_view own = sectionOfPreference(*this, *preference);
        const std::string_view section = own.empty() ? preference->section : own;
        if (const char* value =
                viewMan_.preferences().getPreference(section, preference->key, preference->id))
            preferenceChanged(preference->key, std::string(value));
    }
    preferencesReloaded();
}
