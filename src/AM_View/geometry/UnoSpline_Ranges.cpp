// Replacing and combining stretches of curves.
#include "AM_View/geometry/UnoSpline_Ranges.h"

#include <numeric>

namespace UnoSpline {
namespace {

PointRun wholeCurve(const Array& curve) {
    return {0, curve.numPoints - 1};
}

// Unlike splitAtRange it keeps vertical steps at the ends.
void trimCurve(Array& curve, float from, float to) {
    curve.splitAtX(from);
    curve.splitAtX(to);
    // The comparisons are strict, so all points exactly at `from` or `to` survive, including both
    // points of a vertical step.
    removePointsIf(curve, [&](int index) {
        const float x = curve.Points[index].position.x;
        return x < from || x > to;
    });
}

Array stretchedOnto(const Array& source, const Array& target) {
    Array copy = copyPoints(source, wholeCurve(source));
    // The source's first and last x land on those of the target: on a target from 2 to 4, the
    // middle of a source from 0 to 1 goes to 3.
    rescaleX(copy, wholeCurve(copy), firstX(target), lastX(target));
    return copy;
}

float combineLevels(Combination combination, float level, float original, float other) {
    switch (combination) {
        // Here the other curve is a ceiling: an original of 0.8 under 0.5 gives 0.5, while an
        // original of 0.3 keeps the level reached so far. The next case is the matching floor.
        case Combination::maximum:
            return other < original ? other : level;
        case Combination::minimum:
            return other > original ? other : level;
        case Combination::scaleBelow:
            return level * other;
        case Combination::scaleAbove:
            break;
    }
    // Scales the distance from 1 instead of that from 0: level 0.5 with other 0.5 gives 0.75. An
    // other of 0 leaves the level alone, and an other of 1 raises it to 1.
    return 1.0f - (1.0f - other) * (1.0f - level);
}

// Between two neighbouring knots the difference of two cubics changes its sign only a few times.
std::vector<float> makeCrossingProbes(const Array& first, const Array& second) {
    constexpr int probesBetweenKnots = 64;
    // Knots before the place where both curves have begun are moved to it. They become duplicates
    // there, which the probe loop passes over.
    const float start = std::max(firstX(first), firstX(second));
    std::vector<float> knots;
    for (const Array* curve : {&first, &second}) {
        for (const Point& point : curve->points())
            knots.push_back(std::max(point.position.x, start));
    }
    std::ranges::sort(knots);

    std::vector<float> probes;
    for (std::size_t i = 0; i + 1 < knots.size(); ++i) {
        // Equal knots give no probes. Each probe stretch begins with its left knot and stops short
        // of its right one, so knots 0 and 1 give 0, 1/64 and so on up to 63/64; the very last
        // knot isn't probed.
        for (int k = 0; k < probesBetweenKnots && knots[i] < knots[i + 1]; ++k) {
            probes.push_back(
                std::lerp(knots[i], knots[i + 1], static_cast<float>(k) / probesBetweenKnots));
        }
    }
    return probes;
}

}  // namespace

AM_Rect getRegionBounds(const Array& curve) {
    vec2 low = curve.Points[0].position;
    vec2 high = low;
    for (const Point& point : pointsOf(curve, getRange(curve))) {
        low = {std::min(low.x, point.position.x), std::min(low.y, point.position.y)};
        high = {std::max(high.x, point.position.x), std::max(high.y, point.position.y)};
    }
    return AM_Rect::fromEdges(low.x, low.y, high.x, high.y);
}

void mapToRegion(Array& curve, const AM_Rect& region) {
    // The bounds must be taken before the loop, because it overwrites the positions they come
    // from.
    const AM_Rect bounds = getRegionBounds(curve);
    // Without the test a flat or upright region would be divided by 0; a share of 0 puts its
    // points on the near edge.
    const auto share = [](float distance, float side) { return side > 0 ? distance / side : 0.0f; };
    for (Point& point : pointsInRange(curve)) {
        const vec2 inside = point.position - bounds.position();
        point.position = {std::lerp(region.x, region.right(), share(inside.x, bounds.width)),
                          std::lerp(region.y, region.bottom(), share(inside.y, bounds.height))};
    }
}

void rescaleX(Array& curve, PointRun run, float newStart, float newEnd) {
    if (run.last <= run.first)
        return;
    // Both ends are read first, since the loop moves the very points they belong to.
    const float start = curve.Points[run.first].position.x;
    const float end = curve.Points[run.last].position.x;
    // Equal ends would mean a division by 0. A run that already lies in place is left alone, so it
    // gathers no rounding errors.
    if (start == end || (start == newStart && end == newEnd))
        return;
    // With a run from 0.2 to 0.6 mapped onto 0 to 1, a point at 0.3 is a quarter of the way along
    // and goes to 0.25.
    for (Point& point : pointsOf(curve, run))
        point.position.x = std::lerp(newStart, newEnd, (point.position.x - start) / (end - start));
}

void stretchAroundPivot(Array& curve, PointRun run, float offset, float change) {
    // The run must hold at least one point, as its ends are read without a check.
    const float start = curve.Points[run.first].position.x;
    const float span = curve.Points[run.last].position.x - start;
    // The scale factor below is divided by the span.
    if (span == 0.0f)
        return;
    const float pivot = start + offset;
    for (Point& point : pointsOf(curve, run))
        point.position.x = (point.position.x - pivot) * (span - offset + change) / span + pivot;
}

void shiftX(Array& curve, float distance) {
    for (Point& point : curve.points())
        point.position.x += distance;
}

void reverseRange(Array& curve) {
    // The loop overwrites points that it needs again as mirror images later, so it reads from a
    // copy.
    const Array source = copyPoints(curve, getRange(curve));
    const vec2 corner{1.0f, 1.0f};
    const int last = source.numPoints - 1;
    for (int i = 0; Point & point : pointsInRange(curve)) {
        const Point& mirrored = source.Points[last - i];
        // For places 0, 0.25 and 1 the middle point goes to 0 + (1 - 0.25) = 0.75. The limits keep
        // rounding from pushing a point past the ends, which would break the order by x.
        if (i > 0 && i < last)  // the ends keep their x exactly
            point.position.x = limited(firstX(source) + (lastX(source) - mirrored.position.x),
                                       firstX(source), lastX(source));
        point.position.y = mirrored.position.y;
        // Handles are fractions of the box between a segment's ends. When the ends change roles, a
        // fraction f becomes 1 - f and out becomes in: an out handle of (0.2, 0.1) turns into an
        // in handle of (0.8, 0.9). The outer handles of the first and last point belong to
        // segments outside the range and stay.
        if (i > 0)
            point.inHandle = corner - mirrored.outHandle;
        if (i < last)
            point.outHandle = corner - mirrored.inHandle;
        point.morphTarget = mirrored.morphTarget;
        // Other flags, such as the selection and the loop markers, stay with the index and aren't
        // mirrored.
        point.set(Point::hasMorphTarget, mirrored.has(Point::hasMorphTarget));
        ++i;
    }
}

// The handles need no change: as fractions between the ends' levels they turn over together with
// those levels.
void invertRange(Array& curve) {
    for (Point& point : pointsInRange(curve))
        point.position.y = 1.0f - point.position.y;
}

void clearRange(Array& curve, float from, float to) {
    curve.splitAtX(from);
    curve.splitAtX(to);
    // The outermost point at each place is kept. With points 2 and 3 at `from` and 6 and 7 at
    // `to`, points 3 to 6 go, so a vertical step at either place loses its inner point.
    const int before = findPointsAt(curve, from).first;
    const int behind = findPointsAt(curve, to).last;
    removePointsIf(curve, [&](int index) { return index > before && index < behind; });
}

void insertOverRange(Array& target, Array source, bool split) {
    // What lies outside the target's width is cut off first. If nothing is left, the target stays
    // untouched.
    trimCurve(source, firstX(target), lastX(target));
    if (source.numPoints == 0)
        return;
    selectAll(source);

    // The splitting is done on a copy, so the return below for too many points leaves the target
    // as it was.
    Array old = target;
    if (split) {
        // The pasted points bring no loop markers along, which could otherwise double those of the
        // target.
        for (Point& point : source.points())
            point.set(Point::loopStart | Point::loopEnd, false);
        old.splitAtX(firstX(source));
        old.splitAtX(lastX(source));
    }
    // Equal x can belong to several points. With points 2 and 3 at the source's start, the head is
    // 0 to 2 when that place is kept and 0 to 1 when it isn't; the tail mirrors this. If there is
    // no point at the place, the head ends with the point before it.
    const PointRun atStart = findPointsAt(old, firstX(source));
    const PointRun atEnd = findPointsAt(old, lastX(source));
    const bool keepsStart = split && atStart.first <= atStart.last;
    const bool keepsEnd = split && atEnd.first <= atEnd.last;
    const std::span<Point> head = pointsOf(old, {0, atStart.first - (keepsStart ? 0 : 1)});
    const std::span<Point> tail =
        pointsOf(old, {atEnd.last + (keepsEnd ? 0 : 1), old.numPoints - 1});
    // The copying below appends without checking the capacity, so the sum must be checked here.
    if (head.size() + source.points().size() + tail.size() > Array::maximumPoints)
        return;

    // Of two points in one place the first stays, and it stands for the source's.
    if (!head.empty())
        head.back().set(Point::selected, head.back().position == source.Points[0].position);
    if (!tail.empty())
        tail.front().set(Point::selected, false);
    target.numPoints = 0;
    // Head and tail are spans into `old`. Were they spans into the target, they would be
    // overwritten while being read.
    for (const std::span<Point> part : {head, source.points(), tail}) {
        for (const Point& point : part)
            target.Points[target.numPoints++] = point;
    }
    target.sanitize();
    target.updateSegmentSelection();
}

void pasteCurveIntoSelection(Array& target, const Array& pasted) {
    // Runs are indices, and each insertion can shift the indices of the target. Both the runs and
    // their widths are therefore taken from this unchanged copy.
    const Array before = target;
    const std::vector<PointRun> runs = getSelectedRuns(before);
    // This is also the case when all points are selected, since getSelectedRuns then returns none.
    if (runs.empty()) {
        target = pasted;
        // A target without width gives no stretch to fit, so the pasted curve keeps its own.
        if (before.getWidth() > 0.0f)
            rescaleX(target, wholeCurve(target), firstX(before), lastX(before));
    }
    for (const PointRun run : runs)
        insertOverRange(target, stretchedOnto(pasted, copyPoints(before, run)), true);
    target.sortPoints();
    target.sanitize();
}

std::vector<float> findCrossings(const Array& first, const Array& second, bool upper) {
    constexpr float smallestDifference = 1e-9f;
    const auto difference = [&](float x) {
        return first.getValueAtX(x, upper) - second.getValueAtX(x, upper);
    };
    const auto bisect = [&](float before, float behind, bool wasAbove) {
        // Halves the interval until no float lies between its two ends. `before` stays on the old
        // side of the crossing and `behind` on the new one.
        for (float middle = std::midpoint(before, behind); middle > before && middle < behind;
             middle = std::midpoint(before, behind)) {
            const float there = difference(middle);
            if (there == 0.0f)
                return middle;
            ((there > 0.0f) == wasAbove ? before : behind) = middle;
        }
        return behind;
    };

    std::vector<float> crossings;
    const std::vector<float> probes = makeCrossingProbes(first, second);
    if (probes.empty())
        return crossings;
    float lastOnSide = probes.front();
    // Curves that meet at the first probe count as not above. If the first curve then rises, a
    // crossing is reported between that probe and the first one found above.
    bool isAbove = difference(lastOnSide) > 0.0f;
    for (const float x : probes) {
        const float here = difference(x);
        // Probes where the curves practically touch belong to neither side. A touch without a
        // passage thus gives no crossing, and the bracket still begins at the last probe with a
        // clear side.
        if (std::abs(here) <= smallestDifference)
            continue;
        // The exchange flips the side for the probes to come and hands the old one to the
        // bisection.
        if ((here > 0.0f) != isAbove)
            crossings.push_back(bisect(lastOnSide, x, std::exchange(isAbove, !isAbove)));
        lastOnSide = x;
    }
    return crossings;
}

void combineWithSelection(Array& target, const Array& source, Combination combination) {
    const Array other = stretchedOnto(source, target);
    for (Point& point : pointsInRange(target)) {
        // These are copies, so `original` stays the target's level from before while the loop
        // changes position.y.
        const auto [x, original] = point.position;
        for (int i = 0; i + 1 < other.numPoints; ++i) {
            const Segment segment = segmentAt(other, i);
            // A segment of the source takes part when both its ends are selected; the selection
            // came along with the copied points.
            if (isSelected(other, i) && isSelected(other, i + 1) && segment.start.x <= x &&
                x <= segment.end.x) {
                const float level = segment.start.x == segment.end.x
                                        ? segment.start.y
                                        : bezierPoint(segment, findTForX(segment, x)).y;
                point.position.y = combineLevels(combination, point.position.y, original, level);
            }
        }
    }
}

void printSelection(Array& target, const Array& source) {
    const Array other = stretchedOnto(source, target);
    for (int first = 0; first < other.numPoints; ++first) {
        // A run starts at a selected point whose left neighbour isn't selected, so the later
        // points of a printed run are skipped. A lone selected point makes a run of its own,
        // unlike in getSelectedRuns.
        if (!isSelected(other, first) || isSelected(other, first - 1))
            continue;
        int last = first;
        while (isSelected(other, last + 1))
            ++last;
        insertOverRange(target, copyPoints(other, {first, last}), true);
    }
}

void cutAway(Array& target, const Array& source, bool below) {
    const Array other = stretchedOnto(source, target);
    // The comparisons below need the target as it was, since each insertion changes it.
    const Array before = target;
    std::vector<float> ends = findCrossings(before, other, !below);
    // The stretch behind the last crossing needs an end too. Without a crossing the list stays
    // empty and nothing is cut.
    if (!ends.empty() && ends.back() < lastX(before))
        ends.push_back(lastX(before));

    float start = firstX(before);
    for (const float end : ends) {
        // The curves don't change sides between two neighbouring crossings found, so the middle
        // decides for the whole stretch.
        const float middle = std::midpoint(start, end);
        const bool isAbove = before.getValueAtX(middle, !below) > other.getValueAtX(middle, !below);
        // Without `below` the stretches where the target lies above the source are replaced, with
        // it those where it doesn't. Crossings at the same place give no stretch.
        if (start < end && isAbove != below) {
            Array piece = other;
            piece.splitAtRange(start, end);
            insertOverRange(target, piece, true);
        }
        start = end;
    }
}

void addFitting(Array& target, const Array& source) {
    // 0.5 is neutral: a source level of 0.8 adds 0.3. Where the selection doesn't reach, 0.5
    // stands in and nothing is added.
    for (Point& point : pointsInRange(target))
        point.position.y += getSelectedValueAt(source, point.position.x).value_or(0.5f) - 0.5f;

    const AM_Rect bounds = getRegionBounds(target);
    // Sums that are no higher than 1 are just shifted. Levels from 0.4 to 1.2 have height 0.8 and
    // factor 1, and their lowest goes to 0.2, which puts the highest at 1.
    const float factor = 1.0f / std::max(bounds.height, 1.0f);
    const float lowest = limited(bounds.y, 0.0f, 1.0f - bounds.height);
    if (bounds.y < 0.0f || bounds.bottom() > 1.0f) {
        for (Point& point : pointsInRange(target))
            point.position.y = lowest + (point.position.y - bounds.y) * factor;
    }
}

}  // namespace UnoSpline
