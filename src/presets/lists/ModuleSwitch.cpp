#include "presets/lists/ModuleSwitch.h"

#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "AudioModulesFrame/stock/AM_GridStructure.h"

namespace {

// Where a parameter isn't at "on", but may be at another value at which the module is heard too.
struct Switch {
    std::string_view module;  // what is to be heard
    std::string_view owner;
    std::string_view parameter;
    float on;
    float alsoOn;
};
constexpr Switch switches[] = {
    {"Dist", "Voice", "#Dist", 1, 1},
    {"Tune", "Tune", "MTunS", 1, 1},
    // Playing or recording, and from that pattern or from both in turn.
    {"Seq1", "Seq", "Status", 0, 2},
    {"Seq1", "Seq", "Bank", 0, 2},
    {"Seq2", "Seq", "Status", 0, 2},
    {"Seq2", "Seq", "Bank", 1, 2},
};

// Undo of a preset loads the former sound, which leaves the instance's own settings alone.
void set(AM_ViewMan& viewMan, const ParamInfo* parameter, const AM_PortValue& value) {
    if (!parameter || parameter->hasFlag(ParamFlag::locked))
        return;
    if (parameter->hasFlag(ParamFlag::instanceSetting))
        viewMan.history().addUndoObject(
            std::make_unique<AM_ViewControl_ParameterUndo>(viewMan, "preset", *parameter, nullptr));
    viewMan.getViewInterface().view_setParameter(parameter->ParamID, value);
}

// An effect has its cell in the grid, which can be bypassed as a whole.
void switchOnEffect(AM_ViewMan& viewMan, const ModuleInfo& module) {
    const AM_View_Interface& engine = viewMan.getViewInterface();
    const ParamInfo* grid = engine.findParameterByName("FXGrid", "Grid");
    auto structure =
        grid ? engine.getParameterValuePointer(grid->ParamID).as<GridStructure>() : std::nullopt;
    GridCell* cell = structure ? structure->findCell(module.shortName) : nullptr;
    if (!cell)
        return;
    if (!cell->has(AM_Grid_Active)) {
        cell->setActive(true);
        set(viewMan, grid, AM_PortValue::record(*structure));
    }
    const ParamInfo* bypass = engine.findParameterByName("FXGrid", "GByp");
    if (bypass && engine.getParameterValue(bypass->ParamID) != 0.0f)
        set(viewMan, bypass, 0.0f);
}

}  // namespace

void switchOnModule(AM_ViewMan& viewMan, const ModuleInfo& module) {
    const AM_View_Interface& engine = viewMan.getViewInterface();
    for (const Switch& each : switches) {
        const ParamInfo* parameter = module.hasName(each.module)
                                         ? engine.findParameterByName(each.owner, each.parameter)
                                         : nullptr;
        const float value = parameter ? engine.getParameterValue(parameter->ParamID) : each.on;
        if (value != each.on && value != each.alsoOn)
            set(viewMan, parameter, each.on);
    }
    switchOnEffect(viewMan, module);
}
