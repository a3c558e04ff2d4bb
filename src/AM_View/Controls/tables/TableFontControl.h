// What tables and the preferences page share: a size that follows from their properties, and menus.
#pragma once

#include "AM_View/core/AM_FontControl.h"
#include "AM_View/dialogs/AM_Menu.h"

class TableFontControl : public AM_FontControl {
public:
    using AM_FontControl::AM_FontControl;

    // The action is dropped when the control goes while its menu stands open.
    AM_Menu::Action& addChoice(AM_Menu::Menu& menu, std::string_view text,
                               AM_Menu::Callback action);

    void setProperty(std::string_view name, int id, std::string_view value) override;
    void propertyChanged(std::string_view /*name*/) override { layout(); }
    void boundsChanged() override { layout(); }
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

protected:
    // Places what the control shows, and ends with takeSize().
    virtual void layout() = 0;
    void takeSize(vec2 size);
};
