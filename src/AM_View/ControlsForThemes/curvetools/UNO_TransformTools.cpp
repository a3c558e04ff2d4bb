// What the tools for runs of points do.
#include "AM_View/ControlsForThemes/curvetools/UNO_TransformTools.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/geometry/UnoSpline_Ranges.h"

namespace {

// Two straight pieces that keep `low` and `high`, and take `from` to `to`.
float warpLinearly(float value, float low, float high, float from, float to) {
    // Returning here also keeps the division below from meeting a `from` that lies on the chosen
    // end.
    if (value == from)
        return to;
    const float end = value > from ? high : low;
    // The share of the way from the fixed end to `from` is kept on the way to `to`. Between 0 and
    // 1, taking 0.5 to 0.8 moves 0.25 to 0.4 and 0.75 to 0.9, while the ends stay.
    return std::lerp(end, to, safeDivide(value - end, from - end));
}

}  // namespace

// ---- The run ----

int UNO_SelectionProcessorTool::findBoundary(int from, int direction) const {
    const UnoSpline::Array& curve = workSpline();
    const bool isWithinSelection = isSelected(curve, from);
    int boundary = from;
    // From a selected point the walk stops on the last selected one, so it tests the next point.
    // From an unselected one it steps onto the first selected point, so it tests the present one.
    // With 2 to 4 selected, going up from 3 gives 4, and from 0 gives 2. Without such a point it
    // stops at the curve's end.
    while (isPoint(curve, boundary + direction) &&
           (isWithinSelection ? isSelected(curve, boundary + direction)
                              : !isSelected(curve, boundary)))
        boundary += direction;
    return boundary;
}

// Sets the anchor and the ranges that the drags work with. A pressed segment anchors at the mouse
// and takes its selected run, or the whole curve if it isn't selected. A pressed point anchors at
// its own position.
void UNO_SelectionProcessorTool::MouseDown(vec2 position) {
    const UnoSpline::Array& curve = workSpline();
    const int pressed = target().index;
    if (target().part == UNO_Part::segment) {
        anchor = position;
        const bool isChosen = isSelected(curve, pressed) && isSelected(curve, pressed + 1);
        run = boundaries =
            isChosen ? UnoSpline::PointRun{findBoundary(pressed, -1), findBoundary(pressed + 1, 1)}
                     : UnoSpline::PointRun{0, curve.numPoints - 1};
        return;
    }
    // Clears what an earlier press left, so that a press on the curve's first or last point leaves
    // no valid run to drag.
    run = boundaries = {};
    if (pressed <= 0 || pressed + 1 >= curve.numPoints)
        return;
    anchor = positionOf(pressed);
    // The search starts at the neighbours, so it works whether or not the pressed point itself is
    // selected.
    run = boundaries = {findBoundary(pressed - 1, -1), findBoundary(pressed + 1, 1)};
    // With one neighbour selected, the pressed point ends the run, while `boundaries` reaches on.
    // In a curve of seven points with 2 to 4 selected, a press on 4 gives the run 2 to 4 and the
    // boundaries 2 to 6.
    if (isSelected(curve, pressed - 1) != isSelected(curve, pressed + 1))
        (isSelected(curve, pressed + 1) ? run.first : run.last) = pressed;
}

void UNO_SelectionProcessorTool::MouseDrag(vec2 position) {
    if (isValid())
        apply(position);
}

// Scaling and cloning ask for this, so they do nothing on a run that merely reached the curve's
// unselected ends. Rotating, pinching and warping take such a run too.
bool UNO_SelectionProcessorTool::areEndsSelected() const {
    return isSelected(workSpline(), run.first) && isSelected(workSpline(), run.last);
}

// ---- Scaling, rotating, cloning, pinching ----

UNO_ScaleTool::UNO_ScaleTool()
    : UNO_SelectionProcessorTool({"UnoSplineWave.Scale",
                                  "Click & drag: Scale selected Segments using leftmost, "
                                  "rightmost, highest and lowest points."},
                                 true) {}

// Moves the lowest or the highest level, whichever the anchor lies on, and spreads the others in
// proportion. With levels from 0.2 to 0.6 and the top dragged to 1, a point at 0.4 goes to 0.6.
void UNO_ScaleTool::scaleLevels(float level) {
    const std::span<UnoSpline::Point> points = pointsOf(workSpline(), run);
    const auto [lowest, highest] = std::ranges::minmax(
        points, {}, [](const UnoSpline::Point& point) { return point.position.y; });
    const float low = lowest.position.y;
    const float high = highest.position.y;
    // A level run has no height to divide by. The comparison can be exact, because the anchor of a
    // pressed point is a copy of its position.
    if (low == high || (anchor.y != low && anchor.y != high))
        return;
    // Each new level stops at the opposite one, so the run can be flattened but not turned over.
    const float newLow = anchor.y == low ? std::min(level, high) : low;
    const float newHigh = anchor.y == high ? std::max(level, low) : high;
    for (UnoSpline::Point& point : points)
        point.position.y = std::lerp(newLow, newHigh, (point.position.y - low) / (high - low));
}

void UNO_ScaleTool::apply(vec2 position) {
    if (!areEndsSelected())
        return;
    position = limitedToCurve(position);
    scaleLevels(position.y);

    const float left = positionOf(run.first).x;
    const float right = positionOf(run.last).x;
    // Only an end that was pressed moves, and it stops at the other end. A pressed inner point
    // changes the levels alone.
    const float newLeft = run.first == target().index ? std::min(position.x, right) : left;
    const float newRight = run.last == target().index ? std::max(position.x, left) : right;
    if (newLeft >= left && newRight <= right) {
        rescaleX(workSpline(), run, newLeft, newRight);
    } else if (left < right) {
        // A wider run reaches over points outside it, so a scaled copy is laid over that range. It
        // is taken after scaleLevels() and so has the new levels.
        UnoSpline::Array widened = copyPoints(workSpline(), run);
        rescaleX(widened, getRange(widened), newLeft, newRight);
        insertOverRange(workSpline(), widened, false);
    }
}

UNO_RotateTool::UNO_RotateTool()
    : UNO_SelectionProcessorTool(
          {"UnoSplineWave.Rotate",
           "Click & drag horizontally: Rotate selection (all if unselected)."},
          false) {}

// The run is cut in two, and the parts change places.
void UNO_RotateTool::apply(vec2 position) {
    const float left = positionOf(run.first).x;
    const float right = positionOf(run.last).x;
    const float span = right - left;
    const float turns = safeDivide(position.x - anchor.x, span);
    // The floor wraps a drag of any length, to either side, into one span. On a run from 2 to 6, a
    // drag by 5 gives an offset of 1: the piece from 5 to 6 goes to 2 to 3, and the rest to 3 to
    // 6. A drag by -1 gives an offset of 3.
    const float offset = (turns - std::floor(turns)) * span;
    const float cut = right - offset;
    const float seam = left + offset;
    // A cut on either end would leave one part without width, so the curve stays as it is.
    if (std::min(cut, seam) <= left || std::max(cut, seam) >= right)
        return;

    UnoSpline::Array content = copyPoints(workSpline(), run);
    // Both parts need a point at the cut, one to start with and one to end with.
    content.splitAtX(cut);
    const UnoSpline::PointRun atCut = findPointsAt(content, cut);
    // The point at the cut goes into both parts, so together they can hold one point more than
    // `content`. A full array would have no room for it.
    if (atCut.last < atCut.first || content.isFull())
        return;
    // Where several points share the cut, the last opens the right part and the first closes the
    // left one.
    UnoSpline::Array rotated = copyPoints(content, {atCut.last, content.numPoints - 1});
    UnoSpline::Array rest = copyPoints(content, {0, atCut.first});
    rescaleX(rotated, getRange(rotated), left, seam);
    rescaleX(rest, getRange(rest), seam, right);
    for (const UnoSpline::Point& point : rest.points())
        rotated.Points[rotated.numPoints++] = point;
    insertOverRange(workSpline(), rotated, true);
}

UNO_MultiplyTool::UNO_MultiplyTool()
    : UNO_SelectionProcessorTool(
          {"UnoSplineWave.Multiply",
           "Click & drag horizontally: Clone selection. With Option: Clone & Place"},
          false) {}

void UNO_MultiplyTool::apply(vec2 position) {
    const float offset = position.x - anchor.x;
    if (!areEndsSelected() || offset == 0.0f)
        return;
    UnoSpline::Array clone = copyPoints(workSpline(), run);
    // Moves `clone` itself, so that the next call can start from where this one left it.
    const auto placeClone = [&](float left, float right) {
        rescaleX(clone, getRange(clone), left, right);
        selectAll(workSpline(), false);
        insertOverRange(workSpline(), clone, true);
    };
    if (isOptionHeld())
        return placeClone(firstX(clone) + offset, lastX(clone) + offset);

    // Each clone starts exactly where the one before it ends.
    const float span = clone.getWidth();
    // Only whole spans count: a run from 1 to 3 dragged by 5 gets two clones, at 3 to 5 and 5 to
    // 7.
    const int repeats = std::min(AM_PixelRect::truncate(safeDivide(std::abs(offset), span)),
                                 UnoSpline::Array::maximumPoints);
    for (int repeat = 0; repeat < repeats; ++repeat) {
        // A further clone is placed only while it would begin inside the curve, on whichever side
        // the drag goes.
        if (offset > 0.0f && lastX(clone) < lastX(workSpline()))
            placeClone(lastX(clone), lastX(clone) + span);
        else if (offset < 0.0f && firstX(clone) > firstX(workSpline()))
            placeClone(firstX(clone) - span, firstX(clone));
    }
}

void UNO_PinchTool::MouseDragDelta(vec2 delta) {
    if (!isValid())
        return;
    // Measured before any point moves, so that all of them are compared with the same box.
    const AM_Rect box = getRegionBounds(copyPoints(workSpline(), run));
    // Gives 0 at the centre and 1 at the box's edge on the value's own side, however unequal the
    // two sides are.
    const auto shareOfWay = [](float value, float centre, float low, float high) {
        return safeDivide(value - centre, (value < centre ? low : high) - centre);
    };
    for (UnoSpline::Point& point : pointsOf(workSpline(), run)) {
        vec2& at = point.position;
        const float nearness = 1.0f - shareOfWay(at.x, anchor.x, box.x, box.right());
        const float height = shareOfWay(at.y, anchor.y, box.y, box.bottom());
        // A positive delta draws points towards the anchor's level, and a negative one drives them
        // away. The effect fades to the run's sides and near that level. With the anchor at 0.5 in
        // a box from 0 to 1 on both axes, a delta of 0.4 takes a point at (0.25, 1) to 0.9.
        at.y += nearness * delta.y * height * (anchor.y - at.y);
    }
}

// ---- Warping ----

void UNO_CurvedWarpTool::apply(vec2 position) {
    // Levels are warped over the full height, but x only between the boundaries, whose own points
    // keep their x because a warp maps 0 and 1 to themselves.
    warpAxis(&vec2::y, 0.0f, 1.0f, position.y);
    warpAxis(&vec2::x, positionOf(boundaries.first).x, positionOf(boundaries.last).x, position.x);
}

void UNO_CurvedWarpTool::warpAxis(float vec2::*axis, float low, float high, float target) {
    // Keeps both places off 0 and 1, where the logarithms in UNO_ExpLogWarpTool::warp() would be
    // zero or infinite.
    constexpr AM_ValueRange inner{0.0001f, 0.9999f};
    const AM_ValueRange range{low, high};
    const float from = inner.clamp(range.shareOf(anchor.*axis));
    const float to = inner.clamp(range.shareOf(target));
    if (from == to)
        return;
    for (UnoSpline::Point& point : pointsOf(workSpline(), boundaries)) {
        // The clamp comes first because a share outside 0 to 1 would give pow() a negative base. A
        // point beyond the range therefore lands on its edge.
        const double share = warp(unitRange.clamp(range.shareOf(point.position.*axis)), from, to);
        point.position.*axis = std::lerp(low, high, static_cast<float>(share));
    }
}

UNO_WarpTool::UNO_WarpTool()
    : UNO_CurvedWarpTool({"UnoSplineWave.WarpCubic",
                          "Click & drag: Warp (cubic) selection (all if unselected)."}) {}

// A bias function multiplies the odds v / (1 - v) by a constant.
double UNO_WarpTool::warp(double value, double from, double to) const {
    // Taking 0.5 to 0.8 multiplies the odds by 4: a value of 0.5 gives 0.2 / (0.2 + 0.05) = 0.8.
    // The divisor stays above zero, since `from` and `to` lie strictly inside.
    const double weighted = value * to * (1.0 - from);
    return weighted / (weighted + (1.0 - value) * (1.0 - to) * from);
}

UNO_ExpLogWarpTool::UNO_ExpLogWarpTool()
    : UNO_CurvedWarpTool({"UnoSplineWave.WarpExpo",
                          "Click & drag: Warp (exponential) selection (all if unselected)."}) {}

double UNO_ExpLogWarpTool::warp(double value, double from, double to) const {
    // Each power curve takes `from` to `to` by itself, one measured from 0 and one from 1, so
    // their mean does too. For 0.5 to 0.25 the first exponent is 2, and both curves give 0.25.
    const double fromBelow = std::pow(value, std::log(to) / std::log(from));
    const double fromAbove = std::pow(1.0 - value, std::log1p(-to) / std::log1p(-from));
    return (fromBelow + 1.0 - fromAbove) / 2.0;
}

UNO_LinWarpTool::UNO_LinWarpTool()
    : UNO_SelectionProcessorTool({"UnoSplineWave.WarpLinear",
                                  "Click & drag: Warp (linear) selection (all if unselected)."},
                                 true) {}

// The ends of a selected run keep their levels.
bool UNO_LinWarpTool::followsVertically(int index) const {
    const UnoSpline::Array& curve = workSpline();
    // A place beyond the curve counts as selected, so that a selected first or last point of the
    // curve can follow. With points 2 to 4 selected inside a longer curve, only 3 follows, besides
    // the pressed point.
    const auto isInside = [&](int i) { return !isPoint(curve, i) || isSelected(curve, i); };
    return target().is(UNO_Part::point, index) ||
           (isInside(index - 1) && isInside(index) && isInside(index + 1));
}

void UNO_LinWarpTool::apply(vec2 position) {
    const float left = positionOf(boundaries.first).x;
    const float right = positionOf(boundaries.last).x;
    // Limiting the goal to the range keeps the points between the boundaries in their order.
    const vec2 to{UnoSpline::limited(position.x, left, right), unitRange.clamp(position.y)};
    // A single selected point makes no run, so then all levels follow, as with no selection.
    const bool movesAll = countSelected(workSpline()) < 2;
    for (int i = boundaries.first; i <= boundaries.last; ++i) {
        vec2& at = workSpline().Points[i].position;
        if (movesAll || followsVertically(i))
            at.y = warpLinearly(at.y, 0.0f, 1.0f, anchor.y, to.y);
        if (i != boundaries.first && i != boundaries.last)
            at.x = warpLinearly(at.x, left, right, anchor.x, to.x);
    }
}
