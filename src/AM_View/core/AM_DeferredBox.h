// A message box for code that can't wait for the user.
#pragma once

#include "AM_View/dialogs/AM_MessageBox.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTasks.h"

// It opens in the manager's next tick, and has the button OK.
inline void showBoxLater(AM_ViewMan& viewMan, std::string title, std::string text,
                         AM_Dialog::Icon icon = AM_Dialog::Icon::none) {
    viewMan.tasks().defer([&viewMan, title = std::move(title), text = std::move(text), icon] {
        AM_Dialog::messageBox(&viewMan.prompts().getLocale(), title, text, AM_Dialog::Button::ok,
                              icon);
    });
}
