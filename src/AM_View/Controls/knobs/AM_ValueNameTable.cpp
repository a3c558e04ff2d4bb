#include "AM_View/Controls/knobs/AM_ValueNameTable.h"

#include "AM_View/Controls/captions/AM_View_Label.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/core/AM_View_Interface.h"

void AM_ValueNameTable::follow(const AM_ViewControl& control, int port) {
    const ParamInfo* parameter = control.getParamInfo(port);
    if (parameter == parameter_)
        return;
    clear();
    parameter_ = parameter;
    if (parameter && parameter->kind == ParamKind::integer) {
        names_ = control.viewInterface().buildValueNameList(*parameter);
        first_ = AM_PixelRect::truncate(parameter->minValue);
    }
}

std::optional<std::string_view> AM_ValueNameTable::nameOf(int value) const {
    if (value < first() || value > last())
        return std::nullopt;
    return names_[static_cast<std::size_t>(value - first_)].text;
}

std::optional<std::string_view> AM_ValueNameTable::choiceOf(int value) const {
    return nameOf(value) == "none" ? std::nullopt : nameOf(value);
}

std::optional<int> AM_ValueNameTable::valueOf(std::string_view name) const {
    const int position = AM_ViewNames::positionOf(names_, name);
    return position < 0 ? std::nullopt : std::optional(first_ + position);
}

void showNameInLabel(AM_ViewControl& control, std::optional<std::string_view> name) {
    if (auto* label = dynamic_cast<AM_View_Label*>(control.getFirstControl())) {
        label->setTextLocked(true);
        label->setLabelText(name.value_or("..."));
        label->invalidate();
    }
}

void showInInfoLine(AM_ViewControl& control, const ParamInfo& parameter,
                    std::string_view valueText) {
    const ModuleInfo* module = control.viewInterface().getModuleInfo(parameter.moduleID);
    AM_ViewInfoLine& line = control.viewMan().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setSource(module ? module->longName : "");
    line.setLabel(parameter.longName);
    line.setValueText(valueText);
    control.viewMan().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}
