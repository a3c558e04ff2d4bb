/*
 * Ties a two-way preference in the manager's store to a callback that runs when the value flips.
 * Reads go to the store each time, with the descriptor's default if nothing is stored; known_ only
 * remembers what the callback was last told. A write goes to the store alone, and the callback is
 * reached solely through the listener call, for which the object is registered from construction
 * to destruction.
 */
#include "AM_View/interface/PreferencesSyncedValue.h"

#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPreferences.h"

#include <utility>

// get() runs in the initializer list and needs viewMan_ and descriptor_, so known_ must stay
// declared after them.
PreferencesSyncedValue<bool>::PreferencesSyncedValue(AM_ViewMan& viewMan,
                                                     const PreferenceDescriptor& descriptor,
                                                     Callback callback)
    : viewMan_(viewMan), descriptor_(descriptor), callback_(std::move(callback)), known_(get()) {
    // Only a preference that exists can be listened to.
    if (!viewMan.preferences().getPreference(descriptor.section, descriptor.key, descriptor.id))
        viewMan.preferences().setPreference(descriptor.section, descriptor.key,
                                            descriptor.defaultValue, descriptor.id, descriptor.type,
                                            AM_PreferenceUpdate::quiet);
    viewMan.preferences().registerPreferenceListener(descriptor.section, descriptor.key,
                                                     descriptor.id, *this);
}

PreferencesSyncedValue<bool>::~PreferencesSyncedValue() {
    viewMan_.preferences().unregisterPreferenceListener(descriptor_.section, descriptor_.key,
                                                        descriptor_.id, *this);
}

bool PreferencesSyncedValue<bool>::get() const {
    const char* const stored =
        viewMan_.preferences().getPreference(descriptor_.section, descriptor_.key, descriptor_.id);
    return isTrue(stored ? stored : descriptor_.defaultValue);
}

void PreferencesSyncedValue<bool>::set(bool value) {
    // The bool is the index: false stores the text of choice 0, true that of choice 1, which
    // isTrue compares with.
    viewMan_.preferences().setPreference(descriptor_.section, descriptor_.key,
                                         descriptor_.choices[value].text, descriptor_.id,
                                         descriptor_.type);
}

void PreferencesSyncedValue<bool>::preferenceChanged(std::string_view key, std::string_view value) {
    // known_ changes before the callback runs, so the same value arriving twice calls it once.
    if (wantsPreference(key) && std::exchange(known_, isTrue(value)) != isTrue(value) && callback_)
        callback_(known_);
}
