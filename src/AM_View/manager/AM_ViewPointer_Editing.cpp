// The mouse gestures of the GUI editor, which change its selection.
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_CursorProtocol.h"
#include "AM_View/core/AM_RootView.h"
#include "AM_View/core/AM_ViewEditing.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewPointer.h"
#include "AM_View/core/AM_ViewTree.h"
#include "Platform/AM_Input.h"

namespace {

void showInOutline(AM_ViewControl& control) {
    AM_ViewControl* view = control.viewMan().tree().findControl("*i*TreeView");
    auto* outline = dynamic_cast<iControlOutline*>(view);
    if (outline && control.getParentControl()) {
        outline->showChildrenOf(*control.getParentControl());
        view->invalidate();
    }
}

}  // namespace

bool AM_ViewPointer::pressInEditMode(unsigned modifiers) {
    AM_ViewEditing& editing = viewMan_.editing();
    const AM_RootView* root = viewMan_.tree().getRootView();
    const bool wasSelected = active_->isSelected();
    if (modifiers & AM_Modifier::shift) {
        if (active_ != root) {
            editing.markSelected(*active_, !wasSelected);
            if (!wasSelected)
                active_->addInspectorRiders();
            sweep_ = wasSelected ? Sweep::deselecting : Sweep::selecting;
        }
        return true;
    }

    if (wasSelected) {
        while (active_->hasState(ControlState::marked) && active_->getParentControl())
            active_ = active_->getParentControl();
    } else {
        editing.selectOnly(active_);
        showInOutline(*active_);
    }

    if ((modifiers & AM_Modifier::control) && editing.getFocusedControl()) {
        if (AM_ViewControl* clone = editing.cloneSelection((modifiers & AM_Modifier::alt) != 0))
            active_ = clone;
    } else if (!wasSelected && editing.isFirstClickEnabled() && active_ != root) {
        sweep_ = Sweep::selecting;
    }
    return sweep_ != Sweep::none;
}

// A sweep takes the controls that lie as deep in the tree as the one where it began.
void AM_ViewPointer::sweepOver(AM_ViewControl* control) const {
    const bool selects = sweep_ == Sweep::selecting;
    if (control && active_ && control != active_ && control->isSelected() != selects &&
        getTreeDepth(*control) == getTreeDepth(*active_))
        viewMan_.editing().markSelected(*control, selects);
}
