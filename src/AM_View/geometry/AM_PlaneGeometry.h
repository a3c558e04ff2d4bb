// Crossings, distances and roots that the curve and path code shares.
#pragma once

#include "AM_View/geometry/AM_RectHelpers.h"

#include <array>

// Like vec2RayIntersect, but lines that cross beyond the segments' ends give the point (0, 0).
AM_Intersection intersectSegments(vec2 a1, vec2 a2, vec2 b1, vec2 b2);

// Where an endless line meets a segment's own line.
enum class AM_LineCrossing { beforeStart, beyondEndOrParallel, within, coinciding };
struct AM_LineIntersection {
    AM_LineCrossing crossing = AM_LineCrossing::beyondEndOrParallel;
    vec2 point;  // for `within`; for `coinciding` the segment's middle
};
AM_LineIntersection intersectSegmentWithLine(vec2 start, vec2 end, vec2 line1, vec2 line2);

// The point minus the nearest point of the segment.
vec2 pointToSegmentOffset(vec2 point, vec2 start, vec2 end);

// The one or two segments of a path that meet at its point nearest to another. At the path's ends
// the segment starts at that point, in between both end there. None with fewer than two points.
struct AM_NearestSegments {
    std::array<std::pair<vec2, vec2>, 2> segments{};
    int count = 0;
};
AM_NearestSegments findNearestPathPoint(vec2 point, AM_PathView path);

// The real roots of a t^3 + b t^2 + c t + d, unsorted. Leading coefficients below 0.001 count as 0.
struct AM_CubicRoots {
    std::array<float, 3> roots{};
    int count = 0;
};
AM_CubicRoots solveCubic(float a, float b, float c, float d);
