// A control for the tests of the editor's core: a fader that notes all that reaches it.
#pragma once

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_Context.h"

#include <string>
#include <utility>
#include <vector>

// Type "Probe". A drag upwards over 100 units crosses the range of its port "Value", a wheel step
// a hundredth of it. It fills its bounds with its colour, and a bar as high as its value in white.
class Probe : public AM_ViewControl {
public:
    static const AM_ControlType type;

    Probe(AM_ViewMan& viewMan, const AM_Rect& bounds) : AM_ViewControl(viewMan, bounds, type) {
        static constexpr AM_PortDescriptor ports[] = {{"Value", PortKind::numbers}};
        static constexpr std::string_view colours[] = {"Background"};
        setupPortsAndResources({.ports = ports, .colours = colours});
        setWantsWheelGestures(true);
    }

    // What has happened since the last call: "down 10,20", "drag 10,15", "leave" and so on.
    std::vector<std::string> take() { return std::exchange(events_, {}); }

    bool mouseDown(vec2 point, unsigned) override {
        note("down", point);
        valueAtPress_ = getValue();
        if (auto action = onPress)
            action();
        return true;
    }
    void mouseDrag(vec2 point) override {
        note("drag", point);
        send(valueAtPress_, getMouseDownPoint().y - point.y);
    }
    void mouseUp(vec2 point) override { note("up", point); }
    void mouseDoubleClick(vec2 point, unsigned) override { note("double", point); }
    void mouseWheel(int step, unsigned) override {
        events_.push_back("wheel " + std::to_string(step));
        send(getValue(), static_cast<float>(step));
    }
    bool handleMouseMove(vec2, vec2) override {
        if (wantsHover)
            events_.push_back("enter");
        return wantsHover;
    }
    void mouseMove(vec2, vec2 point) override { note("move", point); }
    void mouseLeave(vec2, vec2) override { events_.push_back("leave"); }
    void timer() override { ++numTicks; }

    void draw(AM_Context& context) override {
        ++numDraws;
        const AM_Rect& bounds = getBounds();
        if (useColour(context, 0))
            context.fillRect(bounds);
        const float height = bounds.height * (getValue() - getMinValue()) / getRange();
        context.setColourRGBA(0xFFFFFFFF);
        context.fillRect({bounds.x, bounds.bottom() - height, 4.0f, height});
    }

    std::function<void()> onPress;
    bool wantsHover = false;
    int numDraws = 0;
    int numTicks = 0;

private:
    float getRange() const { return getMaxValue() - getMinValue(); }
    void send(float from, float percent) {
        const float value = from + getRange() * percent / 100.0f;
        writeParameterValue(0, std::clamp(value, getMinValue(), getMaxValue()));
    }
    void note(const std::string& event, vec2 point) {
        events_.push_back(event + " " + std::to_string(static_cast<int>(point.x)) + "," +
                          std::to_string(static_cast<int>(point.y)));
    }

    std::vector<std::string> events_;
    float valueAtPress_ = 0.0f;
};

inline const AM_ControlType Probe::type = AM_ControlType::of<Probe>("Probe", {20, 20});
