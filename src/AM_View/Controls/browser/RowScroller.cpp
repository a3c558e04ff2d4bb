/*
 * Keeps a list's scroll position as a whole line and converts between that line and pixels along
 * the bar. Changes of range and of position go through scrollTo, which holds the first line within
 * the range. The thumb's place and length are not stored but worked out from the strip, the range
 * and the first line, so layOut and setRange have to be up to date before the bar is drawn or the
 * pointer is tested.
 */
#include "AM_View/Controls/browser/RowScroller.h"

#include "AM_View/Controls/common/AM_ScrollBar.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"

#include <utility>

namespace {

constexpr float laneMargin = 3.0f;
constexpr float shortestThumb = 20.0f;  // the pointer must find it among 30,000 rows too

}  // namespace

void RowScroller::layOut(const AM_Rect& strip, bool isVertical, float thumbWidth) {
    strip_ = strip;
    isVertical_ = isVertical;
    thumbWidth_ = thumbWidth;
}

void RowScroller::setRange(int numLines, int linesPerPage) {
    numLines_ = numLines;
    linesPerPage_ = std::max(linesPerPage, 1);
    scrollTo(first_);
}

// Zero is applied last, so a list shorter than its page stays at the top: 5 lines with 8 per page
// give a limit of -3 and a position of 0.
bool RowScroller::scrollTo(int line) {
    const int limited = std::max(0, std::min(line, numLines_ - linesPerPage_));
    return std::exchange(first_, limited) != limited;
}

bool RowScroller::reveal(int line) {
    return !shows(line) && scrollTo(line < first_ ? line : line - linesPerPage_ + 1);
}

float RowScroller::laneStart() const {
    return along(strip_.position()) + laneMargin;
}

float RowScroller::laneLength() const {
    return std::max(along(strip_.size()) - 2.0f * laneMargin, 1.0f);
}

float RowScroller::thumbLength() const {
    const float share =
        static_cast<float>(linesPerPage_) / static_cast<float>(std::max(numLines_, linesPerPage_));
    // A short thumb grows to 20 pixels, but to no more than half the lane, so that it keeps room
    // to travel. With 10 of 1,000 lines shown in a lane of 200 pixels, the share is 2 pixels and
    // the thumb gets 20.
    return std::max(share * laneLength(), std::min(shortestThumb, laneLength() * 0.5f));
}

float RowScroller::pixelsPerLine() const {
    return (laneLength() - thumbLength()) /
           static_cast<float>(std::max(numLines_ - linesPerPage_, 1));
}

float RowScroller::thumbStart() const {
    return laneStart() + static_cast<float>(first_) * pixelsPerLine();
}

int RowScroller::sideOfThumb(vec2 point) const {
    const float intoThumb = along(point) - thumbStart();
    // The difference of the two tests is the -1, 0 or 1 that is promised.
    return (intoThumb > thumbLength()) - (intoThumb < 0.0f);
}

bool RowScroller::moveThumbTo(float start) {
    // Without the first test, a list that fits its page would divide by zero: its thumb fills the
    // lane, and pixelsPerLine is 0.
    return isScrollable() &&
           scrollTo(AM_PixelRect::truncate(std::round((start - laneStart()) / pixelsPerLine())));
}

bool RowScroller::jumpTo(vec2 point) {
    return moveThumbTo(along(point) - thumbLength() * 0.5f);
}

bool RowScroller::drag(vec2 point) {
    // The grip keeps the thumb at the same place under the pointer. Without a grab before it, a
    // drag moves nothing.
    return grip_ && moveThumbTo(along(point) - *grip_);
}

AM_Rect RowScroller::barRect(float start, float length) const {
    const vec2 side = strip_.centre() - vec2{thumbWidth_, thumbWidth_} * 0.5f;
    return isVertical_ ? AM_Rect{side.x, start, thumbWidth_, length}
                       : AM_Rect{start, side.y, length, thumbWidth_};
}

void RowScroller::draw(AM_Context& context, const Colours& colours) const {
    if (!isScrollable())
        return;
    const auto drawCapsule = [&](const AM_Colour* colour, const AM_Rect& rect) {
        using enum AM_ScrollBar::Orientation;
        if (colour)
            AM_ScrollBar::drawHandle(context, *colour, rect, AM_ScrollBar::HandleStyle::rounded,
                                     isVertical_ ? vertical : horizontal);
    };
    const AM_Rect lane = barRect(laneStart(), laneLength());
    drawCapsule(colours.track, lane);
    frameWithColour(context, colours.border, lane.inset(-0.5f));
    drawCapsule(colours.thumb, barRect(thumbStart(), thumbLength()));
}
