// The grid's properties, and how scripts and the GUI editor link it to its clients.
#include "AM_View/Controls/containers/AM_View_StackedRack.h"
#include "AM_View/Controls/grid/AM_View_Grid.h"
#include "AM_View/dialogs/AM_MenuTable.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"

namespace {

constexpr std::string_view gridAlignNames[] = {"left", "center", "right"};
constexpr std::string_view rackRecord = "clientRack";  // of a rack and of a stacked rack
constexpr uint32_t attachModulationRack = 28;          // a command of the GUI editor's menu

}  // namespace

// Skins spell the first measure so, and have the pin's two the other way round.
AM_Properties AM_View_Grid::getPropertyDescriptions() {
    const AM_Properties own{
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
        {rackRecord, stackedRack_, {.id = 1}},
        {rackRecord, rack_, {.id = 1}},
        {"clientPane", pane_, {.id = 1}},
        {"clientModRack", modRack_, {.id = 1}},
        {"clientModuleSelector", moduleSelector_, {.id = 1}},
        {"clientGroups", groups_, {.id = 1}},
    };
    return AM_FontControl::getPropertyDescriptions() + own;
}

void AM_View_Grid::propertyChanged(std::string_view name) {
    if (!name.starts_with("client"))
        return;
    if (moduleSelector_)
        moduleSelector_->delegate = this;
    if (groups_)
        groups_->delegate = this;
    tellClients();
}

void AM_View_Grid::linkRack(AM_ViewControl* rack) {
    rack_ = dynamic_cast<AM_View_Rack*>(rack);
    if (!rack_)
        stackedRack_ = dynamic_cast<AM_View_StackedRack*>(rack);
}

void AM_View_Grid::setProperty(std::string_view name, int id, std::string_view value) {
    if (name != rackRecord)
        return AM_FontControl::setProperty(name, id, value);
    linkRack(findWantedControl(name, value));
    propertyChanged(name);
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

    if (command == attachModulationRack) {
        modRack_ = dynamic_cast<AM_View_StackedRack*>(control);
    } else if (auto* selector = dynamic_cast<AM_View_ModuleSelector*>(control)) {
        moduleSelector_ = selector;
    } else if (auto* groups = dynamic_cast<AM_View_Groups::Control*>(control)) {
        groups_ = groups;
    } else if (dynamic_cast<AM_View_Rack*>(control) ||
               dynamic_cast<AM_View_StackedRack*>(control)) {
        stackedRack_.reset();
        linkRack(control);
    } else {
        pane_ = control;
    }
    propertyChanged(rackRecord);
    return true;
}
