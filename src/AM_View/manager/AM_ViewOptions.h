// The preferences that the GUI manager declares and follows: skin, size, gamma, keys, the engine's.
#pragma once

#include "AudioModulesFrame/preferences/AM_PreferencesView.h"

class AM_ViewMan;

class AM_ViewOptions : public AM_View_IPreferenceListener {
public:
    explicit AM_ViewOptions(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    void collectPreferences(std::vector<const PreferenceDescriptor*>& descriptors) override;
    void preferenceChanged(std::string_view key, std::string_view value) override;
    bool wantsPreference(std::string_view key) const override;
    void registerPreferences();
    void unregisterViewsPreferenceListeners();
    void showPreferencesPane();

    // A position in AM_EditorPreferences::gammaNames.
    void setGraphicsGamma(int level);
    int getGraphicsGamma() const;
    void setKeyControlEnabled(bool enabled);
    bool isKeyControlEnabled();
    // Whether a notch of the wheel lands on the next whole step of a value.
    void setWheelRastered(bool rastered);
    bool isWheelRastered();

private:
    // The preference "DefaultSkin"; null with fewer than two themes.
    const PreferenceDescriptor* describeSkinChoice();

    AM_ViewMan& viewMan_;
    PreferenceDescriptor skinChoice_;
};
