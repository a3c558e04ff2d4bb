/*
 * Works out the whole geometry of the bar in the constructor, and answers from it where a point
 * lies and which position a handle stands for. For a drag, the caller keeps getGrabOffset() from
 * the press, subtracts it from each later y and passes the result to getPositionForHandleTop().
 */
#include "AM_View/Controls/tables/TableScrollBar.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/tables/TableCell.h"

namespace {

// In widths of the bar.
constexpr float trackDistance = 1.2f;
constexpr float handleMargin = 0.15f;
constexpr float shortestHandle = 2.0f;

}  // namespace

// Track, lane and handle are each derived from the one before, so their order of declaration
// matters. If all the content is shown, the handle fills the lane and can't travel.
TableScrollBar::TableScrollBar(const AM_Rect& bounds, float shownLength, float contentLength,
                               float position)
    : bounds_(bounds),
      track_(bounds.inset(0.0f, trackDistance * bounds.width)),
      lane_(track_.inset(1.0f + handleMargin * bounds.width)),
      handle_(lane_),
      hiddenLength_(std::max(contentLength - shownLength, 0.0f)) {
    if (hiddenLength_ <= 0.0f)
        return;
    const float share = lane_.height * safeDivide(shownLength, contentLength);
    // With a width of 10, a lane of 200 and 10 of 200 rows shown, the share of 10 is raised to 20.
    // The travel is then 180, and position 95 of 190 hidden rows moves the handle down by 90. The
    // lane's height is the limit in a very short bar.
    handle_.height = std::min(std::max(share, shortestHandle * bounds.width), lane_.height);
    handle_.y += getTravel() * position / hiddenLength_;
}

TableScrollBar::Part TableScrollBar::findPart(float y) const {
    if (y <= track_.y)
        return Part::up;
    return y >= bounds_.bottom() - bounds_.width ? Part::down : Part::track;
}

float TableScrollBar::getGrabOffset(float y) const {
    return y >= handle_.y && y < handle_.bottom() ? y - handle_.y : handle_.height * 0.5f;
}

// The reverse of the handle's placement in the constructor. Tops beyond the lane give the first or
// the last position.
float TableScrollBar::getPositionForHandleTop(float y) const {
    return std::clamp(safeDivide(y - lane_.y, getTravel()), 0.0f, 1.0f) * hiddenLength_;
}

void TableScrollBar::draw(AM_Context& context, const Look& look) const {
    const float side = bounds_.width;
    TableCell::drawIcon(context, {bounds_.x, bounds_.y, side, side}, look.outline, look.upArrow);
    TableCell::drawIcon(context, {bounds_.x, bounds_.bottom() - side, side, side}, look.outline,
                        look.downArrow);
    fillWithColour(context, look.track, track_.inset(1.0f));
    TableCell::outline(context, track_.inset(0.5f), look.outline);
    fillWithColour(context, look.handle ? look.handle : look.outline, handle_.inset(0.5f));
}
