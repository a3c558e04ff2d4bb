// Splitting and trimming by the white space of the classic locale.
#include "presets/tags/SplitTrimmed.h"

#include <algorithm>

namespace AM_Presets {

std::string_view trimWhiteSpace(std::string_view text) {
    constexpr std::string_view whiteSpace = " \t\n\v\f\r";
    text.remove_prefix(std::min(text.find_first_not_of(whiteSpace), text.size()));
    return text.substr(0, text.find_last_not_of(whiteSpace) + 1);
}

std::vector<std::string> splitTrimmed(std::string_view text, std::string_view separators) {
    std::vector<std::string> parts;
    while (!text.empty()) {
        const std::size_t end = std::min(text.find_first_of(separators), text.size());
        parts.emplace_back(trimWhiteSpace(text.substr(0, end)));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parts;
}

}  // namespace AM_Presets
