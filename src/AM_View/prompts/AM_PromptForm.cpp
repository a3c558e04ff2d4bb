// Places a form, and routes its events.
#include "AM_View/prompts/AM_PromptForm.h"

#include <ranges>
#include <utility>

namespace AM_Prompt {

namespace {

constexpr std::int64_t doubleClickMilliseconds = 400;
constexpr float doubleClickDistance = 4.0f;
constexpr std::int64_t caretBlinkMilliseconds = 530;

AM_PixelRect centredIn(const AM_PixelRect& area, int width, int height) {
    return {area.x + (area.width - width) / 2, area.y + (area.height - height) / 2, width, height};
}

}  // namespace

TextBox& Form::addTextBox(const AM_Rect& frame, std::string_view text,
                          const TextBox::Options& options) {
    TextBox& box = add<TextBox>(frame, services_, painter(), text, options);
    box.setPasteListener([this] { answered(); });
    return box;
}

Button* Form::addButtonRow(std::vector<ButtonRequest> buttons, vec2 formSize) {
    // Starts a gap too far right because the loop takes off a gap for the last button too. In a
    // form 300 wide, two buttons of 80 give 292 - 88 - 88 = 116, so they cover 116 to 196 and 204
    // to 284, which is 300 less the margin.
    float x = formSize.x - margin + gap;
    for (const ButtonRequest& button : buttons)
        x -= Button::sizeFor(painter(), button.text).x + gap;
    Button* defaultButton = nullptr;
    for (ButtonRequest& request : buttons) {
        const vec2 size = Button::sizeFor(painter(), request.text);
        Button& button = add<Button>(AM_Rect{x, formSize.y - margin - size.y, size.x, size.y},
                                     request.text, request.isDefault, std::move(request.action));
        if (request.isDefault)
            defaultButton = &button;
        x += size.x + gap;
    }
    return defaultButton;
}

void Form::putFirst(const std::vector<Widget*>& first) {
    // Sorts by position in the list; a widget that isn't in it gets the list's size, and so comes
    // after in its old order. With c, a as the list, a, b, c, d get the keys 1, 2, 0, 2 and become
    // c, a, b, d. Painting and hit tests follow the new order too.
    std::ranges::stable_sort(widgets_, {}, [&](const std::unique_ptr<Widget>& widget) {
        return std::ranges::find(first, widget.get()) - first.begin();
    });
}

void Form::setFocus(Widget* widget) {
    focus_ = widget;
    if (widget)
        widget->reachedByKeyboard();
}

void Form::moveFocus(bool forward) {
    std::vector<Widget*> stops;
    for (const auto& widget : widgets_) {
        if (widget->takesFocus())
            stops.push_back(widget.get());
    }
    if (!forward)
        std::ranges::reverse(stops);
    // A focus that is null or no stop gives a distance of 0 to the end, and the last stop a
    // distance of 1; both go on to the first stop. Reversing the stops beforehand makes going back
    // the same walk.
    const auto current = std::ranges::find(stops, focus_);
    if (!stops.empty())
        setFocus(stops.end() - current > 1 ? current[1] : stops.front());
}

vec2 Form::getAvailableSize() const {
    const AM_PixelRect area = surroundings_.editor ? surroundings_.editor->screenBounds()
                                                   : services_.display.workAreaAt(0, 0);
    return area.toRect().size() / scale();
}

void Form::showAsDialog(vec2 size, std::string title) {
    size_ = size;
    title_ = std::move(title);
    if (!focus_)
        moveFocus(true);

    const AM_Window* editor = surroundings_.editor;
    const AM_PixelRect owner = editor ? editor->screenBounds() : AM_PixelRect{};
    const AM_PixelRect screen =
        services_.display.workAreaAt(owner.x + owner.width / 2, owner.y + owner.height / 2);
    // The upper bound is kept at 1 or more, since std::clamp needs its bounds in order even if the
    // work area is empty.
    const int width = std::clamp(toPixels(size.x), 1, std::max(screen.width, 1));
    const int height = std::clamp(toPixels(size.y), 1, std::max(screen.height, 1));
    // A large editor may reach beyond the screen.
    const AM_PixelRect visible = owner.intersected(screen);
    if (width <= visible.width && height <= visible.height) {
        const AM_PixelRect bounds = centredIn(visible, width, height);
        // An inset is placed relative to the editor's corner: centred at 450 on the screen, in an
        // editor that starts at 200, it is put at 250.
        return showInEditor({bounds.x - owner.x, bounds.y - owner.y, width, height}, windowRadius);
    }
    const AM_PixelRect bounds = centredIn(screen, width, height);
    show(services_.display.createDialog(bounds, title_, editor, *this), bounds, 0.0f);
}

void Form::showInEditor(const AM_PixelRect& bounds, float cornerRadius) {
    blinkStart_ = services_.milliseconds();
    show(services_.display.createInset(*surroundings_.editor, bounds, *this), bounds, cornerRadius);
    // Where no window came about, isFinished() already reports the end.
    if (window())
        window()->takeFocus();
}

Widget* Form::widgetAt(vec2 point) const {
    // Later widgets are painted over earlier ones, so the search starts from the last to find the
    // topmost.
    for (const auto& widget : widgets_ | std::views::reverse) {
        if (widget->frame().contains(point))
            return widget.get();
    }
    return nullptr;
}

int Form::countClick(vec2 point) {
    const std::int64_t now = services_.milliseconds();
    // Both exchanges run in statements of their own, so time and place are noted even if the first
    // test fails. Presses at 1000, 1300 and 1800 ms on one spot count 1, 2, 1, as the last comes
    // 500 ms after the one before.
    const bool follows = now - std::exchange(lastPressTime_, now) <= doubleClickMilliseconds;
    const bool isNear =
        (point - std::exchange(lastPressPoint_, point)).length() <= doubleClickDistance;
    return clickCount_ = follows && isNear ? clickCount_ + 1 : 1;
}

void Form::answered() {
    blinkStart_ = services_.milliseconds();
    isCaretOn_ = true;
    repaint();
}

bool Form::pressed(vec2 point, unsigned modifiers) {
    if (!takesInput())
        return false;
    if (!hasKeyboard_)
        window()->takeFocus();
    point = point / scale();
    // Kept until the release, so that a drag goes on reaching this widget when the pointer has
    // left it.
    hovered_ = pressed_ = widgetAt(point);
    showsFocus_ = false;
    // Sets the focus without setFocus(), so the widget isn't told that the keyboard reached it. A
    // press beside the widgets leaves the focus alone.
    if (pressed_ && pressed_->takesFocus())
        focus_ = pressed_;
    if (pressed_)
        pressed_->press(point, modifiers, countClick(point));
    answered();
    return true;
}

void Form::hover(Widget* widget) {
    if (widget == std::exchange(hovered_, widget))
        return;
    window()->setCursor(widget && widget->hasCaret() ? AM_CursorShape::text
                                                     : AM_CursorShape::arrow);
    repaint();
}

bool Form::moved(vec2 point, bool) {
    if (!takesInput())
        return false;
    hover(widgetAt(point / scale()));
    if (pressed_) {
        pressed_->drag(point / scale());
        answered();
    }
    return true;
}

void Form::pointerLeft() {
    hover(nullptr);
}

void Form::released(vec2 point) {
    // Cleared before the test for input, or a form covered during a press would go on dragging
    // once it is uncovered.
    Widget* widget = std::exchange(pressed_, nullptr);
    if (!widget || !takesInput())
        return;
    widget->release(point / scale());
    answered();
}

void Form::wheel(vec2 point, unsigned, int step) {
    if (Widget* widget = takesInput() ? widgetAt(point / scale()) : nullptr) {
        widget->wheel(step);
        repaint();
    }
}

bool Form::key(char32_t code, unsigned modifiers) {
    if (!takesInput())
        return true;
    if (focus_ && focus_->key(code, modifiers)) {
        answered();
        return true;
    }
    const bool isBackTab = code == AM_Key::tab && (modifiers & AM_Modifier::shift);
    const bool goesBack = isBackTab || code == AM_Key::left || code == AM_Key::up;
    const bool goesOn = code == AM_Key::tab || code == AM_Key::right || code == AM_Key::down;
    if (code == AM_Key::enter) {
        accept();
    } else if (code == AM_Key::escape) {
        cancel();
    } else if (goesBack || goesOn) {
        // Shift and Tab set both goesBack and goesOn, so going back has to win here.
        moveFocus(!goesBack);
        showsFocus_ = true;
    }
    answered();
    return true;
}

void Form::focusChanged(bool hasFocus) {
    hasKeyboard_ = hasFocus;
    answered();
}

void Form::tick() {
    followFonts();
    // On for the first 530 ms after the last answer, off for the next 530, and so on.
    const bool isOn = (services_.milliseconds() - blinkStart_) / caretBlinkMilliseconds % 2 == 0;
    // The exchange stands first so that the phase is kept up even where no caret shows.
    if (isOn != std::exchange(isCaretOn_, isOn) && focus_ && focus_->hasCaret() && hasKeyboard_)
        repaint();
}

void Form::setCovered(bool covered) {
    isCovered_ = covered;
    if (!covered && window())
        window()->takeFocus();
}

void Form::paint() {
    paintGround(windowRadius, Palette::panel, Palette::rim);
    painter().text(title_, {margin, margin, size_.x - 2.0f * margin, lineHeight}, titleText,
                   Palette::text);
    paintWidgets();
}

void Form::paintWidgets() {
    for (const auto& owned : widgets_) {
        Widget* widget = owned.get();
        const bool hasFocus = widget == focus_;
        widget->paint(painter(),
                      {hasFocus, hasFocus && showsFocus_, widget == hovered_, widget == pressed_,
                       hasFocus && widget->hasCaret() && isCaretOn_ && hasKeyboard_});
    }
}

}  // namespace AM_Prompt
