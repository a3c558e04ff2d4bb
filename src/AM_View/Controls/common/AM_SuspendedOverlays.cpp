/*
 * Hides three named overlay panes and later restores those it hid. The flags in the caller's state
 * link the two calls, so both need the same state object.
 */
#include "AM_View/Controls/common/AM_SuspendedOverlays.h"

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTree.h"

void suspendOverlays(AM_SuspendedOverlays& state, bool hide, AM_ViewMan& viewMan) {
    constexpr std::string_view names[] = {"PresetBrowserOVL", "TagPane", "GeneralLinkOVL"};
    for (std::size_t index = 0; index < std::size(names); ++index) {
        bool& wasClosed = state.wasClosed[index];
        AM_ViewControl* pane = viewMan.tree().findControl(names[index]);
        // A second hide finds the pane invisible and leaves its flag set.
        if (pane && (hide ? pane->isVisible() : wasClosed)) {
            pane->setVisibleForLayer(!hide);
            wasClosed = hide;
        }
    }
}
