// How the preset database compares texts: letter case doesn't count, whatever the alphabet.
#pragma once

#include <string_view>
#include <vector>

namespace AM_Sqlite {

// A pattern of LIKE: "%" stands for any text and "_" for any character, unless the escape character
// precedes them.
class TextPattern {
public:
    explicit TextPattern(std::string_view pattern, char32_t escape = 0);

    bool matches(std::string_view text) const;

private:
    std::vector<char32_t> characters_;
};

// The order of naturalCompare, in which only the letter case makes no difference: "Pad 1" and
// "Pad 01" aren't the same name.
int compareNames(std::string_view a, std::string_view b);

}  // namespace AM_Sqlite
