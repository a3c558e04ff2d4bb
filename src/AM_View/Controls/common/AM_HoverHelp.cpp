#include "AM_View/Controls/common/AM_HoverHelp.h"

#include "AM_View/core/AM_ControlMessages.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTasks.h"

AM_HoverHelp::~AM_HoverHelp() {
    if (isShown_)
        hideLater(control_.viewMan());
}

void AM_HoverHelp::hideLater(AM_ViewMan& viewMan) {
    if (!viewMan.isBeingDeleted())
        viewMan.tasks().defer(
            [&viewMan] { viewMan.sendMessage(0, AM_Message_InfoHover{nullptr}); });
}

bool AM_HoverHelp::show() {
    if (text.empty())
        return false;
    if (!std::exchange(isShown_, true))
        control_.viewMan().sendMessage(0, AM_Message_InfoHover{this});
    return true;
}

void AM_HoverHelp::hide() {
    if (std::exchange(isShown_, false))
        control_.viewMan().sendMessage(0, AM_Message_InfoHover{nullptr});
}

std::string AM_HoverHelp::getString() const {
    return control_.viewMan().prompts().getLocale().getString(text);
}
