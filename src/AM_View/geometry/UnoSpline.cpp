// Reading and editing the curve record.
#include "AM_View/geometry/UnoSpline.h"

#include "AM_STD/AM_Trace.h"

#include <cstring>

namespace UnoSpline {
namespace {

// Afterwards each number equals the point's index, which is what SortMode::checkNumbers tests.
void renumber(Array& curve) {
    int16_t number = 0;
    for (Point& point : curve.points()) {
        point.indexUnsorted = number++;
    }
}

// The point is put at the end and then rotated into place, which moves those from `index` on up by
// one. The caller makes sure that there is room and that the order of x still holds.
void insertAt(Array& curve, int index, const Point& point) {
    curve.Points[curve.numPoints++] = point;
    const std::span<Point> points = curve.points();
    std::rotate(points.begin() + index, points.end() - 1, points.end());
}

// Removing leaves a gap in the numbers, which the sort closes.
void removeAndSort(Array& curve, int index) {
    curve.removePoint(index);
    curve.sortPoints();
}

bool sharesX(const Array& curve, int first, int second) {
    return curve.Points[first].position.x == curve.Points[second].position.x;
}

// Of points that share an x, the start keeps the last and the end keeps the first, which are the
// levels that the inner segments touch. Two points remain in any case. The x values 0, 0, 1, 2, 2
// become 0, 1, 2.
void removeStepsAtEnds(Array& curve) {
    while (curve.numPoints > 2 && sharesX(curve, 0, 1)) {
        removeAndSort(curve, 0);
    }
    while (curve.numPoints > 2 && sharesX(curve, curve.numPoints - 2, curve.numPoints - 1)) {
        --curve.numPoints;
    }
}

void removeHiddenPoints(Array& curve) {
    // Both loops run backwards, so a removal shifts only points that have already been visited.
    for (int i = curve.numPoints - 1; i > 0; --i) {
        if (curve.Points[i - 1].position == curve.Points[i].position) {
            // The segment behind the pair started at the point that now goes, so the one that
            // stays must take over its out-handle.
            curve.Points[i - 1].outHandle = curve.Points[i].outHandle;
            removeAndSort(curve, i);
        }
    }
    for (int i = curve.numPoints - 2; i > 0; --i) {
        // In ascending order, equal x on both sides means that the point lies inside a vertical
        // step. With levels 0, 0.5 and 1 at one x, the middle one goes.
        if (sharesX(curve, i - 1, i + 1)) {
            removeAndSort(curve, i);
        }
    }
}

// A copy of `level` becomes a vertical step at the x of `place`.
void addLevelStep(Array& curve, int index, Point level, const Point& place) {
    // `level` is a copy, so the caller's point keeps its x. `place` may lie in the curve itself
    // and is read before insertAt moves the points. Nothing happens if the levels are equal or the
    // curve is full.
    if (level.position.y != place.position.y && !curve.isFull()) {
        level.position.x = place.position.x;
        insertAt(curve, index, level);
        curve.sortPoints();
    }
}

void endCurveAtZero(Array& curve) {
    Point floor = curve.points().back();
    floor.position.y = 0.0f;
    // Without this the copy would carry the loop marks and the selection of the last point a
    // second time.
    floor.set(Point::loopStart | Point::loopEnd | Point::selected | Point::segmentSelected, false);
    addLevelStep(curve, curve.numPoints, floor, curve.points().back());

    float& endX = curve.points().back().position.x;
    // A curve that ends earlier has its last point moved to x 1. An end at {0.8, 0.5} first gains
    // {0.8, 0}, which then becomes {1, 0}.
    endX = std::max(endX, 1.0f);
    // Holds both loop ends between the first and the last point, after the end has found its final
    // x.
    for (float* loopX : {&curve.loopStart, &curve.loopEnd}) {
        *loopX = std::min(std::max(*loopX, curve.Points[0].position.x), endX);
    }
}

bool needsNoHandles(const Segment& segment) {
    // A level segment stays level whatever its handles are, since they are fractions of a box
    // without height.
    return segment.start.x == segment.end.x || segment.start.y == segment.end.y ||
           (segment.control1.x == segment.control1.y && segment.control2.x == segment.control2.y);
}

bool hasSoundHeader(const Array& curve) {
    // The defaults of a new curve are the format to compare with, so a change to them in the
    // struct also changes what is accepted here.
    const Array fresh;
    return curve.magic == fresh.magic && curve.version == fresh.version &&
           curve.size == fresh.size && curve.pointSize == fresh.pointSize && curve.numPoints >= 0 &&
           curve.numPoints <= Array::maximumPoints;
}

bool hasFiniteNumbers(const Array& curve) {
    const auto isFinite = [](const Point& point) {
        return point.position.isFinite() && point.inHandle.isFinite() &&
               point.outHandle.isFinite() && point.morphTarget.isFinite();
    };
    // Looks at the points in use only, so it depends on hasSoundHeader having checked numPoints
    // first.
    return std::ranges::all_of(curve.points(), isFinite) &&
           vec2{curve.easeIn, curve.easeOut}.isFinite() &&
           vec2{curve.loopStart, curve.loopEnd}.isFinite();
}

}  // namespace

// A handle of {1/3, 1/3} between {0, 0} and {2, 4} puts the control point at about {0.67, 1.33}.
// On an axis where both points are equal, the control point has that same value, whatever the
// handle.
Segment segmentFromPoints(const Point& start, const Point& end) {
    const vec2 box = end.position - start.position;
    const auto control = [&](vec2 handle) {
        return start.position + vec2{box.x * handle.x, box.y * handle.y};
    };
    return {start.position, control(start.outHandle), control(end.inHandle), end.position};
}

// Each half gets handles as fractions of its own smaller box. The in-handle of `start` and the
// out-handle of `end` belong to the neighbouring segments and stay as they are. The new point
// carries no flags.
Point splitPointSegment(Point& start, Point& end, float t) {
    const auto [left, right] = splitSegment(segmentFromPoints(start, end), t);
    const Handles leftHandles = normalizeSegment(left);
    const Handles rightHandles = normalizeSegment(right);
    start.outHandle = leftHandles.out;
    end.inHandle = rightHandles.in;
    return {.position = left.end, .inHandle = leftHandles.in, .outHandle = rightHandles.out};
}

std::optional<Array> Array::fromBytes(std::span<const std::byte> bytes) {
    Array curve;
    // Longer input is accepted, and what follows the record is ignored.
    if (bytes.size() < sizeof(curve)) {
        return std::nullopt;
    }
    // Copying the bytes sets no demands on the alignment of the input.
    std::memcpy(&curve, bytes.data(), sizeof(curve));
    if (!hasSoundHeader(curve) || !hasFiniteNumbers(curve)) {
        return std::nullopt;
    }

    // An empty curve gives 0 here, so that the clamps below have a valid range.
    const int lastPoint = std::max(curve.numPoints - 1, 0);
    curve.capacity = maximumPoints;
    curve.morphMode = std::clamp(curve.morphMode, MorphMode::crossfade, MorphMode::peaksAndValleys);
    curve.regionFirst = std::clamp(curve.regionFirst, 0, lastPoint);
    // -1 stays possible because it stands for a region up to the last point.
    curve.regionLast = std::clamp(curve.regionLast, -1, lastPoint);
    // Sorts and renumbers, but the flags remain as they were stored; sanitize sets the marks of
    // the first and the last point.
    curve.sortPoints();
    return curve;
}

// Measures the greatest distance to the right of the first point instead of trusting the last one,
// so later points needn't be in order. An empty curve or a single point gives 0.
float Array::getWidth() const {
    float width = 0.0f;
    for (const Point& point : points()) {
        width = std::max(width, point.position.x - Points[0].position.x);
    }
    return width;
}

float Array::getValueAtX(float x, bool upper) const {
    // These bounds start the wrong way round so that the first level found replaces them, for
    // levels between 0 and 1.
    float lowest = 1.0f;
    float highest = 0.0f;
    // Runs from the end and stops at the first point left of x, so it needs ascending points.
    for (int i = numPoints - 1; i > 0 && x <= Points[i].position.x; --i) {
        const Segment segment = segmentFromPoints(Points[i - 1], Points[i]);
        if (segment.start.x < x && x < segment.end.x) {
            return bezierPoint(segment, findTForX(segment, x)).y;
        }
        // At the x of a point the loop goes on through all segments that touch it. A step from 0.2
        // to 0.8 thus gives 0.8 with `upper` and 0.2 without.
        for (const vec2 end : {segment.start, segment.end}) {
            if (end.x == x) {
                lowest = std::min(lowest, end.y);
                highest = std::max(highest, end.y);
            }
        }
    }
    return upper ? highest : lowest;
}

int Array::insertPoint(Point point, int after) {
    if (isFull()) {
        return -1;
    }
    // Behind a given point the new one goes in without a look at its x, so the order is up to the
    // caller. The last mark sends the call on to the search by x.
    if (after >= 0 && after < numPoints && !Points[after].has(Point::last)) {
        insertAt(*this, after + 1, point);
        renumber(*this);
        return after + 1;
    }

    // The binary search needs ascending points. It puts the new one behind those with the same x.
    sortPoints();
    const auto behind = std::ranges::upper_bound(
        points(), point.position.x, {}, [](const Point& other) { return other.position.x; });
    const int index = static_cast<int>(behind - points().begin());
    // This case comes first because an empty curve also has its index equal to numPoints. The
    // single point gets the first mark only.
    if (numPoints == 0) {
        point.set(Point::first, true);
    } else if (index == numPoints) {
        // The last mark has to move along, since the test above relies on it to recognise the end.
        points().back().set(Point::last, false);
        point.set(Point::last, true);
    }
    insertAt(*this, index, point);
    renumber(*this);
    return index;
}

// An index out of range changes nothing. The slot behind the new end keeps old data, which
// points() no longer covers.
void Array::removePoint(int index) {
    if (index >= 0 && index < numPoints) {
        std::shift_left(Points.begin() + index, Points.begin() + numPoints, 1);
        --numPoints;
    }
}

bool Array::splitAtX(float x) {
    for (int i = 0; i + 1 < numPoints && !isFull(); ++i) {
        Point& start = Points[i];
        Point& end = Points[i + 1];
        // Both comparisons are strict, so an x that already has a point, a vertical step or a
        // place outside the curve adds nothing.
        if (start.position.x < x && x < end.position.x) {
            const Segment segment = segmentFromPoints(start, end);
            Point middle = splitPointSegment(start, end, static_cast<float>(findTForX(segment, x)));
            // The t that was found meets x only up to rounding. The exact value matters to
            // splitAtRange, which would otherwise cut off the new point as lying outside.
            middle.position.x = x;
            if (needsNoHandles(segment)) {
                start.outHandle = middle.outHandle = straightOutHandle;
                end.inHandle = middle.inHandle = straightInHandle;
            }
            // This must come last, because the insertion shifts the points and `end` would then
            // refer to the new one.
            insertPoint(middle, i);
            return true;
        }
    }
    return false;
}

void Array::splitAtRange(float from, float to) {
    // Both cuts come before the removal, so the kept part has points right at its borders. Points
    // at 0 and 1 cut to 0.25 and 0.75 leave just the two new ones.
    splitAtX(from);
    splitAtX(to);
    const auto outside = std::ranges::remove_if(points(), [&](const Point& point) {
        return point.position.x < from || point.position.x > to;
    });
    numPoints -= static_cast<int>(outside.size());
    sanitize();
}

void Array::sortPoints(SortMode mode) {
    if (mode == SortMode::checkNumbers) {
        int number = 0;
        // Checked before the sort, while the numbers should still match the positions.
        if (std::ranges::any_of(points(), [&](auto& at) { return at.indexUnsorted != number++; })) {
            AM_STD::trace("UNO SPline Points[ i ].getIndexUnsorted() != i");
            AM_STD::printStackTrace();
        }
    }
    // By insertion: stable, without allocating, and quick on points that are nearly in order.
    for (int i = 1; i < numPoints; ++i) {
        // Only a strictly smaller x moves forward, so the two points of a vertical step keep their
        // order and the step its direction.
        for (int j = i; j > 0 && Points[j].position.x < Points[j - 1].position.x; --j) {
            std::swap(Points[j], Points[j - 1]);
        }
    }
    if (mode == SortMode::renumber) {
        renumber(*this);
    }
}

void Array::sanitize() {
    if (numPoints <= 0) {
        return;
    }
    // Steps at the ends are removed before the options add their own, which would otherwise be
    // taken away again. The marks and numbers come last, when the points are final. Points must be
    // in ascending order on entry.
    removeStepsAtEnds(*this);
    removeHiddenPoints(*this);
    if (flags & startAtEndLevel) {
        addLevelStep(*this, 0, points().back(), points().front());
    }
    if (flags & endAtStartLevel) {
        // If both level options are set, the first has already made the start equal to the end,
        // and this one finds nothing to add.
        addLevelStep(*this, numPoints, points().front(), points().back());
    }
    if (flags & endAtZero) {
        endCurveAtZero(*this);
    }

    for (int i = 0; i < numPoints; ++i) {
        Points[i].set(Point::first, i == 0);
        Points[i].set(Point::last, i == numPoints - 1);
    }
    // The last point starts no segment, so a handle left over from removed points is replaced by
    // the default.
    points().back().outHandle = straightOutHandle;
    renumber(*this);
}

int Array::updateSegmentSelection() {
    int count = 0;
    for (int i = 0; i < numPoints; ++i) {
        // Three selected points in a row make two selected segments. The last point starts none,
        // and marks from an earlier call are cleared.
        const bool isSelected = i + 1 < numPoints && Points[i].has(Point::selected) &&
                                Points[i + 1].has(Point::selected);
        Points[i].set(Point::segmentSelected, isSelected);
        count += isSelected;
    }
    return count;
}

void Array::handlesToAbsolute() {
    for (int i = 0; i + 1 < numPoints; ++i) {
        // Each segment uses one handle from each of its points and no other segment uses the same
        // ones, so they can be replaced in place. A second call would take positions for
        // fractions.
        const Segment segment = segmentFromPoints(Points[i], Points[i + 1]);
        Points[i].outHandle = segment.control1;
        Points[i + 1].inHandle = segment.control2;
    }
}

void Array::handlesToRelative() {
    for (int i = 0; i + 1 < numPoints; ++i) {
        Point& start = Points[i];
        Point& end = Points[i + 1];
        // The fractions refer to the present box, so the positions must be final before this runs.
        const Handles handles =
            normalizeSegment({start.position, start.outHandle, end.inHandle, end.position});
        start.outHandle = handles.out;
        end.inHandle = handles.in;
    }
}

void dumpAsCode(const Array& curve, std::string_view name) {
    // The numbers are written with six decimals, so the text is not an exact copy. Loop and
    // selection marks are left out.
    int index = 0;
    for (const Point& point : curve.points()) {
        const auto says = [&](Point::Flag flag) { return point.has(flag) ? "true" : "false"; };
        AM_STD::trace(
            "%s[ %d ].set( vec2(%f,%f), vec2(%f,%f), vec2(%f,%f), vec2(%f,%f), %s, %s, %s, %d );",
            name, index++, point.position.x, point.position.y, point.inHandle.x, point.inHandle.y,
            point.outHandle.x, point.outHandle.y, point.morphTarget.x, point.morphTarget.y,
            says(Point::first), says(Point::last), says(Point::hasMorphTarget),
            point.indexUnsorted);
    }
    AM_STD::trace("%s.numPoints = %d;", name, curve.numPoints);
}

}  // namespace UnoSpline
