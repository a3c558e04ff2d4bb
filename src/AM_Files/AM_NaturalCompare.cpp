// The order in which people expect names: numbers by value, letter case and accents last.
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_NaturalSortKey.h"
#include "AM_STD/AM_Characters.h"

#include <algorithm>
#include <utf8proc.h>

namespace {

// Reads characters one by one; malformed bytes stand for themselves.
class Utf8Reader {
public:
    explicit Utf8Reader(std::string_view text) : text_(text) {}
    bool atEnd() const { return text_.empty(); }
    // Must not be called at the end, since the first byte is read unchecked. Each call takes at
    // least one byte, so a loop until atEnd() finishes on malformed text too.
    char32_t next() {
        const auto byte = static_cast<unsigned char>(text_[0]);
        utf8proc_int32_t character = byte;
        utf8proc_ssize_t length = 1;
        if (byte >= 0x80) {
            length = utf8proc_iterate(reinterpret_cast<const utf8proc_uint8_t*>(text_.data()),
                                      static_cast<utf8proc_ssize_t>(text_.size()), &character);
            // On an error utf8proc_iterate returns a negative length and has overwritten the
            // character with -1, so the byte is put back: a lone 0xE9 counts as U+00E9.
            if (length < 1) {
                character = byte;
                length = 1;
            }
        }
        text_.remove_prefix(static_cast<std::size_t>(length));
        return static_cast<char32_t>(character);
    }

private:
    std::string_view text_;
};

class WideReader {
public:
    explicit WideReader(std::wstring_view text) : text_(text) {}
    bool atEnd() const { return text_.empty(); }
    char32_t next() {
        const wchar_t character = text_[0];
        text_.remove_prefix(1);
        return static_cast<char32_t>(character);
    }

private:
    std::wstring_view text_;
};

char32_t lowerCase(char32_t character) {
    if (character < 0x80)
        return character >= 'A' && character <= 'Z' ? character + ('a' - 'A') : character;
    return static_cast<char32_t>(utf8proc_tolower(static_cast<utf8proc_int32_t>(character)));
}

// The letter under its accents.
char32_t baseLetter(char32_t character) {
    // Wide text can hold values beyond the Unicode range; they stand for themselves.
    if (character < 0x80 || character > 0x10FFFF)
        return character;
    utf8proc_int32_t parts[8];
    int boundary = 0;
    // The canonical decomposition puts the base letter first: U+00E9 becomes "e" and U+0301, which
    // gives "e". A count above 8 means that the buffer was too small, and the character is then
    // left as it is.
    const utf8proc_ssize_t count = utf8proc_decompose_char(static_cast<utf8proc_int32_t>(character),
                                                           parts, 8, UTF8PROC_DECOMPOSE, &boundary);
    return count > 0 && count <= 8 ? static_cast<char32_t>(parts[0]) : character;
}

int order(char32_t a, char32_t b) {
    return a < b ? -1 : a > b ? 1 : 0;
}

// Compares two runs of digits by value, whatever their length, and leaves the readers behind them.
// Both readers have just given the first digit of their run.
template <typename Reader>
int compareNumbers(Reader& a, Reader& b, char32_t& digitA, char32_t& digitB, bool& hasA,
                   bool& hasB) {
    const auto advance = [](Reader& reader, char32_t& digit, bool& has) {
        has = !reader.atEnd();
        digit = has ? reader.next() : 0;
    };
    // Leading zeros have to go first, because the length of what remains decides below. "007" and
    // "7" come out equal.
    while (hasA && digitA == '0')
        advance(a, digitA, hasA);
    while (hasB && digitB == '0')
        advance(b, digitB, hasB);
    int difference = 0;
    while (hasA && hasB && AM_STD::isDigit(digitA) && AM_STD::isDigit(digitB)) {
        // Only the first differing digit counts, but both runs are still read to the end in step
        // to learn which is longer. No number is ever built, so a run of any length can't
        // overflow.
        if (difference == 0)
            difference = order(digitA, digitB);
        advance(a, digitA, hasA);
        advance(b, digitB, hasB);
    }
    const bool longerA = hasA && AM_STD::isDigit(digitA);
    const bool longerB = hasB && AM_STD::isDigit(digitB);
    // For "2" against "10" the first digits give 1, but the second run still has a digit left, so
    // the result is -1.
    return longerA != longerB ? (longerA ? 1 : -1) : difference;
}

template <typename Reader>
int compare(Reader a, Reader b) {
    // The first difference in accents is only remembered. It decides when the names are otherwise
    // equal: "résumé" comes after "resume", yet before "resume 2".
    int accentDifference = 0;
    bool hasA = !a.atEnd();
    bool hasB = !b.atEnd();
    char32_t characterA = hasA ? a.next() : 0;
    char32_t characterB = hasB ? b.next() : 0;
    while (hasA && hasB) {
        if (AM_STD::isDigit(characterA) && AM_STD::isDigit(characterB)) {
            if (const int difference = compareNumbers(a, b, characterA, characterB, hasA, hasB))
                return difference;
            // compareNumbers has already read the characters behind both runs; reading on below
            // would skip one in each name.
            continue;
        }
        const char32_t lowerA = lowerCase(characterA);
        const char32_t lowerB = lowerCase(characterB);
        if (lowerA != lowerB) {
            if (const int difference = order(baseLetter(lowerA), baseLetter(lowerB)))
                return difference;
            if (accentDifference == 0)
                accentDifference = order(lowerA, lowerB);
        }
        hasA = !a.atEnd();
        hasB = !b.atEnd();
        characterA = hasA ? a.next() : 0;
        characterB = hasB ? b.next() : 0;
    }
    // When one name is the beginning of the other, the shorter comes first. Names that differ only
    // in letter case give 0.
    return hasA != hasB ? (hasA ? 1 : -1) : accentDifference;
}

// UTF-8 keeps the order of the characters.
void appendToSortKey(std::string& key, char32_t character) {
    utf8proc_uint8_t bytes[4];
    const utf8proc_ssize_t length =
        utf8proc_encode_char(static_cast<utf8proc_int32_t>(character), bytes);
    key.append(bytes, bytes + length);
}

}  // namespace

// A number is written as "0", the count of its digits, and those. Accents follow behind a zero
// byte.
std::string naturalSortKey(std::string_view name) {
    constexpr std::string_view digits = "0123456789";
    std::string key;
    // Holds every letter in lower case with its accents, not just the accented ones. The zero byte
    // in front sorts below any further letter or digit, so a longer name is still decided by its
    // base letters.
    std::string accented(1, '\0');
    bool hasAccents = false;
    while (!name.empty()) {
        const std::size_t numberStart = std::min(name.find_first_of(digits), name.size());
        for (Utf8Reader letters(name.substr(0, numberStart)); !letters.atEnd();) {
            const char32_t letter = lowerCase(letters.next());
            const char32_t base = baseLetter(letter);
            appendToSortKey(key, base);
            appendToSortKey(accented, letter);
            hasAccents |= base != letter;
        }
        name.remove_prefix(numberStart);
        std::string_view number = name.substr(0, name.find_first_not_of(digits));
        name.remove_prefix(number.size());
        if (!number.empty()) {
            // A number of zeros only has no other digit to find; the minimum then removes them all
            // and leaves a count of 0.
            number.remove_prefix(std::min(number.find_first_not_of('0'), number.size()));
            // One digit stands for all ten where a number meets another character, as no character
            // lies between "0" and "9" but digits.
            key += '0';
            // The count comes before the digits so that fewer digits sort first: "a2" becomes "a",
            // "0", byte 1, "2", and "a10" becomes "a", "0", byte 2, "10".
            appendToSortKey(key, static_cast<char32_t>(number.size()));
            key += number;
        }
    }
    return hasAccents ? key + accented : key;
}

int naturalCompare(std::string_view a, std::string_view b) {
    return compare(Utf8Reader(a), Utf8Reader(b));
}

int naturalCompare(std::wstring_view a, std::wstring_view b) {
    return compare(WideReader(a), WideReader(b));
}
