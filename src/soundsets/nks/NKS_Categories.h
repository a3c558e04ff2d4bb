// The words by which NKS describes a sound: types with sub-types, and modes.
#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <string_view>

enum class NKS_Kind : std::int32_t { instrument = 0, effect = 1 };
enum class NKS_Version : std::int32_t { v1_0 = 0, v1_5 = 1, v2_0 = 2 };

struct NKS_Type {
    std::string type;
    std::string subType;  // empty for the type as a whole

    auto operator<=>(const NKS_Type&) const = default;
};

// Both compare byte for byte; a version without tables knows no word. Any thread.
bool isValidNKSMode(std::string_view mode, NKS_Kind kind, NKS_Version version);
bool isValidNKSSubType(std::string_view type, std::string_view subType, NKS_Kind kind,
                       NKS_Version version);
