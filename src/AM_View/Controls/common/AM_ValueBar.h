// Where faders and meters show a value: the bar along their track, and the handle on it.
#pragma once

#include "AM_View/Controls/common/AM_ValueMapping.h"

class AM_Graphic;

// Values grow to the right, or upwards.

// The part of the track between the places of zero and of the value.
AM_Rect makeValueBar(const AM_Rect& track, bool isVertical, const AM_ValueRange& range,
                     float value);

// The handle is as thick as the track, keeps the graphic's proportions, and stands at a share of
// its way.
AM_Rect placeHandle(const AM_Rect& track, bool isVertical, AM_Graphic& handle, float share);
