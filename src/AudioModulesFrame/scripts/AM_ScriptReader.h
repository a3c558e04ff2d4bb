// Cuts the text of a preset script into names, numbers and symbols.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

class ScriptReader {
public:
    // What peek() gives at "?>", and at the end of the text.
    static constexpr char endOfScript = '?';
    static constexpr char endOfText = '\0';

    // `line` is the line of the preset on which the text starts.
    ScriptReader(std::string_view text, int32_t line);

    size_t getPosition() const { return position_; }
    int32_t getLine() const { return line_; }

    // Skips blanks, comments and characters that the language doesn't know; tells the next one.
    char peek();
    // The next character as it stands.
    char peekDirectly() const { return position_ < end_ ? text_[position_] : endOfText; }
    void skip(size_t characters = 1) { position_ += characters; }
    // Goes on behind the symbol if it comes next.
    bool take(std::string_view symbol);

    // Empty when no name comes next.
    std::string_view peekName();
    bool takeName(std::string_view name);

    struct Number {
        bool isInteger;
        float floatValue;
        int32_t intValue;
    };
    // Nothing for a malformed number.
    std::optional<Number> readNumber();

    // A piece of the text that is read later, out of its order.
    struct Piece {
        size_t position;
        size_t end;
        int32_t line;
    };
    // Goes on behind the bracket that closes what is open here; nothing when there is none.
    std::optional<Piece> skipToParenthesis();
    // Reads the piece as if it were the whole text. Returns how to go back.
    Piece enter(const Piece& piece);

private:
    bool isAt(std::string_view symbol) const {
        return text_.substr(position_, end_ - position_).starts_with(symbol);
    }
    void skipLineEnd();
    void skipComment(std::string_view end);

    std::string_view text_;
    size_t position_ = 0;
    size_t end_;
    int32_t line_;
};
