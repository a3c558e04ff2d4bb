// The scroll bar's geometry, and the search for the next row.
#include "AM_View/prompts/AM_PromptScrolling.h"

#include "AM_Files/AM_String.h"
#include "Platform/AM_Input.h"

#include <utility>

namespace AM_Prompt {

// Keeps a scroll offset within its content and finds the row that a key leads to. Each change of
// the offset ends in scrollTo, which limits it; setUp calls it too, so that an old offset fits a
// new view or content height. Dragging the bar begins in press, which sets the grip, goes on in
// drag and ends in release. RowList keeps no position of its own: follow and followDigit turn a
// key and the current row into calls of search, which passes over rows that can't be chosen.
void Scroller::setUp(const AM_Rect& view, float contentHeight) {
    view_ = view;
    contentHeight_ = contentHeight;
    scrollTo(offset_);
}

void Scroller::scrollTo(float offset) {
    // Content of 400 in a view of 256 allows offsets from 0 to 144; content that fits allows only
    // 0.
    offset_ = std::clamp(std::round(offset), 0.0f, std::max(contentHeight_ - view_.height, 0.0f));
}

AM_Rect Scroller::strip(float top, float height) const {
    return {view_.x, toWindow(top), view_.width - (overflows() ? barWidth : 0.0f), height};
}

void Scroller::wheel(int step) {
    constexpr float mostPerStep = 3.0f * rowHeight;
    // A positive step moves towards the top. A step is 72 units, but half the view where that is
    // less, so a low view doesn't skip content.
    scrollTo(offset_ - static_cast<float>(step) * std::min(mostPerStep, view_.height * 0.5f));
}

void Scroller::reveal(float top, float height) {
    // Moves no further than needed. In a view of 100 at offset 0, a strip of 16 at 120 leads to
    // 36, its bottom at the view's. If the strip is higher than the view, its top wins.
    scrollTo(std::min(std::max(offset_, top + height - view_.height), top));
}

AM_Rect Scroller::thumb() const {
    // Call this only when the content overflows, or the share below divides by zero. A view of 256
    // over content of 4096 would give a thumb of 16, which is raised to 24; half the view is the
    // upper limit.
    const float height = std::min(std::max(view_.height * view_.height / contentHeight_, rowHeight),
                                  view_.height / 2);
    const float share = offset_ / (contentHeight_ - view_.height);
    return {view_.right() - barWidth, view_.y + share * (view_.height - height), barWidth, height};
}

bool Scroller::press(vec2 point) {
    if (!overflows() || !view_.contains(point) || point.x < thumb().x)
        return false;
    // A press on the thumb keeps its place under the pointer. Beside it, the thumb's middle jumps
    // to the pointer through the drag that follows.
    grip_ = thumb().contains(point) ? point.y - thumb().y : thumb().height * 0.5f;
    return drag(point);
}

bool Scroller::drag(vec2 point) {
    if (!grip_ || !overflows())
        return false;
    // The inverse of thumb: the distance the thumb can travel is mapped to the distance the
    // content can.
    const float share = (point.y - *grip_ - view_.y) / (view_.height - thumb().height);
    scrollTo(share * (contentHeight_ - view_.height));
    return true;
}

bool Scroller::release() {
    return std::exchange(grip_, std::nullopt).has_value();
}

void Scroller::paint(Painter& painter) const {
    if (overflows())
        painter.box(thumb().inset(barWidth / 3.0f, 0.0f), highlightRadius,
                    grip_ ? Palette::muted : Palette::dim);
}

std::optional<int> RowList::search(int start, int direction, bool around,
                                   const Match& matches) const {
    // After count steps each row has been seen once, which ends a search that goes around. With no
    // rows the loop never runs, so the remainder isn't taken by zero.
    for (int steps = 0, row = start; steps < count; ++steps, row += direction) {
        if (around)
            row = (row + count) % count;
        if (row < 0 || row >= count)
            break;
        const auto text = textOf(row);
        if (text && (!matches || matches(*text)))
            return row;
    }
    return std::nullopt;
}

std::optional<int> RowList::followDigit(char digit, std::string& number, int from) const {
    constexpr std::string_view digits = "0123456789";
    const auto numberIn = [digits](std::string_view text) {
        // Takes the first run of digits: "Channel 12b" gives "12", a text without digits an empty
        // string.
        text.remove_prefix(std::min(text.find_first_of(digits), text.size()));
        return text.substr(0, text.find_first_not_of(digits));
    };
    const auto isNumber = [&](std::string_view text) { return numberIn(text) == number; };
    const auto beginsSo = [&](std::string_view text) { return numberIn(text).starts_with(number); };
    // After "1", the digit 2 looks for 12 and, failing that, starts over with 2. An exact number
    // comes before a longer one, so 1 finds row 1 even if 10 stands first. The caller's number
    // keeps the last attempt.
    for (const std::string& typed : {number + digit, std::string(1, digit)}) {
        number = typed;
        if (const auto row = search(from + 1, 1, true, isNumber))
            return row;
        if (const auto row = search(from + 1, 1, true, beginsSo))
            return row;
    }
    return std::nullopt;
}

std::optional<int> RowList::follow(char32_t key, int from) const {
    const int last = count - 1;
    switch (key) {
        case AM_Key::down:
            return search(from < 0 ? start.value_or(0) : from + 1, 1, wraps);
        case AM_Key::up:
            return search(from < 0 ? start.value_or(last) : from - 1, -1, wraps);
        case AM_Key::home:
            return search(0, 1, false);
        case AM_Key::end:
            return search(last, -1, false);
        case AM_Key::pageDown:
            // Searches back from the target, so if that row can't be chosen the nearest one before
            // it is taken. Page Up does the reverse.
            return search(std::min(from + perPage, last), -1, false);
        case AM_Key::pageUp:
            return search(std::max(from - perPage, 0), 1, false);
        default:
            if (key <= ' ' || key > '~')
                return std::nullopt;
            // Starts behind the current row and goes around, so repeating a letter visits all rows
            // that begin with it.
            return search(from + 1, 1, true, [key](std::string_view text) {
                return !text.empty() &&
                       AM_STD::toUpper(text[0]) == AM_STD::toUpper(static_cast<char>(key));
            });
    }
}

}  // namespace AM_Prompt
