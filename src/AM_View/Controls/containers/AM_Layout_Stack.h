// Places its children in a column or a row, and shares the free length among the flexible ones.
#pragma once

#include "AM_View/Controls/containers/AM_Layout_Box.h"

namespace AM_Layout {

// After changing a field, call invalidateLayout().
class Stack : public Box {
public:
    static const AM_ControlType type;
    enum class Orientation { vertical, horizontal };

    Stack(AM_ViewMan& viewMan, const AM_Rect& bounds);

    Orientation orientation;
    Align crossAlign;
    float spacing;

    void layout() override { placeChildren(); }
    AM_Properties getPropertyDescriptions() override;

protected:
    void layoutChildren(AM_Context& context, const AM_Rect& clip) override;

private:
    // Seen along the stack, x runs across it and y along it. Its own inverse.
    vec2 alongStack(vec2 vector) const;
    // Nothing for a child that is fixed.
    std::optional<float> findWeight(const AM_ViewControl& child, bool isAlong) const;
    void resize(AM_ViewControl& control, float vec2::*axis, float length);
    void stretchAcross(AM_Context& context, const AM_Rect& clip);
    void shareFreeLength();
    // Answers the length of children, spacing and margins.
    float placeChildren();
};

}  // namespace AM_Layout
