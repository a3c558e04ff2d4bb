// Entries of the manager's menu table that bring their own callback, as buildEditMenu adds them.
#pragma once

#include "AM_View/dialogs/AM_Menu.h"

class AM_ViewControl;

// The callback runs in place of executeMenuCommand, and only while the menu's owner lives.
void addMenuAction(AM_ViewControl& owner, std::string_view text, AM_Menu::Callback callback,
                   AM_Menu::Flags flags = 0, int menu = AM_Menu::rootMenu);

// A checked entry that flips a member of the owner, and redraws it.
void addMenuSwitch(AM_ViewControl& owner, std::string_view text, bool& member);

// While controls are selected: the sub-menu that moves them onto the container's current layer.
void addEmbedSelectionMenu(AM_ViewControl& container);
// The entry that asks for a new name of the container's current layer.
void addRenameLayerItem(AM_ViewControl& container,
                        std::function<void(int layer, const std::string& name)> rename);
