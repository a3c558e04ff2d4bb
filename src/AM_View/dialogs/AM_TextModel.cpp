// Cleans what is typed or pasted, and moves through it by characters and words.
#include "AM_View/dialogs/AM_TextModel.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Characters.h"
#include "Platform/AM_Input.h"

#include <utf8proc.h>
#include <utility>

namespace {

// Edits a UTF-8 text with byte offsets for its caret and anchor, between which the selection lies.
// key() sorts keys into moves, erasures, shortcuts and typed characters; moves end in moveCaret(),
// and changes of the text other than undo go through insert(), which cleans what comes in and
// keeps the limit. noteForUndo() copies the state at the first edit of a run, and a caret move
// ends the run, so that Ctrl-Z swaps whole runs rather than single keys.
struct TextCharacter {
    utf8proc_int32_t codePoint = -1;  // negative for a byte that is no UTF-8
    std::size_t length = 1;
};

// The defaults stand for a bad byte: code point -1 and length 1, so that a scan moves on and tries
// again at the next byte.
TextCharacter characterAt(std::string_view text, std::size_t position) {
    TextCharacter character;
    const auto length = utf8proc_iterate(
        reinterpret_cast<const utf8proc_uint8_t*>(text.data() + position),
        static_cast<utf8proc_ssize_t>(text.size() - position), &character.codePoint);
    return length > 0 ? TextCharacter{character.codePoint, static_cast<std::size_t>(length)}
                      : TextCharacter{};
}

bool isHiddenCharacter(utf8proc_int32_t codePoint) {
    constexpr utf8proc_category_t hidden[] = {UTF8PROC_CATEGORY_ZL, UTF8PROC_CATEGORY_ZP,
                                              UTF8PROC_CATEGORY_CC, UTF8PROC_CATEGORY_CF,
                                              UTF8PROC_CATEGORY_CS, UTF8PROC_CATEGORY_CO};
    return codePoint < 0 || std::ranges::count(hidden, utf8proc_category(codePoint)) > 0;
}

// Every kind of line end becomes one line feed; other control characters but the tab go.
std::string cleanLines(std::string_view text) {
    std::string clean;
    for (std::size_t position = 0; position < text.size();) {
        const std::string_view rest = text.substr(position);
        const TextCharacter character = characterAt(text, position);
        if (rest[0] == '\r' || rest[0] == '\n')
            clean += '\n';
        else if (character.codePoint >= ' ' || character.codePoint == '\t')
            clean += rest.substr(0, character.length);
        // A pair counts as one line end: "a\r\nb" becomes "a\nb", while "a\n\nb" keeps both feeds.
        position += rest.starts_with("\r\n") || rest.starts_with("\n\r") ? 2 : character.length;
    }
    return clean;
}

// The bytes of a multi-byte character are all 0x80 or above and so count as part of a word. That
// lets the skips below go byte by byte without stopping inside a character.
bool isWordByte(char byte) {
    return AM_STD::isLetter(byte) || AM_STD::isDigit(byte) || byte == '_' ||
           static_cast<unsigned char>(byte) >= 0x80;
}

std::size_t skipForward(std::string_view text, std::size_t position, bool overWord) {
    while (position < text.size() && isWordByte(text[position]) == overWord)
        ++position;
    return position;
}

std::size_t skipBack(std::string_view text, std::size_t position, bool overWord) {
    while (position > 0 && isWordByte(text[position - 1]) == overWord)
        --position;
    return position;
}

}  // namespace

std::string AM_Dialog::removeHiddenCharacters(std::string_view text) {
    std::string clean;
    for (std::size_t position = 0; position < text.size();) {
        const TextCharacter character = characterAt(text, position);
        if (!isHiddenCharacter(character.codePoint))
            clean += text.substr(position, character.length);
        position += character.length;
    }
    return clean;
}

AM_TextModel::AM_TextModel(std::string_view text, std::size_t maxBytes, bool isMultiLine)
    : maxBytes_(maxBytes), isMultiLine_(isMultiLine) {
    insert(text);
    selectAll();
    // insert() has noted the empty text as the state to go back to; without this line the first
    // Ctrl-Z would wipe the given text.
    before_ = now_;
}

std::string AM_TextModel::getSelectedText() const {
    return now_.text.substr(getSelectionStart(), getSelectionEnd() - getSelectionStart());
}

void AM_TextModel::moveCaret(std::size_t position, bool extendSelection) {
    now_.caret = std::min(position, now_.text.size());
    if (!extendSelection)
        now_.anchor = now_.caret;
    isInRunOfEdits_ = false;
}

void AM_TextModel::selectAll() {
    moveCaret(0, false);
    moveCaret(now_.text.size(), true);
}

// In "foo bar" position 5 goes back to 4 and forward to 7, which selects "bar" with the caret
// behind it.
void AM_TextModel::selectWordAt(std::size_t position) {
    moveCaret(skipBack(now_.text, position, true), false);
    moveCaret(skipForward(now_.text, position, true), true);
}

void AM_TextModel::noteForUndo() {
    if (!std::exchange(isInRunOfEdits_, true))
        before_ = now_;
}

void AM_TextModel::insert(std::string_view text) {
    noteForUndo();
    const std::size_t start = getSelectionStart();
    now_.text.erase(start, getSelectionEnd() - start);
    const std::string clean =
        isMultiLine_ ? cleanLines(text) : AM_Dialog::removeHiddenCharacters(text);
    // Measured once the selection is gone, so that its room is used again: with a limit of 10, 8
    // bytes of text and 3 of them selected, 5 bytes fit. The text never exceeds the limit, so the
    // subtraction can't wrap.
    const std::string_view fitting = AM_STD::cutAtCharacter(clean, maxBytes_ - now_.text.size());
    now_.text.insert(start, fitting);
    now_.caret = now_.anchor = start + fitting.size();
}

std::size_t AM_TextModel::nextPosition(std::size_t position) const {
    const std::string& text = now_.text;
    if (position >= text.size())
        return text.size();
    // Carried from pair to pair, as some breaks depend on more than two code points. For "e" with
    // U+0301 behind it (1 and 2 bytes) there is no break at 1, so position 0 leads to 3.
    utf8proc_int32_t breakState = 0;
    for (TextCharacter character = characterAt(text, position);;) {
        position += character.length;
        if (position == text.size())
            return position;
        const TextCharacter next = characterAt(text, position);
        if (utf8proc_grapheme_break_stateful(character.codePoint, next.codePoint, &breakState))
            return position;
        character = next;
    }
}

// Walks from the start, since nextPosition() finds breaks only forwards; the cost grows with the
// position. For "ab" and position 2, next goes 0, 1, 2 and previous is left at 1.
std::size_t AM_TextModel::previousPosition(std::size_t position) const {
    std::size_t previous = 0;
    for (std::size_t next = 0; next < std::min(position, now_.text.size());)
        next = nextPosition(previous = next);
    return previous;
}

std::size_t AM_TextModel::step(bool forward, bool byWord) const {
    const std::string& text = now_.text;
    if (!byWord)
        return forward ? nextPosition(now_.caret) : previousPosition(now_.caret);
    // Forward stops behind a word, back stops at its start: in "foo bar" 3 leads to 7, and 4 leads
    // to 0.
    return forward ? skipForward(text, skipForward(text, now_.caret, false), true)
                   : skipBack(text, skipBack(text, now_.caret, false), true);
}

void AM_TextModel::moveSideways(bool forward, unsigned modifiers) {
    const bool extend = modifiers & AM_Modifier::shift;
    const bool byWord = modifiers & AM_Modifier::control;
    // A plain arrow only collapses a selection to its edge: with 2 to 5 selected, Left gives 2 and
    // Right gives 5.
    if (now_.caret != now_.anchor && !extend && !byWord)
        moveCaret(forward ? getSelectionEnd() : getSelectionStart(), false);
    else
        moveCaret(step(forward, byWord), extend);
}

void AM_TextModel::erase(bool forward, bool byWord) {
    // Noted before the caret moves, so that undo puts it back where it was; the same call inside
    // insert() then changes nothing.
    noteForUndo();
    if (now_.caret == now_.anchor)
        now_.caret = step(forward, byWord);
    insert("");
}

bool AM_TextModel::shortcut(char32_t letter) {
    if (letter == 'a' || letter == 'A') {
        selectAll();
    } else if (letter == 'z' || letter == 'Z') {
        std::swap(now_, before_);
        isInRunOfEdits_ = false;
    } else {
        return false;
    }
    return true;
}

bool AM_TextModel::key(char32_t code, unsigned modifiers) {
    const bool control = modifiers & AM_Modifier::control;
    if (code == AM_Key::left || code == AM_Key::right) {
        moveSideways(code == AM_Key::right, modifiers);
    } else if (code == AM_Key::home || code == AM_Key::end) {
        moveCaret(code == AM_Key::home ? 0 : now_.text.size(), modifiers & AM_Modifier::shift);
    } else if (code == AM_Key::backspace || code == AM_Key::forwardDelete) {
        erase(code == AM_Key::forwardDelete, control);
    } else if (control) {
        // Comes before the printable characters, so that a letter held with Ctrl is never typed.
        return shortcut(code);
    } else if (AM_Key::isPrintable(code) && !(modifiers & AM_Modifier::alt)) {
        utf8proc_uint8_t bytes[4];
        const auto length = utf8proc_encode_char(static_cast<utf8proc_int32_t>(code), bytes);
        insert({reinterpret_cast<const char*>(bytes), static_cast<std::size_t>(length)});
    } else {
        return false;
    }
    return true;
}
