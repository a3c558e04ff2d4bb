// The editor's menu: its table is filled, shown, and the choice handed to whom it concerns.
#pragma once

#include "AM_View/core/AM_ControlRef.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "Platform/AM_Geometry.h"

#include <optional>

class AM_ViewMan;

// A table of entries: begin it, add to it, pop it up. Menu 0 is the root. The choice goes to the
// owner's executeMenuCommand(), with the root id.
class AM_ViewMenus {
public:
    explicit AM_ViewMenus(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    void beginMenu(AM_ViewControl* owner, vec2 position, uint32_t rootId = 0);
    // Flags are those of AM_Menu::Flag. Gives the entry's index; 0 for a dropped separator.
    int addMenuItem(int menu, uint32_t id, std::string_view text, uint32_t flags = 0,
                    std::any data = {}, AM_Graphic* icon = nullptr);
    int addMenuSeparator(int menu = 0);
    // The new menu's number.
    int addSubMenu(int parentMenu, std::string_view text, AM_Graphic* icon = nullptr);
    void addGraphicsMenu(int parentMenu, uint32_t id);
    // Waits for the choice; true when one was made and handled.
    bool popupMenu(unsigned modifiers = 0);
    // A model alone, or behind the entries of the table that was begun.
    bool showMenuAt(vec2 position, unsigned modifiers, AM_Menu::Menu menu);
    bool showMenuModel(AM_Menu::Menu menu, unsigned modifiers = 0);
    void endMenu() { menu_ = {}; }
    bool isMenuOpen() const { return menu_.isOpen; }

private:
    struct OpenMenu {
        AM_ControlRef<> owner;
        vec2 position;
        AM_Menu::Table table;
        std::optional<AM_Menu::Menu> model;
        bool isOpen = false;
    };

    bool menuItemSelected(OpenMenu& menu, int index);
    bool perform(OpenMenu& menu, const AM_MenuChoice& choice);

    AM_ViewMan& viewMan_;
    OpenMenu menu_;
};
