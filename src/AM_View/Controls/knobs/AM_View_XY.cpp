/*
 * Turns the pointer's place on the pad into two parameter values, and the two values back into the
 * place of the puck. The positions x_ and y_ are the shared state: incoming values reach them
 * through setParameterValue, mouse moves send through them, and draw reads their shares. The
 * vertical axis is turned round in both directions, so that the top is the maximum. A secondary
 * press opens a menu instead, whose wizard entries hand the pad's number to AM_XYWizard.
 */
#include "AM_View/Controls/knobs/AM_View_XY.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/knobs/AM_XYWizard.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace {

// Ports, colours and graphics are each found by their place in these tables, so their order has to
// match the enums of the class.
constexpr AM_PortDescriptor padPorts[] = {{"X Value", PortKind::continuous | PortKind::meta},
                                          {"Y Value", PortKind::continuous | PortKind::meta}};
constexpr std::string_view padColours[] = {"Background", "Border", "Value"};
constexpr std::string_view padGraphics[] = {"XYBackground", "XYPuck"};

// Without a graphic the puck is a square, which the pointer holds at this place.
constexpr vec2 plainPuckSize{7.0f, 7.0f};
constexpr vec2 plainPuckGrip{3.0f, 3.0f};
constexpr float padLineWidth = 0.8f;

}  // namespace

const AM_ControlType AM_View_XY::type = AM_ControlType::of<AM_View_XY>("XY", {167, 167});

AM_View_XY::AM_View_XY(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = padPorts, .colours = padColours, .graphics = padGraphics});
}

void AM_View_XY::setParameterValue(int port, const AM_PortValue& value) {
    x_.follow(port, value);
    y_.follow(port, value);
    AM_ViewControl::setParameterValue(port, value);
}

AM_ViewControl& AM_View_XY::addSubControl(std::unique_ptr<AM_ViewControl> child, uint32_t layerMask,
                                          bool) {
    return AM_ViewControl::addSubControl(std::move(child), layerMask, true);
}

// ---- The mouse ----

bool AM_View_XY::mouseDown(vec2 point, unsigned modifiers) {
    // A plain press moves the puck to the pointer at once, without waiting for a drag.
    if (!(modifiers & AM_Modifier::secondary)) {
        mouseDrag(point);
        return true;
    }
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    buildMidiLearnActions(menu);
    addWizardMenuItems(menu);
    showContextMenuAt(point, modifiers, std::move(menu));
    return false;  // or its release would move the puck
}

void AM_View_XY::mouseDrag(vec2 point) {
    // The puck's own size is taken off the way, so its edges stay inside the pad at both ends. On
    // a pad 167 wide the way is 160, and a pointer 83 pixels from the left gives (83 - 3) / 160,
    // half the X range.
    const vec2 distance = point - getBounds().position() - plainPuckGrip;
    const vec2 way = getBounds().size() - plainPuckSize;
    x_.sendIfChanged(x_.range().at(safeDivide(distance.x, way.x)));
    y_.sendIfChanged(y_.range().at(1.0f - safeDivide(distance.y, way.y)));
}

void AM_View_XY::mouseDoubleClick(vec2, unsigned) {
    // Has to come before the defaults are sent, while both ports still have the values to return
    // to.
    pushUndoOfAllPorts(*this);
    x_.sendDefault();
    y_.sendDefault();
}

// ---- The picture ----

AM_Rect AM_View_XY::placePuck(vec2 size) const {
    // The reverse of mouseDrag: a share of 0.5 puts a puck of 7 pixels at 80 on a pad of 167.
    const AM_Rect& bounds = getBounds();
    const vec2 way = bounds.size() - size;
    return {bounds.x + way.x * x_.share(), bounds.y + way.y * (1.0f - y_.share()), size.x, size.y};
}

void AM_View_XY::draw(AM_Context& context) {
    // Painted from back to front: a background graphic covers the fill and the frame, and the puck
    // lies on top.
    fillWithColour(context, getColour(backgroundColour), getBounds());
    frameWithColour(context, getColour(borderColour), getBounds().inset(0.5f), padLineWidth);
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    if (AM_Graphic* puck = getGraphic(puckGraphic))
        puck->drawScaled(context, placePuck({puck->getWidth(), puck->getHeight()}));
    else
        frameWithColour(context, getColour(valueColour), placePuck(plainPuckSize).inset(0.5f),
                        padLineWidth);
}

// ---- The wizard ----

bool AM_View_XY::hasWizard() const {
    return viewInterface().getPluginInfo().productName == AM_XYWizard::productName;
}

void AM_View_XY::addWizardMenuItems(AM_Menu::Menu& menu) {
    if (!hasWizard())
        return;
    menu.addSeparator();
    // The entry keeps the number of its group, which runWizard checks and looks up again.
    for (int number = 0; const AM_XYWizard::Group& group : AM_XYWizard::getGroups()) {
        menu.addAction(group.shortLabel, AM_Menu::verbatim,
                       whileAlive(*this, [this, number] { runWizard(number); }));
        ++number;
    }
}

void AM_View_XY::runWizard(int group) {
    const std::span<const AM_XYWizard::Group> groups = AM_XYWizard::getGroups();
    if (!hasWizard() || group < 0 || group >= std::ssize(groups)) {
        AM_STD::trace("NO WIZARD SELECTED\n");
        return;
    }
    // Stays -1 when the X axis is unbound or its name has another form, and the wizard then
    // assigns nothing. A short name of X_3 gives pad 3.
    int32_t padNumber = -1;
    if (x_.parameter())
        AM_STD::SScanf(x_.parameter()->shortName, "X_%d", &padNumber);
    AM_XYWizard(viewMan(), padNumber).run(groups[static_cast<std::size_t>(group)]);
}
