// Path data for the few figures that the pictures are made of.
#include "drawing/Outline.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <numbers>

namespace {

// Writes figures as SVG path strings, with y growing downwards. Rounded boxes and ellipses are put
// together from quarter bends, each of which goes on from where the path has come to, so their
// order matters. Bands use SVG arcs instead. This share is the usual one for a cubic curve that
// passes for a quarter circle.
constexpr double quarterCircleHandle = 0.5523;  // of the radius

std::string spell(Point point) {
    // Adding 0.0 turns a negative zero into a plain one; otherwise -0.001 would be written with a
    // minus sign.
    const auto hundredths = [](double number) { return std::round(number * 100) / 100 + 0.0; };
    return fmt::format("{} {}", hundredths(point.x), hundredths(point.y));
}

// A quarter of an ellipse that cuts off the corner.
std::string bend(Point from, Point corner, Point to) {
    // Goes from an end towards the corner. For a bend from 10 0 around 20 0 to 20 10 the handles
    // are 15.52 0 and 20 4.48.
    const auto handle = [&](Point end) {
        return spell({std::lerp(end.x, corner.x, quarterCircleHandle),
                      std::lerp(end.y, corner.y, quarterCircleHandle)});
    };
    return fmt::format("C{} {} {}", handle(from), handle(to), spell(to));
}

}  // namespace

std::string Outline::rectangle(const Box& box) {
    const Point corners[] = {{box.x, box.y},
                             {box.right(), box.y},
                             {box.right(), box.bottom()},
                             {box.x, box.bottom()},
                             {box.x, box.y}};
    return through(corners) + "Z";
}

std::string Outline::rounded(const Box& box, double radius) {
    // The radius is capped at half the shorter side, or the inner box would turn inside out: a box
    // of 5 by 1 with radius 2 gets 0.5. Straight edges that shrink to nothing are still written,
    // so the number of commands stays the same.
    const Box inner = box.inset(std::min({radius, box.width / 2, box.height / 2}));
    const Point corners[][3] = {
        {{inner.right(), box.y}, {box.right(), box.y}, {box.right(), inner.y}},
        {{box.right(), inner.bottom()}, {box.right(), box.bottom()}, {inner.right(), box.bottom()}},
        {{inner.x, box.bottom()}, {box.x, box.bottom()}, {box.x, inner.bottom()}},
        {{box.x, inner.y}, {box.x, box.y}, {inner.x, box.y}},
    };
    std::string path = "M" + spell({inner.x, box.y});
    for (const auto& [from, corner, to] : corners)
        path += "L" + spell(from) + bend(from, corner, to);
    return path + "Z";
}

std::string Outline::ellipse(Point centre, double radiusX, double radiusY) {
    const Point top{centre.x, centre.y - radiusY};
    const Point right{centre.x + radiusX, centre.y};
    const Point bottom{centre.x, centre.y + radiusY};
    const Point left{centre.x - radiusX, centre.y};
    return "M" + spell(top) + bend(top, {right.x, top.y}, right) +
           bend(right, {right.x, bottom.y}, bottom) + bend(bottom, {left.x, bottom.y}, left) +
           bend(left, {left.x, top.y}, top) + "Z";
}

std::string Outline::circle(Point centre, double radius) {
    return ellipse(centre, radius, radius);
}

std::string Outline::band(Point centre, double radius, double width, double from, double to) {
    const auto at = [&](double distance, double degrees) {
        const double angle = degrees * std::numbers::pi / 180;
        return spell(
            {centre.x + distance * std::sin(angle), centre.y - distance * std::cos(angle)});
    };
    const auto arc = [](double size, bool isLong, bool isClockwise, const std::string& end) {
        return fmt::format("A{} 0 {:d} {:d} {}", spell({size, size}), isLong, isClockwise, end);
    };
    const double outer = radius + width / 2;
    const double inner = radius - width / 2;
    // Two arcs of one radius and direction can join the ends, and this picks the longer: from -135
    // to 135 is 270 degrees, so it is set. The angle `to` must be above `from` by less than 360.
    const bool isLong = to - from > 180;
    // Runs clockwise along the outside, around the end, back along the inside and around the
    // start. The ends are half circles as wide as the band.
    return "M" + at(outer, from) + arc(outer, isLong, true, at(outer, to)) +
           arc(width / 2, false, true, at(inner, to)) + arc(inner, isLong, false, at(inner, from)) +
           arc(width / 2, false, true, at(outer, from)) + "Z";
}

// Leaves the path open: a fill closes it, a stroke doesn't. No points give an empty string.
std::string Outline::through(std::span<const Point> points) {
    std::string path;
    for (const Point point : points)
        path += (path.empty() ? "M" : "L") + spell(point);
    return path;
}
