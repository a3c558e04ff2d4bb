// What every control does with the messages of its editor.
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/dialogs/AM_MenuTable.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/ScopedFlag.h"

#include <ostream>

// Sorts an incoming message by its type, and the first branch that matches handles it, while
// unknown types go on to AM_GuiObject. A change to a prototype travels from tellClones to the
// other controls, where those whose prototype_ is the sender take it over in followPrototype.
// Requests from a menu under construction go to offerInMenu, which adds fitting entries through
// the view manager's menus. When a control is deleted, forget removes the pointers to it from
// prototype_ and the listener slots, so it must run while the deleted control can still be read.
void AM_ViewControl::receiveMessage(AM_Object* sender, AM_Message message) {
    // A disposed control still receives messages, but it must not get into the script that is
    // written out.
    const bool isSaved = isEditMode() && !isDisposed();
    if (const auto* request = message.as<AM_Message_IntroduceSelected>()) {
        if (sender && isSelected())
            sender->receiveMessage(this, request->answer);
    } else if (message.is<AM_Message_RemoveDisposed>()) {
        if (isDisposed())
            sendMessage(0, AM_Message_ControlDeleted{});
    } else if (message.is<AM_Message_ControlDeleted>()) {
        if (auto* deleted = dynamic_cast<AM_ViewControl*>(sender))
            forget(*deleted);
    } else if (const auto* record = message.as<AM_Message_OutputRecord>()) {
        if (isSaved)
            outputControl(record->script);
    } else if (const auto* properties = message.as<AM_Message_OutputProperties>()) {
        if (isSaved)
            outputProperties(properties->script);
    } else if (message.is<AM_Message_MasterResized, AM_Message_MasterGraphic,
                          AM_Message_MasterColour>()) {
        // The test for a sender matters: without it, a null sender would equal the empty
        // prototype_ of a control that has none.
        if (sender && sender == prototype_.get())
            followPrototype(message);
    } else if (message.is<AM_Message_CollectLayeredPanes, AM_Message_CollectControlsOfType,
                          AM_Message_CollectPanes, AM_Message_CollectColours,
                          AM_Message_CollectPortProviders>()) {
        if (!isDisposed())
            offerInMenu(sender, message);
    } else if (const auto* source = message.as<AM_Message_PortValueChanged>()) {
        // The loop goes on after a match, because several listeners of one control may be set to
        // the same port. Owner and number are both compared, as an owner can have several ports.
        for (int listener = 0; listener < getNumListeners(); ++listener) {
            const AM_Port* port = getListenedPort(listener);
            if (port && port->owner == sender && port->number == source->port)
                listenerValueChanged(listener, source->value);
        }
    } else if (const auto* picture = message.as<AM_Message_GraphicChanged>()) {
        if (std::ranges::count(graphics_, &picture->graphic) > 0)
            invalidate();
    } else if (const auto* paint = message.as<AM_Message_ColourChanged>()) {
        if (std::ranges::count(colours_, &paint->colour) > 0)
            invalidate();
    } else if (const auto* instance = message.as<AM_Message_InstanceSwitched>()) {
        switchInstance(instance->firstParameter, instance->offset);
    } else if (message.is<AM_Message_ViewInitialized>()) {
        reloadPreferences();
    } else if (message.is<AM_Message_SizeChanged>()) {
        boundsChanged();
    } else if (message.is<AM_Message_RevealControl>()) {
        ensureVisible();
    } else if (const auto* memory = message.as<AM_Message_CountMemory>()) {
        memory->bytes += static_cast<int>(getType().objectSize);
    } else if (const auto* picked = message.as<AM_Message_ColourPicked>()) {
        setColour(picked->colour, picked->slot);
        addInspectorRiders();
    } else {
        AM_GuiObject::receiveMessage(sender, message);
    }
}

void AM_ViewControl::forget(AM_ViewControl& deleted) {
    // The clone moves up to the prototype of its prototype: if C follows B and B follows A, C
    // follows A once B is gone.
    if (prototype_ == &deleted)
        prototype_ = deleted.getPrototype();
    for (int listener = 0; listener < getNumListeners(); ++listener) {
        const AM_Port* port = getListenedPort(listener);
        if (port && port->owner == &deleted)
            setListener(listener, nullptr);
    }
}

// ---- Clones ----

void AM_ViewControl::tellClones(AM_Message message) {
    // The flag stays up while the message is out, so that followPrototype ignores a change that
    // comes back to this control.
    const ScopedFlag telling(isTellingClones_, true);
    sendMessage(AM_TYPE_ViewControl, message);
}

void AM_ViewControl::followPrototype(AM_Message message) {
    if (isTellingClones_)  // a skin may name prototypes in a circle
        return;
    // A resize hands on the growth and not the size, so a clone keeps its difference from the
    // master. A selected clone is left out of it.
    if (const auto* picture = message.as<AM_Message_MasterGraphic>())
        setGraphic(picture->graphic, picture->slot);
    else if (const auto* paint = message.as<AM_Message_MasterColour>())
        setColour(paint->colour, paint->slot);
    else if (const auto* size = message.as<AM_Message_MasterResized>(); size && !isSelected())
        growBy(size->growth);
}

// ---- Entries for the menu that the manager is building ----

void AM_ViewControl::offerInMenu(AM_Object* sender, AM_Message message) {
    const auto offerSelf = [&](int menu, uint32_t command, const AM_ViewControl* ticked) {
        // The entry is ticked when this control is the one that the request names as current.
        const AM_Menu::Flags flags = ticked == this ? AM_Menu::checkMark(true) : 0;
        viewMan_.menus().addMenuItem(menu, command, getName(), flags, this);
    };

    if (const auto* panes = message.as<AM_Message_CollectPanes>()) {
        if (isPane_)
            offerSelf(panes->menu, ControlCommand::attachPane, panes->ticked);
    } else if (const auto* layered = message.as<AM_Message_CollectLayeredPanes>()) {
        if (isPane_ && numLayers_ > 1)
            offerSelf(layered->menu, ControlCommand::attachPane, layered->ticked);
    } else if (const auto* controls = message.as<AM_Message_CollectControlsOfType>()) {
        if (controls->typeName == getTypeName())
            offerSelf(controls->menu, controls->command, controls->ticked);
    } else if (const auto* colours = message.as<AM_Message_CollectColours>()) {
        // Here the sender is the colour to be offered, and this control only supplies the current
        // choice for the tick.
        if (auto* colour = dynamic_cast<AM_Colour*>(sender))
            offerColour(*colour, colours->menu, colours->slot);
    } else if (const auto* ports = message.as<AM_Message_CollectPortProviders>()) {
        if (auto* asker = dynamic_cast<AM_ViewControl*>(sender))
            offerPorts(*asker, ports->listener, ports->menu);
    }
}

void AM_ViewControl::offerColour(AM_Colour& colour, int menu, int slot) {
    // The request names the first of three menus in a row. With menu 10, a shown colour goes to
    // 10, a hidden one to 11 and the shown "default" to 12. Being hidden is tested first, so a
    // hidden "default" lands in 11.
    if (!colour.isShown())
        menu += 1;
    else if (colour.getName() == std::string_view("default"))
        menu += 2;
    const uint32_t id = AM_Menu::makeId(ControlCommand::setColour, static_cast<uint32_t>(slot));
    viewMan_.menus().addMenuItem(menu, id, colour.getName(),
                                 AM_Menu::checkMark(getColour(slot) == &colour), &colour);
}

// Only controls whose names begin with "_" offer their ports.
void AM_ViewControl::offerPorts(AM_ViewControl& asker, int listener, int menu) {
    const AM_PortDescriptor* wanted = asker.getListenerDescriptor(listener);
    if (!wanted || getName()[0] != '_')
        return;
    // The id holds the asker's listener and is the same for every port offered here; the port
    // itself goes along as the entry's last argument.
    const uint32_t id =
        AM_Menu::makeId(ControlCommand::setListener, static_cast<uint32_t>(listener));
    // The submenu is made at the first port that fits, so a control without one leaves no empty
    // submenu behind.
    std::optional<int> subMenu;
    for (AM_Port& port : ports_) {
        // Kinds are bit masks, and one bit in common is enough.
        if ((port.descriptor->kinds & wanted->kinds) == 0)
            continue;
        if (!subMenu)
            subMenu = viewMan_.menus().addSubMenu(menu, getName());
        viewMan_.menus().addMenuItem(*subMenu, id, port.descriptor->name, 0, &port);
    }
}
