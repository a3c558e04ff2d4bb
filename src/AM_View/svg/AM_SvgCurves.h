// Curves as SVG text, for the clipboard and for icons, and back.
#pragma once

#include "AM_View/geometry/UnoSpline.h"
#include "AM_View/svg/AM_SvgDocument.h"

// A square document with the groups "Curve" and, for the selected segments, "Segments". Brings the
// curve's segment marks up to date.
std::string curveToSvgText(UnoSpline::Array& curve, float size, float margin);

// From those two groups, or of any other document from all its paths; scaled by the document's
// height and sorted by x. Sanitize it before use.
UnoSpline::Array extractCurve(const AM_SvgDocument& document);
UnoSpline::Array loadCurveFromSvgText(std::string_view text);
