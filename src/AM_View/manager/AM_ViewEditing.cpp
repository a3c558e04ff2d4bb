#include "AM_View/core/AM_ViewEditing.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_RootView.h"
#include "AM_View/core/AM_ViewClock.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewPointer.h"
#include "AM_View/core/AM_ViewTree.h"
#include "AM_View/manager/ScopedFlag.h"

void AM_ViewEditing::rechainSelection(AM_ViewControl* clicked, bool clears) {
    focused_.reset();
    if (AM_RootView* root = viewMan_.tree().getRootView())
        focused_ = root->updateSelection(clicked, clears);
}

void AM_ViewEditing::markSelected(AM_ViewControl& control, bool selected) {
    control.setStateBits(ControlState::selected, selected);
    control.invalidate();
    rechainSelection();
}

void AM_ViewEditing::selectOnly(AM_ViewControl* control) {
    rechainSelection(control == viewMan_.tree().getRootView() ? nullptr : control, true);
}

void AM_ViewEditing::selectControl(AM_ViewControl* control, bool selected) {
    if (!control) {
        rechainSelection(nullptr, true);
        viewMan_.pointer().forgetHover();
    } else if (!control->isShown()) {
        AM_STD::trace("Can't select immutable control");
    } else if (!control->hasState(ControlState::locked | ControlState::noHandles) &&
               control != viewMan_.tree().getRootView()) {
        markSelected(*control, selected);
    }
}

AM_ViewControl* AM_ViewEditing::cloneSelection(bool withAlt) {
    const ScopedFlag cloning(options_.cloning, withAlt);
    AM_ViewControl* clone = focused_->cloneSelection();
    rechainSelection();
    return clone;
}

void AM_ViewEditing::setFocusedControl(AM_ViewControl* control) {
    focused_ = control;
}

bool AM_ViewEditing::hasMultipleSelection() const {
    return focused_ && focused_->getNextSelected();
}

void AM_ViewEditing::setEditMode(bool on) {
    AM_RootView* root = viewMan_.tree().getRootView();
    if (!root)
        return;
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
