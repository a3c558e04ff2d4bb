// UTF-8: decoding, encoding, legacy code pages, and cutting between whole characters.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"

#include <cstdlib>
#include <iterator>
#include <memory>
#include <utf8.h>
#include <utf8proc.h>

namespace AM_STD {

namespace {

// Bytes 0x80 to 0xFF.
constexpr char16_t macRomanCharacters[128] = {
    0x00C4, 0x00C5, 0x00C7, 0x00C9, 0x00D1, 0x00D6, 0x00DC, 0x00E1, 0x00E0, 0x00E2, 0x00E4, 0x00E3,
    0x00E5, 0x00E7, 0x00E9, 0x00E8, 0x00EA, 0x00EB, 0x00ED, 0x00EC, 0x00EE, 0x00EF, 0x00F1, 0x00F3,
    0x00F2, 0x00F4, 0x00F6, 0x00F5, 0x00FA, 0x00F9, 0x00FB, 0x00FC, 0x2020, 0x00B0, 0x00A2, 0x00A3,
    0x00A7, 0x2022, 0x00B6, 0x00DF, 0x00AE, 0x00A9, 0x2122, 0x00B4, 0x00A8, 0x2260, 0x00C6, 0x00D8,
    0x221E, 0x00B1, 0x2264, 0x2265, 0x00A5, 0x00B5, 0x2202, 0x2211, 0x220F, 0x03C0, 0x222B, 0x00AA,
    0x00BA, 0x03A9, 0x00E6, 0x00F8, 0x00BF, 0x00A1, 0x00AC, 0x221A, 0x0192, 0x2248, 0x2206, 0x00AB,
    0x00BB, 0x2026, 0x00A0, 0x00C0, 0x00C3, 0x00D5, 0x0152, 0x0153, 0x2013, 0x2014, 0x201C, 0x201D,
    0x2018, 0x2019, 0x00F7, 0x25CA, 0x00FF, 0x0178, 0x2044, 0x20AC, 0x2039, 0x203A, 0xFB01, 0xFB02,
    0x2021, 0x00B7, 0x201A, 0x201E, 0x2030, 0x00C2, 0x00CA, 0x00C1, 0x00CB, 0x00C8, 0x00CD, 0x00CE,
    0x00CF, 0x00CC, 0x00D3, 0x00D4, 0xF8FF, 0x00D2, 0x00DA, 0x00DB, 0x00D9, 0x0131, 0x02C6, 0x02DC,
    0x00AF, 0x02D8, 0x02D9, 0x02DA, 0x00B8, 0x02DD, 0x02DB, 0x02C7};

// Bytes 0x80 to 0x9F; those above stand for themselves. Of the five undefined ones, four are read
// as blanks and one is left out.
constexpr char16_t windows1252Characters[32] = {
    0x20AC, ' ',    0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
    0x2039, 0x0152, 0,      0x017D, ' ',    ' ',    0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
    0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, ' ',    0x017E, 0x0178};

// Returns the whole clusters that together stay below the limit, so a result is at most byteLimit
// - 1 bytes long. For "e", U+0301 and "x", a limit of 4 keeps the first 3 bytes, while a limit of
// 3 keeps nothing. Malformed text makes utf8::next throw.
std::string truncate(std::string_view text, std::size_t byteLimit) {
    std::size_t kept = 0;  // bytes of whole clusters
    auto position = text.begin();
    utf8proc_int32_t state = 0;
    while (position != text.end()) {
        const auto character = static_cast<utf8proc_int32_t>(utf8::next(position, text.end()));
        const auto length = static_cast<std::size_t>(position - text.begin());
        // The end is tested first because peek_next throws when nothing follows. The state carries
        // over from pair to pair, as some breaks, such as those between flags, depend on more than
        // two neighbours.
        const bool clusterEnds =
            position == text.end() ||
            utf8proc_grapheme_break_stateful(
                character, static_cast<utf8proc_int32_t>(utf8::peek_next(position, text.end())),
                &state);
        if (!clusterEnds)
            continue;
        if (length >= byteLimit)
            break;
        kept = length;
    }
    return std::string(text.substr(0, kept));
}

}  // namespace

DecodedCharacter decodeUTF8Char(std::string_view text) {
    const auto byteAt = [&text](std::size_t index) {
        return static_cast<unsigned char>(text[index]);
    };
    // The length is 1 here although no byte was taken, so a caller must test for the end itself.
    if (text.empty())
        return {0, 1};
    const unsigned char lead = byteAt(0);
    if (lead < 0x80)
        return {lead, 1};
    if (lead < 0xC0 || lead >= 0xF8) {
        trace("not a UTF-8 character");
        return {lead, 1};
    }
    const int length = lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
    // The lead byte's length bits are masked off: two bytes leave 0x1F, three 0x0F, four 0x07. C3
    // A9 starts with 3, and 3 << 6 | 0x29 gives 0xE9.
    char32_t codePoint = lead & (0x7F >> length);
    bool isValid = true;
    int used = 1;
    // Stops at the end of the text but not at a wrong byte, which is still counted as taken: C3 41
    // uses up both bytes.
    for (; used < length && static_cast<std::size_t>(used) < text.size(); ++used) {
        isValid = isValid && (byteAt(used) & 0xC0) == 0x80;
        codePoint = codePoint << 6 | (byteAt(used) & 0x3F);
    }
    const bool isSurrogate = codePoint >= 0xD800 && codePoint <= 0xDFFF;
    // A bad sequence is only traced. The code point returned may be a surrogate or lie beyond
    // 0x10FFFF, and appendUTF8 throws for either.
    if (!isValid || used < length || isSurrogate || codePoint > 0x10FFFF)
        trace("not a UTF-8 string");
    return {codePoint, used};
}

void appendUTF8(char32_t codePoint, std::string& text) {
    // Dropping 0 is what lets a 0 in the table for Windows-1252 leave out its byte.
    if (codePoint != 0)
        utf8::append(codePoint, std::back_inserter(text));
}

std::string convertToUTF8(std::string_view text, CodePage codePage) {
    // Text said to be UTF-8 already is passed on without a check.
    if (codePage != CodePage::macRoman && codePage != CodePage::windows1252)
        return std::string(text);
    std::string result;
    result.reserve(text.size());
    for (const char character : text) {
        const auto byte = static_cast<unsigned char>(character);
        if (byte < 0x80)
            result += character;
        else if (codePage == CodePage::macRoman)
            appendUTF8(macRomanCharacters[byte - 0x80], result);
        else
            appendUTF8(byte < 0xA0 ? windows1252Characters[byte - 0x80] : byte, result);
    }
    return result;
}

std::string wideToUTF8(std::wstring_view text) {
    std::string result;
    for (const wchar_t character : text) {
        const auto codePoint = static_cast<char32_t>(character);
        // utf8::append would throw for these values, so they are left out without a trace. Each
        // wchar_t is taken as a whole code point; surrogate pairs aren't joined. Zeros vanish too,
        // in appendUTF8.
        if (codePoint <= 0x10FFFF && (codePoint < 0xD800 || codePoint > 0xDFFF))
            appendUTF8(codePoint, result);
    }
    return result;
}

std::wstring utf8ToWideText(std::string_view text) {
    std::wstring result;
    const auto* bytes = reinterpret_cast<const utf8proc_uint8_t*>(text.data());
    auto size = static_cast<utf8proc_ssize_t>(text.size());
    while (size > 0) {
        utf8proc_int32_t character = 0;
        const utf8proc_ssize_t length = utf8proc_iterate(bytes, size, &character);
        // A zero byte is a valid character here and is kept, whereas wideToUTF8 drops it on the
        // way back.
        if (length > 0)
            result += static_cast<wchar_t>(character);
        const utf8proc_ssize_t used = length > 0 ? length : 1;  // a malformed byte is left out
        bytes += used;
        size -= used;
    }
    return result;
}

std::string truncateToGraphemes(std::string_view text, std::size_t byteLimit) {
    utf8proc_uint8_t* normalised = nullptr;
    const utf8proc_ssize_t length =
        utf8proc_map(reinterpret_cast<const utf8proc_uint8_t*>(text.data()),
                     static_cast<utf8proc_ssize_t>(text.size()), &normalised,
                     static_cast<utf8proc_option_t>(UTF8PROC_STABLE | UTF8PROC_DECOMPOSE));
    // utf8proc_map allocates with malloc, so the buffer has to go back through free. Taking
    // ownership before the length is tested covers every return.
    const std::unique_ptr<utf8proc_uint8_t, decltype(&std::free)> owner(normalised, &std::free);
    if (length < 0)
        return {};
    // The limit applies to the decomposed text, which can be longer than the original: "é" grows
    // from 2 bytes to 3 and needs a limit of at least 4.
    return truncate({reinterpret_cast<const char*>(normalised), static_cast<std::size_t>(length)},
                    byteLimit);
}

std::string truncateToGraphemesRaw(std::string_view text) {
    // truncate stays below its limit, so 31 allows 30 bytes.
    constexpr std::size_t nameFieldLimit = 31;
    return truncate(text, nameFieldLimit);
}

}  // namespace AM_STD
