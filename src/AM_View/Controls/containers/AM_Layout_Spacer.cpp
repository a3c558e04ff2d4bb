/*
 * Takes up room in a layout and paints an optional ground with an optional line on it. The shape
 * of the bounds decides the line's direction, and placeLine gives its position across them.
 * Without a line colour just the ground is drawn.
 */
#include "AM_View/Controls/containers/AM_Layout_Spacer.h"

#include "AM_View/drawing/AM_Context.h"

namespace AM_Layout {

namespace {

constexpr std::string_view spacerColours[] = {"Background", "Line"};
constexpr std::string_view spacerLineAlignNames[] = {"min", "center", "max"};

}  // namespace

const AM_ControlType Spacer::type = AM_ControlType::of<Spacer>("Layout-Spacer", {100, 100});

Spacer::Spacer(AM_ViewMan& viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.colours = spacerColours});
    Spacer::getPropertyDescriptions().reset();
}

AM_Properties Spacer::getPropertyDescriptions() {
    return addResizeProperties({
        {"Line Size", lineSize_, 0, 999, 1, 1},
        {"Line Align", lineAlign_, spacerLineAlignNames, LineAlign::centre},
    });
}

void Spacer::setLine(float size, LineAlign align) {
    lineSize_ = size;
    lineAlign_ = align;
    invalidate();
}

// Gives the middle of the line, half its size away from the edge it is aligned to. Across a length
// of 100, a line of size 4 lies at 2, 50 or 98.
float Spacer::placeLine(float start, float length) const {
    if (lineAlign_ == LineAlign::min)
        return start + lineSize_ * 0.5f;
    return start + (lineAlign_ == LineAlign::max ? length - lineSize_ * 0.5f : length * 0.5f);
}

void Spacer::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    if (useColour(context, backgroundColour))
        context.fillRect(bounds);
    // Selected after the ground is filled, because it replaces the current colour.
    if (!useColour(context, lineColour))
        return;
    // A square counts as upright and gets a vertical line.
    if (bounds.width <= bounds.height) {
        const float x = placeLine(bounds.x, bounds.width);
        context.drawLine({x, bounds.y}, {x, bounds.bottom()}, lineSize_);
    } else {
        const float y = placeLine(bounds.y, bounds.height);
        context.drawLine({bounds.x, y}, {bounds.right(), y}, lineSize_);
    }
}

}  // namespace AM_Layout
