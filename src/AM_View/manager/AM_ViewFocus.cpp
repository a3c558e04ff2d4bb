/*
 * Keeps the active control and the parameters pressed last. setActiveControl() goes through
 * activate(), then closes an open undo group and shows the new control's value.
 */
#include "AM_View/manager/AM_ViewFocus.h"

#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewUndo.h"

#include <utility>

void AM_ViewFocus::activate(AM_ViewControl* control) {
    AM_ViewControl* const previous = std::exchange(active_, control);
    if (previous && previous != control && previous->isFocusDrawn())
        previous->invalidate();
}

void AM_ViewFocus::setActiveControl(AM_ViewControl* control, bool pressed) {
    activate(control);
    isPressed_ = pressed;
    // This happens for a null control too, so that later changes begin a step of their own.
    if (viewMan_.history().getUndoHistory().isGroupOpen())
        viewMan_.history().commitUndoStep();
    if (!active_)
        return;
    if (viewMan_.options().isKeyControlEnabled() && !control->isEditMode())
        control->showFirstPortValue();
    control->showBoundsInInfoLine();
}

void AM_ViewFocus::rememberParameter(AM_ViewControl& pressed) {
    if (pressed.getNumPorts() == 0 || !pressed.getParamInfo())
        return;
    // The oldest of the ten drops off the end. A parameter pressed twice in a row takes two
    // places.
    std::shift_right(recentParameters_.begin(), recentParameters_.end(), 1);
    recentParameters_.front() = pressed.getParamInfo();
}

const ParamInfo* AM_ViewFocus::getRecentParameter(int k) const {
    // 1 reads place 0, the newest; 0 and 11 give null, as does a place not yet filled.
    if (k < 1 || k > numRecentParameters)
        return nullptr;
    return recentParameters_[static_cast<size_t>(k - 1)];
}
