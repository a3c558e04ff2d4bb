// An editor for the tests of knobs, faders and displays, with a look for them.
#pragma once

#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"
#include "support/editor/EditorRig.h"

#include <gmock/gmock.h>

struct KnobRig : EditorRig {
    static constexpr uint32_t valueColour = 0xFF8866FF;
    static constexpr uint32_t modColour = 0x66BBFFFF;
    // 40 by 40, with its centre at (120, 120) and its matrix spot at (136, 104).
    static constexpr AM_Rect knobBounds{100, 100, 40, 40};

    explicit KnobRig(const std::string& lines, RigOptions options = {})
        : EditorRig(Skin::page() + look() + lines, std::move(options)) {}

    static std::string look() {
        return Skin::colour("defaultValue", valueColour) +
               Skin::colour("defaultHilite", 0xFFFFFFFF) + Skin::colour("defaultText", 0xE0E0E0FF) +
               Skin::colour("defaultBorder", 0x505860FF) +
               Skin::colour("defaultModColour", modColour) +
               "GRAPHIC name='defaultKnobForeGround' type='circ'\n"
               "GR_PROPERTY graphic='defaultKnobForeGround' name='colour' id='0' "
               "value='defaultValue'\n"
               "GR_PROPERTY graphic='defaultKnobForeGround' name='colour' id='1' "
               "value='defaultValue'\n"
               "GR_PROPERTY graphic='defaultKnobForeGround' name='radius' id='0' value='0.3'\n"
               "GR_PROPERTY graphic='defaultKnobForeGround' name='radius' id='2' value='0.3'\n"
               "GRAPHIC name='Square' type='rounded rect'\n"
               "GR_PROPERTY graphic='Square' name='colour' id='0' value='defaultText'\n";
    }

    // A control whose port is bound, with further properties.
    using Properties = Skin::Pairs;
    static std::string bound(const std::string& type, const std::string& name,
                             const AM_Rect& bounds, const std::string& port,
                             const std::string& parameter, const Properties& properties = {}) {
        return Skin::boundControl(type, name, bounds, {{port, parameter}}, properties);
    }
    static std::string knob(const std::string& parameter, const Properties& properties = {}) {
        return bound("Knob", "Knob", knobBounds, "Knob Value", parameter, properties);
    }
    // A pane "Book" with three layers.
    static std::string book() {
        return Skin::control("Pane", "Book", {300, 200, 80, 80}) +
               Skin::property("Book", "layer", "Second", 1) +
               Skin::property("Book", "layer", "Third", 2);
    }

    float indexOf(std::string_view name) { return static_cast<float>(parameter(name).ParamID); }
    std::string infoText() { return viewMan().infoLines().getInfoLine(0).getValueText(); }
    std::string stateText() { return viewInterface().getModuleStateInfo(); }
    void undo() {
        run([this] { viewMan().history().undo(); });
    }
    void redo() {
        run([this] { viewMan().history().redo(); });
    }
    void tell(std::string_view name, std::string_view property, std::string_view value,
              int id = 0) {
        run([&] {
            control(name).setProperty(property, id, value);
            viewMan().painter().invalidateRect();
        });
    }
};
