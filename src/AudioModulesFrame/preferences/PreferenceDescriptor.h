// The declaration of a preference, as editors and their controls keep it in constant tables.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"
#include "AudioModulesFrame/preferences/AM_Preferences.h"

#include <cstdint>
#include <string_view>

inline constexpr ValueName noYesNames[] = {"NO", "YES"};

// Texts have at most 31 characters; they and the choices outlive the descriptor.
//
//     constexpr PreferenceDescriptor showJunk{"PresetBrowser", "ShowJunk", "NO", noYesNames};
struct PreferenceDescriptor {
    std::string_view section;
    std::string_view key;
    std::string_view defaultValue;
    ValueNames choices;
    // A control's says whose the value is: `ordinary` the control's, `view` its type's, `control`
    // everybody's (the section "All").
    AM_PreferenceType type = AM_PreferenceType::view;
    uint32_t id = 0;
};
