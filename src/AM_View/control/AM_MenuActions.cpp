/*
 * Builds menu entries whose callbacks act on a control once the user picks them. addMenuAction()
 * is the common path: it files the callback under the owner's menus with the command id "own", and
 * the other helpers supply the text, the check mark and the lambda. Labels and marks are fixed
 * while the menu is built.
 */
#include "AM_View/core/AM_MenuActions.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/dialogs/AM_TextRequest.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewTextInput.h"

void addMenuAction(AM_ViewControl& owner, std::string_view text, AM_Menu::Callback callback,
                   AM_Menu::Flags flags, int menu) {
    owner.viewMan().menus().addMenuItem(menu, ControlCommand::own, text, flags,
                                        std::move(callback));
}

void addMenuSwitch(AM_ViewControl& owner, std::string_view text, bool& member) {
    // Both owner and member are held by reference, so they must outlive the menu. The flip works
    // on the value at the time of the click.
    const auto flip = [&owner, &member] {
        member = !member;
        owner.invalidate();
    };
    addMenuAction(owner, text, flip, AM_Menu::checkMark(member));
}

void addEmbedSelectionMenu(AM_ViewControl& container) {
    AM_ViewMan& viewMan = container.viewMan();
    if (!viewMan.selection().getFocusedControl())
        return;
    const auto embed = [&container] {
        AM_STD::trace("wanna send AM_Message_PaneEmbedToLayerReply");
        // The focus is asked for again, since it may have gone between building the menu and
        // choosing the entry.
        if (AM_ViewControl* selection = container.viewMan().selection().getFocusedControl()) {
            AM_STD::trace("sending!");
            // The layer number becomes a mask with one bit: layer 3 sends 1 << 3, which is 8.
            selection->selectionMessage(
                container, AM_Message_PaneEmbedToLayerReply{1u << container.getCurrentLayer()});
        }
    };
    viewMan.menus().addMenuSeparator();
    addMenuAction(container, "embed to Layer", embed, 0,
                  viewMan.menus().addSubMenu(AM_Menu::rootMenu, "Selection"));
}

void addRenameLayerItem(AM_ViewControl& container,
                        std::function<void(int layer, const std::string& name)> rename) {
    const int layer = container.getCurrentLayer();
    // The layer is bound here, so the new name goes to the layer that was current when the menu
    // opened, even if another one is current when the text is accepted.
    const AM_TextRequest request{.text = std::string(container.getLayerName(layer)),
                                 .capacity = AM_GuiObject::maximumNameLength + 1,
                                 .accept = std::bind_front(std::move(rename), layer)};
    container.viewMan().menus().addMenuSeparator();
    addMenuAction(container, AM_STD::toText("rename %s", request.text), [&container, request] {
        container.viewMan().textInput().requestTextInput(container, request);
    });
    container.viewMan().menus().addMenuSeparator();
}
