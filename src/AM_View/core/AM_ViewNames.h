// The names among which properties and preferences choose; a name's position is its value.
#pragma once

#include "AudioModulesFrame/basics/AM_Types.h"

// A table that one class alone uses stands in its source.
namespace AM_ViewNames {

inline constexpr ValueName cloneModes[] = {
    "empty instance", "Param +1",  "Param +2",  "Param +3",  "Param +4",  "Param +5",
    "Param +6",       "Param +7",  "Param +8",  "Param +9",  "Param +10", "Param +11",
    "Param +12",      "Param +13", "Param +14", "Param +15", "Param +16", "next Module"};

// The position of a name; -1 when the table lacks it.
constexpr int positionOf(ValueNames names, std::string_view name) {
    for (size_t position = 0; position < names.size(); ++position) {
        if (name == names[position].text)
            return static_cast<int>(position);
    }
    return -1;
}

}  // namespace AM_ViewNames
