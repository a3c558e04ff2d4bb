// Edits a curve of four points, by which keys or velocities scale a value.
#pragma once

#include "AM_View/Controls/common/AM_CurveStyle.h"
#include "AM_View/core/AM_ViewControl.h"

// The parameter holds both curves; the control shows one of them.
class AM_View_Scale4 : public AM_ViewControl {
public:
    static const AM_ControlType type;
    static constexpr int numPoints = 4;
    enum ColourSlot { backgroundColour, borderColour, dotColour, lineColour, fillColour = 7 };

    // Each word holds one coordinate of all points, 7 bits in each byte, the leftmost point in the
    // highest byte.
    struct PackedCurve {
        uint32_t inputs = 0x30405060;
        uint32_t outputs = 0x7F7F7F7F;
    };
    struct Record {
        PackedCurve key;
        PackedCurve velocity;
    };
    static_assert(sizeof(Record) == 16);

    AM_View_Scale4(AM_ViewMan& viewMan, const AM_Rect& bounds);

    vec2 pointToView(int point) const;

    void setParameterValue(int port, const AM_PortValue& value) override;
    // The point that was touched last.
    void showParameterValue(int port, const AM_PortValue& value) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override { mouseDrag(point); }
    void mouseWheel(int /*step*/, unsigned /*modifiers*/) override {}
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;

private:
    struct Point {
        int input;
        int output;
    };

    AM_Rect getPlot() const;
    Point getPoint(int index) const;
    void setPoint(int index, Point point);
    Point viewToPoint(vec2 place) const;
    std::optional<int> findPoint(vec2 place) const;
    void hover(std::optional<int> point);
    void write();
    void drawDot(AM_Context& context, int point) const;

    Record record_;
    bool showsVelocity_;
    AM_CurveStyle style_;

    std::optional<int> hovered_;
    int touched_ = 0;
    vec2 grip_;  // from the pointer to the dragged point
    vec2 lastDragPoint_;
};
