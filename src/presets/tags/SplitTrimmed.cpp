// Splitting and trimming by the white space of the classic locale.
#include "presets/tags/SplitTrimmed.h"

#include "AM_STD/AM_Characters.h"

namespace AM_Presets {

std::vector<std::string> splitTrimmed(std::string_view text, std::string_view separators) {
    std::vector<std::string> parts;
    while (!text.empty())
        parts.emplace_back(AM_STD::trimWhiteSpace(AM_STD::takePart(text, separators)));
    return parts;
}

}  // namespace AM_Presets
