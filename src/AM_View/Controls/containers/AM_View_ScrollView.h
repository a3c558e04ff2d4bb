// A window onto its first child, which a bar and the wheel scroll along one axis.
#pragma once

#include "AM_View/Controls/common/AM_ScrollBar.h"
#include "AM_View/core/AM_ViewControl.h"

// Follows the length of its content, and tells that the axis by AM_Message_ScrollDirection.
class AM_View_ScrollView : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum ColourSlot {
        contentBackgroundColour,
        contentFrameColour,
        barBackgroundColour,
        barFrameColour,
        handleColour,
    };

    AM_View_ScrollView(AM_ViewMan& viewMan, const AM_Rect& bounds);

    const AM_ScrollBar& getScrollBar() const { return bar_; }
    // The bounds without the bar's strip.
    const AM_Rect& getViewRect() const { return bar_.getViewRect(); }
    void animateScrollTo(float target);

    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void boundsChanged() override { bar_.layOut(getBounds()); }
    AM_ViewControl* getControlInPoint(vec2 point) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override { bar_.mouseUp(); }
    void cancelTracking() override { bar_.mouseUp(); }
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void timer() override;
    void draw(AM_Context& context) override;
    void drawAfterChildren(AM_Context& context) override;

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void propertyChanged(std::string_view name) override;

private:
    void followContent();
    void applyScroll();
    void startContent();
    void drawBar(AM_Context& context, AM_ScrollBar::Placement placement) const;

    AM_ScrollBar bar_;
    bool hidesOnInit_ = false;
};
