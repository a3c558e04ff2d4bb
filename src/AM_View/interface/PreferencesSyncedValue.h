// A preference as a value that follows what any editor of the edition sets.
#pragma once

#include "AudioModulesFrame/preferences/AM_PreferencesView.h"

#include <functional>

class AM_ViewMan;

template <typename Value>
class PreferencesSyncedValue;

// For a descriptor with two choices, of which the second is true. Manager and descriptor outlive
// it.
template <>
class PreferencesSyncedValue<bool> final : public AM_View_IPreferenceListener {
public:
    using Callback = std::function<void(bool value)>;

    // The callback hears of every change, by `set` or from elsewhere.
    PreferencesSyncedValue(AM_ViewMan& viewMan, const PreferenceDescriptor& descriptor,
                           Callback callback = {});
    ~PreferencesSyncedValue() override;
    PreferencesSyncedValue(const PreferencesSyncedValue&) = delete;
    PreferencesSyncedValue& operator=(const PreferencesSyncedValue&) = delete;

    bool get() const;
    // Stores it and tells the other listeners.
    void set(bool value);

    bool wantsPreference(std::string_view key) const override { return key == descriptor_.key; }
    void preferenceChanged(std::string_view key, std::string_view value) override;

private:
    bool isTrue(std::string_view value) const { return value == descriptor_.choices[1].text; }

    AM_ViewMan& viewMan_;
    const PreferenceDescriptor& descriptor_;
    const Callback callback_;
    bool known_ = false;  // to the callback
};
