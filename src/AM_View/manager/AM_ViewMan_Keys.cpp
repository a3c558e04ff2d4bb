// Where a key goes: to a text field, to undo, to the active control, to a neighbour, to the host.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/manager/AM_ViewMan_State.h"
#include "AM_View/manager/ScopedFlag.h"
#include "Platform/AM_Input.h"

#include <limits>

namespace {

// Finds the nearest control in the direction of an arrow, within the row or the column in which
// the run of arrows began.
class KeyFocusNeighbours {
public:
    // The row comes from the control where the run began, not from the active one, so repeated
    // arrows don't drift away from it.
    KeyFocusNeighbours(AM_ViewControl& active, const AM_ViewControl& origin, char32_t arrow)
        : active_(active),
          arrow_(arrow),
          from_(turnToRight(active.getBounds())),
          row_(turnToRight(origin.getBounds())) {}

    // Works in the turned plane, where the arrow points right. A candidate must touch the row's
    // height, and its left edge may not lie before the active control's centre.
    void consider(AM_ViewControl& control) {
        const AM_Rect to = turnToRight(control.getBounds());
        if (&control == &active_ || to.y > row_.bottom() || row_.y > to.bottom() ||
            to.x < from_.centre().x || !control.isVisible() || !control.isValueEditableByText())
            return;
        const vec2 start{from_.right(), row_.centre().y};
        // The point of the candidate's left edge closest to the row's centre line. With a start at
        // (50, 20) and a candidate at x 80 from y 10 to 40, it is (80, 20), at a distance of 30.
        // On equal distances the control visited first stays.
        const vec2 nearest{to.x, std::max(to.y, std::min(start.y, to.bottom()))};
        if (const float distance = (nearest - start).length(); distance < bestDistance_) {
            bestDistance_ = distance;
            best_ = &control;
        }
    }

    AM_ViewControl* getBest() const { return best_; }

private:
    // Mirrors the plane so that the arrow points to the right.
    AM_Rect turnToRight(AM_Rect rect) const {
        if (arrow_ == AM_Key::up || arrow_ == AM_Key::down)
            rect = {rect.y, rect.x, rect.height, rect.width};
        // The mirrored left edge is the former right one. For up, {10, 20, 30, 40} is swapped to
        // {20, 10, 40, 30} and then begins at -60.
        if (arrow_ == AM_Key::left || arrow_ == AM_Key::up)
            rect.x = -rect.right();
        return rect;
    }

    const AM_ViewControl& active_;
    // Must stay declared before the two rectangles: their initialisers call turnToRight(), which
    // reads it.
    char32_t arrow_;
    AM_Rect from_;
    AM_Rect row_;
    AM_ViewControl* best_ = nullptr;
    float bestDistance_ = std::numeric_limits<float>::max();
};

bool isArrowKey(char32_t key) {
    // Relies on the arrow codes lying together, from left to down.
    return key >= AM_Key::left && key <= AM_Key::down;
}

// With Alt, z and u undo, while r and Shift+z redo. Returns true for these keys even if there was
// nothing to undo or redo.
bool handleUndoKey(AM_ViewMan& viewMan, char32_t key, unsigned modifiers) {
    const bool isZ = key == 'z' || key == 'Z';
    if (!(modifiers & AM_Modifier::alt) || !(isZ || key == 'u' || key == 'r'))
        return false;
    if (key == 'r' || (isZ && (modifiers & AM_Modifier::shift)))
        viewMan.redo();
    else
        viewMan.undo();
    return true;
}

bool focusPresetSelector(AM_ViewMan& viewMan) {
    AM_ViewControl* found = nullptr;
    forEachViewControl(viewMan.getRootControl(), [&](AM_ViewControl& control) {
        const auto* selector = dynamic_cast<const iPresetSelector*>(&control);
        // The walk goes on after a hit, so the test of found keeps the first one.
        if (!found && selector && selector->getModuleName() == mainPresetListName)
            found = &control;
    });
    if (found) {
        viewMan.setActiveControl(nullptr);
        found->ensureVisible();
        viewMan.setActiveControl(found);
    }
    return found != nullptr;
}

// An edit without a change, so that the host takes the parameter for the one touched last.
void touchFirstParameter(AM_ViewControl& control) {
    const AM_Port* port = control.getPort(0);
    if (!port || !port->isBoundTo(PortKind::numbers))
        return;
    const int index = static_cast<int>(port->parameter->ParamID);
    AM_View_Interface& interface = control.viewInterface();
    // Writes back the value just read.
    interface.view_setParameter(index, interface.getParameterValue(index));
}

}  // namespace

// Returns whether the key was used. An open question or text input gets it before any other test.
bool AM_ViewMan::handleKeyEvent(char32_t key, unsigned modifiers) {
    if (isModalWindowActive())
        return handleTextInputKey(key, modifiers);
    Pointer& pointer = pointer_.get();
    if (pointer.isEventGuarded) {
        AM_STD::trace("not taking Key Event");
        return false;
    }
    // While this key is handled, a nested one is refused above, until clearEventGuard() lifts
    // that.
    const ScopedFlag guard(pointer.isEventGuarded, true);
    const ScopedFlag state(pointer.eventState, AM_EventState::key);
    // Noted even if one of the next tests turns the key away.
    pointer.lastModifiers = modifiers;
    if (painter_->excluded)
        return false;
    if (pointer.isTracking) {
        AM_STD::trace("no key events while mousing please!\n");
        return false;
    }
    pointer.endWheelCapture();
    if (handleUndoKey(*this, key, modifiers))
        return true;
    return description_.guiEditor ? Keys::edit(*this, key, modifiers)
                                  : keys_->play(*this, key, modifiers);
}

bool AM_ViewMan::Keys::play(AM_ViewMan& viewMan, char32_t key, unsigned modifiers) {
    const AM_ControlRef<> active = viewMan.getActiveControl();
    // Arrows are offered to the active control in any case, other keys only while key control is
    // enabled. The reference is tested again below, after the control has handled the key.
    if (active && (isArrowKey(key) || viewMan.isKeyControlEnabled()) &&
        active->dispatchKeyEvent(key, modifiers))
        return true;
    if (active && key == 'p')
        return focusPresetSelector(viewMan);
    // Another key that gets this far ends the run, so the next arrow starts from the control
    // active then.
    if (!isArrowKey(key))
        arrowAxis = Axis::none;
    else if (active && moveFocus(*active, key))
        return true;
    // Lifted before the key is passed on, so that a key event the grabber sends back here isn't
    // refused.
    viewMan.clearEventGuard();
    return viewMan.forwardKeyToKeyGrabber(key, modifiers);
}

bool AM_ViewMan::Keys::moveFocus(AM_ViewControl& active, char32_t arrow) {
    AM_ViewMan& viewMan = active.viewMan();
    const bool isHorizontal = arrow == AM_Key::left || arrow == AM_Key::right;
    const Axis axis = isHorizontal ? Axis::horizontal : Axis::vertical;
    // A press begins a new run, too.
    if (axis != arrowAxis || !arrowOrigin || viewMan.isActiveControlPressed())
        arrowOrigin = &active;
    arrowAxis = axis;

    KeyFocusNeighbours neighbours(active, *arrowOrigin, arrow);
    forEachViewControl(viewMan.getRootControl(),
                       [&](AM_ViewControl& control) { neighbours.consider(control); });
    const AM_ViewControl* best = neighbours.getBest();
    // What lies at the centre of the best match takes the focus, which may be another control on
    // top of it. If nothing is found there, the key goes on to the grabber.
    AM_ViewControl* target = best ? viewMan.findControlAt(best->getBounds().centre()) : nullptr;
    if (!target)
        return false;
    touchFirstParameter(*target);
    viewMan.setActiveControl(target);
    target->invalidate();
    return true;
}

bool AM_ViewMan::forwardKeyToKeyGrabber(char32_t key, unsigned modifiers) {
    return keys_->grabber && keys_->grabber->dispatchKeyEvent(key, modifiers);
}

// May still name the origin of a finished run, as only arrowAxis is reset at its end.
AM_ViewControl* AM_ViewMan::getArrowKeyOrigin() const {
    return keys_->arrowOrigin;
}
