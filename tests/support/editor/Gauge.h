// A control for the tests of the control base, with some of everything that the base looks after.
#pragma once

#include "AM_View/core/AM_FontControl.h"
#include "AM_View/manager/AM_CursorProtocol.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "support/editor/EditorRig.h"
#include "support/editor/Probe.h"

#include <gmock/gmock.h>

// Type "Gauge". A press does what `onPress` says, and is tracked if there is such a thing.
class Gauge : public AM_FontControl, public AM_CursorProtocol {
public:
    static const AM_ControlType type;

    Gauge(AM_ViewMan& viewMan, const AM_Rect& bounds) : AM_FontControl(viewMan, bounds, type) {
        static constexpr AM_PortDescriptor ports[] = {
            {"Value", PortKind::numbers | PortKind::meter}, {"Text", PortKind::text}};
        static constexpr AM_PortDescriptor listeners[] = {{"Follow", PortKind::continuous}};
        static constexpr std::string_view colours[] = {"Background", "Text"};
        static constexpr std::string_view graphics[] = {"Face"};
        setupPortsAndResources(
            {.ports = ports, .listeners = listeners, .colours = colours, .graphics = graphics});
    }

    AM_Properties getPropertyDescriptions() override {
        return AM_FontControl::getPropertyDescriptions() +
               AM_Properties{{"Caption", caption, 31}, {"Gain", gain, 0, 2, 1, 0.001f}};
    }
    void setParameterValue(int port, const AM_PortValue& value) override {
        AM_FontControl::setParameterValue(port, value);
        if (port == 1)
            text = value.text();
    }
    void listenerValueChanged(int, const AM_PortValue& value) override {
        heard.push_back(value.number());
        setParameterValue(0, value);
    }
    bool mouseDown(vec2, unsigned) override {
        if (onPress)
            onPress();
        return onPress != nullptr;
    }
    void draw(AM_Context& context) override {
        if (useColour(context, 0))
            context.fillRect(getBounds());
        if (useColour(context, 1))
            drawText(context, caption, getBounds());
    }
    const ValueNameList* getValueNameList(int) const override { return names; }
    std::vector<std::string> getCursorNames() const override { return {"Grab"}; }

    void collectPreferences(std::vector<const PreferenceDescriptor*>& list) override {
        static constexpr PreferenceDescriptor own{"", "Peak", "NO", noYesNames,
                                                  AM_PreferenceType::ordinary};
        static constexpr PreferenceDescriptor shared{"All", "Glow", "YES", noYesNames,
                                                     AM_PreferenceType::control};
        list.insert(list.end(), {&own, &shared});
    }
    bool wantsPreference(std::string_view) const override { return true; }
    void preferenceChanged(std::string_view key, std::string_view value) override {
        preferences[std::string(key)] = value;
    }

    std::string caption;
    float gain = 1.0f;
    std::string text;
    std::vector<float> heard;
    std::map<std::string, std::string> preferences;
    const ValueNameList* names = nullptr;
    std::function<void()> onPress;
};

inline const AM_ControlType Gauge::type = AM_ControlType::of<Gauge>("Gauge", {48, 48});

// A page, and the given lines, which may name probes and gauges.
struct GaugeRig : EditorRig {
    explicit GaugeRig(const std::string& lines = {}, RigOptions options = {})
        : EditorRig(Skin::page() + lines, withGauges(std::move(options))) {}

    static RigOptions withGauges(RigOptions options) {
        options.types.insert(options.types.end(), {&Gauge::type, &Probe::type});
        return options;
    }
    // The lines of a gauge on the page whose port "Value" is bound.
    static std::string bound(const std::string& name, const std::string& parameter, float x = 10) {
        return Skin::control("Gauge", name, {x, 10, 48, 48}) +
               Skin::parameter(name, "Value", parameter);
    }

    Gauge& gauge(std::string_view name) { return control<Gauge>(name); }
    const AM_ViewInfoLine& infoLine() { return viewMan().infoLines().getInfoLine(0); }
};
