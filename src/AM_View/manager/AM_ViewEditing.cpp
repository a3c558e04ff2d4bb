/*
 * Switches the root's controls into and out of edit mode, and passes grid snapping on to the root
 * view. The root is fetched from the tree on each call, and without one nothing is switched or
 * snapped.
 */
#include "AM_View/manager/AM_ViewEditing.h"

#include "AM_View/core/AM_RootView.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTree.h"

void AM_ViewEditing::setEditMode(bool on) {
    AM_RootView* root = viewMan_.tree().getRootView();
    if (!root)
        return;
    // Only the first control is asked, and the flag and the controls change together. A root
    // without controls leaves the flag as it was.
    if (root->getFirstControl() && root->getFirstControl()->isEditMode() != on) {
        isEditMode_ = on;
        for (AM_ViewControl& control : root->subControls())
            control.setEditMode(on);
    }
    viewMan_.clock().updateTimerChain();
    root->invalidate();
}

bool AM_ViewEditing::snapToGrid(vec2 point, vec2& correction) const {
    const AM_RootView* root = viewMan_.tree().getRootView();
    return root && root->snapToGrid(point, correction);
}

void AM_ViewEditing::setTemplateControl(AM_ViewControl* control) {
    templateControl_ = control;
}
