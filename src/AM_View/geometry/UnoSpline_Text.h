// A curve as a script of the commands "Curve" and "PX", exact to the bit.
#pragma once

#include "AM_View/geometry/UnoSpline.h"

#include <string>

namespace UnoSpline {

// By these two lines a text is known to be a curve.
inline constexpr std::string_view curveTextTitle = "// Tolvane Bezier Curve";
inline constexpr std::string_view curveTextVersion = "// Version 1.0";

// With `selectedOnly` and a selection it holds only that.
std::string toCurveText(const Array& curve, bool selectedOnly, int curveId);
std::string pointToCurveText(const Point& point);

}  // namespace UnoSpline
