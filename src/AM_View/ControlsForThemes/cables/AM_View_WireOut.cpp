/*
 * Turns a mouse drag from a source's plug into edits of the destination plugs' parameters. The
 * press settles in movesAll_ whether one new cable or all present ones are drawn, and drag and
 * release go by that flag. Until the release there is only a preview, shown through the base
 * class; the edit is made by an AM_WireEdit that lives for the release alone. When this plug moves
 * or gets hidden, it has the destinations bring their own cables up to date.
 */
#include "AM_View/ControlsForThemes/cables/AM_View_WireOut.h"

#include "AM_View/ControlsForThemes/cables/AM_View_WireIn.h"
#include "AM_View/ControlsForThemes/cables/AM_WireEdit.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"

namespace {

// "Wire" must stay last, because wireColourSlot() takes the last colour for the cable.
constexpr std::string_view wireOutColours[] = {"Ring", "Inner", "Wire"};

}  // namespace

const AM_ControlType AM_View_WireOut::type =
    AM_ControlType::of<AM_View_WireOut>("Wire Out", plugSize);

AM_View_WireOut::AM_View_WireOut(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_WirePlug(viewMan, bounds, type) {
    setupPortsAndResources({.colours = wireOutColours, .graphics = plugGraphics});
}

// ---- The mouse ----

bool AM_View_WireOut::mouseDown(vec2 point, unsigned modifiers) {
    movesAll_ = (modifiers & AM_Modifier::secondary) != 0;
    // A bundle keeps the plug's present colour; only a new cable takes the next one.
    if (!movesAll_)
        setColourIndex(takeNextColourIndex());
    // This must come before mouseDrag(), since makeCable() copies the style into the cable.
    readStylePreferences();
    mouseDrag(point);
    return true;
}

void AM_View_WireOut::mouseDrag(vec2 point) {
    Cable cable = makeCable(getCentre(), point);
    cable.isBundle = movesAll_;
    showCable(cable);
}

void AM_View_WireOut::mouseUp(vec2 point) {
    // The preview goes first, wherever the mouse is released.
    showCable(std::nullopt);
    // With no control there, both casts below give null: a bundle is then unplugged, while a new
    // cable just vanishes.
    AM_ViewControl* target = viewMan().tree().findControlAt(point);
    if (movesAll_) {
        moveCablesTo(dynamic_cast<AM_View_WireOut*>(target));
    } else if (auto* destination = dynamic_cast<AM_View_WireIn*>(target)) {
        // The edit ends with this block, after recolour(), so the stored colours include the new
        // one.
        AM_WireEdit edit(*this);
        edit.connect(*destination, getName());
        edit.recolour(*destination, getColourIndex());
    }
}

// The cables that are chained to the others follow those.
void AM_View_WireOut::moveCablesTo(const AM_View_WireOut* source) {
    if (source == this)
        return;
    AM_WireEdit edit(*this);
    for (AM_View_WireIn* plug : edit.getPlugs()) {
        // Connecting a chained plug here would clear its proxy and so break the chain; connect()
        // brings it along with the plug that it follows.
        if (plug->getSource() != this || plug->getProxy())
            continue;
        if (source)
            edit.connect(*plug, source->getName());
        else
            edit.unplug(*plug);
    }
}

// ---- Its cables ----

void AM_View_WireOut::updateCables() {
    // The loop runs over a copy, because a plug that changes its cable in showCable() calls
    // setOverlay() and may alter the list.
    for (AM_ViewControl* overlay : std::vector(viewMan().painter().getOverlays().begin(),
                                               viewMan().painter().getOverlays().end())) {
        if (auto* plug = dynamic_cast<AM_View_WireIn*>(overlay))
            plug->updateWire();
    }
}

void AM_View_WireOut::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    const bool wasVisible = isVisible();
    AM_View_WirePlug::setVisibleForLayer(visible, layers, asked);
    // Showing needs no such call: a destination without a visible cable is no overlay, so
    // updateCables() wouldn't reach it.
    if (wasVisible && !isVisible())
        updateCables();
}

// ---- The GUI editor ----

// A clone in a rack stands for the module that it was given.
void AM_View_WireOut::reassignPort(int moduleId) {
    AM_View_WirePlug::reassignPort(moduleId);
    const ModuleInfo* module = viewInterface().getModuleInfo(moduleId);
    if (!getPrototype() || !module)
        return;
    const std::string_view model = getPrototype()->getName();
    // The minimum keeps substr() from throwing when the prototype's name is shorter than the
    // prefix.
    const std::size_t prefixLength = std::min(model.size(), sourcePrefix.size());
    // For a prototype "Wire@Osc", a module with the long name "VCO 2" gives "Wire@VCO 2"; one with
    // an empty long name gives "Wire@Osc" again.
    const std::string source(module->longName[0] != '\0' ? module->longName
                                                         : model.substr(prefixLength));
    setName(std::string(model.substr(0, prefixLength)) + source);
    setLabelText(source);
}

void AM_View_WireOut::buildEditMenu() {
    AM_View_WirePlug::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    const AM_View_WireIn* model = AM_View_WireIn::getLastSourceMenuPlug();
    if (!model || &model->viewMan() != &viewMan() || model->getValueNameList(0))
        return;
    // The action captures the source by copy, so it doesn't need the list after the loop.
    for (const std::string& source : model->listSourcesWithoutPlug())
        addMenuAction(*this, source, [this, source] { setName(nameOfSourcePlug(source)); });
}
