// Polygons around a graph's curves, whose width may follow the curve's direction like a pen's.
#pragma once

#include "AM_View/geometry/AM_Path.h"

struct AM_GraphPen {
    // Any other number is an even width.
    enum Function { even, widerWhenLevel, upright, slanted, slantedSquared };

    float width = 1.0f;
    int function = even;
    float depth = 0.0f;  // 0..1
};

// Both replace the outline; it is empty for a line of fewer than three points.
void strokeWithOffsetFunction(AM_PathView points, AM_Path& outline, const AM_GraphPen& pen);
// Around the area between two lines, whose points take turns; the upper one begins.
void strokeBandOutline(AM_PathView points, AM_Path& outline, const AM_GraphPen& pen);
