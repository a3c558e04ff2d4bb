// Moving the loop, with or without the points around it.
#include "AM_View/ControlsForThemes/curvetools/UNO_Region_Tool.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/geometry/UnoSpline_Loop.h"

namespace {

// The latest place of the loop's end at which the points behind it still fit.
float findLatestLoopEnd(const UnoSpline::Array& curve) {
    // The points behind the loop move along with its end, so the room left after the last point is
    // the room the end has. With a limit of 10, a last point at 8 and the loop's end at 5, the
    // result is 7. A curve already at or over the limit gives the present end.
    return curve.loopEnd + std::max(UnoSpline::maximumLoopCurveWidth - lastX(curve), 0.0f);
}

}  // namespace

UNO_Hint UNO_Region_Tool::getCursor(UNO_Part part) const {
    switch (part) {
        case UNO_Part::loopInside:
            return {"System.OpenHand", "Click & drag: Move Loop Region."};
        case UNO_Part::loopStart:
            return {"UnoSplineWave.MoveRegionLeft", "Click & drag: Move Loop Start."};
        case UNO_Part::loopEnd:
            return {"UnoSplineWave.MoveRegionRight", "Click & drag: Move Loop End."};
        default:
            return {};
    }
}

// Settles for the whole drag what moves and how. Option is read here only, so pressing or
// releasing it later changes nothing.
void UNO_Region_Tool::MouseDown(vec2 position) {
    const int start = findLoopMarker(workSpline(), UnoSpline::Point::loopStart);
    const int end = findLoopMarker(workSpline(), UnoSpline::Point::loopEnd);
    pressX_ = position.x;
    // A press inside the loop sets both flags, a press on an end only its own.
    movesStart_ = target().part != UNO_Part::loopEnd;
    movesEnd_ = target().part != UNO_Part::loopStart;
    hasStartMarker_ = start >= 0;
    hasEndMarker_ = end >= 0;
    stretches_ = !isOptionHeld() && start != end;

    // The first point can't move.
    if (movesStart_ && start == 0 && stretches_)
        (movesEnd_ ? movesStart_ : stretches_) = false;
    // Comes after the correction above, so that a region drag which became an end drag shows only
    // the end as held.
    showHeldEnds();
}

void UNO_Region_Tool::showHeldEnds() {
    workSpline().flags |=
        (movesStart_ ? UnoSpline::loopStartHeld : 0) | (movesEnd_ ? UnoSpline::loopEndHeld : 0);
}

void UNO_Region_Tool::MouseUp() {
    workSpline().flags &= ~(UnoSpline::loopStartHeld | UnoSpline::loopEndHeld);
}

// Two moving ends go to moveRegion(), which limits the distance itself. A single end gets a
// limited x, and falls back to moveMarker() when stretching is off or no point carries its marker.
void UNO_Region_Tool::MouseDrag(vec2 position) {
    showHeldEnds();
    const float x = UnoSpline::limited(position.x, 0.0f, UnoSpline::maximumLoopCurveWidth);
    if (movesStart_ && movesEnd_)
        moveRegion(position.x - pressX_);
    else if (stretches_ && movesStart_ && hasStartMarker_)
        dragLoopStart(x);
    else if (stretches_ && movesEnd_ && hasEndMarker_)
        dragLoopEnd(x);
    else
        moveMarker(x);
}

void UNO_Region_Tool::moveRegion(float distance) {
    UnoSpline::Array& curve = workSpline();
    // Keeps the start at 0 or later and the points behind the loop within the limit. A loop from 2
    // to 5 whose end may reach 7 moves by -2 to 2. The distance counts from the press, so the
    // curve must still hold the loop's place at the press.
    distance =
        UnoSpline::limited(distance, -curve.loopStart, findLatestLoopEnd(curve) - curve.loopEnd);
    const float start = curve.loopStart + distance;
    const float end = curve.loopEnd + distance;
    if (stretches_ && hasStartMarker_)
        return stretchLoopTo(start, end, true);
    setLoopStart(curve, start);
    setLoopEnd(curve, end);
    selectAll(curve, false);
}

void UNO_Region_Tool::moveMarker(float x) {
    UnoSpline::Array& curve = workSpline();
    // The last point goes first, so that the marker doesn't end up behind it: with the last point
    // at 4, an x of 5 takes it to 5, while 3 leaves it.
    curve.points().back().position.x = std::max(lastX(curve), x);
    if (movesStart_)
        setLoopStart(curve, x);
    else
        setLoopEnd(curve, x);
}

void UNO_Region_Tool::dragLoopStart(float x) {
    x = std::min(x, findLatestLoopEnd(workSpline()));
    // A start dragged past the end pushes the end along: a loop from 2 to 5 dragged to 6 becomes 6
    // to 6.
    stretchLoopTo(x, std::max(x, workSpline().loopEnd), true);
}

// A loop that grows keeps its inner points where they are.
void UNO_Region_Tool::dragLoopEnd(float x) {
    x = std::min(x, findLatestLoopEnd(workSpline()));
    // For a loop from 2 to 5, an x of 4 squeezes the inner points, 7 leaves them in place, and 1
    // pulls the start along to 1.
    stretchLoopTo(std::min(x, workSpline().loopStart), x, x < workSpline().loopEnd);
}

// What lies before the loop is stretched to reach it, and what lies behind moves along.
void UNO_Region_Tool::stretchLoopTo(float start, float end, bool stretchesInside) {
    UnoSpline::Array& curve = workSpline();
    const AM_ValueRange loop{curve.loopStart, curve.loopEnd};
    const auto isInside = [&](float x) { return x > loop.minimum && x < loop.maximum; };
    // In a loop without length the inner points would all fall on one x, so they are removed. The
    // first point stays in any case.
    if (start == end)
        removePointsIf(curve,
                       [&](int index) { return index > 0 && isInside(positionOf(index).x); });

    // Each point is judged by the old loop. When 4 to 6 becomes 2 to 6 with the inside stretched,
    // 3 goes to 1.5, 4 to 2, 5 to 4, and 7 stays.
    for (UnoSpline::Point& point : curve.points().subspan(1)) {
        float& x = point.position.x;
        // In a loop without length both markers share one x. The flag keeps the start's point out
        // of this branch, so that the next one takes it to the new start.
        if (x >= loop.maximum && !point.has(UnoSpline::Point::loopStart))
            x = end + (x - loop.maximum);
        else if (x == loop.minimum)
            x = start;
        else if (!isInside(x))
            x = start * safeDivide(x, loop.minimum);
        else if (stretchesInside)
            x = std::lerp(start, end, loop.shareOf(x));
    }
    curve.loopStart = start;
    curve.loopEnd = end;
    selectAll(curve, false);
}
