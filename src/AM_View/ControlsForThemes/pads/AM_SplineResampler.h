// Makes a dense curve of a few samples, through a natural cubic spline.
#pragma once

#include "Platform/AM_Geometry.h"

#include <span>
#include <vector>

// y = a + b t + c t^2 + d t^3, with t counted from x.
struct SplineSegment {
    float x, a, b, c, d;
};

// Points are sorted by x. Two at the same x give a flat segment without length.

// Appends one segment for each point but the last; nothing for fewer than two.
void fitNaturalCubicSpline(std::span<const vec2> points, std::vector<SplineSegment>& segments);

// The output becomes the first point, one for each whole x from there, and the last point. Fewer
// than three leave it empty. The segments are working space, which keeps its storage.
void resampleBySpline(std::span<const vec2> points, std::vector<vec2>& output,
                      std::vector<SplineSegment>& segments);
