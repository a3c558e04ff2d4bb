// The grid's properties, and how scripts and the GUI editor link it to its clients.
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/containers/AM_View_StackedRack.h"
#include "AM_View/Controls/grid/AM_View_Grid.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewMenus.h"
#include "AM_View/core/AM_ViewTree.h"
#include "AM_View/dialogs/AM_MenuTable.h"
#include "AM_View/drawing/AM_Context.h"

namespace {

constexpr std::string_view gridAlignNames[] = {"left", "center", "right"};
constexpr uint32_t attachModulationRack = 28;  // a command of the GUI editor's menu

}  // namespace

struct AM_View_Grid::ClientRecord {
    Client client;
    std::string_view name;
    std::string_view wording;  // in the trace
};

std::span<const AM_View_Grid::ClientRecord> AM_View_Grid::clientRecords() {
    static constexpr ClientRecord records[] = {
        {Client::rack, "clientRack", "clientrack"},
        {Client::pane, "clientPane", "clientpane"},
        {Client::modRack, "clientModRack", "client modulation rack"},
        {Client::moduleSelector, "clientModuleSelector", "module selector"},
        {Client::groups, "clientGroups", "groups"},
    };
    return records;
}

// Skins spell the first measure so, and have the pin's two the other way round.
AM_Properties AM_View_Grid::gridProperties() {
    return {
        {"Multiselection", allowsMultiselection_, false},
        {"ModuleWitdh", measures_.box.x, 0, 999, -1, 1},
        {"ModuleHeight", measures_.box.y, 0, 1000, -1, 1},
        {"PinHeight", measures_.pin.x, 0, 999, 0, 1},
        {"PinWidth", measures_.pin.y, 0, 1000, 0, 1},
        {"PinDistance", measures_.pinDistance, 0, 999, 0, 1},
        {"DistanceH", measures_.gap.x, 0, 1000, 8, 1},
        {"DistanceV", measures_.gap.y, 0, 999, 6, 1},
        {"MarginH", measures_.margin.x, 0, 1000, 0, 1},
        {"MarginV", measures_.margin.y, 0, 999, 0, 1},
        {"TextFontSize", textFontSize_, 0, 1000, 0, 1},
        {"TextAlign", textAlignment_, gridAlignNames, AM_TextAlignment::centre},
        {"NumberWidth", numberWidth_, 0, 1000, 0, 1},
        {"NumberFontSize", numberFontSize_, 0, 999, 0, 1},
        {"Is Effect", isEffect_, false},
        {"Target Frame Size", targetFrameSize_, 0, 10, 1, 0.1f},
    };
}

AM_Properties AM_View_Grid::getPropertyDescriptions() {
    return AM_FontControl::getPropertyDescriptions() + gridProperties();
}

AM_ViewControl* AM_View_Grid::getClient(Client client) const {
    switch (client) {
        case Client::rack:
            return rack_ ? static_cast<AM_ViewControl*>(rack_.get()) : stackedRack_.get();
        case Client::pane:
            return pane_;
        case Client::modRack:
            return modRack_;
        case Client::moduleSelector:
            return moduleSelector_;
        case Client::groups:
            return groups_;
    }
    return nullptr;
}

// A control of the wrong class empties the link. A grid may have a rack and a stacked rack.
void AM_View_Grid::linkClient(Client client, AM_ViewControl* control) {
    auto* const stackedRack = dynamic_cast<AM_View_StackedRack*>(control);
    switch (client) {
        case Client::rack:
            rack_ = dynamic_cast<AM_View_Rack*>(control);
            if (!rack_)
                stackedRack_ = stackedRack;
            break;
        case Client::pane:
            pane_ = control;
            break;
        case Client::modRack:
            modRack_ = stackedRack;
            break;
        case Client::moduleSelector:
            if ((moduleSelector_ = dynamic_cast<AM_View_ModuleSelector*>(control)))
                moduleSelector_->delegate = this;
            break;
        case Client::groups:
            if ((groups_ = dynamic_cast<AM_View_Groups::Control*>(control)))
                groups_->delegate = this;
            break;
    }
    tellClients();
}

void AM_View_Grid::setProperty(std::string_view name, int id, std::string_view value) {
    const auto record = std::ranges::find(clientRecords(), name, &ClientRecord::name);
    if (record == clientRecords().end())
        return AM_FontControl::setProperty(name, id, value);
    linkClient(record->client, viewMan().tree().findControl(value));
    if (!getClient(record->client))
        AM_STD::trace("WOOOPS... %s wants %s %s, but it doesn't exist...\n", getName(),
                      record->wording, value);
}

void AM_View_Grid::outputProperties(std::ostream& script) {
    AM_FontControl::outputProperties(script);
    if (rack_ && stackedRack_)
        writeProperty(script, clientRecords().front().name, 1, stackedRack_->getName());
    for (const ClientRecord& record : clientRecords()) {
        if (const AM_ViewControl* client = getClient(record.client))
            writeProperty(script, record.name, 1, client->getName());
    }
}

void AM_View_Grid::buildEditMenu() {
    const auto addSubMenu = [this](std::string_view title) {
        return viewMan().menus().addSubMenu(AM_Menu::rootMenu, title);
    };
    const auto offerType = [&](std::string_view title, std::string_view typeName,
                               const AM_ViewControl* linked,
                               uint32_t command = ControlCommand::attachPane) {
        sendMessage(AM_TYPE_ViewControl,
                    AM_Message_CollectControlsOfType{addSubMenu(title), typeName, linked, command});
    };
    AM_ViewControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    offerType("Attach Rack", AM_View_Rack::type.name, rack_);
    offerType("Attach StackedRack", AM_View_StackedRack::type.name, stackedRack_);
    sendMessage(AM_TYPE_ViewControl,
                AM_Message_CollectLayeredPanes{addSubMenu("Attach Pane"), pane_.get()});
    offerType("Attach Modulation StackedRack", AM_View_StackedRack::type.name, modRack_,
              attachModulationRack);
    offerType("Attach Module Selector", AM_View_ModuleSelector::type.name, moduleSelector_);
    offerType("Attach Groups View", AM_View_Groups::Control::type.name, groups_);
}

bool AM_View_Grid::executeMenuCommand(const AM_MenuChoice& choice) {
    const uint32_t command = choice.entry.command();
    AM_ViewControl* control = choice.entry.pointer<AM_ViewControl>();
    if (choice.context != editMenuContext || !control ||
        (command != ControlCommand::attachPane && command != attachModulationRack))
        return AM_FontControl::executeMenuCommand(choice);

    const AM_ControlType* const chosen = &control->getType();
    if (command == attachModulationRack) {
        linkClient(Client::modRack, control);
    } else if (chosen == &AM_View_Rack::type || chosen == &AM_View_StackedRack::type) {
        stackedRack_.reset();
        linkClient(Client::rack, control);
    } else if (chosen == &AM_View_ModuleSelector::type) {
        linkClient(Client::moduleSelector, control);
    } else {
        linkClient(chosen == &AM_View_Groups::Control::type ? Client::groups : Client::pane,
                   control);
    }
    return true;
}
