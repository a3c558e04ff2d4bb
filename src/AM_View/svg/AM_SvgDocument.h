// What the editor takes from an SVG text: painted shapes made of cubic paths.
#pragma once

#include "AM_View/drawing/AM_RGBA.h"
#include "AM_View/geometry/AM_Path.h"

#include <string>
#include <string_view>

// The start, then two control points and the end of each segment.
struct AM_SvgPath {
    AM_Path points;
    bool isClosed = false;

    std::size_t countSegments() const { return points.empty() ? 0 : (points.size() - 1) / 3; }
};

// Opaque stops: none for no paint, one for a colour. A gradient's geometry is not kept.
using AM_SvgPaint = std::vector<AM_GradientStop>;

struct AM_SvgShape {
    std::string name;  // the element's id, or that of the nearest group that has one
    AM_SvgPaint fill;
    AM_SvgPaint stroke;
    float strokeWidth = 1.0f;
    float opacity = 1.0f;
    bool isEvenOdd = false;
    std::vector<AM_SvgPath> paths;  // at least one, each with at least one segment
};

// All lengths are pixels at 96 to the inch, with transforms and the view box applied.
struct AM_SvgDocument {
    float width = 0.0f;
    float height = 0.0f;
    std::vector<AM_SvgShape> shapes;
};

// Reads paths, the basic shapes, groups and gradients; not texts, pictures, references, clips or
// style sheets. What is damaged is left out, and so is what would take more than about a second to
// paint. Any thread.
AM_SvgDocument parseSvgText(std::string_view text);
