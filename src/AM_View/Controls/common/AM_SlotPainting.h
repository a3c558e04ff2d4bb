// Paints with a control's colour or graphic slot; an empty slot paints nothing.
#pragma once

#include "Platform/AM_Geometry.h"

#include <initializer_list>
#include <string_view>

class AM_Colour;
class AM_Context;
class AM_Graphic;
class AM_ViewControl;

// The value picks the frame of a strip.
void drawGraphicSlot(AM_Context& context, AM_Graphic* graphic, const AM_Rect& rect,
                     float value = 1.0f);
void fillWithColour(AM_Context& context, const AM_Colour* colour, const AM_Rect& rect);
// The line is centred on the rectangle's edges.
void frameWithColour(AM_Context& context, const AM_Colour* colour, const AM_Rect& rect,
                     float width = 1.0f);

// The face of most controls: graphic 0, filled with colour 0 and framed within the bounds by
// colour 1.
void drawPlainFace(AM_Context& context, const AM_ViewControl& control, float borderWidth = 1.0f);

// The colour of the first of these slots that has one, or null.
AM_Colour* firstColourOf(const AM_ViewControl& control, std::initializer_list<int> slots);

// One line in the default face, centred, for the controls that have no font of their own.
inline constexpr float plainCaptionSize = 9.0f;
void drawPlainCaption(AM_Context& context, const AM_Colour* colour, std::string_view text,
                      const AM_Rect& rect, float fontSize = plainCaptionSize);
