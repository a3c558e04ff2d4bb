// The mark that some text editors put before the first line of a UTF-8 file.
#pragma once

#include <string_view>

namespace AM_STD {

// 0 for a text without one.
constexpr std::size_t byteOrderMarkLength(std::string_view text) {
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    return text.starts_with(mark) ? mark.size() : 0;
}

}  // namespace AM_STD
