#include "AM_View/Controls/common/AM_ControlEdits.h"

#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_View_Interface.h"

void writeParameterWithUndo(AM_ViewMan& viewMan, const ParamInfo& parameter, float value,
                            std::string_view undoName) {
    viewMan.addUndoObject(
        std::make_unique<AM_ViewControl_ParameterUndo>(viewMan, undoName, parameter, nullptr));
    viewMan.getViewInterface().view_setParameter(static_cast<int>(parameter.ParamID), value);
}

void pushUndoOfAllPorts(AM_ViewControl& control) {
    for (int port = 0; port < control.getNumPorts(); ++port)
        control.pushParameterUndo(port);
}

std::function<void()> whileAlive(AM_ViewControl& control, std::function<void()> action) {
    return [owner = AM_ControlRef<>(&control), action = std::move(action)] {
        if (owner)
            action();
    };
}
