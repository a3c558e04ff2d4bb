/*
 * Hands each press on the chip to its callback and paints the look of its current state, as a
 * rounded shape if a corner radius is set and as the plain button otherwise.
 */
#include "AM_View/Controls/browser/TagChip.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/geometry/AM_RectHelpers.h"

bool TagChip::mouseDown(vec2 point, unsigned modifiers) {
    if (onPress)
        onPress(*this, point, modifiers);
    return false;
}

void TagChip::draw(AM_Context& context) {
    if (cornerRadius <= 0.0f)
        return Control::draw(context);
    const AM_StateButton::State& look = states.at(static_cast<std::size_t>(getCurrentState()));
    AM_Rect face = getBounds();
    // Taken off before anything is painted, so background, frame and label all stay clear of the
    // gap.
    face.width -= trailingGap;

    const auto outline = [&](const AM_Colour* colour, const AM_Rect& rect) -> AM_Path& {
        AM_Path& path = context.getPointBuffer();
        // A radius beyond half the height is cut: 20 on a chip 14 high becomes 7.
        makeRoundRectPolygon(path, rect, std::min(cornerRadius, rect.height * 0.5f));
        context.setColourObject(colour);
        return path;
    };
    if (look.background)
        context.fillPath(outline(look.background, face));
    if (look.frame)
        context.strokePath(outline(look.frame, face.inset(0.5f)), 1.0f, true);
    if (look.graphic) {
        // The icon takes a square at the left end: on a face of 60 by 14, the label is left with
        // 46.
        drawGraphicSlot(context, look.graphic, {face.x, face.y, face.height, face.height});
        face = AM_Rect::fromEdges(face.x + face.height, face.y, face.right(), face.bottom());
    }
    context.setColourObject(look.text);
    drawText(context, label, face);
}
