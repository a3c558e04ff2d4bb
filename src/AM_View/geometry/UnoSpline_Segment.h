// One cubic Bezier segment and the mathematics on it.
#pragma once

#include "AM_View/geometry/AM_Path.h"

#include <utility>

namespace UnoSpline {

// All four points are absolute.
struct Segment {
    vec2 start;
    vec2 control1;
    vec2 control2;
    vec2 end;

    static constexpr Segment straight(vec2 from, vec2 to) {
        return {from, from + (to - from) / 3.0f, to - (to - from) / 3.0f, to};
    }

    bool operator==(const Segment&) const = default;
    constexpr bool isSeparator() const { return start == pathSeparator; }
    // With every point passed through a function.
    template <typename Map>
    constexpr Segment mapped(Map&& map) const {
        return {map(start), map(control1), map(control2), map(end)};
    }
};
static_assert(sizeof(Segment) == 32);

// The control points as fractions of the box between a segment's ends, as curve points store them.
struct Handles {
    vec2 out;  // of the start
    vec2 in;   // of the end
};
// A box without width or height gives 0.5 along that axis.
Handles normalizeSegment(const Segment& segment, bool limitToBox = false);
// Whether both control points lie on the chord's line; never true of a level or upright chord.
bool hasControlsOnChord(const Segment& segment);

// The point at t, 0..1, worked out in double and in single precision.
vec2 bezierPoint(const Segment& segment, double t);
vec2 cubicPointAt(const Segment& segment, float t);

// The parts before and after t.
std::pair<Segment, Segment> splitSegment(const Segment& segment, float t);

// The t at which x is reached, by Newton's method. Without a start value it guesses linearly.
double findTForX(const Segment& segment, double x, double tStart = -1.0, double tolerance = 1e-10);
// Quicker and coarser.
float findTForXf(const Segment& segment, float x, float tStart = -1.0f, float tolerance = 0.001f);
// The t at which y is reached, by bisection; y must only rise or only fall along the segment.
float findTForY(const Segment& segment, float y);

// Each point (x, y) becomes (diagonal.x x + shear.x y, shear.y x + diagonal.y y).
Segment transformSegment(const Segment& segment, vec2 diagonal, vec2 shear);

}  // namespace UnoSpline
