#include "AM_View/Controls/common/AM_Linkable.h"

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/dialogs/AM_MenuTable.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"

void offerAsLinkable(AM_ViewControl& control, const AM_Message_CollectLinkable& request) {
    if (control.isDisposed() || !control.isShown())
        return;
    control.viewMan().menus().addMenuItem(
        request.menu,
        AM_Menu::makeId(ControlCommand::attachPane, static_cast<uint32_t>(request.menu)),
        control.getName(), AM_Menu::checkMark(request.linked == &control), &control);
}
