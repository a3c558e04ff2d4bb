#include "AM_View/Controls/common/AM_Linkable.h"

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewMenus.h"
#include "AM_View/dialogs/AM_MenuTable.h"

void offerAsLinkable(AM_ViewControl& control, uint32_t menu, void* linkedControl) {
    if (control.isDisposed() || !control.isShown())
        return;
    control.viewMan().menus().addMenuItem(
        static_cast<int>(menu), AM_Menu::makeId(ControlCommand::attachPane, menu),
        control.getName(), AM_Menu::checkMark(linkedControl == &control), &control);
}
