/*
 * Small drawing helpers that share one way of insetting, so that faces, icons and texts of
 * different controls line up. They hold no state: the caller passes the context, the cell and the
 * colours each time. drawFace() and drawIcon() build on outline(), and drawText() on indent().
 */
#include "AM_View/Controls/tables/TableCell.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"

namespace TableCell {

// The inset is half of the default line width.
void outline(AM_Context& context, const AM_Rect& cell, const AM_Colour* colour, float lineWidth) {
    frameWithColour(context, colour, cell.inset(0.5f), lineWidth);
}

void drawFace(AM_Context& context, const AM_Rect& cell, const TableCellColours& colours,
              float lineWidth) {
    // The background stops one unit inside the cell and leaves the rim to the outline.
    fillWithColour(context, colours.background, cell.inset(1.0f));
    outline(context, cell, colours.border, lineWidth);
}

void drawIcon(AM_Context& context, const AM_Rect& cell, const AM_Colour* border, AM_Graphic* icon,
              float value) {
    outline(context, cell, border);
    drawGraphicSlot(context, icon, cell.inset(0.5f), value);
}

// Only the left edge moves and the right one stays, so the box gets narrower: a font size of 12
// takes 6 from the width.
AM_Rect indent(const AM_Rect& box, AM_TextAlignment alignment, float fontSize) {
    const float distance = alignment == AM_TextAlignment::left ? fontSize * 0.5f : 0.0f;
    return AM_Rect::fromEdges(box.x + distance, box.y, box.right(), box.bottom());
}

void drawText(AM_Context& context, const AM_FontControl& control, std::string_view text,
              const AM_Rect& cell, const AM_Colour* colour, AM_TextAlignment alignment) {
    constexpr float lineHeight = 1.1f;  // in font sizes
    const float size = control.getFontSize();
    // The height follows from the font and not from the cell: a size of 10 makes a line of 11,
    // even in a taller cell.
    const AM_Rect line{cell.x, cell.y + control.getFontVOffset(), cell.width, size * lineHeight};
    control.useFont(context);
    context.setColourObject(colour);
    context.drawText(text, indent(line, alignment, size), alignment,
                     control.getFontVAlignment() != AM_TextVAlignment::top);
}

const AM_Colour* colourOr(const AM_ViewControl& control, int slot, std::string_view fallback) {
    const AM_Colour* own = control.getColour(slot);
    return own ? own : control.viewMan().resources().findColour(fallback);
}

}  // namespace TableCell
