// Smoothing of curve points, and the search for the nearest place on a segment.
#include "AM_View/geometry/AM_SplineSmoothing.h"

namespace UnoSpline {
namespace {

// An in-handle is a fraction measured from the start of its segment. Subtracted from this corner
// it becomes the way back from the end: {2/3, 2/3} turns into {1/3, 1/3}.
constexpr vec2 boxEnd{1.0f, 1.0f};

struct Neighbours {
    const Point& left;
    const Point& right;
};

// The ends of a closed shape are one point, so each looks past the other.
Neighbours neighboursOf(const Array& curve, int index) {
    // Needs at least two points, which the callers check, because with a single one the index
    // before the first would be -1.
    const int count = curve.numPoints;
    // Equal levels at both ends count as closed, whatever their x. Of 5 points, the first then has
    // point 3 on its left instead of point 4, and the last has point 1 on its right instead of
    // point 0.
    const int skipped = curve.Points[0].position.y == curve.Points[count - 1].position.y ? 1 : 0;
    return {curve.Points[index > 0 ? index - 1 : count - 1 - skipped],
            curve.Points[index + 1 < count ? index + 1 : skipped]};
}

// The boxes of the segments that end and that start at a point.
struct Spans {
    vec2 before;
    vec2 after;

    // False at a peak or a valley, and also if one of the two sides is level.
    bool isMonotonic() const { return before.y * after.y > 0.0f; }
};

Spans spansAround(const Array& curve, int index) {
    const auto [left, right] = neighboursOf(curve, index);
    const vec2 centre = curve.Points[index].position;
    Spans spans{centre - left.position, right.position - centre};
    // The neighbour beyond an end lies at the other end of the curve, so its distance in x would
    // be negative. The width of the one real segment is used instead.
    if (index == 0) {
        spans.before.x = spans.after.x;
    } else if (index == curve.numPoints - 1) {
        spans.after.x = spans.before.x;
    }
    return spans;
}

// Turns a direction in curve units into fractions of the box `span`, so `length` is measured in
// the box too. The direction {2, 1} in a box of {1, 1} with length 0.5 gives about {0.45, 0.22}.
vec2 handleAlong(vec2 direction, vec2 span, float length) {
    const auto fraction = [](float part, float whole) {
        // A box without extent on this axis has no fractions, and the middle avoids a division by
        // zero.
        return whole == 0.0f ? 0.5f : part / whole;
    };
    return vec2{fraction(direction.x, span.x), fraction(direction.y, span.y)}.normalized() * length;
}

void continueHandle(Array& curve, int index, bool keepsInHandle, float tension) {
    Point& point = curve.Points[index];
    const Spans spans = spansAround(curve, index);
    // Both forms point from left to right, so the kept handle can be carried on through the point
    // without a change of sign.
    const vec2 kept = keepsInHandle ? boxEnd - point.inHandle : point.outHandle;
    const vec2 keptSpan = keepsInHandle ? spans.before : spans.after;
    // The kept handle is scaled to curve units before it is fitted to the other box. Equal
    // fractions in boxes of different shape would have different slopes and leave a corner.
    const vec2 mirrored = spans.isMonotonic()
                              ? handleAlong({kept.x * keptSpan.x, kept.y * keptSpan.y},
                                            keepsInHandle ? spans.after : spans.before, tension)
                              : vec2{tension, 0.0f};
    if (keepsInHandle) {
        point.outHandle = mirrored;
    } else {
        point.inHandle = boxEnd - mirrored;
    }
}

}  // namespace

void smoothPoint(Array& curve, int index, float tension) {
    if (curve.numPoints < 2 || index < 0 || index >= curve.numPoints) {
        return;
    }
    Point& point = curve.Points[index];
    const vec2 level{tension, 0.0f};
    const bool isEnvelope = (curve.flags & Array::endAtZero) != 0;
    // With endAtZero the curve leaves its first point straight up and reaches its last one level,
    // whatever the neighbours are.
    if (isEnvelope && index == 0) {
        point.outHandle = {0.0f, tension};
    } else if (isEnvelope && index == curve.numPoints - 1) {
        point.inHandle = boxEnd - level;
    } else if (const Spans spans = spansAround(curve, index); spans.isMonotonic()) {
        // Both handles follow this one direction, each in fractions of its own box, so the curve
        // passes through the point without a corner.
        const vec2 chord = spans.before + spans.after;
        point.inHandle = boxEnd - handleAlong(chord, spans.before, tension);
        point.outHandle = handleAlong(chord, spans.after, tension);
    } else {
        // At a turn or beside a level stretch, level handles keep both control points at the
        // height of the point itself.
        point.inHandle = boxEnd - level;
        point.outHandle = level;
    }
}

void smoothAllPoints(Array& curve, float tension) {
    for (int i = 0; i < curve.numPoints && curve.numPoints >= 2; ++i) {
        if (!curve.Points[i].has(Point::selected)) {
            continue;
        }
        const auto [left, right] = neighboursOf(curve, i);
        // A point whose neighbours are both selected, or both not, is smoothed on both sides.
        // Otherwise the handle towards the unselected neighbour stays. The neighbours wrap round
        // at the ends, so the first point also looks at the far end.
        if (left.has(Point::selected) == right.has(Point::selected)) {
            smoothPoint(curve, i, tension);
        } else {
            continueHandle(curve, i, !left.has(Point::selected), tension);
        }
    }
}

float closestPointParameter(const Segment& segment, vec2 point, float* distance) {
    constexpr int coarseSteps = 99;
    constexpr int refinements = 20;
    constexpr float farthest = 1000.0f;
    float best = 0.0f;
    // Places 1000 or more away never count. If the whole segment is that far off, the answer is 0
    // with a distance of 1000.
    float bestSquared = farthest * farthest;
    const auto improvesAt = [&](float t) {
        const float squared = (bezierPoint(segment, t) - point).lengthSquared();
        // Written as a negation so that a distance that is not a number is turned down as well.
        if (!(squared < bestSquared)) {
            return false;
        }
        best = t;
        bestSquared = squared;
        return true;
    };

    for (int i = 1; i < coarseSteps; ++i) {
        improvesAt(static_cast<float>(i) / coarseSteps);
    }
    float step = 1.0f / coarseSteps;
    for (int i = 0; i < refinements; ++i) {
        // The step halves whether or not the last try helped, and ends near 1e-8. All the halved
        // steps together stay below 1/99, so a search that starts from one of the samples doesn't
        // leave the range from 0 to 1.
        step *= 0.5f;
        if (!improvesAt(best - step)) {
            improvesAt(best + step);
        }
    }
    // The samples leave out both ends and the refinement only approaches them, so they are tried
    // on their own.
    improvesAt(0.0f);
    improvesAt(1.0f);
    if (distance) {
        *distance = std::sqrt(bestSquared);
    }
    return best;
}

}  // namespace UnoSpline
