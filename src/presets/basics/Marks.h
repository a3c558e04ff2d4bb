// The user's marks on presets: junk, or one of the favourite sets.
#pragma once

#include "soundsets/nks/AM_Tags_Vocabulary.h"

#include <cstdint>
#include <string>

namespace AM_Presets {

using PresetID = std::int64_t;
using AM_Tags::GroupID;
using AM_Tags::TagID;

// A mark is a tag below firstDescriptionTag: favourite set n is tag n.
inline constexpr std::int32_t noMark = -1;
inline constexpr std::int32_t junkMark = 0;
inline constexpr std::int32_t highestFavouriteSet = 98;
inline constexpr TagID firstDescriptionTag = AM_Tags::tagsPerGroup;

inline std::string favouriteSetName(std::int32_t mark) {
    if (mark == noMark)
        return "None";
    if (mark == junkMark)
        return "Junk";
    return mark > 0 && mark <= highestFavouriteSet ? "Favourite " + std::to_string(mark) : "?";
}

}  // namespace AM_Presets
