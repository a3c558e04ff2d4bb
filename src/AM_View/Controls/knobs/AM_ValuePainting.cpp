#include "AM_View/Controls/knobs/AM_ValuePainting.h"

#include "AM_View/drawing/AM_Context.h"

void drawBlendedGraphic(AM_Context& context, AM_Graphic* graphic, const AM_Rect& rect, float value,
                        AM_BlendMode blend) {
    const AM_BlendMode before = context.getBlendMode();
    context.setBlendMode(blend);
    drawGraphicSlot(context, graphic, rect, value);
    context.setBlendMode(before);
}
