// A pad with up to eight handles, each of which stands for two parameters.
#pragma once

#include "AM_View/Controls/common/AM_PortPosition.h"
#include "AM_View/core/AM_ViewControl.h"

// One handle has the focus, and each may be switched off. The engine can add to the context menu.
class AM_View_MultiXY : public AM_ViewControl {
public:
    static const AM_ControlType type;
    static constexpr int numXYs = 8;
    enum Port {
        focusPort,
        firstStatePort,
        firstValuePort = firstStatePort + numXYs,  // X and Y in turn
        menuPort = firstValuePort + 2 * numXYs,
        commandPort,
    };
    enum GraphicSlot { backgroundGraphic, focusedBackgroundGraphic, firstHandleGraphic };
    // In the order in which the handles are drawn.
    enum class State { disabled, enabled, focused, absent };

    AM_View_MultiXY(AM_ViewMan& viewMan, const AM_Rect& bounds);

    State getXYState(int index) const;
    int getFocusedXY() const;
    // In editor units.
    vec2 getHandlePosition(int index) const;
    std::optional<int> findXYAtPoint(vec2 point) const;

    void setParameterValue(int port, const AM_PortValue& value) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override { drag_.reset(); }
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool isMidiLearnable() const override { return true; }

    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;

private:
    struct XY {
        AM_PortPosition x;
        AM_PortPosition y;
    };
    struct Drag {
        int index;
        vec2 pressPoint;
        vec2 valueAtPress;
        bool isFine;
        bool hasMoved = false;
    };

    XY& getXY(int index) { return xys_[static_cast<std::size_t>(index)]; }
    AM_Rect getArea() const { return getBounds().inset(borderOffset_ + handleRadius_); }
    std::array<int, numXYs> getDrawOrder() const;
    void focus(int index);
    void focusSoleXY();
    void showXYValue(int index);
    void showContextMenu(vec2 point, unsigned modifiers);
    void drawHandle(AM_Context& context, int index) const;

    std::vector<XY> xys_;
    float handleRadius_;
    float borderOffset_;
    bool allowsDisabling_;
    int focused_ = 0;  // while the port is unbound
    std::optional<Drag> drag_;
};
