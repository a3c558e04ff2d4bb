// The GUI editor's selection, and the mouse gestures that change it.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_CursorProtocol.h"
#include "AM_View/manager/AM_ViewMan_State.h"
#include "AM_View/manager/ScopedFlag.h"
#include "Platform/AM_Input.h"

namespace {

// Chains the selected controls anew, after their bits were changed.
void rechainSelection(AM_ViewMan& viewMan, AM_ViewControl* clicked = nullptr, bool clears = false) {
    // Cleared first, so that without a root view no old head of the selection remains in focus.
    viewMan.setFocusedControl(nullptr);
    if (AM_RootView* root = viewMan.getRootView())
        viewMan.setFocusedControl(root->updateSelection(clicked, clears));
}

// The bit has to change before the chain is rebuilt, since the rebuild goes by the bits.
void markSelected(AM_ViewControl& control, bool selected) {
    control.setStateBits(ControlState::selected, selected);
    control.invalidate();
    rechainSelection(control.viewMan());
}

// Does nothing without an outline view, or for a control that has no parent whose children could
// be shown.
void showInOutline(AM_ViewControl& control) {
    AM_ViewControl* view = control.viewMan().findControl("*i*TreeView");
    auto* outline = dynamic_cast<iControlOutline*>(view);
    if (outline && control.getParentControl()) {
        outline->showChildrenOf(*control.getParentControl());
        view->invalidate();
    }
}

}  // namespace

// A click on the root view passes on no control, as it is not itself selectable.
void AM_ViewMan::Pointer::selectOnly(AM_ViewMan& viewMan, AM_ViewControl* control) {
    rechainSelection(viewMan, control == viewMan.getRootView() ? nullptr : control, true);
}

// Needs an active control, which is used unchecked.
bool AM_ViewMan::Pointer::pressInEditMode(AM_ViewMan& viewMan, unsigned modifiers) {
    // Read before anything changes, because both markSelected() and selectOnly() alter it.
    const bool wasSelected = active->isSelected();
    if (modifiers & AM_Modifier::shift) {
        if (active != viewMan.getRootView()) {
            // Shift toggles the control, and the sweep goes on in the same direction. On the root
            // view no sweep begins here, yet the press is used up.
            markSelected(*active, !wasSelected);
            if (!wasSelected)
                active->addInspectorRiders();
            sweep = wasSelected ? Sweep::deselecting : Sweep::selecting;
        }
        return true;
    }

    if (wasSelected) {
        // Climbs to the first ancestor that is not marked: a marked knob in a marked group on an
        // unmarked panel makes the panel active.
        while (active->hasState(ControlState::marked) && active->getParentControl())
            active = active->getParentControl();
    } else {
        selectOnly(viewMan, active);
        showInOutline(*active);
    }

    if ((modifiers & AM_Modifier::control) && focused) {
        // Alt sets the editor's cloning option just for this cloneSelection() call.
        const ScopedFlag cloning(viewMan.editorOptions_.cloning,
                                 (modifiers & AM_Modifier::alt) != 0);
        // Without a clone the active control stays the one that was pressed.
        if (AM_ViewControl* clone = focused->cloneSelection())
            active = clone;
        rechainSelection(viewMan);
    } else if (!wasSelected && viewMan.isFirstClickEnabled() && active != viewMan.getRootView()) {
        sweep = Sweep::selecting;
    }
    return sweep != Sweep::none;
}

// A sweep takes the controls that lie as deep in the tree as the one where it began.
void AM_ViewMan::Pointer::sweepOver(AM_ViewControl* control) const {
    // Skipped are the starting control, those already in the wanted state and those at another
    // depth: a sweep begun at depth 3 leaves depth 4 alone.
    const bool selects = sweep == Sweep::selecting;
    if (control && active && control != active && control->isSelected() != selects &&
        getTreeDepth(*control) == getTreeDepth(*active))
        markSelected(*control, selects);
}

void AM_ViewMan::selectControl(AM_ViewControl* control, bool selected) {
    // Null clears the whole selection, whatever "selected" says.
    if (!control) {
        rechainSelection(*this, nullptr, true);
        pointer_->forgetHover();
    } else if (!control->isShown()) {
        // A hidden control is refused for deselecting as well as for selecting.
        AM_STD::trace("Can't select immutable control");
    } else if (!control->hasState(ControlState::locked | ControlState::noHandles) &&
               control != getRootView()) {
        markSelected(*control, selected);
    }
}

AM_ViewControl* AM_ViewMan::getFocusedControl() const {
    return pointer_->focused;
}

void AM_ViewMan::setFocusedControl(AM_ViewControl* control) {
    pointer_->focused = control;
}

// The focused control heads the chain of selected ones, so a successor means at least two.
bool AM_ViewMan::hasMultipleSelection() const {
    return getFocusedControl() && getFocusedControl()->getNextSelected();
}

void AM_ViewMan::setEditMode(bool on) {
    AM_RootView* root = getRootView();
    if (!root)
        return;
    // The first control's mode stands for that of its siblings; if it already agrees, the loop is
    // skipped.
    if (root->getFirstControl() && root->getFirstControl()->isEditMode() != on) {
        editMode_ = on;
        for (AM_ViewControl& control : root->subControls())
            control.setEditMode(on);
    }
    // Rebuilt at once rather than marked stale, so the chain fits the new mode before the next
    // tick.
    updateTimerChain();
    root->invalidate();
}

// Without a root view the answer is false and the correction stays untouched.
bool AM_ViewMan::snapToGrid(vec2 point, vec2& correction) const {
    return getRootView() && getRootView()->snapToGrid(point, correction);
}

void AM_ViewMan::setTemplateControl(AM_ViewControl* control) {
    registry_->templateControl = control;
}

AM_ViewControl* AM_ViewMan::getTemplateControl() const {
    return registry_->templateControl;
}
