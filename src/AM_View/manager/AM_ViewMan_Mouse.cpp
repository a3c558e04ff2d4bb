// Which control gets a press, a drag, a wheel step and the pointer's passing.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan_State.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/ScopedFlag.h"
#include "Platform/AM_Window.h"

#include <utility>

namespace {

constexpr int wheelCaptureLength = 20;  // ticks

void commitPendingUndo(AM_ViewMan& viewMan) {
    if (viewMan.getUndoHistory().hasPendingStep())
        viewMan.commitUndoStep();
}

// Some hosts open a menu of their own for a click on an automatable parameter.
bool isTakenByHost(AM_ViewControl& control, unsigned modifiers) {
    // Ports are counted first, so a control without them is not asked for a parameter. In edit
    // mode the host is not asked at all, and the press stays with the editor.
    const ParamInfo* parameter = control.getNumPorts() > 0 ? control.getParamInfo() : nullptr;
    return !control.isEditMode() && parameter && parameter->hasFlag(ParamFlag::automatable) &&
           control.viewInterface().handleHostCommand(static_cast<int>(parameter->ParamID),
                                                     modifiers);
}

}  // namespace

// The press is counted and open text input committed before anything can refuse the event. A modal
// window, a running handler, a pending theme or an excluded area then stops it; otherwise
// Pointer::press finds the control and decides whether drags will follow.
bool AM_ViewMan::handleMouseDown(vec2 point, unsigned modifiers) {
    Pointer& pointer = pointer_.get();
    ++pointer.numPresses;
    commitTextInput();
    if (isModalWindowActive()) {
        if (prompts_->windows)
            prompts_->windows->refocus();
        return false;
    }
    if (pointer.isEventGuarded) {
        AM_STD::trace("not taking handleMouseDown Event");
        return false;
    }
    // Presses, double clicks and wheel steps share this guard. One that arrives while another is
    // being handled, for instance from a nested event loop, is dropped instead of running inside
    // it.
    const ScopedFlag guard(pointer.isEventGuarded, true);
    const ScopedFlag state(pointer.eventState, AM_EventState::down);
    pointer.lastModifiers = modifiers;
    pointer.lastPoint = windowToView(point);
    pointer.endWheelCapture();
    if (clock_->pendingTheme)
        AM_STD::trace("omg... handleMouseDown during timed setup");
    if (pointer.refusesEvents(*this, pointer.lastPoint))
        return false;

    // Tracking that is still set means that the last press never got its release. The old control
    // gets it now, before press makes another control active.
    if (std::exchange(pointer.isTracking, false) && pointer.active) {
        AM_STD::trace("dragging was interrupted. sending mouse up");
        pointer.active->trackMouseUp(pointer.lastPoint);
    }
    pointer.sweep = Pointer::Sweep::none;
    return pointer.press(*this, pointer.lastPoint, modifiers);
}

// The control under the point becomes active even if the host then takes the click. Outside edit
// mode a shown control becomes the only selection; in edit mode a press without the secondary
// modifier goes to pressInEditMode first. If that takes it, isTracking stays false and later drags
// do not reach trackMouseDrag.
bool AM_ViewMan::Pointer::press(AM_ViewMan& viewMan, vec2 point, unsigned modifiers) {
    viewMan.setActiveControl(viewMan.findControlAt(point), true);
    if (!active || isTakenByHost(*active, modifiers))
        return false;
    if (!active->isEditMode()) {
        if (active->isShown())
            selectOnly(viewMan, active);
    } else if (!(modifiers & AM_Modifier::secondary) && pressInEditMode(viewMan, modifiers)) {
        return true;
    }

    const bool tracks = active->trackMouseDown(point, modifiers);
    // The press may have been the control's end.
    isTracking = tracks && active;
    // Asked again for the same reason: after trackMouseDown the active control may no longer
    // exist.
    if (active)
        rememberParameter(*active);
    return isTracking;
}

// A sweep has precedence, and without a tracked press a drag counts as a plain move. Otherwise it
// goes to the active control, wherever the pointer is by now.
bool AM_ViewMan::handleMouseDrag(vec2 point) {
    Pointer& pointer = pointer_.get();
    if (pointer.sweep != Pointer::Sweep::none) {
        pointer.sweepOver(findControlAt(windowToView(point)));
    } else if (!pointer.isTracking) {
        handleMouseMove(point);
    } else if (pointer.active && !pointer.isDragging && !isModalWindowActive() &&
               getDragCore().state != AM_DragDrop::SessionCore::State::active) {
        // A drag that comes in while trackMouseDrag is still running is dropped, since the branch
        // above asks for isDragging to be false.
        const ScopedFlag dragging(pointer.isDragging, true);
        const ScopedFlag state(pointer.eventState, AM_EventState::drag);
        pointer.lastPoint = windowToView(point);
        pointer.active->trackMouseDrag(pointer.lastPoint);
    }
    return false;
}

// Also under a dialog that has opened since the press: the host's gesture must end.
void AM_ViewMan::handleMouseUp(vec2 point) {
    Pointer& pointer = pointer_.get();
    pointer.sweep = Pointer::Sweep::none;
    // A release without a tracked press reaches no control, but it has already ended a sweep.
    if (!pointer.isTracking) {
        AM_STD::trace("MouseUp Without Tracking\n");
        return;
    }
    // Tracking holds while the control handles its release, so a mouse move arriving meanwhile
    // leaves the hover state alone.
    const ScopedFlag tracking(pointer.isTracking, true);
    const ScopedFlag state(pointer.eventState, AM_EventState::up);
    pointer.lastPoint = windowToView(point);
    if (pointer.active)
        pointer.active->trackMouseUp(pointer.lastPoint);
    // Committing after trackMouseUp lets the changes made on release join the same undo step.
    commitPendingUndo(*this);
}

// The pressed control gets abandonPress in place of trackMouseUp. The flag is cleared before the
// call, so a call back into this method does not abandon the press twice.
void AM_ViewMan::cancelMouseGestures() {
    pointer_->sweep = Pointer::Sweep::none;
    pointer_->endWheelCapture();
    if (std::exchange(pointer_->isTracking, false) && pointer_->active)
        pointer_->active->abandonPress();
}

void AM_ViewMan::handleDoubleClick(vec2 point, unsigned modifiers) {
    Pointer& pointer = pointer_.get();
    if (isModalWindowActive())
        return;
    if (pointer.isEventGuarded) {
        AM_STD::trace("not taking handleDoubleClick Event");
        return;
    }
    const ScopedFlag guard(pointer.isEventGuarded, true);
    pointer.lastModifiers = modifiers;
    pointer.lastPoint = windowToView(point);
    AM_ViewControl* control = findControlAt(pointer.lastPoint);
    // In edit mode a double click asks for a new name, except on a "Label", which receives the
    // click itself.
    if (control && control->isEditMode() && control->getTypeName() != "Label")
        control->requestRename();
    else if (control)
        control->trackDoubleClick(pointer.lastPoint, modifiers);
    commitPendingUndo(*this);
}

void AM_ViewMan::handleMouseWheel(vec2 point, unsigned modifiers, int step) {
    Pointer& pointer = pointer_.get();
    if (isModalWindowActive() || pointer.isEventGuarded)
        return;
    const ScopedFlag guard(pointer.isEventGuarded, true);
    const ScopedFlag state(pointer.eventState, AM_EventState::wheel);
    pointer.lastModifiers = modifiers;
    pointer.lastPoint = windowToView(point);
    if (!pointer.refusesEvents(*this, pointer.lastPoint))
        pointer.turnWheel(*this, pointer.lastPoint, modifiers, step);
    // A press that is being tracked and a captured wheel end their step themselves.
    if (!undoHistory_->isWheelGroupOpen() && !pointer.wheelCapture && !pointer.isTracking)
        commitPendingUndo(*this);
}

// Steps stay with the captured control while the pointer is within its bounds, even if
// findControlAt would name another. Once outside, the gesture is ended and the control under the
// point is sought.
void AM_ViewMan::Pointer::turnWheel(AM_ViewMan& viewMan, vec2 point, unsigned modifiers, int step) {
    if (wheelCapture && !wheelCapture->getBounds().contains(point))
        endWheelCapture();
    const AM_ControlRef<> control =
        wheelCapture ? wheelCapture.get() : viewMan.findControlAt(point);
    if (!control)
        return;
    // Only a step without a capture begins a gesture. A control that does not want gestures is
    // never captured here, so it gets this call at every step.
    if (!wheelCapture)
        control->beginWheelGesture();
    control->mouseWheel(step, modifiers);
    // Tested again, as mouseWheel may have removed the control. Each step sets the capture anew
    // and so puts its tick count back to 20.
    if (control && control->wantsWheelGestures())
        viewMan.setWheelCapture(control);
}

// The capture is emptied before the control is told, so a call that comes back here finds nothing
// to end.
void AM_ViewMan::Pointer::endWheelCapture() {
    if (AM_ViewControl* control = std::exchange(wheelCapture, {}))
        control->endWheelGesture();
}

void AM_ViewMan::setWheelCapture(AM_ViewControl* control) {
    pointer_->wheelCapture = control;
    pointer_->wheelCaptureTicks = wheelCaptureLength;
}

void AM_ViewMan::handleMouseMove(vec2 point) {
    if (isModalWindowActive())
        return;
    Pointer& pointer = pointer_.get();
    const vec2 viewPoint = windowToView(point);
    // Moving the pointer ends a wheel gesture, even within the bounds of the captured control.
    pointer.endWheelCapture();
    if (pointer.isTracking || pointer.refusesEvents(*this, viewPoint))
        return;
    pointer.lastPoint = viewPoint;
    pointer.hover(findControlAt(viewPoint), viewPoint);
}

// While a press is tracked the hover state stays as it is, even with the pointer outside.
void AM_ViewMan::handleMouseLeave() {
    if (!isTracking())
        pointer_->hover(nullptr, pointer_->lastHoverPoint);
}

// A control that declined the entry, by returning false from handleMouseMove, gets neither
// mouseMove nor mouseLeave. Going from an accepted A to B, hovered becomes B, A gets mouseLeave in
// state leave, then B gets handleMouseMove in state enter and its answer is kept.
void AM_ViewMan::Pointer::hover(AM_ViewControl* control, vec2 point) {
    const vec2 previous = std::exchange(lastHoverPoint, point);
    const ScopedFlag state(eventState, AM_EventState::inside);
    if (control && control == hovered) {
        if (isHoverAccepted)
            control->mouseMove(previous, point);
        return;
    }
    AM_ViewControl* const left = std::exchange(hovered, control);
    eventState = AM_EventState::leave;
    if (std::exchange(isHoverAccepted, false) && left)
        left->mouseLeave(previous, point);
    eventState = AM_EventState::enter;
    // Reads hovered, not the argument, since mouseLeave on the old control may have changed or
    // ended the new one.
    if (hovered)
        isHoverAccepted = hovered->handleMouseMove(previous, point);
}

// Drops the state silently, whereas hover with a null control would send mouseLeave.
void AM_ViewMan::Pointer::forgetHover() {
    hovered.reset();
    lastHoverPoint = {-1.0f, -1.0f};
    isHoverAccepted = false;
}

// Over an area that somebody else serves, and while the skin is about to go.
bool AM_ViewMan::Pointer::refusesEvents(AM_ViewMan& viewMan, vec2 point) const {
    const std::optional<AM_Rect>& excluded = viewMan.painter_->excluded;
    return (excluded && excluded->contains(point)) || viewMan.clock_->pendingTheme ||
           viewMan.skins_->absolutelyNoDrawing;
}

bool AM_ViewMan::isInteractiveAt(vec2 point, unsigned modifiers) {
    if (isModalWindowActive())
        return false;
    const vec2 viewPoint = windowToView(point);
    AM_ViewControl* control = findControlAt(viewPoint);
    // Empty space and controls in edit mode count as interactive; otherwise the control itself
    // decides.
    return !control || control->isEditMode() || control->allowsInteraction(viewPoint, modifiers);
}

// The previous control is repainted only if it shows the focus, which it has just lost. Activating
// the same control again repaints nothing.
void AM_ViewMan::Pointer::activate(AM_ViewControl* control) {
    AM_ViewControl* const previous = std::exchange(active, control);
    if (previous && previous != control && previous->isFocusDrawn())
        previous->invalidate();
}

void AM_ViewMan::setActiveControl(AM_ViewControl* control, bool pressed) {
    pointer_->activate(control);
    pointer_->isActivePressed = pressed;
    // Stands before the null check, so an open undo group is closed even when no control becomes
    // active. Later changes then do not join the step of the previous control.
    if (undoHistory_->isGroupOpen())
        commitUndoStep();
    if (!pointer_->active)
        return;
    if (isKeyControlEnabled() && !control->isEditMode())
        control->showFirstPortValue();
    control->showBoundsInInfoLine();
}

// The newest parameter goes to the front and the oldest drops out. Pressing the same control twice
// takes two places.
void AM_ViewMan::Pointer::rememberParameter(AM_ViewControl& control) {
    if (control.getNumPorts() == 0 || !control.getParamInfo())
        return;
    std::shift_right(recentParameters.begin(), recentParameters.end(), 1);
    recentParameters.front() = control.getParamInfo();
}

// Counts from 1, the parameter pressed last; 0 and numbers beyond the list give null.
const ParamInfo* AM_ViewMan::getRecentParameter(int k) const {
    if (k < 1 || k > Pointer::numRecentParameters)
        return nullptr;
    return pointer_->recentParameters[static_cast<size_t>(k - 1)];
}

AM_ViewControl* AM_ViewMan::getActiveControl() const {
    return pointer_->active;
}

bool AM_ViewMan::isActiveControlPressed() const {
    return pointer_->isActivePressed;
}

AM_ViewControl* AM_ViewMan::getHoveredControl() const {
    return pointer_->hovered;
}

vec2 AM_ViewMan::getLastMousePoint() const {
    return pointer_->lastPoint;
}

unsigned AM_ViewMan::getLastModifiers() const {
    return pointer_->lastModifiers;
}

unsigned AM_ViewMan::getModifierKeys() const {
    // Without a window the modifiers of the last press, double click or wheel step stand in.
    return window_ ? window_->modifiers() : getLastModifiers();
}

AM_EventState AM_ViewMan::getEventState() const {
    return pointer_->eventState;
}

uint64_t AM_ViewMan::getMouseDownCount() const {
    return pointer_->numPresses;
}

void AM_ViewMan::setTracking(bool tracking) {
    pointer_->isTracking = tracking;
}

bool AM_ViewMan::isTracking() const {
    return pointer_->isTracking;
}

// Lets events in again even if the handler that set the guard is still running.
void AM_ViewMan::clearEventGuard() {
    pointer_->isEventGuarded = false;
}
