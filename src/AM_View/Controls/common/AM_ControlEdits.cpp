#include "AM_View/Controls/common/AM_ControlEdits.h"

#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTasks.h"
#include "AM_View/manager/AM_ViewUndo.h"

void writeParameterWithUndo(AM_ViewMan& viewMan, const ParamInfo& parameter, float value,
                            std::string_view undoName) {
    viewMan.history().addUndoObject(makeParameterUndo(viewMan, undoName, parameter, nullptr));
    viewMan.getViewInterface().view_setParameter(parameter.ParamID, value);
}

void AM_HeldParameter::hold(const ParamInfo& parameter, std::string_view undoName) {
    if (held_ == &parameter)
        return;
    release();
    held_ = &parameter;
    owner_.viewInterface().notifyHostParameterChange(parameter.ParamID, true);
    owner_.viewMan().history().addUndoObject(
        makeParameterUndo(owner_.viewMan(), undoName, parameter, &owner_));
}

void AM_HeldParameter::release() {
    if (const ParamInfo* held = std::exchange(held_, nullptr))
        owner_.viewInterface().notifyHostParameterChange(held->ParamID, false);
}

void releaseAfterEnd(AM_ViewControl& control, int port, float restingValue) {
    const ParamInfo* parameter = control.getParamInfo(port);
    if (!parameter)
        return;
    const auto release = [&engine = control.viewInterface(), parameter, restingValue] {
        engine.view_setParameter(parameter->ParamID, restingValue);
    };
    if (control.viewMan().isBeingDeleted())
        release();
    else
        control.viewMan().tasks().defer(release);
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
