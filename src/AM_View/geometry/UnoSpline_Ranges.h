// Stretches of a curve that is sorted by x: mapped, mirrored, replaced, combined with another.
#pragma once

#include "AM_View/geometry/UnoSpline_Selection.h"

namespace UnoSpline {

// Around the first point and those of the range.
AM_Rect getRegionBounds(const Array& curve);
// A side of no length goes to the rectangle's left or lower edge.
void mapToRegion(Array& curve, const AM_Rect& region);
// The run's ends go to these places. A run without width stays.
void rescaleX(Array& curve, PointRun run, float newStart, float newEnd);
// The run becomes wider by `change`, around the place `offset` behind its start.
void stretchAroundPivot(Array& curve, PointRun run, float offset, float change);
void shiftX(Array& curve, float distance);
// Both mirror the range: from left to right, and from top to bottom.
void reverseRange(Array& curve);
void invertRange(Array& curve);

// Leaves one point at each of the two places, and none between them.
void clearRange(Array& curve, float from, float to);
// The source replaces what lies under it, and is selected. With `split` the target keeps its shape
// up to the source's ends. Nothing happens when the points wouldn't fit.
void insertOverRange(Array& target, Array source, bool split);
// Into each selected run, or in place of the whole curve.
void pasteCurveIntoSelection(Array& target, const Array& pasted);

// The places at which one curve passes the other; `upper` is that of getValueAtX.
std::vector<float> findCrossings(const Array& first, const Array& second, bool upper);

// Each changes the target by a source that is stretched to the target's width.
enum class Combination { maximum, minimum, scaleBelow, scaleAbove };
void combineWithSelection(Array& target, const Array& source, Combination combination);
void printSelection(Array& target, const Array& source);
void cutAway(Array& target, const Array& source, bool below);
// Adds the source's distance from the middle, unstretched, and brings the sum back within 0..1.
void addFitting(Array& target, const Array& source);

}  // namespace UnoSpline
