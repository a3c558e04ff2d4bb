#include "AM_View/Controls/common/AM_EditedRecord.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewUndo.h"

void AM_EditedRecord::send(AM_ViewControl& control, int port, const AM_PortValue& record) {
    std::span<const std::byte> bytes = record.bytes();
    if (const ParamInfo* parameter = control.getParamInfo(port))
        bytes = bytes.first(std::min(bytes.size(), static_cast<std::size_t>(parameter->maxValue)));
    control.sendParameterValue(port, AM_PortValue::block(bytes));
}

bool AM_EditedRecord::fits(const AM_ViewControl& control, const ParamInfo* parameter,
                           std::size_t recordSize) {
    if (!parameter || parameter->maxValue == static_cast<float>(recordSize))
        return true;
    AM_STD::trace("trying to connect wrong parameter size! %s %s", control.getName(),
                  parameter->longName);
    return false;
}

void AM_EditedRecord::showField(AM_ViewControl& control, int port, std::string_view label,
                                std::string_view text) {
    const ParamInfo* parameter = control.getParamInfo(port);
    if (!parameter)
        return;
    const ModuleInfo* module = control.viewInterface().getModuleInfo(parameter->moduleID);
    AM_ViewInfoLine& line =
        control.viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setSource(module ? module->getDisplayName() : "");
    line.setLabel(label);
    line.setValueText(text);
    control.viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}

void AM_EditedRecord::noteKeyEdit(AM_ViewControl& control, int numPorts) {
    AM_ViewUndo& history = control.viewMan().history();
    if (history.getUndoHistory().isKeyGroupOpen())
        return;
    for (int port = 0; port < numPorts; ++port)
        control.pushParameterUndo(port);
    history.openKeyGroup();
}
