/*
 * Draws the parts that plain controls have in common, from colours and graphics that the caller
 * looks up in the control's slots. drawPlainFace layers three of the helpers: the graphic lies at
 * the bottom, the fill covers it and the frame comes last, so an opaque colour 0 hides graphic 0.
 */
#include "AM_View/Controls/common/AM_SlotPainting.h"

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"

void drawGraphicSlot(AM_Context& context, AM_Graphic* graphic, const AM_Rect& rect, float value) {
    if (graphic)
        graphic->drawScaled(context, rect, value);
}

void fillWithColour(AM_Context& context, const AM_Colour* colour, const AM_Rect& rect) {
    if (!colour)
        return;
    context.setColourObject(colour);
    context.fillRect(rect);
}

void frameWithColour(AM_Context& context, const AM_Colour* colour, const AM_Rect& rect,
                     float width) {
    if (!colour)
        return;
    context.setColourObject(colour);
    context.frameRect(rect, width);
}

void drawPlainFace(AM_Context& context, const AM_ViewControl& control, float borderWidth) {
    const AM_Rect& bounds = control.getBounds();
    drawGraphicSlot(context, control.getGraphic(0), bounds);
    fillWithColour(context, control.getColour(0), bounds);
    // The line is centred on the edges it is given. Moved in by 0.5, a border of width 1 covers
    // just the outermost unit of the bounds; a wider one would reach past them.
    frameWithColour(context, control.getColour(1), bounds.inset(0.5f), borderWidth);
}

AM_Colour* firstColourOf(const AM_ViewControl& control, std::initializer_list<int> slots) {
    for (const int slot : slots) {
        if (AM_Colour* colour = control.getColour(slot))
            return colour;
    }
    return nullptr;
}

void drawPlainCaption(AM_Context& context, const AM_Colour* colour, std::string_view text,
                      const AM_Rect& rect, float fontSize) {
    // Y grows downwards, so this raises the text by 2.
    constexpr vec2 lift{0.0f, -2.0f};
    context.setColourObject(colour);
    context.setFont(nullptr);
    context.setFontSize(fontSize);
    context.drawText(text, rect.translated(lift), AM_TextAlignment::centre, true);
}
