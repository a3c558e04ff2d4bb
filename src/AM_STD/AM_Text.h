// Formatted print, scanner, line reader and the escaping of preset texts.
#pragma once

#include "AM_STD/AM_Format.h"

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <utility>

namespace AM_STD {

// Writes at most capacity - 1 characters and a terminating zero; returns the count of characters
// written. AM_Format.h lists the conversions. Safe on the audio thread.
std::size_t sprintv(char* target, std::size_t capacity, std::string_view format,
                    Arguments arguments);

template <std::size_t Capacity, typename... Args>
std::size_t sprintf(char (&target)[Capacity], std::string_view format, const Args&... args) {
    const Argument list[] = {Argument(args)..., Argument(0)};
    return sprintv(target, Capacity, format, {list, sizeof...(Args)});
}
template <typename... Args>
std::size_t sprintf(char* target, std::size_t capacity, std::string_view format,
                    const Args&... args) {
    const Argument list[] = {Argument(args)..., Argument(0)};
    return sprintv(target, capacity, format, {list, sizeof...(Args)});
}

// The same text as a string of its own.
std::string printText(std::string_view format, Arguments arguments);
template <typename... Args>
std::string toText(std::string_view format, const Args&... args) {
    const Argument list[] = {Argument(args)..., Argument(0)};
    return printText(format, {list, sizeof...(Args)});
}

// Where one conversion of SScanf stores its value. A conversion of another kind than its target
// stores nothing, and a text is cut to its target's capacity.
class ScanTarget {
public:
    enum class Kind : std::uint8_t { none, integer, word, real, character, text, string };

    ScanTarget(std::nullptr_t) {}
    ScanTarget(std::int32_t* target) : target_(target), kind_(Kind::integer) { dropNull(); }
    ScanTarget(std::uint32_t* target) : target_(target), kind_(Kind::word) { dropNull(); }
    ScanTarget(float* target) : target_(target), kind_(Kind::real) { dropNull(); }
    ScanTarget(std::string* target) : target_(target), kind_(Kind::string) { dropNull(); }
    template <std::size_t Capacity>
    ScanTarget(char (&target)[Capacity])
        : target_(target), capacity_(Capacity), kind_(Kind::text) {}
    ScanTarget(char* target, std::size_t capacity)
        : target_(target), capacity_(capacity), kind_(Kind::text) {
        dropNull();
    }
    // One character, for %c.
    static ScanTarget character(char* target) {
        ScanTarget result(target, 1);
        if (target)
            result.kind_ = Kind::character;
        return result;
    }

    Kind kind() const { return kind_; }
    void* address() const { return target_; }
    std::size_t capacity() const { return capacity_; }

private:
    void dropNull() {
        if (!target_)
            kind_ = Kind::none;
    }

    void* target_ = nullptr;
    std::size_t capacity_ = 0;
    Kind kind_ = Kind::none;
};

// Reads values by a format of %d %u %x %X %f %c %s; returns how many conversions had a target. A
// literal character of the format skips one character of the text without comparing the two; blanks
// before a conversion are skipped; %s ends at the character that follows it in the format. A value
// that can't be read leaves its target unchanged.
int scanText(std::string_view text, std::string_view format, std::span<const ScanTarget> targets);
template <typename... Targets>
int SScanf(std::string_view text, std::string_view format, Targets&&... targets) {
    const ScanTarget list[] = {ScanTarget(std::forward<Targets>(targets))..., ScanTarget(nullptr)};
    return scanText(text, format, {list, sizeof...(Targets)});
}

// Reads one decimal number with '.' or ',' at the start of the text; returns the count of
// characters it took. The target becomes 0 when there is no number.
int scanFloat(std::string_view text, float& target);
// The same behind leading blanks; 0 also for a number that is too large.
float readFiniteNumber(std::string_view text);

// A place in a text that is read line by line.
struct TextCursor {
    std::string_view text;
    std::size_t position = 0;
    std::int32_t line = 0;       // lines returned so far, and those inside block comments
    bool stripComments = false;  // skip leading blanks and tabs, and comments
};

// Copies the next line into the buffer, at most capacity - 1 characters of it, and ends it with a
// zero. Returns the count of copied characters plus 1, and 0 at the end of the text. A line ends at
// a line feed or a carriage return, so a pair of both gives an empty line in between.
std::size_t getNextLine(TextCursor& cursor, char* buffer, std::size_t capacity);
template <std::size_t Capacity>
std::size_t getNextLine(TextCursor& cursor, char (&buffer)[Capacity]) {
    return getNextLine(cursor, buffer, Capacity);
}

// Writes tab, line feed, carriage return, quotes and backslash as a backslash and a character.
std::string escapeString(std::string_view text);

// The reverse. An escaped line end of either kind becomes carriage return and line feed, a pair of
// both gives one; a backslash before any other character stays with that character.
std::string unescapeString(std::string_view text);
char* unescapeInPlace(char* text);

}  // namespace AM_STD
