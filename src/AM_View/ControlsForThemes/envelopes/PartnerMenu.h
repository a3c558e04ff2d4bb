// The sub-menu of an edit menu from which a control gets its partner.
#pragma once

#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTree.h"

// One entry for every other control of the partner's type.
template <typename Partner, typename Choose>
void addPartnerMenu(AM_ViewControl& owner, std::string_view title, const Partner* present,
                    const Choose& choose) {
    const int menu = owner.viewMan().menus().addSubMenu(AM_Menu::rootMenu, title);
    forEachViewControl(owner.viewMan().tree().getRootControl(), [&](AM_ViewControl& control) {
        const AM_ControlRef<Partner> partner = dynamic_cast<Partner*>(&control);
        if (!partner || &control == &owner || control.isDisposed())
            return;
        addMenuAction(
            owner, control.getName(), [choose, partner] { choose(partner.get()); },
            AM_Menu::checkMark(partner == present), menu);
    });
}
