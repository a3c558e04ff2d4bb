/*
 * Supplies the base that the stack and the line flow build on: painting of ground and border, hit
 * testing, and moving a child to its computed place. The layouts work out rectangles and pass them
 * to place, which does nothing when the place is unchanged and otherwise passes the need for a new
 * layout down to nested layouts.
 */
#include "AM_View/Controls/containers/AM_Layout_Box.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/drawing/AM_Context.h"

namespace AM_Layout {

namespace {

constexpr std::string_view layoutColours[] = {"Background", "Border"};
constexpr std::string_view layoutGraphics[] = {"Background"};
constexpr float layoutBorderWidth = 2.0f;

}  // namespace

// A length of 31 in a room of 100 starts at 0, 35 or 69; the centre is rounded from 34.5. A length
// greater than the room gives a negative offset for centre and max.
float alignedOffset(Align align, float room, float length) {
    if (align == Align::min)
        return 0.0f;
    return align == Align::max ? room - length : std::round((room - length) * 0.5f);
}

Box::Box(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& type)
    : Base(viewMan, bounds, type) {
    setupPortsAndResources({.colours = layoutColours, .graphics = layoutGraphics});
}

void Box::place(AM_ViewControl& control, const AM_Rect& bounds) {
    const AM_Rect before = control.getBounds();
    // A sum of fractions may miss its place by a rounding error, which is no change.
    constexpr float tolerance = 0.001f;
    if (!((bounds.position() - before.position()).length() > tolerance ||
          (bounds.size() - before.size()).length() > tolerance))
        return;
    // Invalidated before and after the change, so that both the area it leaves and the one it
    // takes are redrawn.
    control.invalidate();
    control.setSize(bounds.size());
    control.offsetBy(bounds.position() - before.position());
    control.invalidate();
    // A layout that places itself is in the middle of its own layout, so it must not mark itself
    // again.
    if (auto* nested = dynamic_cast<Base*>(&control); nested && nested != this)
        nested->invalidateLayout();
}

AM_ViewControl* Box::getControlInPoint(vec2 point) {
    AM_ViewControl* hit = Base::getControlInPoint(point);
    // In edit mode the layout itself stays selectable.
    return hit == this && !isEditMode() ? nullptr : hit;
}

void Box::draw(AM_Context& context) {
    // The border is centred on the bounds, so the clip cuts off its outer half and 1 of its 2
    // units remains visible.
    const AM_ClipScope clip(context, getBounds());
    drawGraphicSlot(context, getGraphic(0), getBounds());
    fillWithColour(context, getColour(backgroundColour), getBounds());
    frameWithColour(context, getColour(borderColour), getBounds(), layoutBorderWidth);
}

void Box::propertyChanged(std::string_view) {
    invalidateLayout();
    invalidate();
}

}  // namespace AM_Layout
