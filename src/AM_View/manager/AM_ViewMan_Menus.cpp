// The manager's menu: its table is filled, shown, and the choice handed to whom it concerns.
#include "AM_View/core/AM_RootView.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

#include <algorithm>
#include <utility>

namespace {

// The command of every action of a menu model.
constexpr uint32_t menuModelBaseId = 37;

// In the order of AM_GraphicPath.
constexpr std::string_view graphicPathNames[] = {"no path",    "Shapes", "Controls", "Panes",
                                                 "Animations", "Icons",  "Stickers", "Other",
                                                 "Stacks",     "Cursors"};

// The selection is gathered from the first control on, and each control in it gets the command,
// even after an earlier one has handled it. One taker is enough for true.
bool executeOnSelection(AM_ViewControl* first, const AM_MenuChoice& choice) {
    if (!first)
        return false;
    const std::vector<AM_ViewControl*> selection = first->getSelectionFromHere();
    bool handled = false;
    // The raw pointers become AM_ControlRef first, because a command may do away with controls
    // further down the selection; the loop then skips emptied references.
    for (const auto& control : std::vector<AM_ControlRef<>>(selection.begin(), selection.end()))
        handled |= control && control->executeMenuCommand(choice);
    return handled;
}

// The model hears of the choice first; index 0 tells model and owner that there was none.
bool menuItemSelected(AM_ViewMan& viewMan, AM_ViewPrompts::OpenMenu& menu, int index) {
    const AM_MenuChoice choice{menu.position, menu.table.rootId(), index, menu.table[index]};
    // Without an owner the choice ends here as handled, even if the model declines the id. Menus
    // from showMenuAt take this way.
    if (menu.model && (menu.model->perform(choice.entry.id) || !menu.owner))
        return true;
    if (const auto* action = std::any_cast<AM_Menu::Callback>(&choice.entry.data)) {
        if (menu.owner)
            (*action)();
        return true;
    }
    // If none of the selected controls takes the command, it falls through to the owner alone.
    if (menu.owner && menu.owner->isSelected() && choice.entry.has(AM_Menu::Flag::allSelected) &&
        executeOnSelection(viewMan.getFocusedControl(), choice))
        return true;
    return menu.owner && menu.owner->executeMenuCommand(choice);
}

}  // namespace

// Replaces the whole pending menu, so items and model of an unfinished one are dropped. Call it
// before adding items.
void AM_ViewMan::beginMenu(AM_ViewControl* owner, vec2 position, uint32_t rootId) {
    prompts_->menu = {owner, position, AM_Menu::Table(rootId), std::nullopt, true};
}

bool AM_ViewMan::isMenuOpen() const {
    return prompts_->menu.isOpen;
}

int AM_ViewMan::addMenuItem(int menu, uint32_t id, std::string_view text, uint32_t flags,
                            std::any data, AM_Graphic* icon) {
    return prompts_->menu.table.addItem(menu, id, text, flags, std::move(data), icon);
}

int AM_ViewMan::addMenuSeparator(int menu) {
    return prompts_->menu.table.addSeparator(menu);
}

int AM_ViewMan::addSubMenu(int parentMenu, std::string_view text, AM_Graphic* icon) {
    return prompts_->menu.table.addSubMenu(parentMenu, text, icon);
}

bool AM_ViewMan::showMenuAt(vec2 position, unsigned modifiers, AM_Menu::Menu menu) {
    beginMenu(nullptr, position);
    return showMenuModel(std::move(menu), modifiers);
}

// Fills the table that beginMenu has prepared and keeps the owner given there. The model is moved
// away only after buildItems has used it.
bool AM_ViewMan::showMenuModel(AM_Menu::Menu menu, unsigned modifiers) {
    uint32_t counter = 0;
    menu.buildItems(prompts_->menu.table, AM_Menu::rootMenu, menuModelBaseId, counter);
    prompts_->menu.model = std::move(menu);
    return popupMenu(modifiers);
}

bool AM_ViewMan::popupMenu(unsigned modifiers) {
    return prompts_->askInHandler([this, modifiers] {
        // Taken out, since a tick or the chosen command may begin the next menu meanwhile.
        AM_ViewPrompts::OpenMenu menu = std::exchange(prompts_->menu, {});
        // The exchange has left an empty menu behind, so the mark is set again for isMenuOpen to
        // hold while the prompter asks.
        prompts_->menu.isOpen = true;
        AM_Prompter* prompter = getModal().getPrompter();
        const bool alternate = modifiers & AM_Modifier::control;
        const AM_ControlRef<AM_RootView> skin = getRootView();
        // Without a prompter the result is 0, the same as a menu closed without a choice.
        const int index =
            prompter ? prompter->chooseFromMenu(menu.table, menu.position, alternate) : 0;
        // Must precede menuItemSelected: the chosen command may begin a menu of its own, which a
        // later reset would wipe out.
        endMenu();
        if (skin != getRootView())  // the controls that the entries work on have gone
            return false;
        // menuItemSelected stands first so that it also runs for index 0; the caller still gets
        // false then.
        return menuItemSelected(*this, menu, index) && index != 0;
    });
}

void AM_ViewMan::endMenu() {
    prompts_->menu = {};
}

int AM_ViewMan::getNumGraphicPaths() {
    return static_cast<int>(std::size(graphicPathNames));
}

// An unknown name makes the search stop at the end, position 10, which is turned into 0, "no
// path". "Panes" gives 3.
int AM_ViewMan::findGraphicPath(std::string_view name) {
    const auto index = std::ranges::find(graphicPathNames, name) - std::begin(graphicPathNames);
    return index < getNumGraphicPaths() ? static_cast<int>(index) : 0;
}

std::string_view AM_ViewMan::getGraphicPathName(int index) {
    return graphicPathNames[index > 0 && index < getNumGraphicPaths() ? index : 0];
}

// Submenus 1 to 9 are added even when no graphic falls into them.
void AM_ViewMan::addGraphicsMenu(int parentMenu, uint32_t id) {
    std::vector<AM_Graphic*> graphics;
    getHost()->forEach(AM_TYPE_ViewGraphic, [&](AM_Object& object) {
        if (auto* graphic = dynamic_cast<AM_Graphic*>(&object); graphic && graphic->isFlag20Set())
            graphics.push_back(graphic);
    });
    // Sorting before distribution puts every submenu in name order; graphics with equal names keep
    // the order of forEach.
    std::ranges::stable_sort(graphics, AM_Menu::comesBefore, &AM_Graphic::getName);

    // Indexed by path value: slot 0 is the parent menu itself, so graphics with "no path" land
    // directly in it.
    std::vector<int> menus{parentMenu};
    for (int group = 1; group < getNumGraphicPaths(); ++group)
        menus.push_back(addSubMenu(parentMenu, getGraphicPathName(group)));

    for (AM_Graphic* graphic : graphics) {
        const auto group = static_cast<std::size_t>(graphic->getPath());
        auto* firstChild = static_cast<AM_Graphic*>(graphic->getFirstChild());
        // All entries share one id, so the receiver tells them apart by the data, which holds an
        // AM_Graphic*.
        addMenuItem(group < menus.size() ? menus[group] : parentMenu, id, graphic->getName(), 0,
                    graphic, firstChild ? firstChild : graphic);
    }
}
