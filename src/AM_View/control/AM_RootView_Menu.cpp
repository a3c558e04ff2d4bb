// The GUI editor's main menu, which a right click beside the skin opens.
#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_RootView.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewSkins.h"

namespace {

// The key decides what an entry becomes, not its text: the "-" rows are separators because they
// name no key, while the "+" row has one and is a normal entry.
struct KeyEntry {
    std::string_view text;
    const char* key = nullptr;  // as AM_Message_KeyCommand spells it; none for a separator
};
constexpr KeyEntry rootKeyEntries[] = {
    {"-"},
    {"Inspector", "i"},
    {"ColurLab", "c"},
    {"TreeView", "t"},
    {"Transform", "x"},
    {"ShapeLab", "s"},
    {"Cursors", "k"},
    {"-"},
    {"Undo", "@u"},
    {"Redo", "@r"},
    {"Delete Selection", "\b"},
    {"+", "+"},
};

}  // namespace

void AM_RootView::addGridItems() {
    viewMan().menus().addMenuSeparator();
    addMenuAction(
        *this, "show Grid", [this] { toggleGrid(); }, AM_Menu::checkMark(tools_.gridVisible));
    const int menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Grid Spacing");
    // Both limits are included, one entry for each pixel size. The limits are the same that
    // bindToolFields() sets for the "Grid px" field, so menu and field allow the same values.
    for (int spacing = finestGrid; spacing <= widestGrid; ++spacing) {
        // spacing is copied, because each entry must keep its own number after the loop has moved
        // on.
        const auto choose = [this, spacing] {
            tools_.gridSpacing = spacing;
            invalidate();
        };
        addMenuAction(*this, AM_STD::toText("%dpx", spacing), choose,
                      AM_Menu::checkMark(spacing == tools_.gridSpacing), menu);
    }
}

void AM_RootView::buildEditMenu() {
    // The base class goes first, so its entries stand above those of the root view.
    AM_ViewControl::buildEditMenu();
    addGridItems();
    // This must stay a reference: the switches flip the members of the editor's own options, and a
    // copy would be gone by the time an entry is chosen.
    AM_ViewEditing::EditorOptions& options = viewMan().editing().getEditorOptions();
    addMenuSwitch(*this, "Construction History", options.geometryBroadcast);
    addMenuSwitch(*this, "Live Scale", options.showBounds);
    addMenuSwitch(*this, "First Click", options.firstClick);

    viewMan().menus().addMenuSeparator();
    const int cloning = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Cloning");
    // The position in the table is itself the value that setCloneCount() gets and that the check
    // mark compares, so reordering the names changes what they select.
    for (int mode = 0; mode < std::ssize(AM_ViewNames::cloneModes); ++mode)
        addMenuAction(
            *this, AM_ViewNames::cloneModes[mode].text,
            [this, mode] { viewMan().editing().setCloneCount(mode); },
            AM_Menu::checkMark(mode == options.cloneCount), cloning);

    // Read once for the label and the action. "check out" therefore leaves edit mode and "back to
    // edit" enters it, whatever happens to the mode while the menu is open.
    const bool isEditing = viewMan().editing().isEditMode();
    viewMan().menus().addMenuSeparator();
    if (isEditing)
        addMenuAction(*this, "save changes", [this] { viewMan().skins().saveSetup(); });
    viewMan().menus().addMenuSeparator();
    addMenuAction(*this, isEditing ? "check out" : "back to edit",
                  [this, isEditing] { viewMan().editing().setEditMode(!isEditing); });

    // These entries send the same message as a key press would, so the work stays with the key
    // handling. The lambda copies the pointer, which remains valid because it leads to a string
    // literal.
    for (const KeyEntry& entry : rootKeyEntries) {
        if (!entry.key)
            viewMan().menus().addMenuSeparator();
        else
            addMenuAction(*this, entry.text, [this, key = entry.key] {
                viewMan().receiveMessage(this, AM_Message_KeyCommand{key});
            });
    }
}
