// Mending, flattening and cutting paths of cubic segments.
#include "AM_View/geometry/AM_SplineArray.h"

#include "AM_View/geometry/AM_PlaneGeometry.h"

namespace {

// The values of t within a segment, ascending, at which its y is 0.
std::vector<float> findAxisCrossings(const UnoSpline::Segment& segment) {
    // A crossing this close to an end is taken as the end itself; a cut there would split off a
    // sliver.
    constexpr float margin = 1e-4f;
    const float y0 = segment.start.y;
    const float y1 = segment.control1.y;
    const float y2 = segment.control2.y;
    const float y3 = segment.end.y;
    // What the solver neglects must be small against the segment, whatever its size.
    const float size = std::max({std::abs(y0), std::abs(y1), std::abs(y2), std::abs(y3), margin});
    // The Bézier values rewritten as powers of t; dividing them all by the size leaves the roots
    // where they are. The values -1, -1, 1, 1 give -4t^3 + 6t^2 - 1, with roots near -0.37, 0.5
    // and 1.37, of which just 0.5 lies within the segment.
    const AM_CubicRoots found =
        solveCubic((y3 - y0 + 3.0f * (y1 - y2)) / size, 3.0f * (y0 - 2.0f * y1 + y2) / size,
                   3.0f * (y1 - y0) / size, y0 / size);

    std::vector<float> crossings(found.roots.begin(), found.roots.begin() + found.count);
    // The negated test also removes NaN, which would upset the sorting.
    std::erase_if(crossings, [](float t) { return !(t > margin && t < 1.0f - margin); });
    std::ranges::sort(crossings);
    return crossings;
}

// Appends the parts of a segment that don't lie on the side of an edge to which its normal points.
void appendInnerParts(AM_SplineArray& kept, const UnoSpline::Segment& segment, vec2 corner,
                      vec2 direction) {
    // Moves the corner to the origin and turns the edge onto the x axis, so that the sign of y
    // tells the side. This copy serves for testing; the parts are cut from the original segment
    // and carry no rounding from the turn.
    const UnoSpline::Segment turned =
        transformSegment(segment.mapped([&](vec2 point) { return point - corner; }),
                         {direction.x, direction.x}, {direction.y, -direction.y});
    std::vector<float> ends = findAxisCrossings(turned);
    ends.push_back(1.0f);

    float from = 0.0f;
    for (const float to : ends) {
        // Between neighbouring crossings y keeps its sign, so the middle speaks for the whole
        // part. A part on the edge itself, with y = 0, is kept. Equal crossings, as from a double
        // root, give an empty part and are skipped.
        if (to > from && cubicPointAt(turned, (from + to) * 0.5f).y <= 0.0f) {
            const UnoSpline::Segment head = to < 1.0f ? splitSegment(segment, to).first : segment;
            // After the first cut the head has its own t from 0 to 1, so `from` must be rescaled:
            // for the part from 0.25 to 0.5 the second cut is at 0.25 / 0.5 = 0.5.
            kept.push_back(from > 0.0f ? splitSegment(head, from / to).second : head);
        }
        from = to;
    }
}

// Visits the segments, and between them the straight ones that close holes and sub-paths.
template <typename Visit>
void forEachRepairedSegment(const AM_SplineArray& segments, bool close, Visit visit) {
    // Beginning as if after a separator makes the first segment open a sub-path. The pointer later
    // refers into the visited array, so `visit` must not change that array.
    const UnoSpline::Segment* previous = &splineSeparator;
    vec2 subPathStart;
    const auto leadTo = [&](vec2 point) {
        // The comparison is exact: even the smallest gap gets a segment of its own.
        if (!previous->isSeparator() && previous->end != point) {
            visit(UnoSpline::Segment::straight(previous->end, point));
        }
    };

    for (const UnoSpline::Segment& segment : segments) {
        if (previous->isSeparator()) {
            subPathStart = segment.start;
        } else if (!segment.isSeparator()) {
            leadTo(segment.start);
        } else if (close) {
            leadTo(subPathStart);
        }
        // Comes after the joining segment, so that a closing one stands before the separator and
        // still belongs to its sub-path.
        visit(segment);
        previous = &segment;
    }
    // The last sub-path may have no separator behind it. After a separator, or with no segments at
    // all, this adds nothing.
    if (close) {
        leadTo(subPathStart);
    }
}

void flattenOrSeparate(AM_Path& path, const UnoSpline::Segment& segment, float scale) {
    if (segment.isSeparator()) {
        path.push_back(pathSeparator);
    } else {
        flattenSegment(path, segment, scale);
    }
}

}  // namespace

void closeHolesInSplineArray(AM_SplineArray& segments) {
    repairSplineArray(segments, false);
}

void repairSplineArray(AM_SplineArray& segments, bool close) {
    AM_SplineArray repaired;
    repaired.reserve(segments.size() + 1);
    forEachRepairedSegment(segments, close,
                           [&](const UnoSpline::Segment& segment) { repaired.push_back(segment); });
    // Replaced only after the walk, which still reads the old array.
    segments = std::move(repaired);
}

void flattenSegment(AM_Path& path, const UnoSpline::Segment& segment, float scale) {
    constexpr float joiningDistance = 0.1f;
    constexpr float pointsPerPixel = 0.3f;
    constexpr int fewestPoints = 5;
    constexpr int mostPoints = 256;
    // A segment that ends where it starts adds no points, whatever its handles.
    if (segment.start == segment.end) {
        return;
    }
    // Segments that follow each other share their joint, which would otherwise appear twice.
    if (path.empty() || (path.back() - segment.start).length() > joiningDistance) {
        path.push_back(segment.start);
    }
    if (!hasControlsOnChord(segment)) {
        const float pixels = (segment.end - segment.start).length() * scale;
        // The number of points, both ends included, less one. A chord of 100 pixels gives 30
        // points, thus 29 steps with 28 points between the ends. As the chord can be much shorter
        // than the curve, there is a lower limit.
        const int steps =
            std::clamp(AM_PixelRect::truncate(pixels * pointsPerPixel), fewestPoints, mostPoints) -
            1;
        for (int step = 1; step < steps; ++step) {
            const float t = static_cast<float>(step) / static_cast<float>(steps);
            path.push_back(cubicPointAt(segment, t));
        }
    }
    path.push_back(segment.end);
}

void flattenSplineArray(AM_Path& path, const AM_SplineArray& segments, float scale) {
    for (const UnoSpline::Segment& segment : segments) {
        flattenOrSeparate(path, segment, scale);
    }
}

void flattenRepaired(AM_Path& path, const AM_SplineArray& segments, bool close, float scale) {
    path.clear();
    // Each segment goes straight into the path, without a repaired copy in between.
    forEachRepairedSegment(segments, close, [&](const UnoSpline::Segment& segment) {
        flattenOrSeparate(path, segment, scale);
    });
}

UnoSpline::Segment makeShortArc(vec2 centre, vec2 start, float sweepDegrees) {
    // The usual handle length for a circular arc, as a share of the radius: about 0.552 for 90
    // degrees. It is negative for a negative sweep, which turns both handles round to fit.
    const float handle = 4.0f / 3.0f * std::tan(degreesToRadians(sweepDegrees) / 4.0f);
    const vec2 firstArm = start - centre;
    const vec2 lastArm = turnedBy(firstArm, unitVector(sweepDegrees));
    const vec2 end = centre + lastArm;
    return {start, start + normalOf(firstArm) * handle, end - normalOf(lastArm) * handle, end};
}

void appendArc(AM_SplineArray& segments, vec2 centre, vec2 start, float sweepDegrees) {
    constexpr float quarterTurn = 90.0f;
    constexpr float longestSweep = 3600.0f;
    // Limits the loop to ten turns, 40 segments, even for an infinite sweep. A NaN sweep adds
    // nothing, since it fails the loop's test.
    float remaining = std::clamp(sweepDegrees, -longestSweep, longestSweep);
    while (std::abs(remaining) > 0.0f) {
        // 200 degrees become 90, 90 and 20. Each part starts at the very end of the one before, so
        // the exact comparison in forEachRepairedSegment finds no gap.
        const float degrees = std::clamp(remaining, -quarterTurn, quarterTurn);
        segments.push_back(makeShortArc(centre, start, degrees));
        start = segments.back().end;
        remaining -= degrees;
    }
}

void splitSplineArrayAtCrossings(AM_SplineArray& segments, AM_PathView polygon) {
    // Each edge cuts what the edges before it left over, which gives the inside only if the
    // polygon is convex. An empty polygon cuts nothing. The cuts leave gaps that are not joined
    // here.
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const vec2 direction = (polygon[(i + 1) % polygon.size()] - polygon[i]).normalized();
        AM_SplineArray kept;
        for (const UnoSpline::Segment& segment : segments) {
            if (segment.isSeparator()) {
                // Separators stay even if nothing of their sub-path does.
                kept.push_back(segment);
            } else {
                appendInnerParts(kept, segment, polygon[i], direction);
            }
        }
        segments = std::move(kept);
    }
}
