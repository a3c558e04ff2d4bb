// The language of a search's words: terms, fields, patterns, operators and brackets.
#pragma once

#include <string>
#include <string_view>

namespace AM_Presets {

// The SQL condition on the presets table; empty when the words ask for nothing or can't be read.
// As they are still being typed, an operator that lacks its operand is left out.
std::string buildTermCondition(std::string_view words);

}  // namespace AM_Presets
