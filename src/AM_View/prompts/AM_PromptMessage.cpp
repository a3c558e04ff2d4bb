// Sizes a message box to its text and its buttons.
#include "AM_View/prompts/AM_PromptMessage.h"

namespace AM_Prompt {

namespace {

// Sizes a message window from the inside out, because its height depends on how the text breaks at
// its width. The constructor takes the width from widthFor, counts the lines that fit it, then
// adds badge, text box and buttons before it shows the window. Every button ends in answer, which
// stores an index and finishes, and so do accept and cancel.
constexpr float leastMessageWidth = 320.0f;
constexpr float greatestMessageWidth = 480.0f;  // unless its buttons need more
constexpr std::size_t mostMessageLines = 16;    // then it scrolls
constexpr float badgeSize = 24.0f;
constexpr float badgeColumn = 36.0f;

}  // namespace

MessageForm::MessageForm(const Services& services, const Surroundings& surroundings,
                         const AM_Dialog::Message& message)
    : Form(services, surroundings), escapeButton_(message.escapeButton) {
    const bool hasBadge = message.icon != AM_Dialog::Icon::none;
    const float textLeft = margin + (hasBadge ? badgeColumn : 0.0f);
    const float width = widthFor(message, textLeft);
    const float textWidth = width - textLeft - margin;
    // TextBox::layOut breaks an unframed text at this same width, so the lines counted here are
    // the lines the box shows. With another width the frame would be too high or too low for them.
    const std::size_t numLines =
        TextBox::breakLines(painter(), message.text, bodyText, textWidth - Scroller::barWidth)
            .size();
    const AM_Rect textFrame{textLeft, titleHeight + gap, textWidth,
                            static_cast<float>(std::min(numLines, mostMessageLines)) * lineHeight};
    const vec2 size{width,
                    textFrame.bottom() + gap + 2.0f * margin + Button::sizeFor(painter(), "").y};

    if (hasBadge) {
        const bool isError = message.icon == AM_Dialog::Icon::error;
        add<Badge>(
            AM_Rect{margin, textFrame.y + (lineHeight - badgeSize) * 0.5f, badgeSize, badgeSize},
            isError ? Sign::cross : Sign::exclamation, isError ? Palette::rose : Palette::gold);
    }
    addTextBox(
        textFrame, message.text,
        {.isMultiLine = true, .isEditable = false, .isFramed = false, .textColour = Palette::soft});

    // As in the dialogs, the button that Enter presses stands at the right.
    std::vector<ButtonRequest> buttons;
    // Button 0 is added last and marked as the default, in step with accept, which answers 0. The
    // index is captured by value, since the loop goes on changing it.
    for (int index = static_cast<int>(message.buttons.size()) - 1; index >= 0; --index)
        buttons.push_back({message.buttons[static_cast<std::size_t>(index)], index == 0,
                           [this, index] { answer(index); }});
    setFocus(addButtonRow(std::move(buttons), size));
    showAsDialog(size, message.title);
}

float MessageForm::widthFor(const AM_Dialog::Message& message, float textLeft) {
    float width = margin + painter().measure(message.title, titleText);
    for (const TextBox::Line line :
         TextBox::breakLines(painter(), message.text, bodyText, greatestMessageWidth)) {
        const std::string words = message.text.substr(line.start, line.end - line.start);
        width = std::max(width, textLeft + painter().measure(words, bodyText) + Scroller::barWidth);
    }
    // Starts one gap short because the loop adds a gap for every button: three buttons get two
    // gaps between them and a margin at each end.
    float buttonsWidth = 2.0f * margin - gap;
    for (const std::string& button : message.buttons)
        buttonsWidth += Button::sizeFor(painter(), button).x + gap;
    return std::max(std::clamp(std::ceil(width + margin), leastMessageWidth, greatestMessageWidth),
                    buttonsWidth);
}

void MessageForm::answer(int button) {
    answer_ = button;
    finish();
}

}  // namespace AM_Prompt
