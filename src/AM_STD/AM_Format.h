// The framework's format dialect: arguments, conversions and number texts that trace and text
// functions share. Nothing here allocates, locks or throws, so the audio thread may format.
//
//   %d %u    signed and unsigned decimal        %s  text ("NULL" for a null pointer)
//   %x %X    hexadecimal                        %S  wide text (AM_String)
//   %c       one character                      %M %m  note name and octave, 60 is C5
//   %f %.Nf  2 or N decimals                    %v  four floats (trace only)     %%  a percent sign
//
// There are no widths, flags or length modifiers.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

namespace AM_STD {

// One argument, tagged with its kind so that a conversion never reads what isn't there. It refers
// to texts without copying them.
class Argument {
public:
    enum class Kind : std::uint8_t { integer, real, text, wideText, vector };

    template <typename T>
    requires(std::integral<T> || std::is_enum_v<T>) constexpr Argument(T value)
        : integer_(static_cast<std::int64_t>(value)),
          kind_(Kind::integer),
          isWide_(sizeof(T) > 4) {}
    template <std::floating_point T>
    constexpr Argument(T value) : real_(static_cast<double>(value)), kind_(Kind::real) {}
    constexpr Argument(std::string_view text) : text_(text), kind_(Kind::text) {}
    constexpr Argument(const std::string& text) : text_(text), kind_(Kind::text) {}
    constexpr Argument(const char* text)
        : text_(text ? std::string_view(text) : std::string_view("NULL")), kind_(Kind::text) {}
    constexpr Argument(std::nullptr_t) : text_("NULL"), kind_(Kind::text) {}
    Argument(const std::filesystem::path& path) : text_(path.native()), kind_(Kind::text) {}
    constexpr Argument(std::wstring_view text) : wideText_(text), kind_(Kind::wideText) {}
    // Four floats for %v.
    constexpr Argument(const float* values) : vector_(values), kind_(Kind::vector) {}

    Kind kind() const { return kind_; }
    // Each accessor converts between integer and real; any other mismatch gives 0 or an empty text.
    // Integers of up to 32 bits are read as 32 bits with or without a sign, whatever they were.
    std::int64_t integer() const;
    std::uint64_t unsignedInteger() const;
    double real() const;
    std::string_view text() const { return kind_ == Kind::text ? text_ : std::string_view(); }
    std::wstring_view wideText() const {
        return kind_ == Kind::wideText ? wideText_ : std::wstring_view();
    }
    const float* vector() const { return kind_ == Kind::vector ? vector_ : nullptr; }

private:
    union {
        std::int64_t integer_;
        double real_;
        std::string_view text_;
        std::wstring_view wideText_;
        const float* vector_;
    };
    Kind kind_;
    bool isWide_ = false;
};

using Arguments = std::span<const Argument>;

// The text of one number, held by value.
class NumberText {
public:
    static constexpr std::size_t capacity = 64;
    std::string_view view() const { return {characters_, length_}; }
    operator std::string_view() const { return view(); }
    void append(char character) {
        if (length_ < capacity)
            characters_[length_++] = character;
    }
    char* begin() { return characters_; }
    char* end() { return characters_ + length_; }

private:
    char characters_[capacity];
    std::size_t length_ = 0;
};

// Decimal numbers, padded with zeros on the left to the given count of digits.
NumberText ItoA(std::int64_t value, int minimumDigits = 0);
NumberText UtoA(std::uint64_t value, int minimumDigits = 0);

// A decimal fraction. A tie rounds to the even digit, 0 decimals cut the fraction off, and a
// magnitude above 2147483647 gives "beyond".
NumberText FtoA(double value, int decimals);

enum class FormatDialect {
    trace,  // infinities and NaNs are named and reported, %v is known
    print,  // the plain number text
};

// Receives the formatted text piece by piece, each piece as soon as it is known.
class FormatSink {
public:
    virtual void write(std::string_view piece) = 0;

protected:
    ~FormatSink() = default;
};

// Expands the conversions. One without an argument left writes "Error in getNextInt" (getNextPtr,
// getNextDouble) in its place.
void format(FormatSink& sink, FormatDialect dialect, std::string_view pattern, Arguments arguments);

}  // namespace AM_STD
