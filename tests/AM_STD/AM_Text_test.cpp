// Texts are printed, scanned, read by lines and escaped.
#include "AM_STD/AM_Text.h"

#include <gtest/gtest.h>
#include <limits>
#include <vector>

namespace AM_Text_test {

using AM_STD::scanFloat;
using AM_STD::SScanf;
using AM_STD::toText;

TEST(FormattedText, KnowsItsDialect) {
    struct Case {
        std::string text;
        const char* expected;
    };
    // These results differ from the standard printf: a null text prints NULL, large values print
    // beyond, and a missing argument prints an error text. With %.0f the fraction is cut, so 2.7
    // gives 2, while 9.96 with one digit carries over to 10.0.
    const Case cases[] = {
        {toText("%d %u %x %X", -5, -1, 0xab, 0xab), "-5 4294967295 ab AB"},
        {toText("%s|%s|%c|%%", "text", static_cast<const char*>(nullptr), 'x'), "text|NULL|x|%"},
        {toText("%M %M %M %m", 60, 61, -3, -3), "C5 C#5 N/A-1 n/a-1"},
        {toText("%f %f %f", -0.5, 0.29, 3e9), "-0.50 0.29 beyond"},
        {toText("%.0f %.1f %.1f %.1f", 2.7, 0.96, 0.25, 9.96), "2 1.0 0.2 10.0"},
        {toText("%.9f", 1.0 / 3.0), "0.333333333"},
        {toText("%f", -std::numeric_limits<double>::infinity()), "-beyond"},
        {toText("%5d|%", 7), "5d|"},
        {toText("%d-%d", 1), "1-Error in getNextInt"},
        {toText("%S", std::wstring_view(L"\u00e4\u20ac\U0001f3b9")), "\u00e4\u20ac\U0001f3b9"},
    };
    for (const Case& test : cases)
        EXPECT_EQ(test.text, test.expected);

    char buffer[8];
    // Returns the characters stored, 7 plus the closing null in 8 bytes, where the standard
    // snprintf would return the full length of the text.
    EXPECT_EQ(AM_STD::sprintf(buffer, "%s", "longer than the buffer"), 7u);
    EXPECT_STREQ(buffer, "longer ");
}

TEST(Scan, ReadsNumbersAndWordsByPosition) {
    int a = 0;
    int b = 0;
    EXPECT_EQ(SScanf("12:-34", "%d;%d", &a, &b), 2) << "literals are skipped, not compared";
    EXPECT_EQ(a, 12);
    EXPECT_EQ(b, -34);

    char name[6];
    std::string rest;
    // The array keeps five letters and a null. The remaining letters of the word are still
    // consumed, so the next field starts after the quote.
    EXPECT_EQ(SScanf("THEME name='Midnight' x", "THEME name='%s'%s", name, &rest), 2);
    EXPECT_STREQ(name, "Midni");
    EXPECT_EQ(rest, "x");

    std::uint32_t high = 0;
    // The text ends before the second number, which is not counted and leaves the earlier 255
    // untouched.
    EXPECT_EQ(SScanf("fF/", "%X/%X", &high, &high), 1);
    EXPECT_EQ(high, 255u);
    float value = 5.0f;
    // Text that is present but not a number counts as a field and stores 0.
    EXPECT_EQ(SScanf("x", "%f", &value), 1);
    EXPECT_EQ(value, 0.0f);
}

TEST(Scan, ReadsNumbersOfEitherDecimalPoint) {
    struct Case {
        const char* text;
        float value;
        int consumed;
    };
    // The third column is how far the scan moved, which a caller needs to go on. It can stop
    // inside an exponent: 5e3 uses one character and gives 5, while 12e3 uses four and gives
    // 12000.
    const Case cases[] = {{"1,5", 1.5f, 3}, {"1.0e5", 1.0f, 3},   {"12e3", 12000.0f, 4},
                          {"5e3", 5.0f, 1}, {"1.5e+3", 1.5f, 4},  {"-2.5e-1x", -0.25f, 7},
                          {"abc", 0.0f, 0}, {"00e9999", 0.0f, 7}, {"", 0.0f, 0}};
    for (const Case& test : cases) {
        // Starts at 7, so an expected 0 proves that the value is written even when nothing was
        // consumed.
        float value = 7.0f;
        EXPECT_EQ(scanFloat(test.text, value), test.consumed) << test.text;
        EXPECT_EQ(value, test.value) << test.text;
    }
    float value = 0.0f;
    // Hundreds of digits must neither overflow nor spoil the value, which rounds to 1.
    scanFloat("0." + std::string(500, '9'), value);
    EXPECT_EQ(value, 1.0f);
}

// Collects lines until getNextLine returns 0. An empty line gives a non-zero result, so it does
// not end the loop. The cursor carries the position from call to call.
std::vector<std::string> linesOf(std::string_view text, bool stripComments, int& count) {
    AM_STD::TextCursor cursor{text, 0, 0, stripComments};
    std::vector<std::string> lines;
    // Holds 15 characters and a null, which is what cuts the long line in the test below.
    char buffer[16];
    while (AM_STD::getNextLine(cursor, buffer) != 0)
        lines.emplace_back(buffer);
    count = cursor.line;
    return lines;
}

TEST(NextLine, CutsCommentsAndLongLines) {
    using Lines = std::vector<std::string>;
    int count = 0;
    // A comment across a line end separates a and c into two lines. Of the 19 digits the first 15
    // are kept and the rest is dropped, not returned as another line.
    EXPECT_EQ(linesOf("  abc // x\na/* 1\n2 */c\n0123456789012345678\n\nend", true, count),
              (Lines{"abc ", "a", "c", "012345678901234", "", "end"}));
    EXPECT_EQ(count, 7);
    EXPECT_EQ(linesOf("a /**/ b */ c", true, count), (Lines{"a ", "c"}));
    // Return and newline each end a line, so the pair leaves an empty line between the two texts.
    EXPECT_EQ(linesOf(" a // b\r\nc /*", false, count), (Lines{" a // b", "", "c /*"}));
    EXPECT_EQ(linesOf("/* open", true, count), (Lines{""}));
    EXPECT_EQ(linesOf(std::string_view("a\0b", 3), false, count), (Lines{"a"}));
}

TEST(Escaping, RoundTripsAndUnifiesLineEnds) {
    const std::string text = "\tsay \"hi\", don't \\ ";
    EXPECT_EQ(AM_STD::escapeString(text), "\\tsay \\\"hi\\\", don\\'t \\\\ ");
    EXPECT_EQ(AM_STD::unescapeString(AM_STD::escapeString(text)), text);
    struct Case {
        const char* escaped;
        const char* expected;
    };
    // One newline, alone or paired with a return in either order, becomes a single return and
    // newline, and two newlines become two pairs. Unknown escapes and a final backslash stay, so
    // paths survive.
    const Case cases[] = {{"a\\nb", "a\r\nb"},
                          {"a\\r\\nb", "a\r\nb"},
                          {"a\\n\\rb", "a\r\nb"},
                          {"a\\n\\nb", "a\r\n\r\nb"},
                          {"C:\\presets\\", "C:\\presets\\"}};
    for (const Case& test : cases) {
        // The function writes into its argument, so each case gets its own copy. The result fits:
        // a\\nb has four characters before and after.
        std::string buffer = test.escaped;
        EXPECT_STREQ(AM_STD::unescapeInPlace(buffer.data()), test.expected);
        EXPECT_EQ(AM_STD::unescapeString(test.escaped), test.expected);
    }
}

}  // namespace AM_Text_test
