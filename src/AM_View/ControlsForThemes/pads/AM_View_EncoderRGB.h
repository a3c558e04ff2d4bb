// An endless encoder with a coloured light and a push button, or a coloured pad.
#pragma once

#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_RGBA.h"

// The wheel turns it. A click pushes the button for a moment; a right click holds it down until the
// next click.
class AM_View_EncoderRGB : public AM_ViewControl, public iMomentaryControl {
public:
    static const AM_ControlType type;
    static constexpr int numPositions = 24;
    enum Port { positionPort, redPort, greenPort, bluePort, buttonPort };

    AM_View_EncoderRGB(AM_ViewMan& viewMan, const AM_Rect& bounds);
    ~AM_View_EncoderRGB() override;

    void setParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;
    bool isMomentary(int port) const override { return port == buttonPort; }

    bool allowsInteraction(vec2 /*point*/, unsigned /*modifiers*/) override { return false; }
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseUp(vec2 /*point*/) override { release(); }
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;

    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;

private:
    float& channelOf(int port);
    void release();
    void drawPad(AM_Context& context) const;
    void drawRing(AM_Context& context) const;

    bool isPad_;
    int position_ = 0;
    AM_RGBA light_;
    bool isPressed_ = false;
    bool isLatched_ = false;
    int ticksToRelease_ = 0;
};
