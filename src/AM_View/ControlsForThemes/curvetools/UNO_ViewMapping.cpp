// Between curve and view, and the hit test.
#include "AM_View/ControlsForThemes/curvetools/UNO_ViewMapping.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/geometry/AM_RectHelpers.h"

namespace {

// In view units, and used for handles and morph vectors as well.
constexpr float reachOfPoints = 10.0f;
constexpr float reachOfSegments = 6.0f;

// Keeps the closest of the candidates offered to it. `reach` starts as the largest distance
// allowed and shrinks with each hit: from 10, an offer at 12 is refused and one at 7 taken, and
// after that only something closer than 7 counts. Of two equally close ones the first stays.
struct NearestPart {
    void offer(vec2 where, UNO_Target candidate) {
        const float distance = (where - mouse).length();
        if (distance < reach) {
            reach = distance;
            found = candidate;
            found.position = where;
        }
    }

    vec2 mouse;
    float reach;
    UNO_Target found = {};
};

// A point's in handle belongs to the segment before it and its out handle to the one after. So the
// first loop leaves out the first point, and the second the last.
UNO_Target hitTestHandles(const UNO_ViewMapping& view, vec2 position) {
    NearestPart nearest{position, reachOfPoints};
    for (int i = 1; i < view.curve->numPoints; ++i) {
        if (isSelected(*view.curve, i))
            nearest.offer(view.segmentToScreen(i - 1).control2, {UNO_Part::inHandle, i});
    }
    for (int i = 0; i + 1 < view.curve->numPoints; ++i) {
        if (isSelected(*view.curve, i))
            nearest.offer(view.segmentToScreen(i).control1, {UNO_Part::outHandle, i});
    }
    return nearest.found;
}

// Each segment is measured at the mouse's x and, for the steep ones, at its y.
UNO_Target hitTestSegments(const UNO_ViewMapping& view, vec2 position) {
    constexpr float marginAbove = 5.0f;
    constexpr float marginBeside = 3.0f;
    NearestPart nearest{position, reachOfSegments};
    for (int i = 0; i + 1 < view.curve->numPoints && view.area.contains(position); ++i) {
        const UnoSpline::Segment segment = view.segmentToScreen(i);
        const AM_Rect box = makeRectFromPoints(segment.start, segment.end);
        const auto offer = [&](float t) {
            nearest.offer(cubicPointAt(segment, t), {UNO_Part::segment, i, t});
        };
        // A segment without width has no single t for an x, and a level one none for a y, so each
        // is measured only the other way.
        if (box.width > 0.0f && box.inset(0.0f, -marginAbove).contains(position))
            offer(findTForXf(segment, position.x));
        // Catches steep segments that the mouse misses sideways. For a straight one from (0, 0) to
        // (2, 100) and the mouse at (4, 50), only this offer is made, at (1, 50) and so 3 units
        // away.
        if (box.height > 0.0f && box.inset(-marginBeside, 0.0f).contains(position))
            offer(findTForY(segment, position.y));
    }
    return nearest.found;
}

UNO_Part hitTestRegion(const UNO_ViewMapping& view, vec2 position) {
    const UNO_RegionStrip& strip = view.strip;
    const AM_Rect band{view.area.x, view.area.y - strip.offset - strip.size, view.area.width,
                       strip.size};
    // The band is widened at both sides because the markers stand outside the loop and may reach
    // past the curve's area.
    if (!isLoopCurve(*view.curve) ||
        !band.inset(-strip.handleSpread - strip.handleWidth / 2, 0.0f).contains(position))
        return UNO_Part::none;

    const float start = view.toViewX(view.curve->loopStart);
    const float end = view.toViewX(view.curve->loopEnd);
    const float reach = std::hypot(strip.size + 0.5f, strip.handleWidth / 2);
    // The markers are spread outwards: with a loop shown from 100 to 200 and a spread of 4, they
    // are sought at 96 and 204. This leaves a short loop some inside to press.
    const float toStart = std::abs(position.x - (start - strip.handleSpread));
    const float toEnd = std::abs(position.x - (end + strip.handleSpread));
    // The nearer marker wins, and the end does when both are equally far.
    if (toStart < toEnd && toStart < reach)
        return UNO_Part::loopStart;
    if (toEnd < reach)
        return UNO_Part::loopEnd;
    return start < position.x && position.x < end ? UNO_Part::loopInside : UNO_Part::none;
}

float widthOfSorted(const UnoSpline::Array& curve) {
    return lastX(curve) - firstX(curve);
}

}  // namespace

// Only the width is divided out, so the first point is taken to lie at x = 0. With a width of 4,
// the shares 0.25 to 0.75 visible and an area 200 wide, x = 2 lies 100 from the left edge. A y of
// 1 is the area's top.
vec2 UNO_ViewMapping::toView(vec2 point) const {
    const float share = safeDivide(point.x, widthOfSorted(*curve));
    return {area.x + area.width * safeDivide(share - visibleStart, visibleEnd - visibleStart),
            area.y + (1.0f - point.y) * area.height};
}

// Inverts toView() and doesn't clamp, so a position outside the area gives a place outside the
// visible part.
vec2 UNO_ViewMapping::toCurve(vec2 point) const {
    const float share = safeDivide(point.x - area.x, area.width);
    return {(share * (visibleEnd - visibleStart) + visibleStart) * widthOfSorted(*curve),
            1.0f - safeDivide(point.y - area.y, area.height)};
}

bool UNO_ViewMapping::showsViewX(float x) const {
    constexpr float margin = 0.01f;
    return x >= area.x - margin && x <= area.right() + margin;
}

UnoSpline::Segment UNO_ViewMapping::segmentToScreen(int index) const {
    return segmentAt(*curve, index).mapped([this](vec2 point) { return toView(point); });
}

// Each kind is searched by itself, so several members can be filled at once, and choosing between
// them is left to the caller. A kind with nothing in reach keeps the part `none`.
MouseParameters UNO_hitTest(const UNO_ViewMapping& view, vec2 position) {
    NearestPart point{position, reachOfPoints};
    NearestPart morphVector{position, reachOfPoints};
    for (int i = 0; i < view.curve->numPoints; ++i) {
        const UnoSpline::Point& candidate = view.curve->Points[i];
        point.offer(view.toView(candidate.position), {UNO_Part::point, i});
        if (candidate.has(UnoSpline::Point::hasMorphTarget))
            morphVector.offer(view.toView(candidate.morphTarget), {UNO_Part::morphVector, i});
    }
    // The region's target carries just its part; its index stays at -1.
    return {.point = point.found,
            .handle = hitTestHandles(view, position),
            .segment = hitTestSegments(view, position),
            .morphVector = morphVector.found,
            .region = {hitTestRegion(view, position)}};
}
