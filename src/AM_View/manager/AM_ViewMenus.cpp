#include "AM_View/manager/AM_ViewMenus.h"

#include "AM_View/core/AM_RootView.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/dialogs/AM_Prompter.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"

#include <algorithm>
#include <utility>

namespace {

// The command of every action of a menu model.
constexpr uint32_t menuModelBaseId = 37;

bool executeOnSelection(AM_ViewControl* first, const AM_MenuChoice& choice) {
    if (!first)
        return false;
    const std::vector<AM_ViewControl*> selection = first->getSelectionFromHere();
    bool handled = false;
    for (const auto& control : std::vector<AM_ControlRef<>>(selection.begin(), selection.end()))
        handled |= control && control->executeMenuCommand(choice);
    return handled;
}

}  // namespace

void AM_ViewMenus::beginMenu(AM_ViewControl* owner, vec2 position, uint32_t rootId) {
    menu_ = {owner, position, AM_Menu::Table(rootId), std::nullopt, true};
}

int AM_ViewMenus::addMenuItem(int menu, uint32_t id, std::string_view text, uint32_t flags,
                              std::any data, AM_Graphic* icon) {
    return menu_.table.addItem(menu, id, text, flags, std::move(data), icon);
}

int AM_ViewMenus::addMenuSeparator(int menu) {
    return menu_.table.addSeparator(menu);
}

int AM_ViewMenus::addSubMenu(int parentMenu, std::string_view text, AM_Graphic* icon) {
    return menu_.table.addSubMenu(parentMenu, text, icon);
}

bool AM_ViewMenus::showMenuAt(vec2 position, unsigned modifiers, AM_Menu::Menu menu) {
    beginMenu(nullptr, position);
    return showMenuModel(std::move(menu), modifiers);
}

bool AM_ViewMenus::showMenuModel(AM_Menu::Menu menu, unsigned modifiers) {
    uint32_t counter = 0;
    menu.buildItems(menu_.table, AM_Menu::rootMenu, menuModelBaseId, counter);
    menu_.model = std::move(menu);
    return popupMenu(modifiers);
}

// What the GUI editor's menus change is one undo step.
bool AM_ViewMenus::menuItemSelected(OpenMenu& menu, int index) {
    const AM_MenuChoice choice{menu.position, menu.table.rootId(), index, menu.table[index]};
    if (choice.context != editMenuContext || !menu.owner || index == 0)
        return perform(menu, choice);
    bool isHandled = false;
    editSettings(*menu.owner, [&] { isHandled = perform(menu, choice); });
    return isHandled;
}

// The model hears of the choice first; index 0 tells model and owner that there was none.
bool AM_ViewMenus::perform(OpenMenu& menu, const AM_MenuChoice& choice) {
    if (menu.model && (menu.model->perform(choice.entry.id) || !menu.owner))
        return true;
    if (const auto* action = std::any_cast<AM_Menu::Callback>(&choice.entry.data)) {
        if (menu.owner)
            (*action)();
        return true;
    }
    if (menu.owner && menu.owner->isSelected() && choice.entry.has(AM_Menu::Flag::allSelected) &&
        executeOnSelection(viewMan_.selection().getFocusedControl(), choice))
        return true;
    return menu.owner && menu.owner->executeMenuCommand(choice);
}

bool AM_ViewMenus::popupMenu(unsigned modifiers) {
    return viewMan_.prompts().askInHandler([this, modifiers] {
        // Taken out, since a tick or the chosen command may begin the next menu meanwhile.
        OpenMenu menu = std::exchange(menu_, {});
        menu_.isOpen = true;
        AM_Prompter* prompter = viewMan_.prompts().getModal().getPrompter();
        const bool alternate = modifiers & AM_Modifier::control;
        const AM_ControlRef<AM_RootView> skin = viewMan_.tree().getRootView();
        const int index =
            prompter ? prompter->chooseFromMenu(menu.table, menu.position, alternate) : 0;
        endMenu();
        if (skin !=
            viewMan_.tree().getRootView())  // the controls that the entries work on have gone
            return false;
        return menuItemSelected(menu, index) && index != 0;
    });
}

void AM_ViewMenus::addGraphicsMenu(int parentMenu, uint32_t id) {
    std::vector<AM_Graphic*> graphics;
    viewMan_.getHost()->forEach(AM_TYPE_ViewGraphic, [&](AM_Object& object) {
        if (auto* graphic = dynamic_cast<AM_Graphic*>(&object);
            graphic && graphic->isFlag20Set() && viewMan_.resources().isFound(*graphic))
            graphics.push_back(graphic);
    });
    std::ranges::stable_sort(graphics, AM_Menu::comesBefore, &AM_Graphic::getName);

    std::vector<int> menus{parentMenu};
    for (int group = 1; group < AM_ViewResources::getNumGraphicPaths(); ++group)
        menus.push_back(addSubMenu(parentMenu, AM_ViewResources::getGraphicPathName(group)));

    for (AM_Graphic* graphic : graphics) {
        const auto group = static_cast<std::size_t>(graphic->getPath());
        auto* firstChild = static_cast<AM_Graphic*>(graphic->getFirstChild());
        addMenuItem(group < menus.size() ? menus[group] : parentMenu, id, graphic->getName(), 0,
                    graphic, firstChild ? firstChild : graphic);
    }
}
