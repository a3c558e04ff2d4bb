// What stacks and line flows share: ground, border, margins, and the placing of a child.
#pragma once

#include "AM_View/core/AM_Layout.h"

namespace AM_Layout {

enum class Align { min, centre, max };
inline constexpr std::string_view alignNames[] = {"min", "center", "max"};

// How far from the start of the room a length begins.
float alignedOffset(Align align, float room, float length);

// Only visible children take part. A click between them reaches what lies behind the layout.
class Box : public Base, public ResizeSetable {
public:
    enum ColourSlot { backgroundColour, borderColour };

    vec2 margin;

    AM_ViewControl* getControlInPoint(vec2 point) override;
    void draw(AM_Context& context) override;
    void propertyChanged(std::string_view name) override;

protected:
    Box(AM_ViewMan& viewMan, const AM_Rect& bounds, const AM_ControlType& type);

    // Of a child or of the layout itself. A change is redrawn, and marks a child that is a layout.
    void place(AM_ViewControl& control, const AM_Rect& bounds);
};

}  // namespace AM_Layout
