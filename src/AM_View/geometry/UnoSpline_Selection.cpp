// The selection of a curve: how it steps, what resembles it, and how far it may move.
#include "AM_View/geometry/UnoSpline_Selection.h"

#include "AM_View/geometry/UnoSpline_Loop.h"

namespace UnoSpline {
namespace {

constexpr float largestCoordinate = 1024.0f;
constexpr float largestHandle = 1e6f;

bool isWithinMagnitude(vec2 point, float limit) {
    // Comparisons with NaN are false, so NaN fails here just like infinite values do.
    return std::abs(point.x) <= limit && std::abs(point.y) <= limit;
}

// ---- Stepping and searching ----

void shiftSelection(Array& curve, int direction, bool keepsOwn) {
    // Each point takes over its neighbour's old state, which the loop may already have overwritten
    // in the curve itself.
    const Array before = curve;
    const int last = curve.numPoints - 1;
    const bool wraps = isWrapped(curve) && last > 0;
    const PointRun run = direction > 0 ? getRange(curve) : PointRun{0, last};
    for (int i = run.first; i <= run.last; ++i) {
        // On a wrapped curve the first and last point are one place, so the ring has `last`
        // places. With last = 4, a step to the right reads point 3 for both point 0 and point 4,
        // and a step to the left reads point 1 for both.
        const int source = wraps ? (i - direction + last) % last : i - direction;
        setSelected(curve, i, isSelected(before, source) || (keepsOwn && isSelected(before, i)));
    }
    // A selection pushed off the end would vanish. It comes back at the opposite end, which is
    // also where stepping starts when nothing was selected.
    if (countSelected(curve) == 0)
        setSelected(curve, direction > 0 ? 0 : last, true);
}

void selectSimilarShapes(Array& curve, PointRun run) {
    constexpr float toleratedShare = 0.01f;
    // The run must have at least two points, because the tolerance is divided by this number;
    // getSelectedRuns returns no shorter ones.
    const int numSegments = run.last - run.first;
    const auto at = [&](int index) { return curve.Points[index].position; };
    float length = 0.0f;
    for (int i = run.first; i < run.last; ++i)
        length += (at(i + 1) - at(i)).length();
    // One hundredth of the mean distance between neighbours: a run 0.8 long with 4 segments
    // tolerates 0.002.
    const float tolerance = length * toleratedShare / static_cast<float>(numSegments);

    for (int start = 0; start + numSegments < curve.numPoints; ++start) {
        // Taking off the offset compares the shape regardless of where it lies. Handles play no
        // part here, unlike in areSidesSimilar.
        const vec2 offset = at(start) - at(run.first);
        bool matches = true;
        for (int k = 1; k <= numSegments && matches; ++k)
            matches = (at(start + k) - at(run.first + k) - offset).length() <= tolerance;
        for (int k = 0; k <= numSegments && matches; ++k)
            setSelected(curve, start + k, true);
    }
}

// The side is -1 or +1. One that either point lacks doesn't count.
bool areSidesSimilar(const Array& curve, int first, int second, int side) {
    constexpr float handleTolerance = 0.1f;
    constexpr float directionTolerance = 0.2f;
    constexpr float shortestDirection = 0.001f;
    if (!isPoint(curve, first + side) || !isPoint(curve, second + side))
        return true;
    const auto handle = side < 0 ? &Point::inHandle : &Point::outHandle;
    if ((curve.Points[first].*handle - curve.Points[second].*handle).length() > handleTolerance)
        return false;
    const vec2 a = curve.Points[first + side].position - curve.Points[first].position;
    const vec2 b = curve.Points[second + side].position - curve.Points[second].position;
    // A neighbour this close gives no dependable direction, so the side passes on its handles
    // alone. Otherwise the directions are compared and the distance to the neighbour is ignored.
    return std::min(a.length(), b.length()) <= shortestDirection ||
           (a.normalized() - b.normalized()).length() <= directionTolerance;
}

void selectSimilar(Array& curve) {
    // Points selected on the way mustn't become patterns themselves, so the patterns are looked up
    // in this copy.
    const Array before = curve;
    for (const PointRun run : getSelectedRuns(before))
        selectSimilarShapes(curve, run);

    const PointRun range = getRange(curve);
    for (int single = range.first; single <= range.last; ++single) {
        // Points with a selected neighbour belong to a run and were dealt with above.
        if (!isSelected(before, single) || isSelected(before, single - 1) ||
            isSelected(before, single + 1))
            continue;
        for (int i = 0; i < curve.numPoints; ++i) {
            if (areSidesSimilar(curve, single, i, -1) && areSidesSimilar(curve, single, i, 1))
                setSelected(curve, i, true);
        }
    }
}

// ---- Moving ----

float limitToNeighbours(const Array& curve, float distance, MoveMode mode) {
    for (int i = 0; i + 1 < curve.numPoints; ++i) {
        const float gap = curve.Points[i + 1].position.x - curve.Points[i].position.x;
        // A selected point may go left as far as an unselected neighbour. At 0.5 between
        // unselected points at 0.2 and 0.6, keepOrder allows -0.3 to 0.1.
        if (!isSelected(curve, i) && isSelected(curve, i + 1))
            distance = std::max(distance, -gap);
        // With envelope the points behind the selection move along, so there is no limit to the
        // right, and later gaps needn't be looked at.
        if (mode == MoveMode::envelope && isSelected(curve, i + 1))
            break;
        if (mode == MoveMode::keepOrder && isSelected(curve, i) && !isSelected(curve, i + 1))
            distance = std::min(distance, gap);
    }
    return distance;
}

vec2 limitSelectionMove(const Array& curve, vec2 offset, MoveMode mode) {
    const bool movesEnd = mode == MoveMode::envelope || isSelected(curve, curve.numPoints - 1);
    // A loop curve may grow when its last point moves; otherwise the present width is the limit.
    const float right = isLoopCurve(curve) && movesEnd ? maximumLoopCurveWidth : lastX(curve);
    for (const Point& point : curve.points()) {
        if (point.has(Point::selected)) {
            const vec2 at = point.position;
            // Each selected point narrows the offset further, so in the end one offset suits them
            // all and the selection keeps its shape. At y = 0.9 an upward move of 0.3 shrinks to
            // 0.1.
            offset = {limited(offset.x, -at.x, right - at.x), limited(offset.y, -at.y, 1 - at.y)};
        }
    }
    // With keepShape the selection may pass its neighbours; moveSelection sorts the points
    // afterwards.
    if (mode != MoveMode::keepShape)
        offset.x = limitToNeighbours(curve, offset.x, mode);
    return offset;
}

}  // namespace

bool isEditable(const Array& curve) {
    const auto isSane = [](const Point& point) {
        return isWithinMagnitude(point.position, largestCoordinate) &&
               isWithinMagnitude(point.morphTarget, largestCoordinate) &&
               isWithinMagnitude(point.inHandle, largestHandle) &&
               isWithinMagnitude(point.outHandle, largestHandle);
    };
    return std::ranges::all_of(curve.points(), isSane) && curve.getWidth() > 0.0f &&
           isWithinMagnitude({curve.loopStart, curve.loopEnd}, largestCoordinate);
}

bool settleEdit(Array& curve, const Array& before) {
    curve.sortPoints();
    if (isEditable(curve)) {
        // Levels are limited after the check: a level of 3 is brought down to 1, whereas one of
        // 2000 or NaN has already made the whole edit fail.
        for (Point& point : curve.points())
            point.position.y = limited(point.position.y, 0.0f, 1.0f);
        curve.sanitize();
        curve.updateSegmentSelection();
        return true;
    }
    // A refused edit is undone as a whole, and the result tells the caller so.
    curve = before;
    return false;
}

bool differsFrom(const Array& curve, const Array& other) {
    // Flags aren't compared, so a changed selection alone is no difference. The loop places count
    // just for loop curves.
    const auto isSame = [](const Point& a, const Point& b) {
        return a.position == b.position && a.inHandle == b.inHandle && a.outHandle == b.outHandle &&
               a.morphTarget == b.morphTarget;
    };
    const bool isLoopSame = curve.loopStart == other.loopStart && curve.loopEnd == other.loopEnd;
    return !std::ranges::equal(curve.points(), other.points(), isSame) ||
           curve.morphMode != other.morphMode || curve.easeIn != other.easeIn ||
           curve.easeOut != other.easeOut || (isLoopCurve(curve) && !isLoopSame);
}

PointRun getRange(const Array& curve) {
    const int last = curve.numPoints - 1;
    const int first = std::max(curve.regionFirst, 0);
    // A regionLast before the first index means there is no region end, and the range runs to the
    // last point. With 4 points, a region of 2 to 5 becomes 2 to 3, and one of 9 to 12 becomes 9
    // to 3, an empty run.
    return {first, curve.regionLast < first ? last : std::min(curve.regionLast, last)};
}

std::span<Point> pointsOf(Array& curve, PointRun run) {
    // An empty run has to be caught first, since a negative count would turn into a huge unsigned
    // one in subspan.
    return run.last < run.first ? std::span<Point>()
                                : curve.points().subspan(run.first, run.last - run.first + 1);
}

std::span<const Point> pointsOf(const Array& curve, PointRun run) {
    // The cast just lets both overloads share one body; the result becomes a span of const points
    // again.
    return pointsOf(const_cast<Array&>(curve), run);
}

Array copyPoints(const Array& curve, PointRun run) {
    Array copy;
    // Points are copied with their flags, but the loop places, the region and the morph mode
    // aren't taken over.
    for (const Point& point : pointsOf(curve, run))
        copy.Points[copy.numPoints++] = point;
    return copy;
}

PointRun findPointsAt(const Array& curve, float x) {
    const std::span<const Point> points = curve.points();
    const auto found =
        std::ranges::equal_range(points, x, {}, [](const Point& at) { return at.position.x; });
    return {static_cast<int>(found.begin() - points.begin()),
            static_cast<int>(found.end() - points.begin()) - 1};
}

void setSelected(Array& curve, int index, bool isOn) {
    if (!isPoint(curve, index))
        return;
    // Deselecting a point also takes away its segment's selection. Selecting leaves that bit
    // alone, so callers bring it up to date with updateSegmentSelection.
    const unsigned bits = isOn ? Point::selected : Point::selected | Point::segmentSelected;
    const int last = curve.numPoints - 1;
    curve.Points[index].set(bits, isOn);
    // The ends of a wrapped curve are one place and must agree; last - index turns 0 into last and
    // back.
    if (isWrapped(curve) && (index == 0 || index == last))
        curve.Points[last - index].set(bits, isOn);
}

void selectAll(Array& curve, bool isOn) {
    for (Point& point : curve.points())
        point.set(Point::selected, isOn);
    curve.updateSegmentSelection();
}

int countSelected(const Array& curve) {
    return static_cast<int>(std::ranges::count_if(
        curve.points(), [](const Point& point) { return point.has(Point::selected); }));
}

PointRun getSelectedSpan(const Array& curve) {
    // Shrinks from both sides, so unselected points in between stay part of the span. With nothing
    // selected, first ends up one past last, an empty run.
    PointRun span = getRange(curve);
    while (span.first <= span.last && !isSelected(curve, span.first))
        ++span.first;
    while (span.first <= span.last && !isSelected(curve, span.last))
        --span.last;
    return span;
}

std::vector<PointRun> getSelectedRuns(const Array& curve) {
    std::vector<PointRun> runs;
    // A complete selection counts as no run at all, and callers such as pasteCurveIntoSelection
    // then treat the curve as a whole.
    if (countSelected(curve) == curve.numPoints)
        return runs;
    const PointRun range = getRange(curve);
    for (int i = range.first; i < range.last; ++i) {
        if (!isSelected(curve, i) || !isSelected(curve, i + 1))
            continue;
        // Selected points 1, 2, 3 and 5 trace like this: i = 1 opens {1, 1} and extends it to 2, i
        // = 2 extends it to 3, and point 5 has no selected neighbour and gives no run.
        if (runs.empty() || runs.back().last != i)
            runs.push_back({i, i});
        ++runs.back().last;
    }
    return runs;
}

std::optional<float> getSelectedValueAt(const Array& curve, float x) {
    // No selection gives level 0, whereas nullopt means that there is a selection but it doesn't
    // reach x.
    if (countSelected(curve) == 0)
        return 0.0f;
    const PointRun at = findPointsAt(curve, x);
    // Going backwards, the last selected point of a vertical step wins.
    for (int i = at.last; i >= at.first; --i) {
        if (isSelected(curve, i))
            return curve.Points[i].position.y;
    }
    // Between two points, the empty run names the right one first.
    if (at.last < at.first && isSelected(curve, at.last) && isSelected(curve, at.first))
        return curve.getValueAtX(x, true);
    return std::nullopt;
}

// Keeps a reference, so the curve must outlive this object. Whether all points were selected here
// is remembered for the destructor.
SelectionOrAll::SelectionOrAll(Array& curve, int minimum)
    : curve_(curve), hasSelectedAll_(countSelected(curve) < minimum) {
    if (hasSelectedAll_)
        selectAll(curve_);
}

SelectionOrAll::~SelectionOrAll() {
    // This clears the whole selection, including the few points that were selected before but fell
    // short of the minimum.
    if (hasSelectedAll_)
        selectAll(curve_, false);
}

void stepSelection(Array& curve, SelectionStep step) {
    using enum SelectionStep;
    if (step == similar)
        selectSimilar(curve);
    else
        shiftSelection(curve, step == moveLeft || step == growLeft ? -1 : 1,
                       step == growLeft || step == growRight);
    // The steps above change the points' flags one by one, so the segments' flags are brought into
    // line once at the end.
    curve.updateSegmentSelection();
}

void moveSelection(Array& curve, vec2 offset, MoveMode mode) {
    // With squish the offset stays whole and each point is limited on its own below, so points
    // gather at the edges and the shape is pressed together.
    if (mode != MoveMode::squish)
        offset = limitSelectionMove(curve, offset, mode);
    const bool canGrow = isLoopCurve(curve);
    // The limits are read before the loop, which may move the last point and so change lastX.
    const float left = firstX(curve);
    const float right = canGrow ? std::max(maximumLoopCurveWidth, lastX(curve)) : lastX(curve);

    bool followsSelection = false;
    for (int i = 0; i < curve.numPoints; ++i) {
        vec2& at = curve.Points[i].position;
        const bool isMoved = isSelected(curve, i);
        // The first point keeps its x, and so does the last unless the curve can grow; their
        // levels can still change.
        const bool isAnchored = i == 0 || (i == curve.numPoints - 1 && !canGrow);
        if ((isMoved || followsSelection) && !isAnchored)
            at.x = limited(at.x + offset.x, left, right);
        if (isMoved)
            at.y = limited(at.y + offset.y, 0.0f, 1.0f);
        // Set after the point itself has moved, so it takes effect from the next one on. With
        // point 1 selected and an offset of (0.1, 0.2), point 1 moves by both, while the points
        // behind it that aren't anchored move by 0.1 in x alone.
        followsSelection |= isMoved && mode == MoveMode::envelope;
    }
    curve.sortPoints(Array::SortMode::keepNumbers);
    // The loop places hold the x of the marked points, which may just have moved or passed each
    // other.
    if (canGrow)
        normalizeLoopMarkers(curve);
}

}  // namespace UnoSpline
