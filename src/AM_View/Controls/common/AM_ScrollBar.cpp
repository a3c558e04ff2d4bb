#include "AM_View/Controls/common/AM_ScrollBar.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_RectHelpers.h"

#include <utility>

namespace {

constexpr float scrollTrackInset = 2.5f;
constexpr float scrollTrackShortening = 3.0f;
constexpr float roundedHandleShortening = 4.0f;
constexpr int64_t scrollHideDelay = 300'000'000;  // nanoseconds

}  // namespace

AM_Rect AM_ScrollBar::layOut(const AM_Rect& bounds) {
    AM_Rect rest = bounds;
    if (isVertical()) {
        rest.width -= style.thickness;
        strip_ = {rest.right(), bounds.y, style.thickness, bounds.height};
    } else {
        rest.height -= style.thickness;
        strip_ = {bounds.x, rest.bottom(), bounds.width, style.thickness};
    }
    view_ = style.placement == Placement::nextToView ? rest : bounds;
    moveTo(position_);
    return view_;
}

AM_Rect AM_ScrollBar::getTrack() const {
    return strip_.inset(scrollTrackInset);
}

float AM_ScrollBar::getTrackLength() const {
    return std::max(1.0f, getViewLength() - scrollTrackShortening);
}

AM_Rect AM_ScrollBar::getHandleRect() const {
    const float ratio = getTrackLength() / std::max(getTrackLength(), contentLength_);
    AM_Rect handle = getTrack().inset(0.5f);
    (isVertical() ? handle.y : handle.x) += ratio * position_;
    (isVertical() ? handle.height : handle.width) = ratio * getTrackLength();
    return handle;
}

bool AM_ScrollBar::moveTo(float position) {
    const float last = isScrollable() ? contentLength_ - getTrackLength() : 0.0f;
    const float limited = std::max(0.0f, std::min(position, last));
    return std::exchange(position_, limited) != limited;
}

bool AM_ScrollBar::setPosition(float position) {
    if (position == position_)
        return false;
    return moveTo(style.step > 0.0f ? std::round(position / style.step) * style.step : position);
}

bool AM_ScrollBar::setContentLength(float length) {
    contentLength_ = length;
    return moveTo(position_);
}

bool AM_ScrollBar::mouseDown(vec2 point) {
    grab_.reset();
    if (!isScrollable() || !strip_.contains(point))
        return false;
    const AM_Rect handle = getHandleRect();
    const float intoHandle = along(point - handle.position());
    if (intoHandle >= 0.0f && intoHandle <= along(handle.size())) {
        grab_ = Grab{along(point), position_};
        return false;
    }
    return setPosition(position_ + std::copysign(getTrackLength(), intoHandle));
}

bool AM_ScrollBar::mouseDrag(vec2 point) {
    return grab_ && setPosition(grab_->position + (along(point) - grab_->coordinate) *
                                                      contentLength_ / getTrackLength());
}

bool AM_ScrollBar::mouseWheel(float steps, int64_t now) {
    if (!isScrollable())
        return false;
    moveTo(position_ - steps * style.step);
    lastScrollTime_ = now;
    return true;
}

bool AM_ScrollBar::timer(int64_t now) {
    const bool wasShown = isHandleShown();
    isShownAfterScroll_ =
        isDragging() || (lastScrollTime_ && now - *lastScrollTime_ <= scrollHideDelay);
    return wasShown != isHandleShown();
}

bool AM_ScrollBar::isHandleShown() const {
    return style.visibility == Visibility::always ||
           (isScrollable() && (style.visibility == Visibility::ifRequired || isShownAfterScroll_));
}

void AM_ScrollBar::draw(AM_Context& context, const AM_Colour* background, const AM_Colour* frame,
                        const AM_Colour* handle) const {
    if (!handle || (style.visibility == Visibility::ifRequired && !isScrollable()))
        return;
    const AM_ClipScope clip(context, strip_);
    fillWithColour(context, background, getTrack());
    frameWithColour(context, frame, getTrack());
    if (isHandleShown())
        drawHandle(context, *handle, getHandleRect(), style.handleStyle, style.orientation);
}

void AM_ScrollBar::drawHandle(AM_Context& context, const AM_Colour& colour, const AM_Rect& rect,
                              HandleStyle handleStyle, Orientation orientation) {
    if (handleStyle == HandleStyle::square) {
        fillWithColour(context, &colour, rect);
        return;
    }
    AM_Rect pill = rect;
    const bool isUpright = orientation == Orientation::vertical;
    const float diameter = isUpright ? pill.width : pill.height;
    float& length = isUpright ? pill.height : pill.width;
    length = std::max(length - roundedHandleShortening, diameter);

    AM_Path& outline = context.getPointBuffer();
    makeRoundRectPolygon(outline, pill, diameter * 0.5f);
    context.setColourObject(&colour);
    context.fillPath(outline);
}
