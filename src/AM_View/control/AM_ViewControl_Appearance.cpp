// A control's slots for colours and graphics.
#include "AM_STD/AM_Trace.h"
#include "AM_View/control/ControlSlotIndex.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewSelection.h"

namespace {

// -1 when there is none.
int findSlotName(std::span<const std::string_view> names, std::string_view name) {
    // Names are compared exactly, and with a duplicate name the first slot wins.
    const auto found = std::ranges::find(names, name);
    return found == names.end() ? -1 : static_cast<int>(found - names.begin());
}

}  // namespace

std::string_view AM_ViewControl::getColourName(int slot) const {
    return slotOrNone(slots_.colours, slot);
}

AM_Colour* AM_ViewControl::getColour(int slot) const {
    return slotOrNone(colours_, slot);
}

std::string_view AM_ViewControl::getGraphicName(int slot) const {
    return slotOrNone(slots_.graphics, slot);
}

AM_Graphic* AM_ViewControl::getGraphic(int slot) const {
    return slotOrNone(graphics_, slot);
}

// The result tells the caller whether the context now holds this slot's colour. On false the
// context keeps the colour it had, so the caller must set another one before it paints.
bool AM_ViewControl::useColour(AM_Context& context, int slot) const {
    const AM_Colour* colour = getColour(slot);
    if (colour)
        context.setColourObject(colour);
    return colour != nullptr;
}

// Writes to this control alone, without looking at the selection or telling clones. setColour and
// setColourByName build on it for that reason. A bad slot is traced and changes nothing, and a
// null colour empties the slot.
void AM_ViewControl::storeColour(AM_Colour* colour, int slot) {
    AM_Colour** held = findSlot(colours_, slot);
    if (!held) {
        AM_STD::trace(
            "Error! Index out of bounds in AM_ViewControl::setColour(colour*, index). Call will be "
            "ignored. Still, please fix this!");
        return;
    }
    *held = colour;
    invalidate();
}

void AM_ViewControl::storeGraphic(AM_Graphic* graphic, int slot) {
    AM_Graphic** held = findSlot(graphics_, slot);
    if (!held) {
        AM_STD::trace("Error! %s has no graphic %d", getName(), slot);
        return;
    }
    *held = graphic;
    // The slot counts as a user of the new graphic. Null is a valid value that empties the slot,
    // so there is nothing to acquire then.
    if (graphic)
        graphic->acquire();
    invalidate();
}

// Outside edit mode the selection only follows the pointer, and means nothing to the slots.
AM_ViewControl* AM_ViewControl::getEditedSelection() const {
    // Null means that a change stays with this control. That is the case outside edit mode and
    // also when this control is not itself part of the selection.
    return isEditMode() && isSelected() ? viewMan_.selection().getFocusedControl() : nullptr;
}

void AM_ViewControl::setColour(AM_Colour* colour, int slot) {
    AM_ViewControl* selection = getEditedSelection();
    // An index means something only within one control, so the slot is turned into its name before
    // the change goes to the selection. The slot is checked first: a bad index has no name to pass
    // on and falls through to storeColour, which reports it.
    if (selection && hasSlot(colours_, slot)) {
        selection->setColourByName(colour, getColourName(slot));
        return;
    }
    storeColour(colour, slot);
    if (viewMan_.editing().isGeometryBroadcast())
        tellClones(AM_Message_MasterColour{slot, colour});
}

void AM_ViewControl::setGraphic(AM_Graphic* graphic, int slot) {
    AM_ViewControl* selection = getEditedSelection();
    if (selection && hasSlot(graphics_, slot)) {
        selection->setGraphicByName(graphic, getGraphicName(slot));
        return;
    }
    storeGraphic(graphic, slot);
    if (viewMan_.editing().isGeometryBroadcast())
        tellClones(AM_Message_MasterGraphic{slot, graphic});
}

void AM_ViewControl::setColourByName(AM_Colour* colour, std::string_view slotName) {
    // Selected controls may be of different types. One without a slot of this name is skipped, and
    // one that has it may keep it at another index, so the lookup is repeated for each control.
    for (AM_ViewControl* control : getSelectionFromHere()) {
        if (const int slot = findSlotName(control->slots_.colours, slotName); slot >= 0)
            control->storeColour(colour, slot);
    }
}

void AM_ViewControl::setGraphicByName(AM_Graphic* graphic, std::string_view slotName) {
    for (AM_ViewControl* control : getSelectionFromHere()) {
        const int slot = findSlotName(control->slots_.graphics, slotName);
        if (slot < 0)
            continue;
        control->storeGraphic(graphic, slot);
        // storeGraphic tells no clones, so it is done here. The message carries the index found in
        // this control, not the index that the caller of setGraphic started from.
        if (viewMan_.editing().isGeometryBroadcast())
            control->tellClones(AM_Message_MasterGraphic{slot, graphic});
    }
}

// Besides changing the slot, this makes the colour the editor's current one, so it suits a choice
// made by the user rather than a plain change from code.
void AM_ViewControl::applyColour(AM_Colour* colour, int slot) {
    setColour(colour, slot);
    addInspectorRiders();
    viewMan_.editing().setCurrentColour(colour);
}

// Slots are paired by name, so two controls of different types share what they have in common and
// the remaining slots keep their content. A matching slot that is empty in the other control
// empties this one too. Since the slots go through setColour and setGraphic, a selected control in
// edit mode passes them on to the selection, while the properties are written to this control
// alone.
void AM_ViewControl::copyAppearance(AM_ViewControl& other) {
    for (int slot = 0; slot < getNumColours(); ++slot) {
        if (const int same = findSlotName(other.slots_.colours, getColourName(slot)); same >= 0)
            setColour(other.getColour(same), slot);
    }
    for (int slot = 0; slot < getNumGraphics(); ++slot) {
        if (const int same = findSlotName(other.slots_.graphics, getGraphicName(slot)); same >= 0)
            setGraphic(other.getGraphic(same), slot);
    }
    copyProperties(other, &AM_SettingUse::inspected);
    invalidate();
}

void AM_ViewControl::copyProperties(AM_ViewControl& other, bool AM_SettingUse::*isMeant) {
    const AM_Properties sources = other.getPropertyDescriptions();
    for (const AM_View_Property& property : getPropertyDescriptions()) {
        const AM_View_Property* source = sources.find(property.name);
        // The flag is read from this control's own property, whatever the source says. The kinds
        // must agree because text and numbers travel through different accessors below.
        if (!(property.use.*isMeant) || !source || source->kind != property.kind)
            continue;
        if (property.kind == AM_View_Property::Kind::text)
            property.fromText(source->toText());
        else
            property.setNumber(source->getNumber());
        // The setters above write the value, and this call lets the control react to it. It comes
        // after the write so that the control sees the new value.
        propertyChanged(property.name);
    }
}
