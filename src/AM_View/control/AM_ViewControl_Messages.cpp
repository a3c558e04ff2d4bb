// What every control does with the messages of its editor.
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewMenus.h"
#include "AM_View/dialogs/AM_MenuTable.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/ScopedFlag.h"

#include <ostream>

void AM_ViewControl::receiveMessage(AM_Object* sender, uint32_t message, uint32_t value,
                                    void* data) {
    const int index = static_cast<int>(value);
    const bool isSaved = isEditMode() && !isDisposed() && data;
    switch (message) {
        case AM_Message_IntroduceSelected:
            if (sender && isSelected())
                sender->receiveMessage(this, value, message, data);
            break;
        case AM_Message_RemoveDisposed:
            if (isDisposed())
                sendMessage(0, AM_Message_ControlDeleted, 0, nullptr);
            break;
        case AM_Message_ControlDeleted:
            if (auto* deleted = dynamic_cast<AM_ViewControl*>(sender))
                forget(*deleted);
            break;
        case AM_Message_OutputRecord:
            if (isSaved)
                outputControl(*messageData<std::ostream>(data));
            break;
        case AM_Message_OutputProperties:
            if (isSaved)
                outputProperties(*messageData<std::ostream>(data));
            break;
        case AM_Message_MasterResized:
        case AM_Message_MasterGraphic:
        case AM_Message_MasterColour:
            if (sender && sender == prototype_.get())
                followPrototype(message, index, data);
            break;
        case AM_Message_CollectLayeredPanes:
        case AM_Message_CollectControlsOfType:
        case AM_Message_CollectPanes:
        case AM_Message_CollectColours:
        case AM_Message_CollectPortProviders:
            if (!isDisposed())
                offerInMenu(sender, message, value, data);
            break;
        case AM_Message_PortValueChanged:
            for (int listener = 0; listener < getNumListeners(); ++listener) {
                const AM_Port* port = getListenedPort(listener);
                if (port && port->owner == sender && port->number == index && data)
                    listenerValueChanged(listener, *messageData<const AM_PortValue>(data));
            }
            break;
        case AM_Message_GraphicChanged:
            if (data && std::ranges::count(graphics_, messageData<AM_Graphic>(data)) > 0)
                invalidate();
            break;
        case AM_Message_ColourChanged:
            if (data && std::ranges::count(colours_, messageData<AM_Colour>(data)) > 0)
                invalidate();
            break;
        case AM_Message_InstanceSwitched:
            if (data)
                switchInstance(index, *messageData<const int>(data));
            break;
        case AM_Message_ViewInitialized:
            reloadPreferences();
            break;
        case AM_Message_SizeChanged:
            boundsChanged();
            break;
        case AM_Message_RevealControl:
            ensureVisible();
            break;
        case AM_Message_CountMemory:
            if (data)
                *messageData<int>(data) += static_cast<int>(getType().objectSize);
            break;
        case AM_Message_ColourPicked:
            setColour(messageData<AM_Colour>(data), index);
            addInspectorRiders();
            break;
        default:
            AM_GuiObject::receiveMessage(sender, message, value, data);
    }
}

void AM_ViewControl::forget(AM_ViewControl& deleted) {
    if (prototype_ == &deleted)
        prototype_ = deleted.getPrototype();
    for (int listener = 0; listener < getNumListeners(); ++listener) {
        const AM_Port* port = getListenedPort(listener);
        if (port && port->owner == &deleted)
            setListener(listener, nullptr);
    }
}

// ---- Clones ----

void AM_ViewControl::tellClones(uint32_t message, int slot, void* data) {
    const ScopedFlag telling(isTellingClones_, true);
    sendMessage(AM_TYPE_ViewControl, message, static_cast<uint32_t>(slot), data);
}

void AM_ViewControl::followPrototype(uint32_t message, int slot, void* data) {
    if (isTellingClones_)  // a skin may name prototypes in a circle
        return;
    if (message == AM_Message_MasterGraphic)
        setGraphic(messageData<AM_Graphic>(data), slot);
    else if (message == AM_Message_MasterColour)
        setColour(messageData<AM_Colour>(data), slot);
    else if (data && !isSelected())
        growBy(*messageData<const AM_Growth>(data));
}

// ---- Entries for the menu that the manager is building ----

void AM_ViewControl::offerInMenu(AM_Object* sender, uint32_t message, uint32_t value, void* data) {
    const auto offerSelf = [&](uint32_t command, const AM_ViewControl* ticked) {
        const AM_Menu::Flags flags = ticked == this ? AM_Menu::checkMark(true) : 0;
        viewMan_.menus().addMenuItem(static_cast<int>(value), command, getName(), flags, this);
    };

    if (message == AM_Message_CollectPanes || message == AM_Message_CollectLayeredPanes) {
        if (isPane_ && (message == AM_Message_CollectPanes || numLayers_ > 1))
            offerSelf(ControlCommand::attachPane, messageData<AM_ViewControl>(data));
    } else if (!data) {
        return;
    } else if (message == AM_Message_CollectControlsOfType) {
        const auto& offer = *messageData<const AM_ControlOffer>(data);
        if (offer.typeName == getTypeName())
            offerSelf(offer.command, offer.ticked);
    } else if (auto* colour = dynamic_cast<AM_Colour*>(sender)) {
        offerColour(*colour, *messageData<const AM_ColourOffer>(data));
    } else if (auto* asker = dynamic_cast<AM_ViewControl*>(sender)) {
        offerPorts(*asker, static_cast<int>(value), *messageData<const int>(data));
    }
}

void AM_ViewControl::offerColour(AM_Colour& colour, const AM_ColourOffer& offer) {
    int menu = offer.menu;
    if (!colour.isShown())
        menu += 1;
    else if (colour.getName() == std::string_view("default"))
        menu += 2;
    const uint32_t id =
        AM_Menu::makeId(ControlCommand::setColour, static_cast<uint32_t>(offer.slot));
    viewMan_.menus().addMenuItem(menu, id, colour.getName(),
                                 AM_Menu::checkMark(getColour(offer.slot) == &colour), &colour);
}

// Only controls whose names begin with "_" offer their ports.
void AM_ViewControl::offerPorts(AM_ViewControl& asker, int listener, int menu) {
    const AM_PortDescriptor* wanted = asker.getListenerDescriptor(listener);
    if (!wanted || getName()[0] != '_')
        return;
    const uint32_t id =
        AM_Menu::makeId(ControlCommand::setListener, static_cast<uint32_t>(listener));
    std::optional<int> subMenu;
    for (AM_Port& port : ports_) {
        if ((port.descriptor->kinds & wanted->kinds) == 0)
            continue;
        if (!subMenu)
            subMenu = viewMan_.menus().addSubMenu(menu, getName());
        viewMan_.menus().addMenuItem(*subMenu, id, port.descriptor->name, 0, &port);
    }
}
