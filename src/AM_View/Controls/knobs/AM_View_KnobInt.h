// The rotary switch: a knob that turns in whole steps through the values of an integer parameter.
#pragma once

#include "AM_View/Controls/common/AM_PortPosition.h"
#include "AM_View/Controls/knobs/AM_ValueNameTable.h"
#include "AM_View/Controls/knobs/AM_ValuePress.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_Blending.h"

// Its label names the present step. A beam that is dropped on it finds the port "Mod Target".
class AM_View_KnobInt : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { valuePort, targetPort };
    enum GraphicSlot { backgroundGraphic, foregroundGraphic, pointerGraphic };

    AM_View_KnobInt(AM_ViewMan& viewMan, const AM_Rect& bounds);

    // What the graphics show, from 0 to 1.
    float getPosition() const;

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    void showParameterValue(int port, const AM_PortValue& value) override;
    const ParamInfo* findPortParamForModule(const AM_ModuleRequest& request) override;
    AM_ViewControl& addSubControl(std::unique_ptr<AM_ViewControl> child,
                                  uint32_t layerMask = allLayers,
                                  bool offsetByParent = true) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    bool isMidiLearnable() const override { return true; }

    void draw(AM_Context& context) override;
    AM_Properties getPropertyDescriptions() override;

private:
    int getStep() const { return roundToInt(value_.value()); }
    void followNames();
    void addStepItems(AM_Menu::Menu& menu);

    AM_PortPosition value_{*this, valuePort, {0.0f, 100.0f, 50.0f}};
    AM_ValueNameTable names_;

    AM_BlendMode foregroundBlend_;
    AM_BlendMode pointerBlend_;
    int hasConstantSteps_;  // 0: the distance is that of the whole range
    int stepDistance_;
    float firstPosition_;  // percent
    float lastPosition_;

    AM_ValuePress press_;
};
