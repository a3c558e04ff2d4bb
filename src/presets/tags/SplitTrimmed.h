// Parts the lists in tag texts, map files and searches.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace AM_Presets {

// Splits at each of the separator characters and trims the parts. An empty part stays, unless it
// would be the last: "a==b" gives three parts, "a=" one.
std::vector<std::string> splitTrimmed(std::string_view text, std::string_view separators);

}  // namespace AM_Presets
