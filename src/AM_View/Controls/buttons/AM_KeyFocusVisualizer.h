// The switch for keyboard control, and the brackets that glide to the control that has the keys.
#pragma once

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/transfer/AM_StringProvider.h"

// An overlay for as long as it follows a control.
class AM_KeyFocusVisualizer : public AM_ViewControl, private AM_StringProvider {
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
    ~AM_KeyFocusVisualizer() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;
    void timer() override;
    void draw(AM_Context& context) override;
    void drawOverlay(AM_Context& context, const AM_Rect& clip) override;
    AM_Rect copyBounds() const override { return frame_; }
    AM_Properties getPropertyDescriptions() override;

private:
    std::string getString() const override;
    void showHelp(bool shown);
    void follow(AM_ViewControl* control);
    void moveFrame(const AM_Rect& frame);

    float speed_;  // hundredths of the way in each tick
    float excess_;
    float bracketWidth_;
    float armLength_;
    float borderWidth_;

    bool isOn_;
    bool isHelpShown_ = false;
    bool isFollowing_ = false;
    bool isTypeable_ = false;
    AM_ControlRef<> followed_;
    AM_Rect frame_;
    AM_Rect glideStart_;
    float progress_ = 1.0f;
};
