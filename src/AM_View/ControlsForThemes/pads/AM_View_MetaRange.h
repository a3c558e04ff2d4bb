// One target of an XY pad's axis: how far the two ends of the axis move it.
#pragma once

#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/core/AM_ViewControl.h"

// Markers at the top and at the bottom are the two offsets. Behind them a graphic of the target's
// range slides so that its present value lies in the middle; dragging it sets the target.
class AM_View_MetaRange : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { upperPort, lowerPort, targetPort };
    enum ColourSlot { backgroundColour, borderColour, valueColour, lineColour };
    enum GraphicSlot { backgroundGraphic, unipolarGraphic = 3, bipolarGraphic };

    AM_View_MetaRange(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // The port of the marker or of the graphic at the point.
    std::optional<Port> hitTest(vec2 point) const;

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    // A child's bounds are always relative to the control.
    AM_ViewControl& addSubControl(std::unique_ptr<AM_ViewControl> child,
                                  uint32_t layerMask = allLayers,
                                  bool offsetByParent = true) override;
    void timer() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 /*point*/) override { cancelTracking(); }
    void cancelTracking() override { heldTarget_.release(); }
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 /*previous*/, vec2 /*point*/) override { hovered_.reset(); }

    void draw(AM_Context& context) override;
    void buildEditMenu() override;

private:
    AM_ValueRange getRange(Port port) const;
    float getShownValue(Port port) const;
    float read(const ParamInfo* parameter) const;
    void send(Port port, float value);
    void askForSlot();
    void bindSlot(int number);

    AM_Rect getTrack() const;
    vec2 getMarker(Port port) const;
    AM_Graphic* getTargetGraphic() const;
    AM_Rect placeTargetGraphic(AM_Graphic& graphic) const;
    void drawTarget(AM_Context& context) const;

    std::array<float, 2> offsets_{};
    const ParamInfo* axis_ = nullptr;
    const ParamInfo* target_ = nullptr;
    float axisValue_ = 0.0f;
    float targetValue_ = 0.0f;

    AM_HeldParameter heldTarget_{*this};
    std::optional<Port> hovered_;
    Port dragged_ = upperPort;
    float pressX_ = 0.0f;
    float valueAtPress_ = 0.0f;
    bool isFine_ = false;
};
