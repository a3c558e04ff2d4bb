/*
 * Shows a plain face and opens the appearance menu at the point of any press, whatever the
 * modifiers. The constructor sets up the two ports and then ties them to the "PCore" parameters
 * for file and scale.
 */
#include "AM_View/Controls/buttons/AM_View_GSwitch.h"

#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/panes/AM_AppearanceMenu.h"

namespace {

// In the order of the enum Port, whose numbers the constructor uses to connect them.
constexpr AM_PortDescriptor gSwitchPorts[] = {{"File", PortKind::text},
                                              {"Scale", PortKind::integer}};
constexpr std::string_view gSwitchColours[] = {"Background", "Border"};
constexpr std::string_view gSwitchGraphics[] = {"GSwitchBackground"};
constexpr int gSwitchSizes = 14;  // up to 180 %

}  // namespace

const AM_ControlType AM_View_GSwitch::type =
    AM_ControlType::of<AM_View_GSwitch>("GSwitch", {26, 12});

AM_View_GSwitch::AM_View_GSwitch(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = gSwitchPorts, .colours = gSwitchColours, .graphics = gSwitchGraphics});
    connectParameterPort(filePort, viewInterface().findParameterByName("PCore", "GFile"));
    connectParameterPort(scalePort, viewInterface().findParameterByName("PCore", "GScale"));
}

bool AM_View_GSwitch::mouseDown(vec2 point, unsigned) {
    // The limit on sizes is passed along here, so the menu's range is set by `gSwitchSizes`.
    showAppearanceMenu(viewMan(), point, {.fewestSkins = 1, .numSizes = gSwitchSizes});
    return false;
}

void AM_View_GSwitch::draw(AM_Context& context) {
    drawPlainFace(context, *this);
}
