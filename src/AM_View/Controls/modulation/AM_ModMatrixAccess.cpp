#include "AM_View/Controls/modulation/AM_ModMatrixAccess.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewRegistry.h"

namespace {

using SlotKind = AM_ModSlot::Kind;

constexpr std::string_view slotBaseNames[] = {"Dest", "Depth", "Curve", "Qntze",
                                              "Rect", "Slew",  "SH"};
constexpr float noTarget = -1.0f;

// Those whose target exists.
std::vector<ModRouting> listRoutings(AM_View_Interface& engine) {
    std::vector<ModRouting> routings;
    for (const AM_ModSlot& slot : listMatrixSlots(engine)) {
        for (int destination = 0; destination < slot.numDestinations; ++destination) {
            const int index = slot.getTarget(destination);
            const ParamInfo* target = index > 0 ? engine.getParamInfo(index) : nullptr;
            if (const ModuleInfo* module =
                    target ? engine.getModuleInfo(target->moduleID) : nullptr)
                routings.push_back(
                    {readMatrixIndex(engine, slot.source()), slot, destination, module, target});
        }
    }
    return routings;
}

std::vector<int> listEmptyDestinations(const AM_ModSlot& slot) {
    std::vector<int> empty;
    for (int destination = 0; destination < slot.numDestinations; ++destination) {
        if (slot.getTarget(destination) < 1)
            empty.push_back(destination);
    }
    return empty;
}

const ParamInfo* writeDestination(const AM_ModSlot& slot, int destination, float target) {
    AM_ViewMan& viewMan = *slot.engine->getViewMan();
    if (const ParamInfo* depth = slot.getSlotParameter(SlotKind::depth, destination))
        writeParameterWithUndo(viewMan, *depth, 0.0f, "Change Mod Depth");
    const ParamInfo* written = slot.getSlotParameter(SlotKind::dest, destination);
    writeParameterWithUndo(viewMan, *written, target, "Change Modulation Dest");
    return written;
}

// The source comes last, so that it never reaches what the slot modulated before.
const ParamInfo* claimSlot(const AM_ModSlot& slot, int source, float target) {
    AM_ViewMan& viewMan = *slot.engine->getViewMan();
    const ParamInfo* written = writeDestination(slot, 0, target);
    for (int destination = 1; destination < slot.numDestinations; ++destination)
        writeDestination(slot, destination, noTarget);
    writeParameterWithUndo(viewMan, slot.via(), 0.0f);
    writeParameterWithUndo(viewMan, slot.source(), static_cast<float>(source),
                           "Change Modulation Source");
    return written;
}

std::string describeRouting(const ModRouting& routing, RoutingEnd named) {
    const std::string end = named == RoutingEnd::source
                                ? getModSourceName(*routing.slot.engine, routing.source)
                                : AM_STD::toText("%s %s", routing.module->getDisplayName(),
                                                 routing.target->getDisplayName());
    const ModuleInfo* matrix = routing.slot.engine->findModuleIndex(routing.slot.moduleName);
    const std::string destination =
        routing.slot.numDestinations > 1 ? AM_STD::toText(":%d", routing.destination + 1) : "";
    return AM_STD::toText("%s (%s%s)", end, matrix->getDisplayName(), destination);
}

}  // namespace

// ---- One slot ----

const ParamInfo& AM_ModSlot::source() const {
    return *engine->findParameterByName(moduleName, "Source");
}

const ParamInfo& AM_ModSlot::via() const {
    return *engine->findParameterByName(moduleName, "Via");
}

const ParamInfo* AM_ModSlot::findSlotParameter(std::string_view baseName, int destination) const {
    return engine->findParameterByName(moduleName,
                                       AM_STD::toText("%s%d", baseName, destination + 1));
}

const ParamInfo* AM_ModSlot::getSlotParameter(Kind kind, int destination) const {
    return findSlotParameter(slotBaseNames[static_cast<std::size_t>(kind)], destination);
}

int AM_ModSlot::getTarget(int destination) const {
    const ParamInfo* parameter = getSlotParameter(Kind::dest, destination);
    return parameter ? readMatrixIndex(*engine, *parameter) : -1;
}

void AM_ModSlot::resetSlotParameter(Kind kind, int destination) const {
    if (const ParamInfo* parameter = getSlotParameter(kind, destination))
        writeParameterWithUndo(*engine->getViewMan(), *parameter, parameter->defaultValue);
}

void AM_ModSlot::clearModulationRoute(int destination) const {
    using enum Kind;
    for (const Kind kind : {dest, depth, quantize, curve, rectify, sampleAndHold, slew})
        resetSlotParameter(kind, destination);
}

// ---- The matrix ----

int readMatrixIndex(const AM_View_Interface& engine, const ParamInfo& parameter) {
    return AM_PixelRect::truncate(engine.getParameterValue(parameter.ParamID));
}

std::vector<AM_ModSlot> listMatrixSlots(AM_View_Interface& engine) {
    std::vector<AM_ModSlot> slots;
    for (const AM_MatrixSlot& slot : engine.getModuleList())
        slots.push_back({&engine, slot.moduleName, static_cast<int>(slot.numDestinations)});
    return slots;
}

std::vector<ModRouting> findModulationsFromSource(AM_View_Interface& engine, int source) {
    std::vector<ModRouting> routings = listRoutings(engine);
    std::erase_if(routings, [&](const ModRouting& routing) { return routing.source != source; });
    return routings;
}

std::vector<ModRouting> findModulationsToTarget(AM_View_Interface& engine, int parameterIndex) {
    std::vector<ModRouting> routings = listRoutings(engine);
    std::erase_if(routings, [&](const ModRouting& routing) {
        return routing.target->ParamID != parameterIndex;
    });
    return routings;
}

std::string getModSourceName(const AM_View_Interface& engine, int source) {
    const ValueNames names = engine.getModulatorList();
    const ValueNameList* menu = engine.getViewMan()->registry().findNameList("ModulationMenu");
    if (source < 0)  // the menu's separators
        return {};
    if (const AM_MenuRegistry::Item* item = menu ? menu->findByValue(source) : nullptr)
        return item->name;
    return source < std::ssize(names) ? names[static_cast<std::size_t>(source)].text : "";
}

const ParamInfo* addModulationRoute(AM_View_Interface& engine, int source,
                                    const ParamInfo& target) {
    const auto targetIndex = static_cast<float>(target.ParamID);
    std::optional<AM_ModSlot> freeSlot;
    for (const AM_ModSlot& slot : listMatrixSlots(engine)) {
        const int present = readMatrixIndex(engine, slot.source());
        const std::vector<int> empty = listEmptyDestinations(slot);
        if (present == source && readMatrixIndex(engine, slot.via()) == 0 && !empty.empty())
            return writeDestination(slot, empty.front(), targetIndex);
        if (freeSlot)
            continue;
        if (present == 0 || std::ssize(empty) == slot.numDestinations)
            freeSlot = slot;
        else
            AM_STD::trace("not free");
    }
    return freeSlot ? claimSlot(*freeSlot, source, targetIndex) : nullptr;
}

void revealControlsOfParameter(const AM_View_Interface& engine, const ParamInfo& parameter) {
    // Turning a page may bind ports anew.
    std::vector<AM_ControlRef<>> controls;
    for (const AM_Port* port : engine.getConnectedControls(parameter.ParamID))
        controls.emplace_back(port->owner);
    for (AM_ViewControl* control : controls) {
        if (control)
            control->requestReveal();
    }
}

std::optional<AM_Menu::Menu> buildRemoveModulationMenu(AM_ViewControl& owner,
                                                       const std::vector<ModRouting>& routings,
                                                       RoutingEnd named,
                                                       const std::function<bool()>& showsMatrix) {
    if (routings.empty())
        return std::nullopt;
    AM_Locale& locale = owner.viewMan().prompts().getLocale();
    AM_Menu::Menu menu(&locale, locale.getString("remove modulation"));
    for (const ModRouting& routing : routings) {
        const auto remove = [slot = routing.slot, destination = routing.destination, showsMatrix] {
            slot.clearModulationRoute(destination);
            if (showsMatrix())
                revealControlsOfParameter(*slot.engine,
                                          *slot.getSlotParameter(SlotKind::dest, destination));
        };
        menu.addAction(describeRouting(routing, named), AM_Menu::verbatim,
                       whileAlive(owner, remove));
    }
    return menu;
}
