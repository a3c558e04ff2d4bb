// Evaluating, splitting and inverting cubic Bezier segments.
#include "AM_View/geometry/UnoSpline_Segment.h"

namespace UnoSpline {
namespace {

// The type of t sets the precision, and the member pointer lets one formula serve both x and y.
template <typename Real>
Real bernstein(const Segment& segment, float vec2::*axis, Real t) {
    const Real s = 1 - t;
    return s * s * s * (segment.start.*axis) + 3 * s * s * t * (segment.control1.*axis) +
           3 * s * t * t * (segment.control2.*axis) + t * t * t * (segment.end.*axis);
}

// A step that leaves 0..1 starts anew at `margin` from that end.
template <typename Real>
Real solveForX(const Segment& segment, Real x, Real t, Real tolerance, int steps, Real margin) {
    const Real x0 = segment.start.x;
    const Real x1 = segment.control1.x;
    const Real x2 = segment.control2.x;
    const Real x3 = segment.end.x;
    // When the steps run out, the last t is returned even if the tolerance wasn't reached.
    for (int step = 0; step < steps; ++step) {
        const Real error = bernstein(segment, &vec2::x, t) - x;
        if (std::abs(error) < tolerance) {
            break;
        }
        // The derivative of x with respect to t, which Newton's method divides the error by.
        const Real slope =
            3 * (x1 - x0) + 6 * t * (x0 - 2 * x1 + x2) + 3 * t * t * (x3 - x0 + 3 * (x1 - x2));
        t -= error / slope;
        // A slope of 0 gives an infinite step, which ends up here. The negated test also catches
        // NaN, which an ordinary test for leaving the range would let through.
        if (!(t >= 0 && t <= 1)) {
            t = t > 1 ? 1 - margin : margin;
        }
    }
    return t;
}

float fractionOfSpan(float position, float start, float end, bool isLimited) {
    // Dividing signed distances makes this work for falling segments too: from 1 down to 0,
    // position 0.25 gives 0.75. The limit therefore applies to the fraction and not to the
    // position.
    const float fraction = end == start ? 0.5f : (position - start) / (end - start);
    return isLimited ? std::clamp(fraction, 0.0f, 1.0f) : fraction;
}

}  // namespace

Handles normalizeSegment(const Segment& segment, bool limitToBox) {
    const auto fractions = [&](vec2 control) {
        return vec2{fractionOfSpan(control.x, segment.start.x, segment.end.x, limitToBox),
                    fractionOfSpan(control.y, segment.start.y, segment.end.y, limitToBox)};
    };
    return {fractions(segment.control1), fractions(segment.control2)};
}

bool hasControlsOnChord(const Segment& segment) {
    const auto [out, in] = normalizeSegment(segment);
    // Equal fractions along both axes mean a point on the chord's line. A level or upright chord
    // is left out because its fixed 0.5 says nothing about where the control point lies.
    return segment.start.x != segment.end.x && segment.start.y != segment.end.y && out.x == out.y &&
           in.x == in.y;
}

vec2 bezierPoint(const Segment& segment, double t) {
    return {static_cast<float>(bernstein(segment, &vec2::x, t)),
            static_cast<float>(bernstein(segment, &vec2::y, t))};
}

vec2 cubicPointAt(const Segment& segment, float t) {
    return {bernstein(segment, &vec2::x, t), bernstein(segment, &vec2::y, t)};
}

std::pair<Segment, Segment> splitSegment(const Segment& segment, float t) {
    // De Casteljau's construction: three rounds of interpolation at the same t. Both parts receive
    // the same `middle`, so they join without a gap.
    const vec2 first = segment.start.towards(segment.control1, t);
    const vec2 between = segment.control1.towards(segment.control2, t);
    const vec2 last = segment.control2.towards(segment.end, t);
    const vec2 before = first.towards(between, t);
    const vec2 after = between.towards(last, t);
    const vec2 middle = before.towards(after, t);
    return {{segment.start, first, before, middle}, {middle, after, last, segment.end}};
}

double findTForX(const Segment& segment, double x, double tStart, double tolerance) {
    constexpr int steps = 100;
    constexpr double margin = 0.1;
    // The ends are answered exactly and not merely within the tolerance.
    if (x == segment.start.x || x == segment.end.x) {
        return x == segment.start.x ? 0.0 : 1.0;
    }
    const double guess = (x - segment.start.x) / (double{segment.end.x} - segment.start.x);
    // A start value of 0 or less counts as none and gives way to the linear guess.
    return solveForX(segment, x, tStart > 0.0 ? tStart : guess, tolerance, steps, margin);
}

float findTForXf(const Segment& segment, float x, float tStart, float tolerance) {
    constexpr int steps = 20;
    constexpr float margin = 0.001f;
    if (tStart == -1.0f) {
        // An upright segment can't be guessed linearly, as its width of 0 would be the divisor.
        // The end is chosen by the side on which x lies.
        if (segment.start.x == segment.end.x) {
            return segment.start.x > x ? 0.0f : 1.0f;
        }
        tStart = (x - segment.start.x) / (segment.end.x - segment.start.x);
    }
    return solveForX(segment, x, tStart, tolerance, steps, margin);
}

float findTForY(const Segment& segment, float y) {
    constexpr int steps = 50;
    // `low` is the t with the lower level, not the smaller t. On a straight segment falling from 1
    // to 0, y = 0.75 first tries t = 0.5, moves `low` from 1 to 0.5, and then finds 0.25.
    float low = segment.start.y > segment.end.y ? 1.0f : 0.0f;
    float high = 1.0f - low;
    float t = 0.5f;
    for (int step = 0; step < steps; ++step) {
        t = (low + high) * 0.5f;
        const float reached = bernstein(segment, &vec2::y, t);
        if (reached == y) {
            break;
        }
        (y > reached ? low : high) = t;
    }
    return t;
}

Segment transformSegment(const Segment& segment, vec2 diagonal, vec2 shear) {
    // A linear map of the four points moves the whole curve in the same way, so the points between
    // them needn't be worked out.
    return segment.mapped([&](vec2 point) {
        return vec2{diagonal.x * point.x + shear.x * point.y,
                    shear.y * point.x + diagonal.y * point.y};
    });
}

}  // namespace UnoSpline
