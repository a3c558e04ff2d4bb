// What every skin may name without defining it, and plain controls for a module without a skin.
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/manager/AM_ViewCursors.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"

#include <map>

namespace {

constexpr std::pair<std::string_view, uint32_t> builtInColours[] = {
    {"black", 0x000000ff},       {"white", 0xffffffff},      {"grey", 0x7f7f7fff},
    {"red", 0xff0000ff},         {"green", 0x00ff00ff},      {"blue", 0x0000ffff},
    {"yellow", 0xffff00ff},      {"orange", 0xff8800ff},     {"trans white", 0xffffff80},
    {"trans black", 0x00000080}, {"trans red", 0xff000080},  {"trans green", 0x00ff0080},
    {"trans blue", 0x0000ff80},  {"trans grey", 0x7f7f7f80}, {"invisible", 0x00000000},
    {"grey20", 0x202020ff},      {"grey40", 0x404040ff},     {"grey60", 0x606060ff},
    {"greyA0", 0xa0a0a0ff},      {"greyC0", 0xc0c0c0ff},     {"WireC1", 0xff8800ff},
    {"WireC2", 0x8080ffff},      {"WireC3", 0xff0000ff},     {"WireC4", 0xffff00ff},
    {"WireC5", 0x60ff60ff},      {"WireC6", 0xafafafff},     {"CC unset", 0x00ff003f},
    {"CC set", 0x00ff005f},      {"CC select", 0x00ff00ff},
};

constexpr std::string_view builtInConverters[] = {
    "generic", "ratio", "hertz", "msec",   "percent",         "mix", "balance", "dbval",
    "ips",     "onoff", "empty", "onetwo", "bipolarUnipolar",
};

// Empty for a parameter that gets no control.
std::string_view defaultControlType(const AM_View_Interface& engine, const ParamInfo& parameter) {
    if (parameter.hasFlag(ParamFlag::hidden | ParamFlag::presetOnly))
        return {};
    if (parameter.kind == ParamKind::continuous || parameter.kind == ParamKind::meta)
        return "Knob";
    if (parameter.kind != ParamKind::integer)
        return {};
    const bool isSwitch = parameter.minValue == 0.0f && parameter.maxValue == 1.0f &&
                          formatValueString(engine.getValueString(
                              parameter.ParamID, 1, AM_ValueToString::OwnNames)) == "On";
    return isSwitch ? "Button On-Off" : "Display";
}

// Fills a container row by row; each control is a clone of the last one of its type.
class DefaultControlFlow {
public:
    explicit DefaultControlFlow(AM_ViewControl& container) : container_(container) {}

    AM_ViewControl& place(const AM_ControlType& type) {
        const AM_Rect bounds = takePlace(type.defaultSize);
        AM_ViewControl*& last = lastOfType_[&type];
        if (last) {
            last = last->clone(&container_, bounds.position() - last->getRelativePosition());
            return *last;
        }
        last = &container_.addSubControl(type.create(container_.viewMan(), bounds));
        if (type.labelPlacement != 0)
            last->createLabel(type.labelPlacement);
        return *last;
    }

private:
    static constexpr float margin = 12.0f;
    static constexpr float rowGap = 24.0f;  // leaves room for labels

    AM_Rect takePlace(vec2 size) {
        if (next_.x + size.x > container_.getBounds().width - margin)
            next_ = {margin, next_.y + rowHeight_ + rowGap};
        const AM_Rect bounds{next_.x, next_.y, size.x, size.y};
        next_.x += size.x + margin;
        rowHeight_ = std::max(rowHeight_, size.y);
        return bounds;
    }

    AM_ViewControl& container_;
    std::map<const AM_ControlType*, AM_ViewControl*> lastOfType_;
    vec2 next_{margin, margin};
    float rowHeight_ = 0.0f;
};

}  // namespace

void AM_ViewRegistry::registerBuiltIns() {
    AM_ViewResources& resources = viewMan_.resources();
    for (const auto& [name, rgba] : builtInColours)
        resources.registerColour(std::make_unique<AM_Colour>(&resources, name, rgba))
            .setStateFlags(true, true);
    viewMan_.cursors().reset();

    // Another editor of the process may have brought these.
    for (const AM_ControlTableRow& row : viewMan_.getBuiltInControlTypes()) {
        if (!findControlType(row.type->name))
            registerControlType(*row.type, row.category);
    }
    for (const std::string_view key : builtInConverters) {
        if (!findValueToString(key))
            registerValueToString(*AM_ValueToString::findConverter(key));
    }
}

void AM_ViewRegistry::createDefaultControls(AM_ViewControl& container, int moduleId) {
    const AM_View_Interface& engine = viewMan_.getViewInterface();
    DefaultControlFlow flow(container);
    for (int index = 0; index < engine.getNumParameters(); ++index) {
        const ParamInfo* parameter = engine.getParamInfo(index);
        if (parameter->moduleID != moduleId)
            continue;
        const AM_ControlType* type = findControlType(defaultControlType(engine, *parameter));
        if (!type)
            continue;
        AM_ViewControl& control = flow.place(*type);
        control.connectParameterPort(0, parameter);
        control.setEditMode(true);
        control.setVisibleForLayer(true);
    }
}
