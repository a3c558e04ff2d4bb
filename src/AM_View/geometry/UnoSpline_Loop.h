// The loop region of an envelope: two places, and the points that mark them.
#pragma once

#include "AM_View/geometry/UnoSpline.h"

namespace UnoSpline {

// The last point of the range with that marker, or -1.
int findLoopMarker(const Array& curve, Point::Flag marker);

// The other end comes along when it is passed.
void setLoopStartPoint(Array& curve, int index);
void setLoopEndPoint(Array& curve, int index);
// The same for a place; a point that lies exactly there gets the marker.
void setLoopStart(Array& curve, float x);
void setLoopEnd(Array& curve, float x);

// After points have moved: the places follow the markers, and the start comes first.
void normalizeLoopMarkers(Array& curve);

}  // namespace UnoSpline
