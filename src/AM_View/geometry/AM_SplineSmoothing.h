// Gives curve points the handles that round their corners, and finds the nearest place on a
// segment.
#pragma once

#include "AM_View/geometry/UnoSpline.h"

namespace UnoSpline {

// The handles follow the chord between the point's neighbours; `tension` is their length.
void smoothPoint(Array& curve, int index, float tension);
// Smooths the selected points. One at the edge of the selection keeps its outer handle.
void smoothAllPoints(Array& curve, float tension);

// The t of the segment's point that is nearest to another.
float closestPointParameter(const Segment& segment, vec2 point, float* distance = nullptr);

}  // namespace UnoSpline
