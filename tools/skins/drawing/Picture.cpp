// Shapes as SVG text.
#include "drawing/Picture.h"

#include <fmt/format.h>

namespace {

std::string svgColour(Colour colour) {
    return colour.name.empty() ? "none" : fmt::format("#{:06X}", colour.rgb);
}

std::string svgPath(std::string_view outline) {
    return fmt::format("    <path d=\"{}\"/>\n", outline);
}

}  // namespace

Picture& Picture::draw(const std::string& outline, const Paint& paint) {
    addShape("", svgPath(outline), paint);
    return *this;
}

Picture& Picture::stroke(const std::string& outline, Colour colour, double width) {
    return draw(outline, {.stroke = colour, .strokeWidth = width});
}

Picture& Picture::icon(const Icon& icon, Point centre, Colour colour, double strokeWidth,
                       double scale) {
    addShape(fmt::format(" transform=\"translate({} {}) scale({})\"", centre.x, centre.y, scale),
             svgPath(icon.strokes), {.stroke = colour, .strokeWidth = strokeWidth / scale});
    return *this;
}

Picture& Picture::solidIcon(const Icon& icon, Point centre, Colour colour) {
    addShape(fmt::format(" transform=\"translate({} {})\"", centre.x, centre.y),
             svgPath(icon.strokes), {colour, colour});
    return *this;
}

Picture& Picture::morph(const Motion& motion, const Paint& paint, int numSteps) {
    std::string paths;
    for (int step = 0; step < numSteps; ++step)
        paths += svgPath(motion(step / (numSteps - 1.0)));
    addShape(fmt::format(" id=\"morph{}\"", paints_.size()), paths, paint);
    return *this;
}

void Picture::addShape(std::string_view attributes, const std::string& paths, const Paint& paint) {
    shapes_ += fmt::format("  <g{} fill=\"{}\" stroke=\"{}\" stroke-width=\"{:.3}\">\n{}  </g>\n",
                           attributes, svgColour(paint.fill), svgColour(paint.stroke),
                           paint.strokeWidth, paths);
    paints_.push_back(paint);
}

std::string Picture::svg() const {
    return fmt::format(
        "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"{}\" height=\"{}\" "
        "stroke-linecap=\"round\" stroke-linejoin=\"round\">\n{}</svg>\n",
        box_.width, box_.height, shapes_);
}

std::string pictureName(std::string_view kind, const Box& size, std::string_view variant) {
    return fmt::format("{} {}x{}{}{}", kind, size.width, size.height, variant.empty() ? "" : " ",
                       variant);
}
