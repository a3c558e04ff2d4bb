// Expands the conversions of the framework's format dialect.
#include "AM_STD/AM_Format.h"

#include "AM_STD/AM_NoteNames.h"
#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <cmath>

namespace AM_STD {

// The kind is tested before a union member is read. A narrow integer goes through 32 bits, so an
// unsigned 4294967295 comes back as -1. A real loses its fraction, 2.9 giving 2.
std::int64_t Argument::integer() const {
    if (kind_ == Kind::integer)
        return isWide_ ? integer_ : static_cast<std::int32_t>(integer_);
    // Just below 2^63, about 9.22e18, since casting a larger double to int64 is undefined. A NaN
    // fails the comparison and gives 0 as well.
    constexpr double limit = 9.2e18;
    return kind_ == Kind::real && std::abs(real_) < limit ? static_cast<std::int64_t>(real_) : 0;
}

// Cutting narrow integers to 32 bits keeps the sign extension out: an int of -1 gives 4294967295,
// while a 64-bit -1 gives 18446744073709551615.
std::uint64_t Argument::unsignedInteger() const {
    const std::int64_t value = integer();
    return kind_ == Kind::integer && !isWide_ ? static_cast<std::uint32_t>(value)
                                              : static_cast<std::uint64_t>(value);
}

double Argument::real() const {
    return kind_ == Kind::real ? real_ : static_cast<double>(integer());
}

namespace {

// Digits come out lowest first and are then copied in reverse: 31 in base 16 yields 'f', then '1',
// and reads "1f". The loop runs at least once, so 0 gives "0". 64 places suffice even for base 2,
// and the padding stops at 40 digits to stay within a NumberText.
NumberText toDigits(std::uint64_t value, unsigned base, const char* digits, int minimumDigits) {
    char reversed[64];
    int count = 0;
    do {
        reversed[count++] = digits[value % base];
        value /= base;
    } while (value != 0);
    NumberText text;
    for (int i = count; i < std::min(minimumDigits, 40); ++i)
        text.append('0');
    while (count > 0)
        text.append(reversed[--count]);
    return text;
}

// Raises the last digit of a decimal text by one; returns false when the carry left the first
// digit.
bool raiseLastDigit(char* first, char* last) {
    // Works from the right, turning each 9 into 0 until a digit can take the carry: "1.29" becomes
    // "1.30". "9.99" becomes "0.00" and returns false, and the caller has to put the 1 in front.
    while (last != first) {
        --last;
        if (*last == '.')
            continue;
        if (*last != '9') {
            ++*last;
            return true;
        }
        *last = '0';
    }
    return false;
}

}  // namespace

NumberText UtoA(std::uint64_t value, int minimumDigits) {
    return toDigits(value, 10, "0123456789", minimumDigits);
}

// The subtraction is done unsigned because the lowest int64 has no positive counterpart. Zeros pad
// the digits without counting the sign: -5 with three digits gives "-005".
NumberText ItoA(std::int64_t value, int minimumDigits) {
    const NumberText magnitude =
        UtoA(value < 0 ? 0 - static_cast<std::uint64_t>(value) : static_cast<std::uint64_t>(value),
             minimumDigits);
    if (value >= 0)
        return magnitude;
    NumberText text;
    text.append('-');
    for (char digit : magnitude.view())
        text.append(digit);
    return text;
}

NumberText FtoA(double value, int decimals) {
    NumberText text;
    const auto append = [&text](std::string_view characters) {
        for (char character : characters)
            text.append(character);
    };
    // Has to come first: a NaN passes the comparisons below as false and would reach the integer
    // cast, which is undefined for it.
    if (std::isnan(value)) {
        append("NaN");
        return text;
    }
    if (value < 0.0) {
        text.append('-');
        value = -value;
    }
    // Also catches infinities, and a negative value keeps its sign as "-beyond". The limit holds
    // the integer part to ten digits, so that sign, point, 40 decimals and a carried digit fit
    // into the 64 characters of a NumberText, which drops what exceeds them.
    if (value > 2147483647.0) {
        append("beyond");
        return text;
    }
    // Rounding starts behind the minus sign, which is no digit to be raised.
    const std::size_t numberStart = text.view().size();
    const auto integerPart = static_cast<std::uint64_t>(value);
    append(UtoA(integerPart));
    constexpr int mostDecimals = 40;
    decimals = std::clamp(decimals, 0, mostDecimals);
    if (decimals == 0)
        return text;

    text.append('.');
    double rest = value - static_cast<double>(integerPart);
    while (decimals > 0) {
        // A double holds seven further digits exactly enough; more would drift.
        constexpr double powers[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7};
        const int group = std::min(decimals, 7);
        const double scaled = rest * powers[group];
        const auto digits = static_cast<std::uint64_t>(scaled);
        // Padding to the group's width keeps leading zeros: 0.05 with two decimals has the digits
        // 5 and needs "05".
        append(UtoA(digits, group));
        rest = scaled - static_cast<double>(digits);
        decimals -= group;
    }
    // The rest is now a fraction of the last digit written. 0.125 with two decimals leaves 0.5
    // behind "0.12" and stays, as 2 is even; 0.375 leaves 0.5 behind "0.37" and becomes "0.38".
    const bool lastIsOdd = (text.end()[-1] - '0') % 2 != 0;
    if (rest > 0.5 || (rest == 0.5 && lastIsOdd)) {
        // The carry went through all digits, as when 9.999 turns from "9.99" into "0.00". The
        // added '0' only makes room; the digits move right by one and the first becomes 1, giving
        // "10.00".
        if (!raiseLastDigit(text.begin() + numberStart, text.end())) {
            text.append('0');
            std::copy_backward(text.begin() + numberStart, text.end() - 1, text.end());
            text.begin()[numberStart] = '1';
        }
    }
    return text;
}

namespace {

// The state of one format call. Conversions take their arguments strictly from left to right
// through next, and "%%" takes none. Sink and arguments are only referred to, so both must outlive
// the run.
class Formatter {
public:
    Formatter(FormatSink& sink, FormatDialect dialect, Arguments arguments)
        : sink_(sink), dialect_(dialect), arguments_(arguments) {}

    void run(std::string_view pattern) {
        while (!pattern.empty()) {
            const std::size_t plain = std::min(pattern.find('%'), pattern.size());
            if (plain > 0)
                sink_.write(pattern.substr(0, plain));
            pattern.remove_prefix(plain);
            // Either the pattern is used up or a lone percent sign ends it, which is dropped. Past
            // this point convert has at least one character to look at.
            if (pattern.size() < 2)
                return;
            // The percent sign is removed even when convert takes nothing, so each round makes
            // progress.
            pattern.remove_prefix(1 + convert(pattern.substr(1)));
        }
    }

private:
    // Expands the conversion whose characters follow the percent sign; returns how many it took.
    std::size_t convert(std::string_view conversion) {
        switch (conversion[0]) {
            case '%':
                sink_.write("%");
                return 1;
            case 'd':
                writeInteger([](const Argument& a) { return ItoA(a.integer()); });
                return 1;
            case 'u':
                writeInteger([](const Argument& a) { return UtoA(a.unsignedInteger()); });
                return 1;
            case 'x':
                writeHexadecimal("0123456789abcdef");
                return 1;
            case 'X':
                writeHexadecimal("0123456789ABCDEF");
                return 1;
            case 'c':
                writeInteger([](const Argument& a) {
                    NumberText text;
                    // Keeps just the low byte of the number.
                    text.append(static_cast<char>(a.integer()));
                    return text;
                });
                return 1;
            case 'M':
                writeNote("N/A");
                return 1;
            case 'm':
                writeNote("n/a");
                return 1;
            case 's':
                writeText();
                return 1;
            case 'S':
                writeWideText();
                return 1;
            case 'f':
                writeReal(2);
                return 1;
            case '.':
                return convertPrecision(conversion);
            case 'v':
                if (dialect_ == FormatDialect::trace) {
                    writeVector();
                    return 1;
                }
                // With 0 characters taken, the letter is written as plain text in the next round:
                // "%v" prints "v" and uses no argument.
                return 0;
            default:
                // Unknown conversions vanish from a trace together with their character, while
                // print keeps the character: "%q" gives "q".
                return dialect_ == FormatDialect::trace ? 1 : 0;
        }
    }

    // Position 0 is the point. ".3f" takes three characters and writes three decimals; ".f" falls
    // back to two.
    std::size_t convertPrecision(std::string_view conversion) {
        std::size_t position = 1;
        const bool isNegative = position < conversion.size() && conversion[position] == '-';
        if (isNegative)
            ++position;
        int decimals = 0;
        const std::size_t firstDigit = position;
        for (; position < conversion.size() && conversion[position] >= '0' &&
               conversion[position] <= '9';
             ++position)
            decimals = std::min(decimals * 10 + (conversion[position] - '0'), 1000);
        // No argument is used here, and the character that didn't fit is left to run as plain
        // text: "%.3d" writes "d".
        if (isNegative || position == conversion.size() || conversion[position] != 'f') {
            trace("format mismatch error");
            return position;
        }
        writeReal(position == firstDigit ? 2 : decimals);
        return position + 1;
    }

    // Returns null once the arguments run out, after writing the complaint, so callers just have
    // to stop. The index stays put then, and later conversions complain too.
    const Argument* next(std::string_view complaint) {
        if (index_ < arguments_.size())
            return &arguments_[index_++];
        sink_.write(complaint);
        return nullptr;
    }

    template <typename ToText>
    void writeInteger(ToText toText) {
        if (const Argument* argument = next("Error in getNextInt"))
            sink_.write(toText(*argument));
    }

    // Goes through unsignedInteger, so an int of -1 shows eight digits f instead of sixteen.
    void writeHexadecimal(const char* digits) {
        writeInteger(
            [digits](const Argument& a) { return toDigits(a.unsignedInteger(), 16, digits, 0); });
    }

    void writeNote(std::string_view nameBelowZero) {
        const Argument* argument = next("Error in getNextInt");
        if (!argument)
            return;
        const std::int64_t note = argument->integer();
        // Negative notes are kept from the table, as note % 12 would give a negative index. They
        // read "N/A-1" or "n/a-1", whatever their value; 61 gives the second name and octave 5.
        sink_.write(note < 0 ? nameBelowZero : noteNames[note % 12]);
        sink_.write(note < 0 ? ItoA(-1) : ItoA(note / 12));
    }

    void writeText() {
        const Argument* argument = next("Error in getNextPtr");
        if (!argument)
            return;
        // Numbers are accepted for %s too: 42 gives "42" and 1.5 gives "1.50". Wide texts and
        // vectors come out empty through text().
        switch (argument->kind()) {
            case Argument::Kind::integer:
                sink_.write(ItoA(argument->integer()));
                break;
            case Argument::Kind::real:
                sink_.write(FtoA(argument->real(), 2));
                break;
            default:
                sink_.write(argument->text());
                break;
        }
    }

    // As UTF-8, character by character, so that nothing is allocated.
    void writeWideText() {
        constexpr std::size_t longestText = 10000;
        const Argument* argument = next("Error in getNextPtr");
        // A longer text is left out entirely, not cut, but its argument counts as used.
        if (!argument || argument->wideText().size() > longestText)
            return;
        for (const wchar_t character : argument->wideText()) {
            // Each wchar_t is taken as a whole code point. The branches write the lead byte and
            // any middle bytes; the last six bits follow below for all but ASCII. 0x20AC becomes
            // E2, 82 and then AC.
            const auto code = static_cast<std::uint32_t>(character);
            char bytes[4];
            std::size_t length = 0;
            if (code < 0x80) {
                bytes[length++] = static_cast<char>(code);
            } else if (code < 0x800) {
                bytes[length++] = static_cast<char>(0xC0 | code >> 6);
            } else if (code < 0x10000) {
                bytes[length++] = static_cast<char>(0xE0 | code >> 12);
                bytes[length++] = static_cast<char>(0x80 | (code >> 6 & 0x3F));
            } else {
                bytes[length++] = static_cast<char>(0xF0 | (code >> 18 & 7));
                bytes[length++] = static_cast<char>(0x80 | (code >> 12 & 0x3F));
                bytes[length++] = static_cast<char>(0x80 | (code >> 6 & 0x3F));
            }
            if (code >= 0x80)
                bytes[length++] = static_cast<char>(0x80 | (code & 0x3F));
            sink_.write({bytes, length});
        }
    }

    void writeReal(int decimals) {
        if (const Argument* argument = next("Error in getNextDouble"))
            writeNumber(argument->real(), decimals, "printfdouble");
    }

    void writeNumber(double value, int decimals, const char* tag) {
        // Only traces have the value checked, as a float. In print, FtoA deals with the odd values
        // itself and writes an infinity as "beyond".
        const int oddity =
            dialect_ == FormatDialect::trace ? test_Float(static_cast<float>(value), tag) : 0;
        if (oddity == 1)
            sink_.write("inf");
        else if (oddity == 2)
            sink_.write("NaN");
        else
            sink_.write(FtoA(value, decimals));
    }

    void writeVector() {
        const Argument* argument = next("Error in getNextPtr");
        // A null pointer or an argument of another kind writes nothing, though it is used up.
        // Otherwise four floats must be readable behind the pointer.
        if (!argument || !argument->vector())
            return;
        for (int lane = 0; lane < 4; ++lane) {
            if (lane > 0)
                sink_.write(" ");
            writeNumber(argument->vector()[lane], 2, "logging");
        }
    }

    FormatSink& sink_;
    FormatDialect dialect_;
    Arguments arguments_;
    // The first argument not yet used; it only moves forward.
    std::size_t index_ = 0;
};

}  // namespace

void format(FormatSink& sink, FormatDialect dialect, std::string_view pattern,
            Arguments arguments) {
    // A new Formatter for each call starts at the first argument, and nothing is carried over
    // between calls.
    Formatter(sink, dialect, arguments).run(pattern);
}

}  // namespace AM_STD
