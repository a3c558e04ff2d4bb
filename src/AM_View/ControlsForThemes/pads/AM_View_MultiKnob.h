// A knob for a main value and two bipolar ones, each with a choice of its own.
#pragma once

#include "AM_View/Controls/common/AM_PortPosition.h"
#include "AM_View/Controls/knobs/AM_ValueNameTable.h"
#include "AM_View/Controls/knobs/AM_ValuePress.h"
#include "AM_View/core/AM_ViewControl.h"

// The middle edits the main value; the left and right quarters edit the others, which are arcs at
// the sides. Their choices are named at the bottom, where a click opens them.
class AM_View_MultiKnob : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum ColourSlot { positiveColour, negativeColour, labelColour };
    enum GraphicSlot { backgroundGraphic, foregroundGraphic };

    AM_View_MultiKnob(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void connectParameterPort(int port, const ParamInfo* parameter) override;
    void setParameterValue(int port, const AM_PortValue& value) override;
    AM_ViewControl& addSubControl(std::unique_ptr<AM_ViewControl> child,
                                  uint32_t layerMask = allLayers,
                                  bool offsetByParent = true) override;

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void draw(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;

private:
    // Two ports: a value, and its menu.
    struct Zone {
        Zone(AM_ViewControl& knob, int port);

        AM_PortPosition value;
        int menuPort;
        AM_ValueNameTable names;
    };

    void followMenus();
    std::optional<std::string_view> getChoice(const Zone& zone) const;
    float getStep() const;
    void showMenu(Zone& zone, vec2 point, unsigned modifiers);
    void drawArc(AM_Context& context, const Zone& zone, float middleDegrees) const;
    void drawChoice(AM_Context& context, const Zone& zone, float x) const;

    Zone main_{*this, 0};
    Zone left_{*this, 2};
    Zone right_{*this, 4};

    int alignment_;
    int vAlignment_;
    float textSize_;
    float textVOffset_;  // this and the next are kept for the skins that name them
    bool touchSelects_;

    Zone* dragged_ = &main_;
    AM_ValuePress press_;
};
