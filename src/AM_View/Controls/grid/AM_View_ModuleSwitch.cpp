/*
 * Keeps two flags, one for the module's own switch and one for the bypass, and paints the On
 * graphic while the first is set and the second is not. Values arrive through setParameterValue as
 * numbers or as a whole grid structure; a click sends new port values and leaves the flags to that
 * path.
 */
#include "AM_View/Controls/grid/AM_View_ModuleSwitch.h"

#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/grid/AM_GridRouting.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortDescriptor switchPorts[] = {{"Switch", PortKind::structure | PortKind::integer},
                                             {"Bypass", PortKind::integer}};
constexpr std::string_view switchGraphics[] = {"Off", "On"};
constexpr std::size_t longestModuleName = 8;

}  // namespace

const AM_ControlType AM_View_ModuleSwitch::type =
    AM_ControlType::of<AM_View_ModuleSwitch>("ModuleSwitch", {24, 24});

AM_View_ModuleSwitch::AM_View_ModuleSwitch(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = switchPorts, .graphics = switchGraphics});
    // clicksThrough_ has no initialiser in the class, so it relies on this reset for its first
    // value, false.
    AM_View_ModuleSwitch::getPropertyDescriptions().reset();
}

void AM_View_ModuleSwitch::setParameterValue(int port, const AM_PortValue& value) {
    if (port == bypassPort) {
        isBypassed_ = value.number() != 0.0f;
    } else if (value.isNumber()) {
        isSwitchedOn_ = value.number() != 0.0f;
    } else if (auto structure = AM_Grid::readStructure(value)) {
        // A module without a cell in the grid counts as off; a value that can't be read as a
        // structure leaves the flag as it was.
        const GridCell* cell = structure->findCell(moduleName_);
        isSwitchedOn_ = cell && AM_Grid::isActive(*cell);
    }
    AM_ViewControl::setParameterValue(port, value);
}

AM_ViewControl* AM_View_ModuleSwitch::getControlInPoint(vec2 point) {
    // In edit mode a selected switch can still be hit, even if it lets clicks through.
    const bool isChosen = isEditMode() && isSelected();
    return clicksThrough_ && !isChosen ? nullptr : AM_ViewControl::getControlInPoint(point);
}

// What looks off is switched on, whichever of the two has kept it off.
bool AM_View_ModuleSwitch::mouseDown(vec2, unsigned modifiers) {
    // Worked out before anything is sent, since isOn() reads the flags that the sent values may
    // change.
    const bool turnsOn = !isOn();
    if (!getParamInfo(switchPort) || modifiers & AM_Modifier::secondary)
        return false;
    // If the switch is on but bypassed, the bypass gets 0 and the switch gets 1 once more.
    if (turnsOn && isBypassed_)
        sendParameterValue(bypassPort, 0.0f);
    const AM_PortValue value = getParameterValuePointer(switchPort);
    if (value.isNumber()) {
        sendParameterValue(switchPort, turnsOn ? 1.0f : 0.0f);
    } else if (auto structure = AM_Grid::readStructure(value)) {
        if (GridCell* cell = structure->findCell(moduleName_)) {
            // The port carries the whole grid, so the structure goes back with this one cell
            // changed.
            cell->setActive(turnsOn);
            sendParameterValue(switchPort, AM_PortValue::record(*structure));
        }
    }
    return false;
}

void AM_View_ModuleSwitch::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

void AM_View_ModuleSwitch::draw(AM_Context& context) {
    drawGraphicSlot(context, getGraphic(isOn() ? onGraphic : offGraphic), getBounds());
}

AM_Properties AM_View_ModuleSwitch::getPropertyDescriptions() {
    return {
        {"module", moduleName_, longestModuleName},
        {"clickThrough", clicksThrough_, false},
        {"help", help_.text, AM_HoverHelp::longestText},
    };
}

void AM_View_ModuleSwitch::propertyChanged(std::string_view name) {
    // The flag was worked out for the former module name, so the current value is read again.
    if (name == "module" && getParamInfo(switchPort))
        setParameterValue(switchPort, getParameterValuePointer(switchPort));
}
