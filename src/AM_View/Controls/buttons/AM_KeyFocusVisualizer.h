// The switch for keyboard control, and the brackets that glide to the control that has the keys.
#pragma once

#include "AM_View/Controls/common/AM_HoverHelp.h"
#include "AM_View/core/AM_ViewControl.h"

// An overlay for as long as it follows a control.
class AM_KeyFocusVisualizer : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum ColourSlot {
        offBackgroundColour,
        onBackgroundColour,
        offBorderColour,
        onBorderColour,
        bracketColour,
    };
    enum GraphicSlot { backgroundGraphic, foregroundGraphic, offGraphic, onGraphic };

    AM_KeyFocusVisualizer(AM_ViewMan& viewMan, const AM_Rect& bounds);

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2, vec2) override { return help_.show(); }
    void mouseLeave(vec2, vec2) override { help_.hide(); }
    void timer() override;
    void draw(AM_Context& context) override;
    void drawOverlay(AM_Context& context, const AM_Rect& clip) override;
    AM_Rect copyBounds() const override { return frame_; }
    AM_Properties getPropertyDescriptions() override;

private:
    void follow(AM_ViewControl* control);
    void moveFrame(const AM_Rect& frame);

    float speed_;  // hundredths of the way in each tick
    float excess_;
    float bracketWidth_;
    float armLength_;
    float borderWidth_;

    bool isOn_;
    bool isFollowing_ = false;
    bool isTypeable_ = false;
    AM_ControlRef<> followed_;
    AM_Rect frame_;
    AM_Rect glideStart_;
    float progress_ = 1.0f;
    AM_HoverHelp help_{*this, "Click a control and type its value"};
};
