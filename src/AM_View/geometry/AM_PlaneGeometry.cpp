// Crossings, distances and roots.
#include "AM_View/geometry/AM_PlaneGeometry.h"

#include <limits>

namespace {

// Solves small plane problems: how lines and segments cross, how far a point lies from a segment,
// which segments of a path are nearest to it, and where a polynomial of up to the third degree is
// zero. The functions keep no state and return their results by value, with a kind or a count that
// says how much of them is valid. solveCubic picks the degree by the size of the coefficients and
// hands true cubics, divided by the leading one, to solveMonicCubic.
AM_CubicRoots makeRoots(std::initializer_list<double> values) {
    AM_CubicRoots result;
    for (const double value : values) {
        result.roots[static_cast<std::size_t>(result.count++)] = static_cast<float>(value);
    }
    return result;
}

// Cardano's method for t^3 + b t^2 + c t + d.
AM_CubicRoots solveMonicCubic(double b, double c, double d) {
    const double p = (3.0 * c - b * b) / 3.0;
    const double q = (2.0 * b * b * b - 9.0 * b * c + 27.0 * d) / 27.0;
    const double discriminant = p * p * p / 27.0 + q * q / 4.0;
    const double shift = b / 3.0;
    // Three different real roots. p is negative here, so the radius is real and above 0. For t^3 -
    // t, p = -1 and q = 0 give phi = 90 degrees, and the angles 30, 150 and 270 degrees give the
    // roots 1, -1 and 0.
    if (discriminant < 0.0) {
        const double radius = std::sqrt(-p * p * p / 27.0);
        // Rounding can push the quotient just past 1, where acos would give NaN.
        const double phi = std::acos(std::clamp(-q / (2.0 * radius), -1.0, 1.0));
        const auto root = [&](int turns) {
            const double angle = (phi + 2.0 * std::numbers::pi * turns) / 3.0;
            return 2.0 * std::cbrt(radius) * std::cos(angle) - shift;
        };
        return makeRoots({root(0), root(1), root(2)});
    }
    // A root that counts twice: t^3 - 3t + 2 has p = -3, q = 2 and u = -1, hence -2 and 1. A
    // triple root comes out as two equal values.
    if (discriminant == 0.0) {
        const double u = std::cbrt(-q / 2.0);
        return makeRoots({2.0 * u - shift, -u - shift});
    }
    const double s = std::sqrt(discriminant);
    return makeRoots({std::cbrt(s - q / 2.0) - std::cbrt(s + q / 2.0) - shift});
}

}  // namespace

AM_Intersection intersectSegments(vec2 a1, vec2 a2, vec2 b1, vec2 b2) {
    AM_Intersection result = vec2RayIntersect(a1, a2, b1, b2);
    if (result.crossing == AM_Crossing::linesOnly) {
        result.point = {};
    }
    return result;
}

AM_LineIntersection intersectSegmentWithLine(vec2 start, vec2 end, vec2 line1, vec2 line2) {
    constexpr double negligible = 1e-7;
    const vec2 direction = end - start;
    const double denominator = direction.cross(line2 - line1);
    const double numerator = (line2 - line1).cross(start - line1);
    // A segment or line without length also ends up here, as its cross products are 0.
    if (std::abs(denominator) < negligible) {
        if (std::abs(numerator) < negligible) {
            return {AM_LineCrossing::coinciding, start.towards(end, 0.5f)};
        }
        return {};
    }

    // From (0, 0) to (4, 0), a line through (1, -1) and (1, 1) gives the share 2 / 8 = 0.25, the
    // point (1, 0).
    const double share = numerator / denominator;
    if (share < 0.0) {
        return {AM_LineCrossing::beforeStart, {}};
    }
    if (share > 1.0) {
        return {};
    }
    return {AM_LineCrossing::within,
            {static_cast<float>(start.x + share * direction.x),
             static_cast<float>(start.y + share * direction.y)}};
}

vec2 pointToSegmentOffset(vec2 point, vec2 start, vec2 end) {
    const vec2 direction = end - start;
    const float along = (point - start).dot(direction);
    // This also catches a segment without length, so the division below never has 0 under it.
    if (along <= 0.0f) {
        return point - start;
    }
    const float lengthSquared = direction.lengthSquared();
    return point - (along >= lengthSquared ? end : start + direction * (along / lengthSquared));
}

AM_NearestSegments findNearestPathPoint(vec2 point, AM_PathView path) {
    // The size stands for "none found" and stays if no distance compares as smaller, as with NaN
    // coordinates. Of equally near points the first wins.
    std::size_t nearest = path.size();
    float smallest = std::numeric_limits<float>::max();
    for (std::size_t i = 0; i < path.size(); ++i) {
        if (const float distance = (path[i] - point).lengthSquared(); distance < smallest) {
            smallest = distance;
            nearest = i;
        }
    }

    if (path.size() < 2 || nearest == path.size()) {
        return {};
    }
    if (nearest == 0 || nearest == path.size() - 1) {
        return {{{{path[nearest], path[nearest == 0 ? 1 : nearest - 1]}}}, 1};
    }
    return {{{{path[nearest - 1], path[nearest]}, {path[nearest + 1], path[nearest]}}}, 2};
}

AM_CubicRoots solveCubic(float a, float b, float c, float d) {
    constexpr float negligible = 0.001f;
    // The limit is absolute, so a caller with very small or large values has to scale them first,
    // as findAxisCrossings does.
    if (std::abs(a) >= negligible) {
        return solveMonicCubic(double{b} / a, double{c} / a, double{d} / a);
    }
    if (std::abs(b) >= negligible) {
        const double discriminant = double{c} * c - 4.0 * b * d;
        if (discriminant < 0.0) {
            return {};
        }
        const double root = std::sqrt(discriminant);
        // A parabola that just touches 0 gives the same root twice.
        return makeRoots({(root - c) / (2.0 * b), (-c - root) / (2.0 * b)});
    }
    return std::abs(c) >= negligible ? makeRoots({-d / c}) : AM_CubicRoots{};
}
