// Places, and outlines as the path data of SVG.
#pragma once

#include <span>
#include <string>

struct Point {
    double x = 0;
    double y = 0;
};

struct Box {
    double x = 0;
    double y = 0;
    double width = 0;
    double height = 0;

    double right() const { return x + width; }
    double bottom() const { return y + height; }
    Point centre() const { return {x + width / 2, y + height / 2}; }
    Box inset(double by) const { return {x + by, y + by, width - 2 * by, height - 2 * by}; }
    Box moved(double dx, double dy) const { return {x + dx, y + dy, width, height}; }
    // The same size, in the corner of a picture.
    Box local() const { return {0, 0, width, height}; }
    // One of so many of equal width, side by side.
    Box column(double index, double count) const {
        return {x + index * width / count, y, width / count, height};
    }
};

// Outlines of one kind have the same number of points whatever their size, so they can morph.
// Joined with +, several become one.
namespace Outline {

std::string rectangle(const Box& box);
std::string rounded(const Box& box, double radius);
std::string ellipse(Point centre, double radiusX, double radiusY);
std::string circle(Point centre, double radius);
// An arc with round ends. Angles in degrees, clockwise from the top.
std::string band(Point centre, double radius, double width, double from, double to);
std::string through(std::span<const Point> points);

}  // namespace Outline
