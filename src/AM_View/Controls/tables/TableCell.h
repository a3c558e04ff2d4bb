// The faces of cells, buttons and icons, as tables and the preferences page draw them.
#pragma once

#include "AM_View/core/AM_FontControl.h"

struct TableCellColours {
    const AM_Colour* border = nullptr;
    const AM_Colour* text = nullptr;
    const AM_Colour* background = nullptr;
};

// What has no colour or no graphic isn't drawn.
namespace TableCell {

// The line lies inside the cell.
void outline(AM_Context& context, const AM_Rect& cell, const AM_Colour* colour,
             float lineWidth = 1.0f);
void drawFace(AM_Context& context, const AM_Rect& cell, const TableCellColours& colours,
              float lineWidth = 1.0f);
void drawIcon(AM_Context& context, const AM_Rect& cell, const AM_Colour* border, AM_Graphic* icon,
              float value = 1.0f);

// Texts that are aligned left keep half a font size from the edge.
AM_Rect indent(const AM_Rect& box, AM_TextAlignment alignment, float fontSize);
// One line at the top of the cell, in the control's font and with its vertical offset.
void drawText(AM_Context& context, const AM_FontControl& control, std::string_view text,
              const AM_Rect& cell, const AM_Colour* colour, AM_TextAlignment alignment);

// The slot's colour or, while it is empty, the editor's colour of that name.
const AM_Colour* colourOr(const AM_ViewControl& control, int slot, std::string_view fallback);

}  // namespace TableCell
