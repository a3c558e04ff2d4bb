#include "AM_View/Controls/common/AM_CurveStyle.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/drawing/AM_Context.h"

AM_Properties AM_CurveStyle::properties() {
    static constexpr std::string_view shapeNames[] = {"square", "circle"};
    return {
        {"line width", lineWidth, 1, 10, 1, 0.1f},
        {"dot size", dotSize, 3, 10, 5, 0.1f},
        {"dot shape", dotShape, shapeNames, DotShape::square},
    };
}

AM_Rect AM_CurveStyle::dotBox(vec2 centre) const {
    return squareAround(centre, dotSize / 2);
}

void AM_CurveStyle::drawDot(AM_Context& context, vec2 centre) const {
    if (dotShape == DotShape::circle)
        context.fillCircle(centre, dotSize / 2);
    else
        context.fillRect(dotBox(centre));
}
