// Paths as plain lists of points, in which one special point parts the sub-paths.
#pragma once

#include "Platform/AM_Geometry.h"

#include <numbers>
#include <span>
#include <vector>

using AM_Path = std::vector<vec2>;
using AM_PathView = std::span<const vec2>;

// Ends one sub-path and starts the next; every path operation passes it through unchanged.
inline constexpr vec2 pathSeparator{-10000.0f, -10000.0f};

// Calls `visit` with each run of points between separators, empty runs left out.
template <typename Visit>
void forEachSubPath(AM_PathView path, Visit&& visit) {
    for (auto start = path.begin(); start != path.end();) {
        const auto end = std::find(start, path.end(), pathSeparator);
        if (end != start) {
            visit(AM_PathView(start, end));
        }
        start = end == path.end() ? end : end + 1;
    }
}

constexpr float degreesToRadians(float degrees) {
    return degrees * (std::numbers::pi_v<float> / 180.0f);
}
// At 0 degrees it points right, at 90 towards +y.
inline vec2 unitVector(float degrees) {
    return {std::cos(degreesToRadians(degrees)), std::sin(degreesToRadians(degrees))};
}
// Like a knob's pointer: at 0 degrees it points up on the screen, at 90 right.
inline vec2 dialVector(float degrees) {
    return {std::sin(degreesToRadians(degrees)), -std::cos(degreesToRadians(degrees))};
}
// A quarter turn, from +x towards +y.
constexpr vec2 normalOf(vec2 direction) {
    return {-direction.y, direction.x};
}
// Turned by the angle of a unit vector.
constexpr vec2 turnedBy(vec2 point, vec2 unit) {
    return unit * point.x + normalOf(unit) * point.y;
}
