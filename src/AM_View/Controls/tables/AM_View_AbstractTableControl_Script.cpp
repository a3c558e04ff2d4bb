// A table's records in a skin, and its entries in the GUI editor's menu.
#include "AM_View/Controls/tables/AM_View_AbstractTableControl.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

// Ties the table's settings to named records and lets the editor's menu attach a pane or a master
// table. getPropertyDescriptions() joins the records of the font, the table, its columns and its
// buttons into one list. Values come back through setProperty(), which sends the master's name to
// setMasterTable() and leaves the rest to the base class. Menu entries run after the menu is
// built, so they hold references to controls, not pointers.
constexpr std::string_view masterTableRecord = "masterTable";

}  // namespace

AM_Properties AM_View_AbstractTableControl::tableProperties() {
    // The limits come first, then the default: maxDisplayedRows goes from 1 to 70 and starts at
    // 15. The default of gapYRow comes from the subclass through the constructor.
    return {
        {"headerFontSize", headerFontSize_, 0, 50, 10, 1},
        {"maxDisplayedRows", maxDisplayedRows_, 1, 70, 15},
        {"gapYRow", gapYRow_, 1, 50, defaultRowGap_, 1},
        {"gapXColumn", gapXColumn_, 1, 50, 10, 1},
        {"rowHeightFactor", rowHeightFactor_, 1, 10, 1.2f, 0.1f},
        {"headerOffsetY", headerOffsetY_, 0, 200, 10, 1},
        {"offsetYToolbar", offsetYToolbar_, 0, 200, 20, 1},
        {"offsetXRowIndex", offsetXRowIndex_, 1, 200, 10, 1},
        {"widthScrollbar", widthScrollbar_, 1, 200, 10, 1},
        {"offsetXScrollbar", offsetXScrollbar_, 0, 200, 0, 1},
        {"deleteAllPane", deleteAllPane_, {.id = 1}},
        {masterTableRecord, masterTable_, {.id = 1}},
    };
}

AM_Properties AM_View_AbstractTableControl::getPropertyDescriptions() {
    AM_Properties properties = AM_FontControl::getPropertyDescriptions() + tableProperties();
    for (const auto& column : columns_)
        properties = std::move(properties) + column->getPropertyDescriptions();
    for (const auto& button : buttons_)
        properties = std::move(properties) + button->getPropertyDescriptions();
    return properties;
}

// The link has two ends, and its setter keeps both.
void AM_View_AbstractTableControl::setProperty(std::string_view name, int id,
                                               std::string_view value) {
    // A name that leads to no control, or to one that isn't a table, leaves the present link as it
    // is.
    if (name != masterTableRecord)
        TableFontControl::setProperty(name, id, value);
    else if (auto* master =
                 dynamic_cast<AM_View_AbstractTableControl*>(findWantedControl(name, value)))
        setMasterTable(*master);
}

void AM_View_AbstractTableControl::buildEditMenu() {
    TableFontControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    addDeleteAllPaneMenu();
    viewMan().menus().addMenuSeparator();
    addMasterTableMenu();
    viewMan().menus().addMenuSeparator();
}

void AM_View_AbstractTableControl::addDeleteAllPaneMenu() {
    const int menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Attach Pane");
    viewMan().tree().getRootControl()->forEachControl([&](AM_ViewControl& control) {
        // A pane that holds this table isn't offered, nor is one that isn't shown.
        if (control.isPane() && control.isShown() && !isInside(control))
            addMenuAction(
                *this, control.getName(),
                [this, pane = AM_ControlRef<>(&control)] { deleteAllPane_ = pane; },
                AM_Menu::checkMark(&control == deleteAllPane_), menu);
    });
}

void AM_View_AbstractTableControl::addMasterTableMenu() {
    const int menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Master Table");
    std::vector<AM_ViewControl*> tables;
    // Asking for this table's own type name keeps the list to tables of the same kind, and the
    // static_cast below relies on that.
    viewMan().tree().getRootControl()->collectControlsOfType(getTypeName(), tables);
    // The search finds this table too, and it can't be its own master.
    std::erase(tables, this);
    for (AM_ViewControl* table : tables) {
        // The other table may be gone by the time the entry is chosen, so the reference is tested
        // then.
        const auto link = [this, master = AM_ControlRef<>(table)] {
            if (master)
                setMasterTable(static_cast<AM_View_AbstractTableControl&>(*master));
        };
        addMenuAction(*this, table->getName(), link, AM_Menu::checkMark(table == getMasterTable()),
                      menu);
    }
}
