// The order in which the characters of a line stand on the screen.
#pragma once

#include <cstddef>
#include <vector>

struct AM_TextCharacter {
    char32_t code;
    std::size_t offset;  // of its first byte in the text
    bool runsLeft = false;
};

// From the order of reading into that from left to right. Arabic letters take the forms in which
// they join. Lines without Hebrew, Arabic and the like stay as they are.
void orderForScreen(std::vector<AM_TextCharacter>& line);
