#include "AM_View/Controls/workshop/AM_ColourSwatch.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/workshop/AM_ColourEdits.h"
#include "AM_View/drawing/AM_Context.h"

void AM_ColourSwatch::paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions&) {
    constexpr float topShare = 0.05f;
    const float side = std::min(rect.width, rect.height) * share;
    const float border = std::min(isCurrent ? 2.0f : 1.0f, side * 0.5f);
    const AM_Rect square{rect.centre().x - side * 0.5f, rect.y + rect.height * topShare, side,
                         side};
    drawCheckerboard(context, square.inset(border));
    fillWithColour(context, colour, square.inset(border));
    const float grey = isCurrent ? 1.0f : 0.0f;
    context.setColour(grey, grey, grey, 1.0f);
    context.frameRect(square.inset(border * 0.5f), border);
}
