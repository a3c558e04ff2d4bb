#include "AudioModulesFrame/scripts/AM_ScriptReader.h"

#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <charconv>
#include <limits>

namespace {

constexpr std::string_view symbols = "*/+-=<>!()[]{},;.";

bool startsName(char character) {
    return AM_STD::isLetter(character) || character == '_' || character == '$';
}

}  // namespace

ScriptReader::ScriptReader(std::string_view text, int32_t line)
    : text_(text), end_(text.size()), line_(line) {}

char ScriptReader::peek() {
    for (;;) {
        const char character = peekDirectly();
        if (position_ == end_)
            return endOfText;
        if (startsName(character) || AM_STD::isDigit(character))
            return character;
        if (isAt("?>"))
            return endOfScript;
        if (isAt("//"))
            skipComment("\n");
        else if (isAt("/*"))
            skipComment("*/");
        else if (symbols.find(character) != symbols.npos)
            return character;
        else if (character == '\n' || character == '\r')
            skipLineEnd();
        else {
            if (character == '?')
                AM_STD::trace("Conditional Operator not yet implemented. Line %d\n", line_);
            else if (character == '"')
                AM_STD::trace("oh, a constant integer array");
            else if (character == '\'')
                AM_STD::trace("oh, an integer constant");
            else if (character >= '\0' && character < ' ' && character != '\t')
                AM_STD::trace("Ouch, read character %d on line %d\n", character, line_);
            else if (character != ' ' && character != '\t')
                AM_STD::trace("ERROR: Unknown instruction in Line %d: '%c'\n", line_, character);
            skip();
        }
    }
}

// A line feed and a carriage return next to each other are one line end.
void ScriptReader::skipLineEnd() {
    ++line_;
    skip(isAt("\r\n") || isAt("\n\r") ? 2 : 1);
}

// A comment of one line ends with the script too, or it would take the rest of that line with it.
void ScriptReader::skipComment(std::string_view end) {
    const size_t start = position_;
    skip(2);
    const bool isLine = end == "\n";
    while (position_ < end_ && !isAt(end) && !(isLine && (isAt("\r") || isAt("?>")))) {
        if (peekDirectly() == '\n' || peekDirectly() == '\r')
            skipLineEnd();
        else
            skip();
    }
    if (!isLine)
        position_ = std::min(position_ + end.size(), end_);
    AM_STD::trace("Commented out %d chars in line %d!\n", position_ - start, line_);
}

bool ScriptReader::take(std::string_view symbol) {
    if (peek() != symbol.front() || !isAt(symbol))
        return false;
    skip(symbol.size());
    return true;
}

std::string_view ScriptReader::peekName() {
    if (!startsName(peek()))
        return {};
    size_t end = position_;
    while (end < end_ && (startsName(text_[end]) || AM_STD::isDigit(text_[end])))
        ++end;
    return text_.substr(position_, end - position_);
}

bool ScriptReader::takeName(std::string_view name) {
    if (peekName() != name)
        return false;
    skip(name.size());
    return true;
}

// "12", "1.5", ".5", "2." and floats with an "f" behind them.
std::optional<ScriptReader::Number> ScriptReader::readNumber() {
    size_t end = position_;
    size_t numPoints = 0;
    for (; end < end_ && (AM_STD::isDigit(text_[end]) || text_[end] == '.'); ++end)
        numPoints += text_[end] == '.';
    const std::string_view digits = text_.substr(position_, end - position_);
    const bool hasSuffix = end < end_ && text_[end] == 'f';
    if (numPoints > 1 || digits == "." || (numPoints == 0 && hasSuffix))
        return std::nullopt;

    Number number{numPoints == 0, 0.0f, std::numeric_limits<int32_t>::max()};
    if (number.isInteger)  // one that is too large stays at the most
        std::from_chars(digits.data(), digits.data() + digits.size(), number.intValue);
    else
        AM_STD::scanFloat(digits, number.floatValue);
    position_ = end + (hasSuffix ? 1 : 0);
    return number;
}

std::optional<ScriptReader::Piece> ScriptReader::skipToParenthesis() {
    Piece piece{position_, position_, line_};
    size_t numOpen = 0;
    for (; position_ < end_ && !isAt("?>"); skip()) {
        const char character = peekDirectly();
        line_ += character == '\n';
        if (character == ')' && numOpen-- == 0) {
            piece.end = position_;
            skip();
            return piece;
        }
        numOpen += character == '(';
    }
    return std::nullopt;
}

ScriptReader::Piece ScriptReader::enter(const Piece& piece) {
    const Piece outer{position_, end_, line_};
    position_ = piece.position;
    end_ = piece.end;
    line_ = piece.line;
    return outer;
}
