// A text that is being typed: its caret, its selection and its limit.
#pragma once

#include <algorithm>
#include <cstddef>
#include <string>
#include <string_view>

namespace AM_Dialog {

// Without what a single line can't show: line and paragraph separators, control and format
// characters, private use, and bytes that are no UTF-8.
std::string removeHiddenCharacters(std::string_view text);

}  // namespace AM_Dialog

// Positions are byte offsets between characters. The text is always valid UTF-8 within the limit,
// and its lines end in a line feed. Knows neither fonts nor the clipboard.
class AM_TextModel {
public:
    static constexpr std::size_t unlimited = std::string::npos;

    // Starts with everything selected.
    AM_TextModel(std::string_view text, std::size_t maxBytes, bool isMultiLine);

    const std::string& getText() const { return now_.text; }
    bool isMultiLine() const { return isMultiLine_; }
    std::size_t getCaret() const { return now_.caret; }
    std::size_t getSelectionStart() const { return std::min(now_.caret, now_.anchor); }
    std::size_t getSelectionEnd() const { return std::max(now_.caret, now_.anchor); }
    std::string getSelectedText() const;

    void moveCaret(std::size_t position, bool extendSelection);
    void selectAll();
    void selectWordAt(std::size_t position);

    // In place of the selection, as many whole characters as fit.
    void insert(std::string_view text);

    // Characters, Backspace, Delete, Left, Right, Home and End, with Shift and Ctrl; Ctrl-A; Ctrl-Z
    // takes the last run of edits back, and brings it again. False for any other key.
    bool key(char32_t code, unsigned modifiers);

    // Accents stay with their letters.
    std::size_t nextPosition(std::size_t position) const;
    std::size_t previousPosition(std::size_t position) const;

private:
    struct State {
        std::string text;
        std::size_t caret = 0;
        std::size_t anchor = 0;
    };

    std::size_t step(bool forward, bool byWord) const;
    void moveSideways(bool forward, unsigned modifiers);
    void erase(bool forward, bool byWord);
    bool shortcut(char32_t letter);
    void noteForUndo();

    State now_;
    State before_;
    std::size_t maxBytes_;
    bool isMultiLine_;
    bool isInRunOfEdits_ = false;
};
