// Breaks a text into lines, finds places in it, and paints it with selection and caret.
#include "AM_View/prompts/AM_PromptTextBox.h"

#include "AM_Files/AM_String.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/transfer/AM_ClipboardFormats.h"
#include "Platform/AM_Window.h"

#include <ranges>

namespace AM_Prompt {

namespace {

// Edits or shows a text whose content, caret and selection live in model_, while lines_ holds byte
// ranges into that text. After each change of the text, layOut must run before revealCaret,
// because finding the caret's line needs fresh ranges. A multi-line box breaks its text and
// scrolls it vertically through scroller_; a single-line box has one range and moves by sideways_.
// Keys pass through the clipboard, line and model handlers until one takes them, and pasting
// finishes later in a handler of its own.
constexpr vec2 textBoxInset{8.0f, 4.0f};
constexpr float caretWidth = 1.0f;

// The most bytes from the start that fit the width, in whole characters.
std::size_t countFitting(Painter& painter, std::string_view text, TextStyle style, float width) {
    // A binary search over the lengths 1 to text.size(), which relies on a longer start never
    // being narrower. Lengths inside a character are cut back to its beginning, so the result
    // never splits one. It is 0 when even the first character is too wide.
    const auto lengths = std::views::iota(std::size_t{1}, text.size() + 1);
    const auto fits = [&](std::size_t length) {
        return painter.measure(AM_STD::cutAtCharacter(text, length), style) <= width;
    };
    const auto count = std::ranges::partition_point(lengths, fits) - lengths.begin();
    return AM_STD::cutAtCharacter(text, static_cast<std::size_t>(count)).size();
}

std::string readClipboardText(AM_SystemClipboard& clipboard) {
    using AM_Clipboard::Type;
    const AM_DataOffer offer = clipboard.read([](std::vector<std::string> formats) {
        std::erase_if(formats, [](const std::string& format) {
            return AM_Clipboard::typeOfFormat(format) != Type::text;
        });
        return AM_Clipboard::chooseReadableFormats(std::move(formats));
    });
    AM_Clipboard::Clipboard content;
    AM_Clipboard::readItemsFromDataObject(offer, content);
    return content.getText(Type::text).value_or("");
}

}  // namespace

std::vector<TextBox::Line> TextBox::breakLines(Painter& painter, std::string_view text,
                                               TextStyle style, float width) {
    std::vector<Line> lines;
    // The <= gives an empty text one line and a final newline an empty line after it: "ab\n"
    // becomes 0 to 2 and 3 to 3. The caret therefore has a line to stand on in each case.
    for (std::size_t start = 0; start <= text.size();) {
        const std::string_view rest = text.substr(start, text.find('\n', start) - start);
        std::size_t length = countFitting(painter, rest, style, width);
        // The newline or blank at which a line ends belongs to no line, so it is stepped over.
        std::size_t skipped = 1;
        if (length < rest.size()) {
            // The search includes the byte just behind the fitting part. If exactly "one" of "one
            // two" fits, the blank at 3 is found and the whole word stays.
            if (const std::size_t blank = rest.rfind(' ', length); blank != rest.npos) {
                length = blank;
            } else {
                // A word without a blank is broken inside, after at least one character even if
                // that is too wide; otherwise start would never advance. Nothing is skipped then,
                // unless the character ends the paragraph and its newline follows.
                length = std::max<std::size_t>(length, AM_STD::decodeUTF8Char(rest).length);
                skipped = length == rest.size() ? 1 : 0;
            }
        }
        lines.push_back({start, start + length});
        start += length + skipped;
    }
    return lines;
}

TextBox::TextBox(const AM_Rect& frame, const Services& services, Painter& painter,
                 std::string_view text, const Options& options)
    : Widget(frame),
      services_(services),
      painter_(painter),
      options_(options),
      model_(text, options.maxBytes, options.isMultiLine) {
    // A text to be read begins at its top, one to be edited has its caret at the end.
    if (options_.isMultiLine)
        model_.moveCaret(options_.isEditable ? getText().size() : 0, false);
    layOut();
}

void TextBox::setText(std::string_view text) {
    // A new model, so the old selection doesn't carry over to a text it may not fit.
    model_ = AM_TextModel(text, options_.maxBytes, options_.isMultiLine);
    layOut();
    revealCaret();
}

AM_Rect TextBox::textArea() const {
    // The side inset is a sixteenth of the width up to 8 units: a field 64 wide gets 4, and from
    // 128 on it stays at 8.
    if (!options_.isFramed)
        return frame();
    // A field over a narrow control needs its width for the text.
    return frame().inset(std::min(textBoxInset.x, frame().width / 16.0f),
                         options_.isMultiLine ? textBoxInset.y : 0.0f);
}

void TextBox::layOut() {
    if (!options_.isMultiLine) {
        lines_ = {{0, getText().size()}};
        return;
    }
    const AM_Rect area = textArea();
    // The view reaches to the frame's right edge, so the bar stands outside the text's inset. Its
    // width is left free even when nothing overflows, so the lines don't break anew when the bar
    // appears.
    const AM_Rect view = AM_Rect::fromEdges(area.x, area.y, frame().right(), area.bottom());
    lines_ = breakLines(painter_, getText(), options_.style, view.width - Scroller::barWidth);
    scroller_.setUp(view, static_cast<float>(lines_.size()) * lineHeight);
}

std::string_view TextBox::textOf(const Line& line) const {
    return std::string_view(getText()).substr(line.start, line.end - line.start);
}

float TextBox::widthOfText() const {
    return painter_.measure(getText(), options_.style);
}

float TextBox::caretIn(const Line& line, std::size_t position) const {
    // The carets are indexed by bytes from the line's start, so the position must lie within this
    // line.
    return painter_.findCarets(textOf(line), options_.style)[position - line.start];
}

float TextBox::leftEdge() const {
    const AM_Rect area = textArea();
    if (options_.isMultiLine || options_.alignment == AM_TextAlignment::left)
        return area.x - sideways_;
    // A text wider than the area has no spare room, so it begins at the left whatever its
    // alignment, and sideways_ alone moves it. A centred text of 60 in an area of 100 begins at
    // 20.
    const float spare = std::max(area.width - widthOfText(), 0.0f);
    return area.x - sideways_ +
           (options_.alignment == AM_TextAlignment::centre ? std::round(spare * 0.5f) : spare);
}

float TextBox::middleOfLine(std::size_t index) const {
    return options_.isMultiLine
               ? scroller_.toWindow((static_cast<float>(index) + 0.5f) * lineHeight)
               : frame().centre().y;
}

std::size_t TextBox::lineOf(std::size_t position) const {
    // Finds the first line that starts behind the position and takes the one before. The first
    // line starts at 0, so there always is one. A position on a skipped blank or newline counts to
    // the line it ends; at a break inside a word it counts to the later line.
    const auto next = std::ranges::upper_bound(lines_, position, {}, &Line::start);
    return static_cast<std::size_t>(next - lines_.begin()) - 1;
}

std::size_t TextBox::positionInLine(std::size_t index, float x) const {
    const Line line = lines_[index];
    const std::vector<float> carets = painter_.findCarets(textOf(line), options_.style);
    std::size_t nearest = line.start;
    for (std::size_t position = line.start; position < line.end;) {
        position = std::min(model_.nextPosition(position), line.end);
        // Steps by whole characters, so the caret can't land inside one. On a tie the later
        // position wins. Here x counts from the line's left edge, not the window's.
        if (std::abs(carets[position - line.start] - x) <=
            std::abs(carets[nearest - line.start] - x))
            nearest = position;
    }
    return nearest;
}

std::size_t TextBox::positionAt(vec2 point) const {
    // Points above or below the text count to its first or last line, which lets a drag go on
    // outside the box.
    const float row = std::clamp(scroller_.toContent(point.y) / lineHeight, 0.0f,
                                 static_cast<float>(lines_.size() - 1));
    return positionInLine(static_cast<std::size_t>(row), point.x - leftEdge());
}

void TextBox::revealCaret() {
    if (options_.isMultiLine)
        return scroller_.reveal(static_cast<float>(lineOf(model_.getCaret())) * lineHeight,
                                lineHeight);
    const float room = textArea().width;
    const float caret = caretIn(lines_.front(), model_.getCaret());
    const float hidden = std::max(widthOfText() - room, 0.0f);
    // Moves just enough to show the caret and leaves no empty room behind the text. With a room of
    // 100, a text of 150 and the caret at 130, an offset of 0 becomes 30. If the text shrinks to
    // 80, hidden is 0 and so is the offset.
    sideways_ = std::min({std::max(sideways_, caret - room), caret, hidden});
}

void TextBox::reachedByKeyboard() {
    if (options_.isMultiLine)
        return;
    // The whole text is selected, so that typing replaces it.
    model_.selectAll();
    revealCaret();
}

void TextBox::press(vec2 point, unsigned modifiers, int count) {
    // Cleared first, so that a drag after a press on the bar, or after a double click, doesn't
    // change the selection.
    isSelecting_ = false;
    if (scroller_.press(point) || !options_.isEditable)
        return;
    isSelecting_ = count == 1;
    if (count == 1)
        model_.moveCaret(positionAt(point), modifiers & AM_Modifier::shift);
    else if (count == 2)
        model_.selectWordAt(positionAt(point));
    else
        model_.selectAll();
}

void TextBox::drag(vec2 point) {
    if (scroller_.drag(point) || !isSelecting_)
        return;
    model_.moveCaret(positionAt(point), true);
    // Scrolls along when the pointer is dragged past the edge.
    revealCaret();
}

bool TextBox::key(char32_t code, unsigned modifiers) {
    if (!options_.isEditable)
        return readingKey(code);
    // The order matters: the line keys must come before the model's, since they need lines_, which
    // the model doesn't know. A key that none of them takes is left to the caller.
    if (!clipboardKey(code, modifiers) && !lineKey(code, modifiers) && !model_.key(code, modifiers))
        return false;
    layOut();
    revealCaret();
    return true;
}

bool TextBox::readingKey(char32_t code) {
    const bool up = code == AM_Key::up || code == AM_Key::pageUp;
    const bool down = code == AM_Key::down || code == AM_Key::pageDown;
    // The page keys scroll by the same step as the arrows.
    if (up || down)
        scroller_.wheel(up ? 1 : -1);
    return up || down;
}

bool TextBox::clipboardKey(char32_t code, unsigned modifiers) {
    const bool control = modifiers & AM_Modifier::control;
    const bool shift = modifiers & AM_Modifier::shift;
    const auto isShortcut = [&](char letter) {
        // Without the limit the cast would cut higher codes down to letters: 0x143 would become
        // 0x43, a "C".
        return control && code < 0x80 && AM_STD::toUpper(static_cast<char>(code)) == letter;
    };
    if (isShortcut('V') || (shift && code == AM_Key::insert)) {
        paste();
    } else if (isShortcut('C') || (control && code == AM_Key::insert)) {
        copy();
    } else if (isShortcut('X')) {
        copy();
        // Inserting nothing in place of the selection removes it, so the copy has to come first.
        model_.insert("");
    } else {
        return false;
    }
    return true;
}

bool TextBox::lineKey(char32_t code, unsigned modifiers) {
    if (!options_.isMultiLine)
        return false;
    const bool shift = modifiers & AM_Modifier::shift;
    const bool control = modifiers & AM_Modifier::control;
    const std::size_t index = lineOf(model_.getCaret());
    const Line line = lines_[index];
    // Keeps the caret's distance from the left edge and looks for the nearest position in the
    // target line. Beyond the first or last line it stays on that line.
    const auto moveByLines = [&](float count) {
        const float target = std::clamp(static_cast<float>(index) + count, 0.0f,
                                        static_cast<float>(lines_.size() - 1));
        const float x = caretIn(line, model_.getCaret());
        model_.moveCaret(positionInLine(static_cast<std::size_t>(target), x), shift);
    };
    // Whole lines only: a view of 100 holds 6.
    const float page = std::floor(scroller_.view().height / lineHeight);

    if (code == AM_Key::enter)
        model_.insert("\n");
    else if (code == AM_Key::up || code == AM_Key::down)
        moveByLines(code == AM_Key::up ? -1.0f : 1.0f);
    else if (code == AM_Key::pageUp || code == AM_Key::pageDown)
        moveByLines(code == AM_Key::pageUp ? -page : page);
    else if ((code == AM_Key::home || code == AM_Key::end) && !control)
        model_.moveCaret(code == AM_Key::home ? line.start : line.end, shift);
    else
        return false;
    return true;
}

void TextBox::copy() const {
    // With nothing selected the clipboard keeps its content.
    if (const std::string text = model_.getSelectedText(); !text.empty())
        services_.display.clipboard().write({{}, {{std::string(AM_DataFormat::text), text}}});
}

// In a handler of its own: the clipboard may belong to the host, which has to run to answer.
void TextBox::paste() {
    services_.modal.run(
        [this, &clipboard = services_.display.clipboard(), life = std::weak_ptr(pasteListener_)] {
            // Reading may take a while, and the box may be destroyed meanwhile. Until the lock
            // below succeeds, no member may be used, which is why the clipboard is captured by
            // itself.
            const std::string text = readClipboardText(clipboard);
            const auto listener = life.lock();
            if (!listener || text.empty())
                return;
            // The call of key that began the paste has long laid out the old text, so this is done
            // again here, and the listener, if one is set, hears of the change.
            model_.insert(text);
            layOut();
            revealCaret();
            if (*listener)
                (*listener)();
        });
}

void TextBox::paint(Painter& painter, const State& state) {
    if (options_.isFramed)
        painter.box(frame(), controlRadius, options_.background,
                    state.hasFocus ? painter.accent() : Palette::line);
    scroller_.paint(painter);
    const AM_Rect area = textArea();
    // Widened by the caret's width, or a caret at the very edge would be cut off.
    const AM_ClipScope clip(painter.context(), area.inset(-caretWidth, 0.0f));
    for (std::size_t index = 0; index < lines_.size(); ++index) {
        // Leaves out lines that lie wholly outside, with one line to spare for those partly in
        // view.
        if (std::abs(middleOfLine(index) - area.centre().y) < area.height * 0.5f + lineHeight)
            paintLine(index, state);
    }
}

void TextBox::paintLine(std::size_t index, const State& state) {
    const Line line = lines_[index];
    const vec2 left{leftEdge(), middleOfLine(index)};
    const float height = std::min(options_.style.size * 4.0f / 3.0f, frame().height - 2.0f);
    const std::vector<float> carets = painter_.findCarets(textOf(line), options_.style);
    const auto span = [&](std::size_t start, std::size_t end) {
        // Sorted because in text that runs from right to left a later caret can stand further
        // left.
        const auto [from, to] = std::minmax(carets[start - line.start], carets[end - line.start]);
        return AM_Rect::fromEdges(left.x + from, left.y - height * 0.5f, left.x + to,
                                  left.y + height * 0.5f);
    };

    // The part of the selection in this line: bytes 5 to 15 give 10 to 15 in a line from 10 to 20.
    // A line outside it gets start >= end and no fill. The fill goes below the text, so the
    // letters stay clear.
    const std::size_t start = std::max(model_.getSelectionStart(), line.start);
    const std::size_t end = std::min(model_.getSelectionEnd(), line.end);
    if (state.hasFocus && start < end) {
        constexpr Colour selection = (Palette::muted & ~0xFFu) | 0x60;  // shows on any ground
        painter_.fill(span(start, end), selection);
    }
    painter_.text(textOf(line), left, options_.style, options_.textColour);
    // Asking lineOf draws the caret once where a word is broken, although that position ends one
    // line and starts the next.
    if (state.showsCaret && lineOf(model_.getCaret()) == index) {
        AM_Rect caret = span(model_.getCaret(), model_.getCaret()).inset(0.0f, 1.0f);
        caret.width = caretWidth;
        painter_.fill(caret, painter_.accent());
    }
}

}  // namespace AM_Prompt
