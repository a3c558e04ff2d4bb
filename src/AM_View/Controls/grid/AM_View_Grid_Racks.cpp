// Which modules and modulators the grid has its racks show.
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/containers/AM_View_StackedRack.h"
#include "AM_View/Controls/grid/AM_View_Grid.h"
#include "AM_View/core/AM_View_Interface.h"

namespace {

// Every lane ends in it, so its modulators are always shown.
constexpr std::string_view laneAmplifier = "VCA1";

bool isParameterOfLane(std::string_view name, int lane) {
    return name.size() >= 2 && name.back() == '1' + lane;
}

}  // namespace

void AM_View_Grid::showInRack(std::string_view name, UnitRequest request) {
    if (rack_)
        rack_->showUnitByName(name, request);
}

void AM_View_Grid::updateModuleLists(int lane) {
    using Transition = AM_View_StackedRack::Transition;
    if (!stackedRack_)
        return;
    const bool showsLane = viewMode_ == ViewMode::lane;
    const int formerLane = std::exchange(currentLane_, lane);
    Transition transition = Transition::fromStart;
    if (showsLane && formerLane != noLane && lane != noLane && lane != formerLane)
        transition = lane > formerLane ? Transition::fromRight : Transition::fromLeft;

    const Names modules = listModules(lane);
    Names modulators;
    for (const std::string& module : modules)
        collectModulators(module, noLane, modulators);
    if (viewMode_ != ViewMode::selection || !selection_.empty())
        collectModulators(laneAmplifier, showsLane ? lane : noLane, modulators);
    stackedRack_->showItems(modules, transition);
    if (modRack_)
        modRack_->showItems(sortModulators(std::move(modulators)), transition);
}

AM_View_Grid::Names AM_View_Grid::listModules(int lane) const {
    Names modules;
    AM_Grid::forEachModule(structure_, [&](const GridCell& cell, Position position) {
        const bool isInView =
            viewMode_ == ViewMode::all ||
            (viewMode_ == ViewMode::lane ? position.column == lane : isSelected(cell.getName()));
        if (isInView && AM_Grid::isActive(cell) && AM_Grid::isInUse(structure_, position) &&
            findModule(cell.getName()))
            modules.emplace_back(cell.getName());
    });
    return modules;
}

// The sources that the module's selectors name, and in turn those that modulate them.
void AM_View_Grid::collectModulators(std::string_view name, int lane, Names& modulators) const {
    const AM_View_Interface& engine = viewInterface();
    const ModuleInfo* module = findModule(name);
    for (int index = 0; module && index < engine.getNumParameters(); ++index) {
        const ParamInfo& parameter = *engine.getParamInfo(index);
        if (parameter.moduleID != static_cast<int32_t>(module->moduleID) ||
            !parameter.hasFlag(ParamFlag::sourceSelector) ||
            (lane != noLane && !isParameterOfLane(parameter.shortName, lane)) ||
            engine.getParameterValue(index) == 0.0f)
            continue;
        const std::string source =
            formatValueString(engine.getValueStringWithUnit(index, AM_ValueToString::OwnNames));
        if (std::ranges::count(modulators, source) > 0)
            continue;
        modulators.push_back(source);
        collectModulators(source, noLane, modulators);
    }
}

AM_View_Grid::Names AM_View_Grid::sortModulators(Names modulators) const {
    if (modulatorOrder_ == ModulatorOrder::alphabetical)
        std::ranges::sort(modulators);
    if (modulatorOrder_ != ModulatorOrder::view)
        return modulators;
    Names inViewOrder;
    for (const AM_ViewControl& item : modRack_->subControls()) {
        const std::string_view key = AM_View_StackedRack::itemKey(item.getName());
        if (std::erase(modulators, key) > 0)
            inViewOrder.emplace_back(key);
    }
    return inViewOrder;
}

void AM_View_Grid::dumpModules() const {
    AM_Grid::forEachModule(structure_, [this](const GridCell& cell, Position) {
        if (!viewInterface().isModuleInUse(cell.getName()))
            return;
        Names modulators;
        collectModulators(cell.getName(), noLane, modulators);
        std::string line(cell.getName());
        for (const std::string& source : modulators)
            line += " <- " + source;
        AM_STD::traceText(line);
    });
}
