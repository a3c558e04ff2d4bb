// Reads values back out of a text by a format.
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace AM_STD {

namespace {

// Walks a format and a text side by side and stores the values it meets. scanText drops characters
// from the front of both; at a conversion it takes the next target and passes the text by
// reference to scanValue, whose number and word readers cut off what they consumed, so that the
// next step goes on behind it. A number or word is passed over even when its target is of another
// kind and stores nothing. scanFloat also works on its own and reports how far it read.
int hexadecimalDigit(char character) {
    if (isDigit(character))
        return character - '0';
    if (character >= 'a' && character <= 'f')
        return character - 'a' + 10;
    if (character >= 'A' && character <= 'F')
        return character - 'A' + 10;
    return -1;
}

void store(const ScanTarget& target, std::uint32_t value) {
    if (target.kind() == ScanTarget::Kind::integer || target.kind() == ScanTarget::Kind::word)
        std::memcpy(target.address(), &value, sizeof(value));
}

void scanDecimal(std::string_view& text, bool mayBeNegative, const ScanTarget& target) {
    const std::size_t start = text.size();
    const bool isNegative = mayBeNegative && text.starts_with('-');
    if (isNegative)
        text.remove_prefix(1);
    std::uint32_t value = 0;
    // Too many digits wrap around without a message: 4294967297 gives 1.
    for (; !text.empty() && isDigit(text[0]); text.remove_prefix(1))
        value = value * 10 + static_cast<std::uint32_t>(text[0] - '0');
    // For "-5" this is 0 - 5, which wraps to 4294967291; copied as bits into a signed target it
    // reads -5.
    if (text.size() != start)
        store(target, isNegative ? 0 - value : value);
}

void scanHexadecimal(std::string_view& text, const ScanTarget& target) {
    const std::size_t start = text.size();
    std::uint32_t value = 0;
    // Reads "1F" as 1 << 4 | 15 = 31; past eight digits the leading ones are shifted out. A prefix
    // such as "0x" isn't known: reading stops at the x.
    for (; !text.empty() && hexadecimalDigit(text[0]) >= 0; text.remove_prefix(1))
        value = value << 4 | static_cast<std::uint32_t>(hexadecimalDigit(text[0]));
    if (text.size() != start)
        store(target, value);
}

// Reads up to the character that follows the conversion in the format, or to the end of the text.
void scanWord(std::string_view& text, std::string_view formatAfter, const ScanTarget& target) {
    // With "%s,%d" and "abc,5" the word is "abc", and the comma stays for the format's own comma
    // to skip. If that character doesn't occur, find gives npos and the rest of the text is the
    // word.
    const std::size_t length =
        formatAfter.empty() ? text.size() : std::min(text.find(formatAfter[0]), text.size());
    const std::string_view word = text.substr(0, length);
    text.remove_prefix(length);
    if (target.kind() == ScanTarget::Kind::string) {
        *static_cast<std::string*>(target.address()) = word;
    } else if (target.kind() == ScanTarget::Kind::text && target.capacity() > 0) {
        char* buffer = static_cast<char*>(target.address());
        const std::size_t count = std::min(word.size(), target.capacity() - 1);
        std::memmove(buffer, word.data(), count);  // the target may lie in the scanned text
        buffer[count] = '\0';
    }
}

void scanValue(std::string_view& text, char conversion, std::string_view formatAfter,
               const ScanTarget& target) {
    switch (conversion) {
        case 'd':
            scanDecimal(text, true, target);
            break;
        case 'u':
            scanDecimal(text, false, target);
            break;
        case 'x':
        case 'X':
            scanHexadecimal(text, target);
            break;
        case 'f': {
            float value = 0.0f;
            text.remove_prefix(static_cast<std::size_t>(scanFloat(text, value)));
            if (target.kind() == ScanTarget::Kind::real)
                *static_cast<float*>(target.address()) = value;
            break;
        }
        case 'c':
            if (target.kind() == ScanTarget::Kind::character && !text.empty())
                *static_cast<char*>(target.address()) = text[0];
            break;
        case 's':
            scanWord(text, formatAfter, target);
            break;
        default:
            // Only 'S' gets here, since scanText lets no other unhandled letter through. The null
            // target makes scanWord pass over the word without storing it.
            trace("percent-S not supported in SScanf!");
            scanWord(text, formatAfter, nullptr);
            break;
    }
}

}  // namespace

int scanText(std::string_view text, std::string_view format, std::span<const ScanTarget> targets) {
    format = skipBlanks(format);
    text = skipBlanks(text);
    int found = 0;
    while (!format.empty() && !text.empty()) {
        if (format[0] != '%') {
            format.remove_prefix(1);
            text.remove_prefix(1);
            continue;
        }
        if (format.size() < 2)
            return found;
        const char conversion = format[1];
        format.remove_prefix(2);
        text = skipBlanks(text);
        // An unknown conversion, "%%" among them, is dropped without using up a target or any text
        // behind the blanks.
        if (std::string_view("duxXfcsS").find(conversion) == std::string_view::npos)
            continue;
        if (targets.empty())
            return found;
        const ScanTarget target = targets[0];
        targets = targets.subspan(1);
        // A null target uses up its place in the list, but isn't counted and leaves the text where
        // it is.
        if (target.kind() == ScanTarget::Kind::none)
            continue;
        ++found;
        scanValue(text, conversion, format, target);
    }
    return found;
}

int scanFloat(std::string_view text, float& target) {
    std::size_t position = 0;
    const auto digitAt = [&text](std::size_t index) {
        return index < text.size() && isDigit(text[index]);
    };
    const bool isNegative = text.starts_with('-');
    if (isNegative)
        ++position;
    double value = 0.0;
    for (; digitAt(position); ++position)
        value = value * 10.0 + (text[position] - '0');

    // An exponent counts only behind two characters or more, and not behind a fraction of zeros.
    std::size_t exponentPosition = position;
    if (position < text.size() && (text[position] == '.' || text[position] == ',')) {
        const std::size_t firstDigit = ++position;
        double digits = 0.0;
        double scale = 1.0;
        for (; digitAt(position); ++position) {
            if (scale >= 1e20)  // further digits change no float
                continue;
            digits = digits * 10.0 + (text[position] - '0');
            scale *= 10.0;
        }
        value += digits / scale;
        exponentPosition = digits == 0.0 && position > firstDigit ? firstDigit : position;
    }
    // "1.5e3" gives 1500 and "10e2" 1000, but "1e5" ends after the 1 and "1.0e3" after "1.0",
    // since exponentPosition then points back at the fraction's first digit.
    if (exponentPosition == position && position > 1 && position < text.size() &&
        (text[position] == 'e' || text[position] == 'E')) {
        ++position;
        const bool isNegativeExponent = position < text.size() && text[position] == '-';
        if (isNegativeExponent)
            ++position;
        int exponent = 0;
        for (; digitAt(position); ++position)
            exponent = std::min(exponent * 10 + (text[position] - '0'), 9999);
        // Zero is left alone because a large exponent makes the power infinite, and 0 times
        // infinity would be NaN.
        if (value != 0.0)
            value *= std::pow(10.0, isNegativeExponent ? -exponent : exponent);
    }
    target = static_cast<float>(isNegative ? -value : value);
    return static_cast<int>(position);
}

float readFiniteNumber(std::string_view text) {
    float number = 0.0f;
    scanFloat(skipBlanks(text), number);
    // "10e400" has become infinity by here and turns into 0.
    return std::isfinite(number) ? number : 0.0f;
}

}  // namespace AM_STD
