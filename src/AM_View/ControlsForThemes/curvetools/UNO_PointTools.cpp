// What the tools for points, handles and morph vectors do.
#include "AM_View/ControlsForThemes/curvetools/UNO_PointTools.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/geometry/AM_RectHelpers.h"
#include "AM_View/geometry/AM_SplineSmoothing.h"
#include "AM_View/geometry/UnoSpline_Ranges.h"

namespace {

// Both handles as seen in the direction of the curve: 0 degrees go down, 90 right and 180 up.
struct HandleAngles {
    float in;
    float out;
};

// These three work on handles that are positions.
HandleAngles measureHandleAngles(const UnoSpline::Point& point) {
    // Both differences run in the curve's direction, so a handle pair that forms a straight line
    // gives two equal angles.
    return {degreesOfDirection(point.position - point.inHandle),
            degreesOfDirection(point.outHandle - point.position)};
}

void turnHandlesTo(UnoSpline::Point& point, HandleAngles angles) {
    const auto arm = [&](vec2 handle, float degrees) {
        // The arm keeps its length. Limiting the angle to 0 to 180 degrees keeps it from pointing
        // backwards in x.
        return pointOnCircle({}, (handle - point.position).length(),
                             UnoSpline::limited(degrees, 0.0f, 180.0f));
    };
    point.inHandle = point.position - arm(point.inHandle, angles.in);
    point.outHandle = point.position + arm(point.outHandle, angles.out);
}

// Shortens the handles that reach beyond the other end of their segment.
void fixHandleOrder(UnoSpline::Array& curve) {
    const auto shorten = [](vec2& handle, vec2 from, float x) {
        // Moves the handle along its own line until it meets the limit, which keeps its direction.
        // From x = 0.2 with the handle at 0.6 and the limit at 0.4, the factor is 0.5.
        handle = from.towards(handle, safeDivide(x - from.x, handle.x - from.x));
    };
    for (int i = 1; i < curve.numPoints; ++i) {
        UnoSpline::Point& start = curve.Points[i - 1];
        UnoSpline::Point& end = curve.Points[i];
        if (start.outHandle.x > end.position.x)
            shorten(start.outHandle, start.position, end.position.x);
        if (end.inHandle.x < start.position.x)
            shorten(end.inHandle, end.position, start.position.x);
    }
}

// `anglesOf` gives the new angles of a selected point, or nothing. Other handles stay untouched.
template <typename Angles>
void turnSelectedHandles(UnoSpline::Array& curve, Angles&& anglesOf) {
    // The work is done on a copy with absolute handles, while the selection is read from the
    // original curve.
    UnoSpline::Array turned = curve;
    turned.handlesToAbsolute();
    for (int i = 0; i < curve.numPoints; ++i) {
        if (const auto angles = isSelected(curve, i) ? anglesOf(turned, i) : std::nullopt)
            turnHandlesTo(turned.Points[i], *angles);
    }
    // This goes over the handles of unselected points too, which is why the loop below copies back
    // just those of selected ones. The outer handles of the first and last point belong to no
    // segment and keep their values as well.
    fixHandleOrder(turned);
    turned.handlesToRelative();
    for (int i = 0; i < curve.numPoints; ++i) {
        if (isSelected(curve, i) && i > 0)
            curve.Points[i].inHandle = turned.Points[i].inHandle;
        if (isSelected(curve, i) && i + 1 < curve.numPoints)
            curve.Points[i].outHandle = turned.Points[i].outHandle;
    }
}

// The nearest selected point in that direction, or the curve's end.
int findSelectedOrEnd(const UnoSpline::Array& curve, int index, int direction) {
    // The search begins at the neighbour, so the given point itself doesn't count. At the curve's
    // end there is none, and the index comes back unchanged.
    while (isPoint(curve, index + direction)) {
        index += direction;
        if (isSelected(curve, index))
            break;
    }
    return index;
}

}  // namespace

// ---- Selecting ----

void UNO_SelectionTool::treat(int index) {
    // Toggling flips the state at each call, so one pass of a drag must treat a point just once.
    // The other two modes can be repeated without a change.
    setSelected(workSpline(), index,
                mode == Mode::toggle ? !isSelected(workSpline(), index) : mode == Mode::select);
}

UNO_Hint UNO_SelectionRectangle::getCursor(UNO_Part part) const {
    if (part != UNO_Part::none)
        return {};
    if (isFullHeight)
        return {
            "UnoSplineWave.ArrowHSelect",
            "Click & drag: Select points horizontally. With Shift: Add more points. Click only: "
            "Deselect all."};
    return {"UnoSplineWave.ArrowSelect",
            "Click & drag: Select points in rectangle. With Shift: Add more points. Click only: "
            "Deselect all."};
}

void UNO_SelectionRectangle::MouseDown(vec2 position) {
    press_ = position;
    shaded = {};
    if (isOptionHeld())
        addPointAtPress();
}

void UNO_SelectionRectangle::addPointAtPress() {
    UnoSpline::Array& curve = workSpline();
    // The bounds are checked first because the split already changes the curve. The split takes
    // place at the press's x, and the point found there is then set to the height of the press.
    if (limitedToCurve(press_) == press_ && curve.splitAtX(press_.x))
        curve.Points[findPointsAt(curve, press_.x).first].position.y = press_.y;
}

void UNO_SelectionRectangle::MouseDrag(vec2 position) {
    // The mouse's new position is ignored here, so the added point stays where the press was.
    if (isOptionHeld())
        return addPointAtPress();
    shaded = isFullHeight ? makeRectFromPoints({press_.x, 0.0f}, {position.x, 1.0f})
                          : makeRectFromPoints(press_, position);
    // An empty rectangle treats no point, even one that lies exactly at the press.
    for (int i = 0; i < workSpline().numPoints && !shaded.isEmpty(); ++i) {
        if (shaded.contains(positionOf(i)))
            treat(i);
    }
}

UNO_P2PSelector::UNO_P2PSelector()
    : UNO_SelectionTool({.hint = {"System.PointingHand",
                                  "Click & drag: Select from point to point. With Shift: Add more "
                                  "points. Click only: Deselect all."}}) {}

void UNO_P2PSelector::MouseDrag(vec2 position) {
    constexpr float weightOfX = 3.0f;
    const auto distanceTo = [&](int index) {
        const vec2 way = positionOf(index) - position;
        // Distance in x counts threefold: a point 0.1 away in x weighs 0.3 and loses to one that
        // is 0.25 away in y. This favours the point above or below the mouse.
        return std::hypot(weightOfX * way.x, way.y);
    };
    const int pressed = target().index;
    int nearest = 0;
    for (int i = 1; i < workSpline().numPoints; ++i)
        nearest = distanceTo(i) < distanceTo(nearest) ? i : nearest;

    // Starts as an empty square at the pressed point and grows by the selected points of the run.
    // When deselecting, it therefore covers what is still selected there.
    shaded = squareAround(positionOf(pressed), 0.0f);
    for (int i = std::min(pressed, nearest); i <= std::max(pressed, nearest); ++i) {
        // While the pressed point is still the nearest one, the drag has reached no other point
        // and the selection stays as it is.
        if (nearest != pressed)
            treat(i);
        if (isSelected(workSpline(), i))
            shaded = shaded.united(squareAround(positionOf(i), 0.0f));
    }
}

// ---- Moving ----

UNO_Point_Tool::UNO_Point_Tool()
    : Abstract_UNO_Edit(
          {UNO_Part::point,
           {"UnoSplineWave.Arrow", "Click & drag: Move points (multiple if selected)."},
           true,
           Snap::onDrag}) {}

void UNO_Point_Tool::MouseDown(vec2 position) {
    // Measured from the point's own place, the distance of a drag is the one that brings this
    // point to the drag's position, wherever on the point the press was.
    anchor_ = target() ? positionOf(target().index) : position;
}

void UNO_Point_Tool::MouseDrag(vec2 position) {
    if (position == anchor_)
        return;
    UnoSpline::Array& curve = workSpline();
    moveSelection(curve, position - anchor_, mode);

    // A run of selected segments wipes out the points that it has come to lie over.
    bool isInside = false;
    // Relies on the points being visited in order, as each selected one decides about those after
    // it. If 2 and 4 are selected, and 2 with its segment, 3 is removed. The curve's last point is
    // always kept.
    removePointsIf(curve, [&](int index) {
        if (isSelected(curve, index))
            isInside = curve.Points[index].has(UnoSpline::Point::segmentSelected);
        return isInside && !isSelected(curve, index) && index + 1 < curve.numPoints;
    });
}

UNO_PointHandle_Tool::UNO_PointHandle_Tool()
    : Abstract_UNO_Edit(
          {.hint = {"System.PointingHand", "Click & drag: Move bezier handle to change curvature."},
           .allowsAxisLock = true,
           .restoresBeforeDrag = false}) {}

void UNO_PointHandle_Tool::MouseDrag(vec2 position) {
    const bool isIncoming = target().part == UNO_Part::inHandle;
    // An incoming handle belongs to the segment that starts at the point before, an outgoing one
    // to the segment that starts at the point itself.
    UnoSpline::Segment segment = segmentAt(workSpline(), target().index - (isIncoming ? 1 : 0));
    // Both controls get the same position, so the normalized `out` serves for either handle.
    segment.control1 = segment.control2 = position;
    UnoSpline::Point& point = workSpline().Points[target().index];
    (isIncoming ? point.inHandle : point.outHandle) = normalizeSegment(segment, true).out;
}

UNO_HandleRotate_Tool::UNO_HandleRotate_Tool()
    : Abstract_UNO_Edit({UNO_Part::point,
                         {"UnoSplineWave.HandleRotate",
                          "Click & drag: Rotate point handles (multiple if selected)."},
                         true,
                         Snap::onDrag}) {}

void UNO_HandleRotate_Tool::MouseDragDelta(vec2 delta) {
    constexpr float degreesPerTravel = 30.0f;
    if (isOptionHeld()) {
        for (int i = 0; i < workSpline().numPoints; ++i) {
            // Without travel the amount is 0.5; half a unit of travel either way reaches the end
            // of the range.
            if (isSelected(workSpline(), i))
                smoothPoint(workSpline(), i, unitRange.clamp(delta.y + 0.5f));
        }
        return;
    }
    turnSelectedHandles(workSpline(), [&](const UnoSpline::Array& curve, int index) {
        const HandleAngles angles = measureHandleAngles(curve.Points[index]);
        const float turn = degreesPerTravel * delta.y;
        // An equal turn keeps the bend between the handles, until one of them reaches the limit in
        // turnHandlesTo(). A travel of 0.5 turns both by 15 degrees.
        return std::optional(HandleAngles{angles.in + turn, angles.out + turn});
    });
}

bool UNO_HandleRotate_Tool::Click() {
    constexpr float level = 90.0f;
    if (isOptionHeld())
        return true;
    turnSelectedHandles(
        workSpline(), [&](const UnoSpline::Array& curve, int index) -> std::optional<HandleAngles> {
            const UnoSpline::Point& point = curve.Points[index];
            // An end point has a segment on one side only, and a handle that lies on its point has
            // no direction to measure. Such points are left as they are.
            if (index == 0 || index + 1 == curve.numPoints || point.inHandle == point.position ||
                point.outHandle == point.position)
                return std::nullopt;
            const float y = point.position.y;
            // Positive when the curve goes on in one direction through the point. Heights 0.2,
            // 0.5, 0.9 give 0.3 * 0.4, and angles of 60 and 100 both become 80. Heights 0.2, 0.8,
            // 0.3 form a peak, whose handles are laid level.
            const bool passes = (y - positionOf(index - 1).y) * (positionOf(index + 1).y - y) > 0;
            const HandleAngles angles = measureHandleAngles(point);
            const float common = passes ? (angles.in + angles.out) / 2 : level;
            return HandleAngles{common, common};
        });
    return true;
}

UNO_MorphVector_Tool::UNO_MorphVector_Tool()
    : Abstract_UNO_Edit(
          {.hintedPart = UNO_Part::point,
           .hint = {"UnoSplineWave.MorphVector",
                    "Click: Add or delete MorphVector. Right-click & drag: Move point."},
           .allowsAxisLock = true,
           .restoresBeforeDrag = false}) {}

UNO_Hint UNO_MorphVector_Tool::getCursor(UNO_Part part) const {
    if (part == UNO_Part::morphVector)
        return {"System.PointingHand", "Click: Move MorphVector."};
    return Abstract_UNO_Edit::getCursor(part);
}

void UNO_MorphVector_Tool::MouseDrag(vec2 position) {
    // The press comes through here too, so a vector exists before the mouse has moved.
    point().set(UnoSpline::Point::hasMorphTarget, true);
    point().morphTarget = limitedToCurve(position);
}

void UNO_MorphVector_Tool::MouseUp() {
    // A vector that ends on its own point has no length, so the release removes it again.
    if (point().morphTarget == point().position)
        Click();
}

bool UNO_MorphVector_Tool::Click() {
    point().set(UnoSpline::Point::hasMorphTarget, false);
    return true;
}

// ---- Adding ----

UNO_PointAdd_Tool::UNO_PointAdd_Tool()
    : Abstract_UNO_Edit({UNO_Part::none,
                         {"UnoSplineWave.AddPoints", "Click & drag: Add new points."},
                         true,
                         Snap::onDrag}) {}

void UNO_PointAdd_Tool::MouseDrag(vec2 position) {
    constexpr float reach = 0.5f;
    constexpr int mostPointsBeforeEnd = 200;
    const vec2 place = limitedToCurve(position);
    // Positions a little outside are moved onto the curve, but more than 0.5 beyond it in x or y
    // no point is added.
    if (std::abs(position.x - place.x) > reach || std::abs(position.y - place.y) > reach)
        return;

    UnoSpline::Array& curve = workSpline();
    const UnoSpline::Point point{place, {0.5f, 0.5f}, {0.5f, 0.5f}};
    if (place.x == lastX(curve) && curve.numPoints < mostPointsBeforeEnd) {
        // Goes in before the last point, which so remains the curve's end. The selection isn't
        // touched in this case.
        curve.insertPoint(point, curve.numPoints - 2);
    } else if (const int index = curve.insertPoint(point); index >= 0) {
        selectAll(curve, false);
        setSelected(curve, index, true);
    }
}

UNO_pointSplitTool::UNO_pointSplitTool()
    : Abstract_UNO_Edit(
          {UNO_Part::point,
           {"UnoSplineWave.SplitPoints",
            "Click & drag up: Split point in two and then move them apart horizontally"}}) {}

// The points on both sides make room, up to halfway to the next selected one.
void UNO_pointSplitTool::MouseDragDelta(vec2 delta) {
    constexpr float distancePerTravel = 0.1f;
    UnoSpline::Array& curve = workSpline();
    // Each split adds a point, so the room in the array is checked anew in every round. Dragging
    // down does nothing.
    for (int i = 0; i < curve.numPoints && delta.y > 0.0f && !curve.isFull(); ++i) {
        if (!isSelected(curve, i))
            continue;
        const float x = positionOf(i).x;
        const auto distanceTowards = [&](int bound) {
            const float room = std::abs(positionOf(bound).x - x);
            // A selected neighbour is to be split too, so just half of the room is taken. With a
            // travel of 1 the way is 0.1, but towards a selected point 0.12 away it is 0.06.
            return std::min(distancePerTravel * delta.y,
                            isSelected(curve, bound) ? room / 2 : room);
        };
        const int left = findSelectedOrEnd(curve, i, -1);
        const int right = findSelectedOrEnd(curve, i, 1);
        const float toLeft = distanceTowards(left);
        const float toRight = distanceTowards(right);
        // Without room on either side, both halves would stay in one place.
        if (toLeft + toRight == 0.0f)
            continue;
        curve.insertPoint(curve.Points[i], i);
        rescaleX(curve, {left, i}, positionOf(left).x, x - toLeft);
        // The insertion has moved the points after i up by one, so the right bound is now at right
        // + 1. Both bounds keep their x while the points between are rescaled.
        rescaleX(curve, {i + 1, right + 1}, x + toRight, positionOf(right + 1).x);
        // Skips the right half, which is a copy of a selected point and would be split again.
        ++i;
    }
}

UNO_Segment_Cut_Tool::UNO_Segment_Cut_Tool()
    : Abstract_UNO_Edit(
          {.hintedPart = UNO_Part::segment,
           .hint = {"UnoSplineWave.CutSegment", "Click: Split segment with new point."},
           .snap = Snap::always,
           .restoresBeforeDrag = false}) {}

void UNO_Segment_Cut_Tool::MouseDown(vec2 /*position*/) {
    UnoSpline::Array& curve = workSpline();
    const int start = target().index;
    // The new point goes in between both ends of the segment, so the target must be a segment
    // whose start has a point after it.
    if (!curve.isFull())
        curve.insertPoint(
            splitPointSegment(curve.Points[start], curve.Points[start + 1], target().t), start);
}
