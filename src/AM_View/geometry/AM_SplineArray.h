// Paths of cubic segments: mended, cut, and flattened into points.
#pragma once

#include "AM_View/geometry/UnoSpline_Segment.h"

using AM_SplineArray = std::vector<UnoSpline::Segment>;

// Ends a sub-path.
inline constexpr UnoSpline::Segment splineSeparator{pathSeparator, pathSeparator, pathSeparator,
                                                    pathSeparator};

// Joins segments of a sub-path that don't meet by straight ones.
void closeHolesInSplineArray(AM_SplineArray& segments);
// The same; on request each sub-path is also led back to its start.
void repairSplineArray(AM_SplineArray& segments, bool close);

// Append to the path, at most 256 points a segment. The scale says how many pixels a unit will be.
void flattenSegment(AM_Path& path, const UnoSpline::Segment& segment, float scale = 1.0f);
void flattenSplineArray(AM_Path& path, const AM_SplineArray& segments, float scale = 1.0f);
// Replaces the path by that of the repaired segments, which themselves stay as they are.
void flattenRepaired(AM_Path& path, const AM_SplineArray& segments, bool close, float scale);

// An arc from the start around the centre; positive degrees turn from +x towards +y.
void appendArc(AM_SplineArray& segments, vec2 centre, vec2 start, float sweepDegrees);
// The same as one segment, good for up to a quarter turn.
UnoSpline::Segment makeShortArc(vec2 centre, vec2 start, float sweepDegrees);

// Keeps what lies inside a convex polygon that runs anticlockwise on the screen.
void splitSplineArrayAtCrossings(AM_SplineArray& segments, AM_PathView polygon);
