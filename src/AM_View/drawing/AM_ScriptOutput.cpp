// Records whose texts cannot break them.
#include "AM_View/drawing/AM_ScriptOutput.h"

#include "AM_STD/AM_Text.h"

#include <cmath>
#include <ostream>
#include <vector>

namespace {

// Whether a script's reader would take it for more than itself, even between quotes.
bool isSpecial(char character, char previous, char next) {
    constexpr std::string_view delimiters = "'=\t\n\r";
    const bool beginsComment = previous == '/' && (character == '/' || character == '*');
    return beginsComment || delimiters.find(character) != delimiters.npos ||
           (character == '&' && next == '#');
}

// Writes special characters as their decimal code: "a=b" becomes "a&#61;b". An ampersand before a
// # is written so as well, or a text that really contains "&#61;" would be read back as an equal
// sign.
std::string escape(std::string_view text) {
    std::string safe;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const char previous = i > 0 ? text[i - 1] : '\0';
        const char next = i + 1 < text.size() ? text[i + 1] : '\0';
        if (isSpecial(text[i], previous, next))
            safe += "&#" + std::to_string(static_cast<int>(text[i])) + ";";
        else
            safe += text[i];
    }
    return safe;
}

}  // namespace

void printRecordArguments(std::ostream& script, std::string_view pattern,
                          AM_STD::Arguments arguments) {
    // Has its full size from the start, so that no string moves once an argument was made from it.
    std::vector<std::string> texts(arguments.size());
    std::vector<AM_STD::Argument> safe(arguments.begin(), arguments.end());
    for (std::size_t i = 0; i < safe.size(); ++i) {
        if (safe[i].kind() == AM_STD::Argument::Kind::text) {
            texts[i] = escape(safe[i].text());
            safe[i] = AM_STD::Argument(texts[i]);
        }
    }
    script << AM_STD::printText(pattern, safe);
}

std::string toScriptNumber(double number, int decimals) {
    constexpr int mostDecimals = 6;
    constexpr double floatNoise = 5e-7;
    const double scale = std::pow(10.0, decimals);
    // 0.125 at two decimals loses 0.005 and is written as 0.125000. A float's 0.1 is off by about
    // 1.5e-9 and stays 0.10. Above 1 the tolerance grows with the number, as a float's error does.
    const double loss = std::abs(number - std::round(number * scale) / scale);
    const bool needsMore = loss > floatNoise * std::fmax(1.0, std::abs(number));
    return AM_STD::toText("%." + std::to_string(needsMore ? mostDecimals : decimals) + "f", number);
}
