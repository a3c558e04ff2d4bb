// A ball in a round field, whose angle and distance from the centre are two parameters.
#pragma once

#include "AM_View/Controls/common/AM_PortPosition.h"
#include "AM_View/Controls/knobs/AM_ValuePress.h"
#include "AM_View/core/AM_ViewControl.h"

// The angle starts at the top left corner and runs clockwise. A second graphic shows two meters in
// the same way.
class AM_View_RadiusDial : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { anglePort, radiusPort, angleMeterPort, radiusMeterPort };
    enum GraphicSlot { backgroundGraphic, ballGraphic, meterGraphic };

    AM_View_RadiusDial(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void setParameterValue(int port, const AM_PortValue& value) override;
    void timer() override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void draw(AM_Context& context) override;

private:
    static constexpr AM_ValueRange unboundRange{0.0f, 100.0f, 50.0f};

    float getReach(AM_Graphic& graphic) const;
    AM_Rect place(AM_Graphic& graphic, float angle, float radius) const;
    float wrapAngle(float angle) const;
    void dragBall(AM_Graphic& ball, vec2 centre);
    void pollMeter(int port, float shown, float threshold);

    AM_PortPosition angle_{*this, anglePort, unboundRange};
    AM_PortPosition radius_{*this, radiusPort, unboundRange};
    float angleMeter_ = 0.0f;
    float radiusMeter_ = 0.0f;

    AM_ValuePress press_;              // turns the angle
    std::optional<vec2> ballAtPress_;  // its centre, while it is the ball that is dragged
};
