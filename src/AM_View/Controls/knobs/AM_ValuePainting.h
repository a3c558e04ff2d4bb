// The graphics by which knobs and faders show their values.
#pragma once

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueBar.h"
#include "AM_View/drawing/AM_Blending.h"

inline constexpr std::string_view knobGraphicNames[] = {"KnobBackground", "KnobForeGround",
                                                        "KnobForePointer"};
inline constexpr std::string_view faderGraphicNames[] = {"SliderBackground", "SliderValue",
                                                         "SliderHandle"};

// Like drawGraphicSlot; the context gets its own blend mode back.
void drawBlendedGraphic(AM_Context& context, AM_Graphic* graphic, const AM_Rect& rect, float value,
                        AM_BlendMode blend);
