// The empty item of a layout, which may draw a dividing line.
#pragma once

#include "AM_View/core/AM_Layout.h"

namespace AM_Layout {

// The line runs along the longer side.
class Spacer : public AM_ViewControl, public ResizeSetable {
public:
    static const AM_ControlType type;
    enum ColourSlot { backgroundColour, lineColour };
    enum class LineAlign { min, centre, max };

    Spacer(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void setLine(float size, LineAlign align);

    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;

private:
    float placeLine(float start, float length) const;

    float lineSize_;
    LineAlign lineAlign_;
};

}  // namespace AM_Layout
