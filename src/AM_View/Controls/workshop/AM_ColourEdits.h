// What the tools that edit colours share: undo, the news of a change, and the clipboard.
#pragma once

#include "AM_View/drawing/AM_Colour.h"

class AM_Context;

// Before a change.
void pushColourUndo(AM_Colour& colour, std::string_view stepName);
// After it; of a stop, also for its gradient.
void announceColourChange(AM_Colour& colour);

// RRGGBBAA.
std::string toColourText(const AM_RGBA& colour);
void copyColourText(AM_ViewMan& viewMan, const AM_RGBA& colour);
// Nothing unless the clipboard's text starts with 3, 4, 6 or 8 hexadecimal digits, or with
// "#" and those.
std::optional<AM_RGBA> readColourText(AM_ViewMan& viewMan);
// With undo; the colour stays when there is no such text.
void pasteColourText(AM_Colour& colour);

// Four squares in black and white, which show through a translucent colour.
void drawCheckerboard(AM_Context& context, const AM_Rect& rect);
