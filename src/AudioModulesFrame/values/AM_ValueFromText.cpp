// Reads value texts by unit, the reverse of the converters.
#include "AudioModulesFrame/values/AM_ValueFromText.h"

#include "AM_STD/AM_Characters.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string>

namespace {

// Takes the number off the front of the text.
std::optional<double> takeNumber(std::string_view& text) {
    text = AM_STD::skipBlanks(text);
    if (text.starts_with('+'))
        text.remove_prefix(1);
    double number = 0.0;
    const auto [end, error] =
        std::from_chars(text.data(), text.data() + text.size(), number, std::chars_format::fixed);
    if (error != std::errc() || !std::isfinite(number))
        return {};
    text = AM_STD::skipBlanks(text.substr(end - text.data()));
    return number;
}

// The right side of "left : right", or a number that stands alone.
std::optional<double> takeRightSide(std::string_view text) {
    const size_t colon = text.find(':');
    if (colon != std::string_view::npos)
        text.remove_prefix(colon + 1);
    return takeNumber(text);
}

// "100 : 50" is 25: each side falls from 100 while the other is at its full level.
std::optional<double> parseBalance(std::string_view text) {
    const std::optional<double> right = takeRightSide(text);
    if (!right || text.find(':') == std::string_view::npos)
        return right;
    if (*right < 100.0)
        return *right / 2.0;
    const std::optional<double> left = takeNumber(text);
    return left ? std::optional(100.0 - *left / 2.0) : std::nullopt;
}

std::optional<double> parseNote(std::string_view text) {
    static constexpr int pitchClasses[] = {9, 11, 0, 2, 4, 5, 7};  // A to G
    std::string_view rest = AM_STD::skipBlanks(text);
    const char letter = rest.empty() ? ' ' : static_cast<char>(rest[0] & ~0x20);
    if (letter < 'A' || letter > 'G')
        return takeNumber(text);
    rest.remove_prefix(1);
    int note = pitchClasses[letter - 'A'];
    if (rest.starts_with('#')) {
        ++note;
        rest.remove_prefix(1);
    }
    const std::optional<double> octave = takeNumber(rest);
    return octave ? std::optional((*octave + 1.0) * 12.0 + note) : std::nullopt;
}

}  // namespace

std::optional<double> AM_parseValue(std::string_view text, UnitType unit) {
    std::string withPoints(text);
    std::replace(withPoints.begin(), withPoints.end(), ',', '.');
    std::string_view rest = withPoints;
    switch (unit) {
        case UnitType::mix:
            return takeRightSide(rest);
        case UnitType::balance:
            return parseBalance(rest);
        case UnitType::note:
            return parseNote(rest);
        default:
            break;
    }
    std::optional<double> number = takeNumber(rest);
    const bool isKilohertz =
        unit == UnitType::hertz && (rest.starts_with('k') || rest.starts_with('K'));
    const bool isSeconds = unit == UnitType::milliseconds && rest.starts_with('s');
    if (number && (isKilohertz || isSeconds))
        *number *= 1000.0;
    return number;
}
