// Digits, letters, blanks and separators in ASCII, the same under every locale of the host.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

namespace AM_STD {

constexpr bool isDigit(char32_t character) {
    return character >= '0' && character <= '9';
}

constexpr bool isLetter(char32_t character) {
    return (character >= 'a' && character <= 'z') || (character >= 'A' && character <= 'Z');
}

// Letter case

constexpr char toUpper(char character) {
    return character >= 'a' && character <= 'z' ? static_cast<char>(character - 'a' + 'A')
                                                : character;
}

constexpr char toLower(char character) {
    return character >= 'A' && character <= 'Z' ? static_cast<char>(character - 'A' + 'a')
                                                : character;
}

inline std::string inUpperCase(std::string text) {
    std::ranges::transform(text, text.begin(), toUpper);
    return text;
}

inline std::string inLowerCase(std::string text) {
    std::ranges::transform(text, text.begin(), toLower);
    return text;
}

constexpr bool equalsIgnoringCase(std::string_view a, std::string_view b) {
    return std::ranges::equal(a, b, {}, toUpper, toUpper);
}

// Blanks

// The text from its first character that is none of the blanks.
constexpr std::string_view skipBlanks(std::string_view text, std::string_view blanks = " \t") {
    return text.substr(std::min(text.find_first_not_of(blanks), text.size()));
}

// Without the blanks at either end.
constexpr std::string_view trim(std::string_view text, std::string_view blanks = " \t\r\n") {
    text = skipBlanks(text, blanks);
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// Also without form feeds and vertical tabs.
constexpr std::string_view trimWhiteSpace(std::string_view text) {
    return trim(text, " \t\n\v\f\r");
}

// Lists

// What stands before the first of the separators. The list goes on behind that.
constexpr std::string_view takePart(std::string_view& list, std::string_view separators) {
    const std::string_view part = list.substr(0, list.find_first_of(separators));
    list.remove_prefix(std::min(part.size() + 1, list.size()));
    return part;
}

constexpr bool listsPart(std::string_view list, std::string_view separators,
                         std::string_view part) {
    while (!list.empty()) {
        if (takePart(list, separators) == part)
            return true;
    }
    return false;
}

}  // namespace AM_STD
