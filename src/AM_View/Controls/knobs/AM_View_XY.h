// A pad whose puck sets two parameters at once.
#pragma once

#include "AM_View/Controls/common/AM_PortPosition.h"
#include "AM_View/core/AM_ViewControl.h"

class AM_View_XY : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { xPort, yPort };
    enum ColourSlot { backgroundColour, borderColour, valueColour };
    enum GraphicSlot { backgroundGraphic, puckGraphic };

    AM_View_XY(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // The wizard fills the two axes of the pad with a ready group of targets. Only the product
    // whose modules its groups name has it.
    void addWizardMenuItems(AM_Menu::Menu& menu);
    void runWizard(int group);

    void setParameterValue(int port, const AM_PortValue& value) override;
    // A child's bounds are always relative to the pad.
    AM_ViewControl& addSubControl(std::unique_ptr<AM_ViewControl> child,
                                  uint32_t layerMask = allLayers,
                                  bool offsetByParent = true) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override { mouseDrag(point); }
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void draw(AM_Context& context) override;

private:
    static constexpr AM_ValueRange unboundRange{-100.0f, 100.0f, 0.0f};

    AM_Rect placePuck(vec2 size) const;
    bool hasWizard() const;

    AM_PortPosition x_{*this, xPort, unboundRange};
    AM_PortPosition y_{*this, yPort, unboundRange};
};
