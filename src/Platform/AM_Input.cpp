// The codes by which controls know keys.
#include "Platform/AM_Input.h"

#include <iterator>

int AM_Key::toControlCode(char32_t key, unsigned modifiers) {
    constexpr int fromPageUp[] = {33, 34, 35, 36, 45, 46, 'g', 'c', 's', 'i', 'h'};
    static_assert(std::size(fromPageUp) == f5 - pageUp + 1);
    constexpr char32_t lastOfLatin1 = 0xFF;
    constexpr char32_t controlCharacterBits = 0x1F;

    if (key >= pageUp && key <= f5)
        return fromPageUp[key - pageUp];
    const bool isLetter = (key >= U'a' && key <= U'z') || (key >= U'A' && key <= U'Z');
    if (isLetter && (modifiers & (AM_Modifier::control | AM_Modifier::alt)) == AM_Modifier::control)
        return static_cast<int>(key & controlCharacterBits);
    return key <= lastOfLatin1 ? static_cast<int>(key) : 0;
}
