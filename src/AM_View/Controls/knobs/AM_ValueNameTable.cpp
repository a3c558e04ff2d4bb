#include "AM_View/Controls/knobs/AM_ValueNameTable.h"

#include "AM_View/Controls/captions/AM_View_Label.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"

void AM_ValueNameTable::follow(const AM_ViewControl& control, int port,
                               AM_ValueToString::Flags flags) {
    const ParamInfo* parameter = control.getParamInfo(port);
    if (parameter == parameter_)
        return;
    clear();
    parameter_ = parameter;
    if (parameter && parameter->kind == ParamKind::integer) {
        names_ = control.viewInterface().buildValueNameList(*parameter, flags);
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

void addChoiceItems(AM_Menu::Menu& menu, AM_ViewControl& control, int port,
                    const AM_ValueNameTable& names) {
    for (int value = names.first(); value <= names.last(); ++value) {
        const auto number = static_cast<float>(value);
        const auto choose = [&control, port, number] { control.sendParameterValue(port, number); };
        menu.addAction(*names.nameOf(value), AM_Menu::verbatim, whileAlive(control, choose))
            .setChecked(number == control.getValue(port));
    }
    menu.addSeparator();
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
    AM_ViewInfoLine& line =
        control.viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setParameter(parameter, module);
    line.setValueText(valueText);
    control.viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}
