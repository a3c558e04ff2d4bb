// A button's context menu, and the entries by which the GUI editor says what it does.
#include "AM_View/Controls/buttons/AM_View_Button.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"

// One setting, worded once for both menus. Neighbours with one sub-menu's name share it.
struct AM_View_Button::SettingEntry {
    // Empty for an entry that belongs in the root menu.
    std::string_view subMenu;
    std::string text;
    bool isChecked;
    std::function<void(AM_View_Button&)> choose;

    // The callback outlives the list of entries, so it holds its own copy of `choose`. It also
    // holds a reference to the button that it tests first: if the button is gone by the time of
    // the choice, nothing happens.
    AM_Menu::Callback bind(AM_View_Button& owner) const {
        return [button = AM_ControlRef(&owner), choose = choose] {
            if (!button)
                return;
            choose(*button);
            button->invalidate();
        };
    }
};

// Built anew on each call, so the check marks show the state at that moment. Entries of one
// sub-menu must be pushed one after another, because the two menu builders open a new group at
// each change of name.
std::vector<AM_View_Button::SettingEntry> AM_View_Button::listSettings() {
    using Button = AM_View_Button;
    std::vector<SettingEntry> entries{
        {{}, "Push Only", pushOnly, [](Button& button) { button.pushOnly = !button.pushOnly; }}};
    forEachViewControl(viewMan().tree().getRootControl(), [&](AM_ViewControl& control) {
        if (control.isPane() && control.isShown() && !control.isDisposed())
            entries.push_back({"Attach Pane", control.getName(), &control == clientPane_,
                               [pane = AM_ControlRef<>(&control)](Button& button) {
                                   button.setClientPane(pane);
                               }});
    });
    // Exactly one command is stored, so choosing one replaces the last; the button actions below
    // are toggled one by one and can be combined.
    for (const AM_CommandName& named : getCommandNames())
        entries.push_back(
            {{}, named.name, named.code == command, [code = named.code](Button& button) {
                 button.command = code;
             }});
    for (const auto& action : listOfferedActions())
        entries.push_back(
            {"Button Actions", action->getDisplayName(), hasButtonAction(action),
             [listed = Action(action)](Button& button) { button.toggleButtonAction(listed); }});
    // Converters are compared by address, and the button must have its value port, which is used
    // here without a test.
    for (const AM_ValueToString::Converter* converter : viewMan().registry().getValueToStrings())
        entries.push_back(
            {"Value To String", converter->key(), converter == getPort(valuePort)->converter,
             [converter](Button& button) { button.getPort(valuePort)->converter = converter; }});
    return entries;
}

void AM_View_Button::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    // Starts without a value, which differs even from an empty name, so the first entry gets a
    // separator too. "Push Only" opens the root group, "Attach Pane" a sub-menu, and the commands
    // lead back to the root. With no pane shown, the commands join "Push Only" without a
    // separator.
    std::optional<std::string_view> group;
    int menu = AM_Menu::rootMenu;
    for (const SettingEntry& entry : listSettings()) {
        if (std::exchange(group, entry.subMenu) != entry.subMenu) {
            viewMan().menus().addMenuSeparator();
            menu = entry.subMenu.empty()
                       ? AM_Menu::rootMenu
                       : viewMan().menus().addSubMenu(AM_Menu::rootMenu, entry.subMenu);
        }
        addMenuAction(*this, entry.text, entry.bind(*this), AM_Menu::checkMark(entry.isChecked),
                      menu);
    }
}

void AM_View_Button::addContextMenuItems(AM_Menu::Menu& menu) {
    std::optional<std::string_view> group;
    // Points to the menu of the current group, and moves in step with `group`.
    AM_Menu::Menu* target = &menu;
    for (const SettingEntry& entry : listSettings()) {
        if (std::exchange(group, entry.subMenu) != entry.subMenu) {
            menu.addSeparator();
            target = entry.subMenu.empty() ? &menu : &menu.addSubMenu(entry.subMenu);
        }
        target->addAction(entry.text, AM_Menu::verbatim, entry.bind(*this))
            .setChecked(entry.isChecked);
    }
}

void AM_View_Button::showContextMenu(vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    buildMidiLearnActions(menu);
    showContextMenuAt(point, modifiers, std::move(menu));
}
