// A knob that, dragged with Alt, records its movement into the steps of a playing sequence.
#pragma once

#include "AM_View/Controls/common/AM_PortPosition.h"
#include "AM_View/Controls/knobs/AM_ValueNameTable.h"
#include "AM_View/Controls/knobs/AM_ValuePress.h"
#include "AM_View/core/AM_ViewControl.h"

#include <set>

// "RecParam" is the parameter of step 0, and those of the further steps follow at a fixed distance
// in the engine's table. The step behind "RecStep" is written. The label names the choice of
// "Menu".
class AM_View_Rec_Knob : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { valuePort, menuPort, recordedPort, stepPort };
    enum GraphicSlot { backgroundGraphic, foregroundGraphic };

    AM_View_Rec_Knob(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    AM_ViewControl& addSubControl(std::unique_ptr<AM_ViewControl> child,
                                  uint32_t layerMask = allLayers,
                                  bool offsetByParent = true) override;
    void timer() override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void buildEditMenu() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

private:
    // From a press with Alt to its release.
    struct Take {
        float value = 0.0f;
        std::optional<int> step;  // from the first tick on
        std::optional<std::pair<int, float>> written;
        std::set<const ParamInfo*> notedForUndo;
    };

    void followMenu();
    float getDragStep() const;
    void writeRecValue();

    AM_PortPosition value_{*this, valuePort, {0.0f, 100.0f, 50.0f}};
    AM_ValueNameTable menuNames_;
    int stepDistance_;
    std::optional<Take> take_;
    AM_ValuePress press_;
};
