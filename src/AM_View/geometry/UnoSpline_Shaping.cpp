// Sine shapes and alignment.
#include "AM_View/geometry/UnoSpline_Shaping.h"

#include "AM_View/geometry/AM_PlaneGeometry.h"
#include "AM_View/geometry/UnoSpline_Ranges.h"

#include <tuple>

namespace UnoSpline {
namespace {

// Fits half sine waves to rising and falling runs of selected points, and also lines up, spaces
// out and thins points in place. sinOMatic works on the curve itself or, through shapeSineCycle,
// on an unrolled copy of its cycle. Both ways lead to shapeSineRuns, which finds a run, lets
// makeHalfSine build one segment across it and has spreadOverSegment cut that up among the run's
// points. Handles are fractions of a segment's box, (0, 0) at its start and (1, 1) at its end, so
// the same numbers serve rising and falling runs.
constexpr vec2 boxCorner{1.0f, 1.0f};

// ---- Sines ----

// +1 where the segment rises, -1 where it falls; 0 where it is level or there is none.
int slopeOf(const Array& curve, int segment) {
    if (!isPoint(curve, segment) || !isPoint(curve, segment + 1))
        return 0;
    const float rise = curve.Points[segment + 1].position.y - curve.Points[segment].position.y;
    return (rise > 0.0f) - (rise < 0.0f);
}

// Where the curve goes on in the same direction, the sine takes up its tangent.
Segment makeHalfSine(const Array& curve, PointRun run) {
    // About 0.637, which gives the handles (0.363, 0) and (0.637, 1): level at both ends, like a
    // sine at its trough and crest.
    constexpr float sineHandle = 2.0f / std::numbers::pi_v<float>;
    Point start = curve.Points[run.first];
    Point end = curve.Points[run.last];
    const int slope = slopeOf(curve, run.first);
    // Turns a direction into a handle no longer than 1 in box units: (3, 4) has length 5 and
    // becomes (0.6, 0.8), a shorter one keeps its length.
    const auto continued = [&](vec2 direction) {
        const Handles handles =
            normalizeSegment({start.position, start.position + direction, {}, end.position});
        return handles.out / std::max(handles.out.length(), 1.0f);
    };
    start.outHandle = {1.0f - sineHandle, 0.0f};
    end.inHandle = {sineHandle, 1.0f};
    // A missing segment has slope 0 and the run's own slope must not be 0, so segmentAt isn't
    // asked for a segment beyond the curve's ends.
    if (slopeOf(curve, run.first - 1) == slope)
        start.outHandle = continued(start.position - segmentAt(curve, run.first - 1).control2);
    if (slopeOf(curve, run.last) == slope)
        end.inHandle = boxCorner - continued(segmentAt(curve, run.last).control1 - end.position);
    return segmentFromPoints(start, end);
}

// The run's inner points go onto the segment, at equal distances in x.
void spreadOverSegment(Array& curve, PointRun run, Segment rest) {
    // Saved before the first cut, since rest.start moves right with each cut while rest.end stays.
    // A run 0..4 is cut at 0.25, 0.5 and 0.75 of its full width; the last part is what remains.
    const float start = rest.start.x;
    for (int i = run.first; i < run.last; ++i) {
        Segment part = rest;
        if (i + 1 < run.last) {
            const float share =
                static_cast<float>(i + 1 - run.first) / static_cast<float>(run.last - run.first);
            const double t = findTForX(rest, std::lerp(start, rest.end.x, share));
            std::tie(part, rest) = splitSegment(rest, static_cast<float>(t));
        }
        const Handles handles = normalizeSegment(part);
        curve.Points[i].outHandle = handles.out;
        curve.Points[i + 1].inHandle = handles.in;
        curve.Points[i + 1].position = part.end;
    }
}

void shapeSineRuns(Array& curve, PointRun within) {
    for (int first = within.first; first < within.last;) {
        int last = first;
        const int slope = isSelected(curve, first) ? slopeOf(curve, first) : 0;
        while (slope != 0 && last < within.last && slopeOf(curve, last) == slope &&
               isSelected(curve, last + 1))
            ++last;
        if (last > first && curve.Points[first].position.x < curve.Points[last].position.x)
            spreadOverSegment(curve, {first, last}, makeHalfSine(curve, {first, last}));
        // The turning point that ends one run also begins the next: selected levels 0, 0.5, 1, 0.3
        // give the runs 0..2 and 2..3. Where no run was found it steps on by one, or the loop
        // would not end.
        first = std::max(last, first + 1);
    }
}

// A run that crosses the end of the cycle is shaped in one piece: the cycle is read from its first
// turning point on, and cut again where it began.
void shapeSineCycle(Array& curve) {
    const int last = curve.numPoints - 1;
    const float seam = lastX(curve);
    int turn = 1;
    while (turn < last && slopeOf(curve, turn) == slopeOf(curve, 0))
        ++turn;

    // Point 0 is left out as the twin of the last point, which takes over its out handle. With
    // points 0..4 and the turn at 1, the cycle holds 1, 2, 3, 4 and then 1 again, one width
    // further right.
    Array cycle = copyPoints(curve, {turn, last});
    Array start = copyPoints(curve, {1, turn});
    shiftX(start, curve.getWidth());
    cycle.points().back().outHandle = curve.Points[0].outHandle;
    for (const Point& point : start.points())
        cycle.Points[cycle.numPoints++] = point;
    for (Point& point : cycle.points())
        point.set(Point::first | Point::last, false);
    shapeSineRuns(cycle, {0, cycle.numPoints - 1});
    // Even spacing may have moved the old end point off the seam, so the cycle needs a cut exactly
    // there.
    cycle.splitAtX(seam);

    const int cut = findPointsAt(cycle, seam).last;
    Array head = copyPoints(cycle, {cut, cycle.numPoints - 1});
    rescaleX(head, {0, head.numPoints - 1}, firstX(curve), firstX(cycle));
    // The head ends at the same turning point that begins the cycle, hence this handle; the
    // cycle's own point 0 is then skipped below.
    head.points().back().outHandle = cycle.Points[0].outHandle;
    curve.numPoints = 0;
    for (const std::span<Point> part : {head.points(), pointsOf(cycle, {1, cut})}) {
        for (const Point& point : part)
            curve.Points[curve.numPoints++] = point;
    }
}

// ---- Cleaning ----

bool liesOnStraightLine(const Point& left, const Point& point, const Point& right) {
    constexpr float tolerance = 0.001f;
    const auto isStraight = [](vec2 handle) { return std::abs(handle.x - handle.y) <= tolerance; };
    if (point.position.y == left.position.y && point.position.y == right.position.y)
        return true;
    return isStraight(left.outHandle) && isStraight(point.inHandle) &&
           isStraight(point.outHandle) && isStraight(right.inHandle) &&
           pointToSegmentOffset(point.position, left.position, right.position).length() <=
               tolerance;
}

}  // namespace

void sinOMatic(Array& curve) {
    const int last = curve.numPoints - 1;
    if (last < 1)
        return;
    const float level = curve.Points[0].position.y;
    const bool isCyclic = curve.numPoints < Array::maximumPoints / 2 &&
                          countSelected(curve) == curve.numPoints && level != 0.0f &&
                          level == curve.Points[last].position.y;
    // Equal slopes at both ends mean that a run crosses the end: levels 0.5, 1, 0, 0.5 rise, fall
    // and rise. With 1, 0, 1 the end is itself a turning point, and plain runs will do.
    if (isCyclic && slopeOf(curve, 0) != 0 && slopeOf(curve, 0) == slopeOf(curve, last - 1))
        shapeSineCycle(curve);
    else
        shapeSineRuns(curve, {0, last});
}

void lineUp(Array& curve) {
    const std::span<Point> points = pointsOf(curve, getSelectedSpan(curve));
    // Without any width the share below would divide by zero.
    if (points.empty() || points.front().position.x == points.back().position.x)
        return;
    const vec2 start = points.front().position;
    const vec2 end = points.back().position;
    for (Point& point : points) {
        if (point.has(Point::selected))
            point.position.y =
                std::lerp(start.y, end.y, (point.position.x - start.x) / (end.x - start.x));
    }
}

void distributeX(Array& curve) {
    const std::span<Point> points = pointsOf(curve, getSelectedSpan(curve));
    std::vector<float> places;
    for (const Point& point : points) {
        // Points at the same x share one place and so stay together: 0, 1, 1, 4 becomes 0, 2, 2,
        // 4. Comparing with the last place is enough because the points are sorted.
        if (point.has(Point::selected) && (places.empty() || places.back() != point.position.x))
            places.push_back(point.position.x);
    }
    if (places.size() < 2)
        return;
    for (Point& point : points) {
        if (point.has(Point::selected)) {
            const auto place = std::ranges::find(places, point.position.x) - places.begin();
            const float share = static_cast<float>(place) / static_cast<float>(places.size() - 1);
            point.position.x = std::lerp(places.front(), places.back(), share);
        }
    }
}

void cleanUp(Array& curve) {
    // From right to left, so a removal doesn't shift the points still to be looked at. The curve's
    // two ends are not candidates.
    for (int i = curve.numPoints - 2; i > 0; --i) {
        if (liesOnStraightLine(curve.Points[i - 1], curve.Points[i], curve.Points[i + 1]))
            curve.removePoint(i);
    }
}

}  // namespace UnoSpline
