// Douglas-Peucker reduction of lines and polygons, and a one-pass thinning.
#include "AM_View/geometry/AM_PathThinning.h"

#include "AM_View/geometry/AM_PlaneGeometry.h"

namespace {

// Longer ranges are halved unseen: that bounds both the time and the depth of the recursion.
constexpr std::ptrdiff_t longestSearchedRange = 512;

// The measures answer the square of a point's distance from a chord.
float squaredDistanceFromLine(vec2 point, vec2 start, vec2 end) {
    if (start == end) {
        return (point - start).lengthSquared();
    }
    const float area = (end - start).cross(point - start);
    return area * area / (end - start).lengthSquared();
}

float squaredDistanceFromSegment(vec2 point, vec2 start, vec2 end) {
    return pointToSegmentOffset(point, start, end).lengthSquared();
}

// A long level or upright edge must not be tilted, however slightly: it would show as a blurred
// line.
const vec2* findEndOfSharpEdge(const vec2* first, const vec2* last, float squaredTolerance) {
    constexpr float shortestSquaredLength = 1024.0f;  // of squared tolerances
    constexpr float steepestSlope = 1e-5f;
    for (const vec2* point = first; point < last; ++point) {
        const vec2 edge = point[1] - point[0];
        const float squaredLength = edge.lengthSquared();
        if (squaredLength > shortestSquaredLength * squaredTolerance &&
            std::abs(edge.x * edge.y) <= steepestSlope * squaredLength) {
            return point == first ? point + 1 : point;
        }
    }
    return last;
}

// The point between the two that has to stay, or `last` if none has.
template <auto measure>
const vec2* findSplit(const vec2* first, const vec2* last, float squaredTolerance) {
    if (last - first > longestSearchedRange) {
        return first + (last - first) / 2;
    }
    const vec2* farthest = last;
    float largest = -1.0f;
    for (const vec2* point = first + 1; point < last; ++point) {
        if (const float distance = measure(*point, *first, *last); distance > largest) {
            largest = distance;
            farthest = point;
        }
    }
    if (largest >= squaredTolerance) {
        return farthest;
    }
    return largest > 0.0f ? findEndOfSharpEdge(first, last, squaredTolerance) : last;
}

// Writes the points that stay, all but the last. Writing never overtakes reading.
template <auto measure>
vec2* keepFarPoints(const vec2* first, const vec2* last, float squaredTolerance, vec2* output) {
    while (first != last) {
        const vec2* split = findSplit<measure>(first, last, squaredTolerance);
        if (split == last) {
            *output++ = *first;
        } else {
            output = keepFarPoints<measure>(first, split, squaredTolerance, output);
        }
        first = split;
    }
    return output;
}

template <auto measure>
vec2* reduceRun(AM_PathView run, float tolerance, vec2* output) {
    output = keepFarPoints<measure>(run.data(), &run.back(), tolerance * tolerance, output);
    *output++ = run.back();
    return output;
}

vec2* removeClosePoints(AM_PathView run, float minimumDistance, vec2* output) {
    *output = run.front();
    for (const vec2 point : run.subspan(1)) {
        if ((point - *output).lengthSquared() >= minimumDistance * minimumDistance) {
            *++output = point;
        }
    }
    return output + 1;
}

// `rewrite` writes a sub-path's new points, never more than it had, and answers their end.
template <typename Rewrite>
void rewriteSubPaths(AM_Path& path, std::size_t start, Rewrite&& rewrite) {
    vec2* const begin = path.data() + start;
    vec2* end = begin;
    forEachSubPath(AM_PathView(path).subspan(start), [&](AM_PathView run) {
        vec2* const runBegin = end == begin ? end : end + 1;
        vec2* const runEnd = rewrite(run, runBegin);
        if (runEnd != runBegin) {
            std::fill(end, runBegin, pathSeparator);
            end = runEnd;
        }
    });
    path.resize(static_cast<std::size_t>(end - path.data()));
}

}  // namespace

void reducePoints(AM_Path& path, float tolerance, std::size_t start) {
    if (start < path.size()) {
        rewriteSubPaths(path, start, [tolerance](AM_PathView run, vec2* output) {
            return reduceRun<squaredDistanceFromLine>(run, std::max(tolerance, 0.0f), output);
        });
    }
}

void simplifyPolygons(AM_Path& path, float tolerance) {
    if (!(tolerance > 0.0f)) {
        return;
    }
    rewriteSubPaths(path, 0, [tolerance](AM_PathView run, vec2* output) {
        const AM_PathView spaced(output, removeClosePoints(run, tolerance, output));
        vec2* const end = reduceRun<squaredDistanceFromSegment>(spaced, tolerance, output);
        return end - output < 3 ? output : end;
    });
}

void optimizePath(AM_Path& path, float minimumDistance, float maximumDeviation) {
    const std::size_t count = path.size();
    if (count < 2) {
        return;
    }

    const vec2 end = path.back();
    std::size_t kept = 1;
    for (std::size_t i = 1; i + 1 < count; ++i) {
        const vec2 last = path[kept - 1];
        if (i + 2 < count && path[i + 2] == last) {
            i += 2;
        } else if (path[i + 1] == last) {
            i += 1;
        } else if ((path[i] - last).lengthSquared() >= minimumDistance * minimumDistance &&
                   pointToSegmentOffset(path[i], last, path[i + 1]).length() >= maximumDeviation) {
            path[kept++] = path[i];
        }
    }
    path.resize(kept);
    if (path.back() != end) {
        path.push_back(end);
    }
}
