// Writing points as the bit patterns of their numbers.
#include "AM_View/geometry/UnoSpline_Text.h"

#include "AM_View/geometry/UnoSpline_Selection.h"

#include <bit>
#include <fmt/format.h>

namespace UnoSpline {

// Writes a curve as a three-line header and one PX line per point, each built by pointToCurveText.
// Numbers appear as the hexadecimal bits of their floats, so none is rounded: the position (1,
// 0.5) becomes XY = '3F800000/3F000000'. Handles that an end point doesn't use, and absent morph
// targets, are left out.
std::string pointToCurveText(const Point& point) {
    const auto field = [](bool isPresent, std::string_view key, vec2 pair) {
        return isPresent ? fmt::format("{} = '{:X}/{:X}' ", key, std::bit_cast<uint32_t>(pair.x),
                                       std::bit_cast<uint32_t>(pair.y))
                         : std::string();
    };
    return "PX " + field(true, "XY", point.position) +
           field(!point.has(Point::first), "IV", point.inHandle) +
           field(!point.has(Point::last), "OV", point.outHandle) +
           field(point.has(Point::hasMorphTarget), "MV", point.morphTarget) + "\n";
}

std::string toCurveText(const Array& curve, bool selectedOnly, int curveId) {
    // An empty selection counts as the whole curve, so the text doesn't end up without points.
    const bool writesAll = !selectedOnly || countSelected(curve) == 0;
    std::string text =
        fmt::format("{}\n{}\nCurve ID = {}\n", curveTextTitle, curveTextVersion, curveId);
    for (const Point& point : curve.points()) {
        if (writesAll || point.has(Point::selected))
            text += pointToCurveText(point);
    }
    return text;
}

}  // namespace UnoSpline
