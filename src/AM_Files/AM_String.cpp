// Wide text, lists of texts and file names.
#include "AM_Files/AM_String.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_Format.h"
#include "AM_STD/AM_TraceFormat.h"

#include <algorithm>
#include <charconv>

void AM_String::set(std::string_view text) {
    text_ = AM_STD::utf8ToWideText(text);
}

// Takes exactly count characters and looks for no terminating zero. The pointer must not be null
// even when the count is 0.
void AM_String::append(const wchar_t* text, std::size_t count) {
    AM_STD::require(text != nullptr, "parameter error");
    text_.append(text, count);
}

std::string AM_String::describe() const {
    return "AM_String:" + std::string(AM_STD::cutAtCharacter(AM_STD::wideToUTF8(text_), 32));
}

namespace AM_STD {

namespace fs = std::filesystem;

std::string_view cutAtCharacter(std::string_view text, std::size_t length) {
    if (text.size() <= length)
        return text;
    // text[length] is the first byte to be dropped. While it is a continuation byte, the cut would
    // split a character, so it moves back: "aé" is 61 C3 A9, and a length of 2 becomes 1, leaving
    // "a".
    while (length > 0 && (static_cast<unsigned char>(text[length]) & 0xC0) == 0x80)
        --length;
    return text.substr(0, length);
}

void copyText(std::string_view text, char* field, std::size_t size) {
    // Without room for the zero nothing is written; size - 1 would wrap around.
    if (size == 0)
        return;
    text = cutAtCharacter(text, size - 1);
    std::copy_n(text.data(), text.size(), field);
    field[text.size()] = '\0';
}

bool stripExtension(std::string& name, std::string_view extensions) {
    while (!extensions.empty()) {
        const std::string_view extension = takePart(extensions, ",");
        // The name must be longer than the extension, or the index of the dot would wrap around.
        // For "Lead.fxp" and "fxp" the dot is looked for at 8 - 3 - 1 = 4, and the name is cut
        // there.
        if (name.size() > extension.size() && name.ends_with(extension) &&
            name[name.size() - extension.size() - 1] == '.') {
            name.resize(name.size() - extension.size() - 1);
            return true;
        }
    }
    return false;
}

std::int32_t findSubstring(std::string_view needle, std::string_view text) {
    // find() would report an empty needle at index 0, so that case is taken out first.
    const std::size_t position = needle.empty() ? text.npos : text.find(needle);
    return position == text.npos ? -1 : static_cast<std::int32_t>(position);
}

std::vector<std::string> trimAll(const std::vector<std::string>& texts, bool dropEmpty) {
    std::vector<std::string> result;
    for (const std::string& text : texts) {
        const std::string_view trimmed = trim(text);
        if (!trimmed.empty() || !dropEmpty)
            result.emplace_back(trimmed);
    }
    return result;
}

std::vector<std::string> splitEscaped(std::string_view text, char separator) {
    std::vector<std::string> parts;
    std::string part;
    bool isEscaped = false;
    for (const char character : text) {
        // An escaped separator falls through and becomes part of the text. "a\,b,c" gives "a\,b"
        // and "c".
        if (character == separator && !isEscaped) {
            if (!part.empty())
                parts.push_back(std::move(part));
            part.clear();
            continue;
        }
        part += character;
        // A backslash that is itself escaped doesn't escape what follows, so a separator behind
        // two backslashes splits.
        isEscaped = character == '\\' && !isEscaped;
    }
    if (!part.empty())
        parts.push_back(std::move(part));
    return parts;
}

std::string abbreviateMiddle(std::string_view text, int n) {
    if (n < 1)
        return {};
    const auto length = static_cast<std::size_t>(n);
    if (text.size() <= length)
        return std::string(text);
    if (length < 8)
        return std::string(cutAtCharacter(text, length));
    // Here n counts bytes. The start gets half of them, and the end gets the other half less the
    // three dots: 11 is shared out as 5 + 3 + 3. From 8 on, the end keeps at least one byte.
    std::size_t endStart = text.size() - (length / 2 + length % 2 - 3);
    // The end moves forward to a whole character and the start is cut backward, so the result may
    // be shorter than n but not longer.
    while (endStart < text.size() && (static_cast<unsigned char>(text[endStart]) & 0xC0) == 0x80)
        ++endStart;
    return std::string(cutAtCharacter(text, length / 2)) + "..." +
           std::string(text.substr(endStart));
}

namespace {

constexpr std::string_view forbiddenCharacters = "\"%*/:<=>?\\|";

// A name such as "Pad 007": its text, the number it is counted up from, and the digits to keep.
struct CountedName {
    std::string base;
    std::uint64_t number = 2;
    int digits = 0;
};

// "Pad 007" gives "Pad ", 7 and 3 digits; "Pad 12" gives 12 and 0 digits, as there are no zeros to
// keep. "Bass" has no number and becomes "Bass " with 2.
CountedName splitCount(std::string_view name) {
    const std::size_t blank = name.rfind(' ');
    if (blank != name.npos) {
        const std::string_view count = name.substr(blank + 1);
        const std::string base(name.substr(0, blank + 1));
        if (count.empty())
            return {base};
        if (count.find_first_not_of("0123456789") == count.npos) {
            std::uint32_t number = 0;
            const auto [end, error] =
                std::from_chars(count.data(), count.data() + count.size(), number);
            if (error == std::errc())
                return {base, number, count[0] == '0' ? static_cast<int>(count.size()) : 0};
            // A number beyond 32 bits is treated as text: the whole name is kept and a new count
            // from 2 is put behind it.
            trace("Can't convert countStr for string '%s':%s", base,
                  std::make_error_code(error).message());
        }
    }
    return {std::string(name) + " "};
}

}  // namespace

bool isValidFileName(std::string_view name) {
    return name.find_first_of(forbiddenCharacters) == name.npos;
}

bool isPlainFileName(std::string_view name) {
    // The forbidden characters include both slashes, so the name can't lead into another folder.
    // The zero byte needs its own test, because system calls would end the name there.
    return !name.empty() && name != "." && name != ".." && isValidFileName(name) &&
           name.find('\0') == name.npos;
}

std::string sanitizeFileName(std::string_view name) {
    std::string result(name);
    // Going byte by byte is enough: the forbidden characters are ASCII, and no byte of a longer
    // UTF-8 character is below 0x80.
    for (char& character : result)
        if (forbiddenCharacters.find(character) != forbiddenCharacters.npos)
            character = ' ';
    return result;
}

fs::path makeFilePath(const fs::path& folder, std::string_view name, std::string_view extension) {
    std::string file(name);
    if (!extension.starts_with('.'))
        file += '.';
    return folder / file.append(extension);
}

fs::path incrementNameCount(const fs::path& folder, std::string_view name,
                            std::size_t maximumLength, std::string_view extension) {
    CountedName counted = splitCount(name);
    for (;; ++counted.number) {
        // The extension is appended as given, so unlike in makeFilePath the caller has to supply
        // its dot.
        const std::string ending =
            std::string(UtoA(counted.number, counted.digits).view()).append(extension);
        const std::size_t length = counted.base.size() + ending.size();
        if (length >= maximumLength) {
            // Cuts the text, never the count or the extension. With a maximum of 10, "Long Name "
            // and "2.fxp" have 15 bytes; 6 are cut and "Long2.fxp" has 9. The limit to the size of
            // the text keeps the subtraction below from wrapping around.
            const std::size_t excess = std::min(length - maximumLength + 1, counted.base.size());
            counted.base = std::string(cutAtCharacter(counted.base, counted.base.size() - excess));
        }
        fs::path candidate = folder / (counted.base + ending);
        if (!AM_FilesystemSupport::isPresent(candidate))
            return candidate;
    }
}

std::optional<fs::path> uniquePath(const fs::path& folder, std::string_view name,
                                   const std::function<std::string(int)>& generator) {
    constexpr int mostTries = 10'000;
    try {
        fs::path candidate = folder / name;
        for (int number = 1; AM_FilesystemSupport::isPresent(candidate); ++number) {
            // Ends the search when the generator keeps giving names that are taken. The exception
            // doesn't leave the function; like one thrown by the generator, it is traced below and
            // becomes an empty result.
            if (number == mostTries - 1)
                throw std::overflow_error(fmt::format("too many files '{}'", candidate.string()));
            candidate = folder / generator(number);
        }
        return candidate;
    } catch (const std::exception& error) {
        traceFormat("ERROR[AM_STD::uniquePath({},{})]: {}", folder, name, error.what());
        return std::nullopt;
    }
}

}  // namespace AM_STD
