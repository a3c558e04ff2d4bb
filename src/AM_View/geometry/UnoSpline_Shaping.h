// Operations that shape, straighten and thin out the selected points of a curve.
#pragma once

#include "AM_View/geometry/UnoSpline_Selection.h"

namespace UnoSpline {

// Every selected run that only rises or only falls becomes half a cycle of a sine.
void sinOMatic(Array& curve);

// Onto the line between the first and the last selected point, and evenly between them.
void lineUp(Array& curve);
void distributeX(Array& curve);
// Removes the points, selected or not, that lie on a straight line between their neighbours.
void cleanUp(Array& curve);
// Merges close points, then removes those whose two segments one can stand for.
void simplifyCurve(Array& curve);

}  // namespace UnoSpline
