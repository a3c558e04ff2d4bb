// A handle that passes every gesture on to two other controls, so that they move together.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

#include <array>

// It has no value of its own; its menu locks and learns the parameters of the two.
class AM_View_ControlLink : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum GraphicSlot { backgroundGraphic, activeGraphic };

    AM_View_ControlLink(AM_ViewMan& viewMan, const AM_Rect& bounds);

    void setParameterValue(int /*port*/, const AM_PortValue& /*value*/) override {}
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void cancelTracking() override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void beginWheelGesture() override;
    void mouseWheel(int step, unsigned modifiers) override;
    bool handleMouseMove(vec2 previous, vec2 point) override;
    void mouseLeave(vec2 previous, vec2 point) override;
    bool handleKeyEvent(char32_t key, unsigned modifiers) override;
    bool isValueEditableByText() const override { return true; }
    void timer() override;
    void draw(AM_Context& context) override;

    bool isMidiLearnable() const override { return isMidiLearnable_; }
    void collectLearnableParameters(std::vector<const ParamInfo*>& list) const override;
    void drawMidiLearnState(AM_Context& context) override;
    void buildMidiLearnMenu(int menu = 0) override;
    void lockParameter(bool lock) override;

    AM_Properties getPropertyDescriptions() override;
    void propertyChanged(std::string_view name) override;
    void buildEditMenu() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

private:
    struct Link {
        std::string_view record;
        std::string_view title;
        AM_ControlRef<> control = {};
        bool isTracking = false;
        int menu = 0;  // its sub-menu in the GUI editor's menu
    };

    void setLink(Link& link, AM_ViewControl* control);
    // Calls visit(link) for the links that have a control. Events that come back end here.
    template <typename Visit>
    void forEachLink(Visit visit);
    bool isFirst(const Link& link) const { return &link == &links_.front(); }
    vec2 pointFor(const Link& link, vec2 point) const;
    void pressSecondary(vec2 point, unsigned modifiers);
    void showActivity();
    bool isPressed() const { return links_[0].isTracking || links_[1].isTracking; }

    std::array<Link, 2> links_{
        {{"linkedControl1", "Linked Control 1"}, {"linkedControl2", "Linked Control 2"}}};
    bool isMidiLearnable_ = true;
    bool invertsFirst_ = false;
    bool forwardsRightClick_ = false;

    bool isForwarding_ = false;
    bool isDragInverse_ = false;
    bool isTypingNumber_ = false;
    vec2 pressPoint_;
    int activeTicks_ = 0;
};
