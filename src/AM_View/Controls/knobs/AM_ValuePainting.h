// The bars, handles and blended graphics by which knobs and faders show their values.
#pragma once

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/drawing/AM_Blending.h"

inline constexpr std::string_view knobGraphicNames[] = {"KnobBackground", "KnobForeGround",
                                                        "KnobForePointer"};
inline constexpr std::string_view faderGraphicNames[] = {"SliderBackground", "SliderValue",
                                                         "SliderHandle"};

// Like drawGraphicSlot; the context gets its own blend mode back.
void drawBlendedGraphic(AM_Context& context, AM_Graphic* graphic, const AM_Rect& rect, float value,
                        AM_BlendMode blend);

// Values grow to the right, or upwards.

// The part of the track between the places of zero and of the value.
AM_Rect makeValueBar(const AM_Rect& track, bool isVertical, const AM_ValueRange& range,
                     float value);

// The handle is as thick as the track, keeps the graphic's proportions, and stands at a share of
// its way.
AM_Rect placeHandle(const AM_Rect& track, bool isVertical, AM_Graphic& handle, float share);
