// Shows whether a module of the effect section is heard, and switches it with a click.
#pragma once

#include "AM_View/Controls/common/AM_HoverHelp.h"
#include "AM_View/core/AM_ViewControl.h"

// A second one with "clickThrough" may lie over the module's panel and dim it while it is off. Any
// whole number can take the place of the grid: then the switch is on unless that is 0.
class AM_View_ModuleSwitch : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { switchPort, bypassPort };
    enum GraphicSlot { offGraphic, onGraphic };

    AM_View_ModuleSwitch(AM_ViewMan& viewMan, const AM_Rect& bounds);

    bool isOn() const { return isSwitchedOn_ && !isBypassed_; }

    void setParameterValue(int port, const AM_PortValue& value) override;
    AM_ViewControl* getControlInPoint(vec2 point) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2, vec2) override { return help_.show(); }
    void mouseLeave(vec2, vec2) override { help_.hide(); }
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void propertyChanged(std::string_view name) override;

private:
    std::string moduleName_;
    bool clicksThrough_;
    bool isSwitchedOn_ = false;
    bool isBypassed_ = false;
    AM_HoverHelp help_{*this};
};
