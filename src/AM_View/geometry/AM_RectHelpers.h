// What the skin editor and the shape controls ask of rectangles and lines.
#pragma once

#include "AM_View/geometry/AM_Path.h"

// The rectangle between two opposite corners; its size is never negative.
AM_Rect makeRectFromPoints(vec2 first, vec2 second);

// Where a rectangle goes along one axis, relative to a reference.
enum class AM_RectAlignment { unchanged, before, start, centre, end, behind };
void alignRectTo(AM_Rect& rect, const AM_Rect& reference, AM_RectAlignment horizontal,
                 AM_RectAlignment vertical);
// The same by one code, 6 * horizontal + vertical.
void alignRectTo(AM_Rect& rect, const AM_Rect& reference, int code);

enum class AM_ResizeHandle {
    none = -1,
    topLeft,
    top,
    topRight,
    right,
    bottomRight,
    bottom,
    bottomLeft,
    left,
};
// The handles are small squares inside the corners and the middles of the edges.
AM_ResizeHandle hitTestResizeHandle(const AM_Rect& rect, vec2 point);

// Bottom left, bottom right, top right, top left.
void appendRectCorners(AM_Path& path, const AM_Rect& rect);

inline constexpr float smallestCornerRadius = 2.0f;
// Replaces the path by the outline of a rounded rectangle: four equally long runs of points, from
// the top left corner clockwise. Below that radius the corners are sharp.
void makeRoundRectPolygon(AM_Path& path, const AM_Rect& rect, float radius);

enum class AM_Crossing { parallel, coinciding, segments, linesOnly };
struct AM_Intersection {
    AM_Crossing crossing = AM_Crossing::parallel;
    vec2 point;  // of coinciding lines the middle of the first segment, of parallel ones (0, 0)
};
AM_Intersection vec2RayIntersect(vec2 a1, vec2 a2, vec2 b1, vec2 b2);
