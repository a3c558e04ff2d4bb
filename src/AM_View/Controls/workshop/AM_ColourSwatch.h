// The icon of a colour in the palette: a framed square over a checkerboard.
#pragma once

#include "AM_View/graphics/AM_Graphic.h"

class AM_ColourSwatch : public AM_Graphic {
public:
    AM_ColourSwatch() : AM_Graphic(nullptr, 0) {}

    const AM_Colour* colour = nullptr;
    bool isCurrent = false;
    float share = 0.7f;  // of the shorter side of its rectangle

    std::string_view getTypeName() const override { return "colour swatch"; }
    void paint(AM_Context& context, const AM_Rect& rect, const AM_PaintOptions& options) override;
};
