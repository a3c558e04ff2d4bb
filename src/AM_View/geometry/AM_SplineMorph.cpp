// What the morph logics share: easing, moving paired points, and the choice among them.
#include "AM_View/geometry/AM_SplineMorph.h"

#include "AM_STD/AM_Trace.h"

#include <memory>

namespace UnoSpline {
namespace {

using Kind = MorphMatch::Kind;

// Blends two curves by moving paired points towards each other. MorphLogicSet copies both curves
// into one working record that all its logics share, picks a logic by the source's mode and has it
// pair the points; createMatches then marks where each pair stands among those with the same
// point. After that, positions can be read repeatedly: t is eased, and morphAt blends the pairs.
// Setting the curves clears the pairs, so prepareMorph has to run again before the next position
// is read.
Kind kindOf(bool isFirst, bool isLast) {
    if (isFirst) {
        return isLast ? Kind::only : Kind::first;
    }
    return isLast ? Kind::last : Kind::middle;
}

// Starts out empty, with the lowest above the highest. With a single index both are equal, which
// makes it `only`.
struct IndexRange {
    int lowest = std::numeric_limits<int>::max();
    int highest = -1;

    void include(int index) {
        lowest = std::min(lowest, index);
        highest = std::max(highest, index);
    }
    Kind kindAt(int index) const { return kindOf(index == lowest, index == highest); }
};

// Segments that grow out of one point have the other curve's handles throughout.
void borrowHandles(Point& point, const Point& other, Kind kind) {
    // The outer handles of a group stay the point's own: the first one's inHandle and the last
    // one's outHandle belong to segments outside the group.
    if (kind == Kind::first || kind == Kind::middle) {
        point.outHandle = other.outHandle;
    }
    if (kind == Kind::last || kind == Kind::middle) {
        point.inHandle = other.inHandle;
    }
}

}  // namespace

int nextIndexInX(const Array& curve, int index) {
    // The index breaks ties between equal x, so that a walk neither skips such points nor circles
    // among them.
    const auto rank = [&](int at) { return std::pair{curve.Points[at].position.x, at}; };
    const int last = std::max(curve.numPoints - 1, 0);
    // Doubles as "nothing found yet". The last point follows all inner ones whatever its x: with x
    // of 0, 0.7, 0.3 and 1 the walk is 0, 2, 1, 3.
    int next = last;
    for (int i = 1; i < last; ++i) {
        if (rank(i) > rank(index) && (next == last || rank(i) < rank(next))) {
            next = i;
        }
    }
    return next;
}

void UNO_MorphLogic::morphData::setCurves(const Array& from, const Array& to) {
    source = from;
    target = to;
    matches.clear();
}

void UNO_MorphLogic::prepareMorph() {
    // Cleared even if a curve is empty, so no pairs with indices into earlier curves survive.
    data.matches.clear();
    if (isReady()) {
        pairPoints();
        createMatches();
    }
}

void UNO_MorphLogic::createMatches() {
    // The indices in the matches must be below maximumPoints. Targets are tracked both by their
    // sources and by the rows in which they occur.
    std::array<IndexRange, Array::maximumPoints> targetsOfSource, sourcesOfTarget, rowsOfTarget;
    int row = 0;
    for (const MorphMatch& match : data.matches) {
        targetsOfSource[match.source].include(match.target);
        sourcesOfTarget[match.target].include(match.source);
        rowsOfTarget[match.target].include(row++);
    }

    row = 0;
    // Needs a second pass, as the end of a group is known only once all rows are counted. If
    // source 1 goes to targets 1, 2 and 3, its rows become first, middle and last, while each
    // target, if named once, is `only`.
    for (MorphMatch& match : data.matches) {
        match.sourceKind = targetsOfSource[match.source].kindAt(match.target);
        match.targetKind = rowsOfTarget[match.target].kindAt(row++);
        const IndexRange& sources = sourcesOfTarget[match.target];
        // The target's kind goes by row, so its rows must run in ascending order of source. A
        // breach is merely traced; the kinds stay as set.
        if (match.targetKind == Kind::first && match.source != sources.lowest) {
            AM_STD::trace("createMatches error 2");
        } else if (match.targetKind == Kind::last && match.source != sources.highest) {
            AM_STD::trace("createMatches error 3");
        } else if (match.targetKind == Kind::middle && sources.lowest == sources.highest) {
            AM_STD::trace("createMatches error 4");
        }
    }
}

float UNO_MorphLogic::ease(float t) const {
    // A curve from (0, 0) to (1, 1), read at x = t. With easeIn and easeOut at 0 its handles lie
    // on its ends and the result is t itself; larger values flatten the start or the end.
    const Segment easing{
        {0.0f, 0.0f}, {data.source.easeIn, 0.0f}, {1.0f - data.source.easeOut, 1.0f}, {1.0f, 1.0f}};
    return cubicPointAt(easing, findTForXf(easing, t)).y;
}

void UNO_MorphLogic::morphLoop(float t, float& loopStart, float& loopEnd) const {
    const float eased = ease(t);
    loopStart = std::lerp(data.source.loopStart, data.target.loopStart, eased);
    loopEnd = std::lerp(data.source.loopEnd, data.target.loopEnd, eased);
}

void UNO_MorphLogic::morphAt(float eased, Array& out) const {
    // At the ends the whole curve is copied, with any points that no pair names. In between, just
    // the points of `out` are written.
    if (eased == 0.0f || eased == 1.0f) {
        out = eased == 0.0f ? data.source : data.target;
        return;
    }
    out.numPoints = 0;
    // Of more pairs than a curve has room for, some are skipped all along it, so both ends stay.
    const std::size_t pairs = data.matches.size();
    const std::size_t kept = std::min<std::size_t>(pairs, Array::maximumPoints);
    for (std::size_t i = 0; i < kept; ++i) {
        // With 5 pairs and room for 3, the rows would be 0, 2 and 4.
        const MorphMatch& match = data.matches[kept == pairs ? i : i * (pairs - 1) / (kept - 1)];
        // Copies, as borrowing handles must not alter the stored curves. The second borrowing
        // already sees what the first one changed.
        Point from = data.source.Points[match.source];
        Point to = data.target.Points[match.target];
        borrowHandles(from, to, match.sourceKind);
        borrowHandles(to, from, match.targetKind);
        from.position = from.position.towards(to.position, eased);
        from.inHandle = from.inHandle.towards(to.inHandle, eased);
        from.outHandle = from.outHandle.towards(to.outHandle, eased);
        out.insertPoint(from);
    }
}

// The points between two that have a morph target are stretched in x to follow them.
void UNO_MorphLogic::buildMorphTarget() {
    Array& source = data.source;
    Array& moved = data.morphTargetCurve;
    moved = source;
    int previous = 0;
    for (int step = 1, index = 0; step < source.numPoints; ++step) {
        index = nextIndexInX(source, index);
        Point& anchor = source.Points[index];
        const bool isLast = index == source.numPoints - 1;
        // The last point closes the final stretch once an inner point has moved. Without any morph
        // targets the result remains a plain copy.
        if (!anchor.has(Point::hasMorphTarget) && !(isLast && previous != 0)) {
            continue;
        }
        // Pins the last point to its place, even if it has a target of its own. This writes to the
        // source curve too.
        if (isLast) {
            anchor.morphTarget = anchor.position;
        }

        const float oldStart = source.Points[previous].position.x;
        const float newStart = moved.Points[previous].position.x;
        const float oldWidth = anchor.position.x - oldStart;
        // If the anchor at 0.4 moves to 0.6 while the start stays at 0, the scale is 1.5 and a
        // point at 0.2 goes to 0.3. Over a width of 0, the points between fall on the new start.
        const float scale = oldWidth == 0.0f ? 0.0f : (anchor.morphTarget.x - newStart) / oldWidth;
        // Walks by the source's x, since those in `moved` are changing meanwhile.
        for (int i = nextIndexInX(source, previous); i != index; i = nextIndexInX(source, i)) {
            moved.Points[i].position.x =
                (source.Points[i].position.x - oldStart) * scale + newStart;
        }
        moved.Points[index].position = anchor.morphTarget;
        if (isLast) {
            return;
        }
        previous = index;
    }
}

UNO_MorphLogic& MorphLogicSet::prepare(const Array& source, const Array& target) {
    // In the order of the morph modes' numbers, which serve as indices here.
    const std::array<UNO_MorphLogic*, 5> logics{&crossfade, &pointByPoint, &closestX, &closestXY,
                                                &peaksAndValleys};
    if (const int mode = static_cast<int>(source.morphMode);
        mode >= 0 && mode < std::ssize(logics)) {
        chosen = logics[mode];
    } else {
        AM_STD::trace("unknown MorphLogic %d", mode);
    }
    data.setCurves(source, target);
    chosen->prepareMorph();
    return *chosen;
}

Array MorphLogicSet::curveAt(float t) const {
    Array curve;
    // Has to come first: at t = 0 or 1 it overwrites the whole curve, loop and flags included.
    // Sanitizing comes last, to see the finished curve.
    chosen->morph(t, curve);
    chosen->morphLoop(t, curve.loopStart, curve.loopEnd);
    curve.flags = data.source.flags;
    curve.sanitize();
    return curve;
}

Array morphCurves(const Array& source, const Array& target, float t) {
    // On the heap, because the set is large for a stack.
    const auto logics = std::make_unique<MorphLogicSet>();
    logics->prepare(source, target);
    return logics->curveAt(t);
}

}  // namespace UnoSpline
