// Presses and wheel steps as gestures: the host hears their begin and end, and each is one undo
// step.
#include "AM_View/control/AM_ValueEntry.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"

namespace {

// A push button leaves nothing to undo, unless it changes more than itself.
bool canBeUndone(const AM_Port& port) {
    const auto* momentary = dynamic_cast<const iMomentaryControl*>(port.owner);
    return port.hasFlag(ParamFlag::undoesWholeState) ||
           (port.parameter && port.parameter->kind != ParamKind::meter &&
            !port.hasFlag(ParamFlag::noWheel | ParamFlag::readOnly) &&
            !(momentary && momentary->isMomentary(port.number)));
}

void noteAllPorts(AM_ViewControl& control) {
    for (int port = 0; port < control.getNumPorts(); ++port)
        control.pushParameterUndo(port);
}

// Whether the user's press is on another control, which has passed it on.
bool isPressedThroughAnother(const AM_ViewControl& control) {
    const AM_ViewControl* pressed = control.viewMan().focus().getActiveControl();
    return pressed && pressed != &control && pressed->isMouseGestureActive();
}

}  // namespace

// Every gesture begins here: presses and the wheel with all ports, keys with the one they edit.
bool AM_ViewControl::pushParameterUndo(int number) {
    const AM_Port* port = getPort(number);
    if (!port || !canBeUndone(*port))
        return false;
    viewMan_.history().addUndoObject(
        makeParameterUndo(viewMan_, "Change Parameter", *port->parameter, this));
    return true;
}

// The port may be bound anew before the gesture ends, so the parameter is noted.
void AM_ViewControl::beginHostGesture(const ParamInfo& parameter) {
    const int index = parameter.ParamID;
    if (std::ranges::count(hostGestures_, index) > 0)
        return;
    hostGestures_.push_back(index);
    viewInterface().notifyHostParameterChange(index, true);
}

void AM_ViewControl::endHostGestures() {
    for (const int index : std::exchange(hostGestures_, {}))
        viewInterface().notifyHostParameterChange(index, false);
}

// ---- Presses ----

bool AM_ViewControl::trackMouseDown(vec2 point, unsigned modifiers) {
    AM_ValueEntry::forget();
    mouseDownPoint_ = point;
    mouseModifiers_ = modifiers;
    return isEditMode() ? beginEditGesture(point, modifiers) : beginPlayGesture(point, modifiers);
}

void AM_ViewControl::beginHostGestures() {
    for (const AM_Port& port : ports_) {
        if (port.hasFlag(ParamFlag::automatable) && !holdsWhatItEdits_)
            beginHostGesture(*port.parameter);
    }
}

// The right button opens a menu, during which automation must go on; only a drag takes hold.
bool AM_ViewControl::beginPlayGesture(vec2 point, unsigned modifiers) {
    isMouseGestureActive_ = true;
    if (!(modifiers & AM_Modifier::secondary))
        beginHostGestures();
    noteAllPorts(*this);
    if (!isEnabled_)
        return true;

    const AM_ControlRef<> self(this);  // the press may open a menu, and anything happens meanwhile
    const bool isTracked = mouseDown(point, modifiers);
    if (self && !isTracked)
        endPlayGesture();
    return self && isTracked;
}

void AM_ViewControl::endPlayGesture() {
    endHostGestures();
    isMouseGestureActive_ = false;
    if (!isPressedThroughAnother(*this))
        viewMan_.history().commitUndoStep();
}

void AM_ViewControl::trackMouseDrag(vec2 point) {
    if (isEditMode()) {
        dragEditGesture(point);
    } else if (isEnabled_) {
        if (mouseModifiers_ & AM_Modifier::secondary)
            beginHostGestures();
        mouseDrag(point);
    }
}

void AM_ViewControl::trackMouseUp(vec2 point) {
    setStateBits(ControlState::dragged, false);
    if (isEditMode() && !isMouseGestureActive_)
        return;
    const AM_ControlRef<> self(this);
    if (isEnabled_)
        mouseUp(point);
    if (self)
        endPlayGesture();
}

void AM_ViewControl::abandonPress() {
    cancelTracking();
    setStateBits(ControlState::dragged, false);
    endPlayGesture();
}

void AM_ViewControl::trackDoubleClick(vec2 point, unsigned modifiers) {
    if (isEnabled_)
        mouseDoubleClick(point, modifiers);
}

// ---- The wheel ----

void AM_ViewControl::mouseWheel(int step, unsigned modifiers) {
    if (AM_ViewControl* parent = getParentControl())
        parent->mouseWheel(step, modifiers);
}

void AM_ViewControl::beginWheelGesture() {
    isWheelGestureActive_ = true;
    if (isMouseGestureActive_ || !wantsWheelGestures_)
        return;
    beginHostGestures();
    noteAllPorts(*this);
    viewMan_.history().getUndoHistory().openWheelGroup();
}

void AM_ViewControl::endWheelGesture() {
    const bool wasActive = std::exchange(isWheelGestureActive_, false);
    if (!wasActive || !wantsWheelGestures_ || isMouseGestureActive_)
        return;
    endHostGestures();
    if (!viewMan_.pointer().isTracking())
        viewMan_.history().commitUndoStep();
}

// ---- Keys ----

bool AM_ViewControl::dispatchKeyEvent(char32_t key, unsigned modifiers) {
    return isEnabled_ && handleKeyEvent(key, modifiers);
}

bool AM_ViewControl::handleKeyEvent(char32_t key, unsigned modifiers) {
    return AM_ValueEntry::handleKey(*this, key, modifiers);
}

bool AM_ViewControl::isValueEditableByText() const {
    const AM_Port* port = getPort(0);
    return !isPane_ && port && port->isBoundTo(PortKind::typeable) &&
           !port->hasFlag(ParamFlag::readOnly) &&
           port->parameter->minValue != port->parameter->maxValue &&
           viewMan_.options().isKeyControlEnabled();
}
