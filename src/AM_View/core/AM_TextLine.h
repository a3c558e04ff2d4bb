// Where a single line of text lies in its box.
#pragma once

#include "AM_View/core/AM_FontControl.h"

// The box itself, or its lowest part, which the line fills. AM_Context::drawText does the rest.
inline AM_Rect placeTextLine(const AM_Rect& box, AM_TextVAlignment alignment, float fontSize) {
    return alignment == AM_TextVAlignment::bottom
               ? AM_Rect{box.x, box.bottom() - fontSize, box.width, fontSize}
               : box;
}
