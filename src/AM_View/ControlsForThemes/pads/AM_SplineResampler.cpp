/*
 * Turns a few samples into a curve with one point for each whole x. The fit appends its cubic
 * segments to the caller's vector, and the resampling then walks over them with an iterator that
 * only moves forwards, so both need points sorted by x. The resampling clears that vector first.
 */
#include "AM_View/ControlsForThemes/pads/AM_SplineResampler.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"

// The tridiagonal system for the second derivatives, which are 0 at both ends. The sweep forwards
// keeps its two terms for each point in b and c; the sweep backwards replaces them.
void fitNaturalCubicSpline(std::span<const vec2> points, std::vector<SplineSegment>& segments) {
    if (points.size() < 2)
        return;
    // The vector may already hold other segments, so the sweep backwards counts from here.
    const std::size_t first = segments.size();
    segments.push_back({points[0].x, points[0].y, 0.0f, 0.0f, 0.0f});
    for (std::size_t index = 1; index + 1 < points.size(); ++index) {
        const vec2 before = points[index] - points[index - 1];
        const vec2 behind = points[index + 1] - points[index];
        const SplineSegment previous = segments.back();
        // The first segment has b and c of 0, which is the natural end at the start.
        const float pivot = 2.0f * (before.x + behind.x) - before.x * previous.b;
        const float bend = before.x != 0.0f && behind.x != 0.0f
                               ? 3.0f * (behind.y / behind.x - before.y / before.x)
                               : 0.0f;
        segments.push_back({points[index].x, points[index].y, safeDivide(behind.x, pivot),
                            safeDivide(bend - before.x * previous.c, pivot), 0.0f});
    }

    float nextC = 0.0f;
    // The sweep backwards ends at index 0, since the test comes before the decrement. For (0,0),
    // (1,1), (2,0) the forward sweep leaves c = -6 / 4 = -1.5 at the middle point; the first
    // segment then gets b = 1 + 1.5 / 3 = 1.5 and d = -0.5, which meets y = 1 at t = 1.
    for (std::size_t index = points.size() - 1; index-- > 0;) {
        SplineSegment& segment = segments[first + index];
        const vec2 step = points[index + 1] - points[index];
        segment.c -= segment.b * nextC;
        segment.b = safeDivide(step.y, step.x) - step.x * (nextC + 2.0f * segment.c) / 3.0f;
        segment.d = safeDivide(nextC - segment.c, 3.0f * step.x);
        nextC = segment.c;
    }
}

void resampleBySpline(std::span<const vec2> points, std::vector<vec2>& output,
                      std::vector<SplineSegment>& segments) {
    output.clear();
    segments.clear();
    if (points.size() < 3)
        return;
    fitNaturalCubicSpline(points, segments);
    output.push_back(points.front());
    auto segment = segments.begin();
    // A last x of 7 ends the columns at 6, so the last point isn't doubled; 7.25 ends them at 7.
    const int end = AM_PixelRect::truncate(std::ceil(points.back().x));
    for (int column = AM_PixelRect::truncate(points.front().x); column < end; ++column) {
        const auto x = static_cast<float>(column);
        while (segment + 1 != segments.end() && (segment + 1)->x < x)
            ++segment;
        const float t = x - segment->x;
        output.push_back({x, segment->a + t * (segment->b + t * (segment->c + t * segment->d))});
    }
    output.push_back(points.back());
}
