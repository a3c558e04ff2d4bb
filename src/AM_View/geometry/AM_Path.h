// Paths as plain lists of points, in which one special point parts the sub-paths.
#pragma once

#include "Platform/AM_Geometry.h"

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
