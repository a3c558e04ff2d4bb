// Wide text, UTF-8, lists of texts, and the rules for file names.
#pragma once

#include "AM_STD/AM_Characters.h"

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// An owned wide text, as callers outside the library hand it over. trace("%S", string) prints it.
class AM_String {
public:
    AM_String() = default;
    explicit AM_String(std::wstring_view text) : text_(text) {}
    virtual ~AM_String() = default;

    // Replaces the text with the given UTF-8 text.
    void set(std::string_view text);
    // A null source fails the assertion "parameter error".
    void append(const wchar_t* text, std::size_t count);

    // "AM_String:" and the first 32 bytes of the text as UTF-8.
    virtual std::string describe() const;

    const wchar_t* data() const { return text_.c_str(); }
    operator std::wstring_view() const { return text_; }

private:
    std::wstring text_;
};

namespace AM_STD {

// UTF-8

struct DecodedCharacter {
    char32_t codePoint;
    int length;  // bytes taken, at least 1
};
// The character at the start of a text that isn't empty. Malformed sequences are traced and decoded
// as far as they go.
DecodedCharacter decodeUTF8Char(std::string_view text);

// Appends the UTF-8 form; code point 0 appends nothing. Throws utf8::invalid_code_point for
// surrogates and for what lies beyond 0x10FFFF.
void appendUTF8(char32_t codePoint, std::string& text);

enum class CodePage : int { unchanged = 0, macRoman = 1, windows1252 = 2, utf8 = 3 };
std::string convertToUTF8(std::string_view text, CodePage codePage);

std::string wideToUTF8(std::wstring_view text);
std::wstring utf8ToWideText(std::string_view text);

// The start of the text, at most so many bytes, without half a character at its end.
std::string_view cutAtCharacter(std::string_view text, std::size_t length);

// Fills a field of fixed size with as many whole characters as fit and the zero behind them.
void copyText(std::string_view text, char* field, std::size_t size);
template <std::size_t size>
void copyText(std::string_view text, char (&field)[size]) {
    copyText(text, field, size);
}

// Whole grapheme clusters from the start of the text, in normalisation form D, fewer bytes than the
// limit. Empty when the text can't be normalised.
std::string truncateToGraphemes(std::string_view text, std::size_t byteLimit);
// The same without normalisation, at most 30 bytes: what fits a name field. Throws utf8::exception
// for malformed text.
std::string truncateToGraphemesRaw(std::string_view text);

// Texts

// Cuts off the first extension of the comma-separated list that the name ends with (letter case
// counts); true when one did.
bool stripExtension(std::string& name, std::string_view extensions);
inline constexpr std::string_view presetExtensions = "qpf,aupreset,vstpreset,fxp,fxb,nksf,nksfx";
inline constexpr std::string_view bankExtensions = "vstpreset,fxp,fxb,qpf";

// The index of the first occurrence, -1 when there is none or the needle is empty.
std::int32_t findSubstring(std::string_view needle, std::string_view text);

std::vector<std::string> trimAll(const std::vector<std::string>& texts, bool dropEmpty);

// Splits at every separator that no odd run of backslashes precedes; empty parts are left out and
// backslashes stay.
std::vector<std::string> splitEscaped(std::string_view text, char separator);

// Fits a text into n characters: its start, "..." and its end, or just its start when n is below 8.
std::string abbreviateMiddle(std::string_view text, int n);

// File names

bool isValidFileName(std::string_view name);
// True for one element of a path: a valid name that isn't empty, "." or "..". Names that come from
// files and archives pass this before they enter a path.
bool isPlainFileName(std::string_view name);
// Every forbidden character becomes a blank.
std::string sanitizeFileName(std::string_view name);

// folder / (name + extension), with a dot put in where the extension lacks it.
std::filesystem::path makeFilePath(const std::filesystem::path& folder, std::string_view name,
                                   std::string_view extension);

inline constexpr std::size_t anyNameLength = static_cast<std::size_t>(-1);
// The first free path of a name that is counted up: "Bass" gives "Bass 2", "Pad 007" gives "Pad
// 008" when it is taken. The file name stays shorter than the maximum length.
std::filesystem::path incrementNameCount(const std::filesystem::path& folder, std::string_view name,
                                         std::size_t maximumLength, std::string_view extension);

// The first of the name and generator(1), generator(2), ... that doesn't exist in the folder.
// Nothing after 10,000 tries or any error, which is traced.
std::optional<std::filesystem::path> uniquePath(const std::filesystem::path& folder,
                                                std::string_view name,
                                                const std::function<std::string(int)>& generator);

}  // namespace AM_STD
