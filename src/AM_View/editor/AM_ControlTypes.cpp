#include "AM_View/editor/AM_ControlTypes.h"

#include "AM_View/Controls/containers/AM_Layout_Spacer.h"
#include "AM_View/core/AM_View_Pane.h"
#include "AM_View/panes/AM_View_Surface.h"

std::span<const AM_ControlTableRow> builtInControlTypes() {
    using enum AM_ControlCategory;
    // One line for each type, by category and within it in the order of the menu.
    // clang-format off
    static constexpr AM_ControlTableRow rows[] = {
        // At the top of the menu
        {&AM_View_Pane::type, common},

        // Below its separator

        // Browsing

        // Curves and Graphs

        // Layout
        {&AM_Layout::Spacer::type, layout},

        // Other
        {&AM_View_Pane::collapsibleType, other},
        {&AM_View_Pane::roundedType, other},

        // UI Editor
        {&AM_View_Surface::type, uiEditor},
    };
    // clang-format on
    return rows;
}
