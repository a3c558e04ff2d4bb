#include "AM_View/manager/AM_ViewKeys.h"

#include "AM_View/core/AM_ControlRoles.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/AM_View_Pane.h"
#include "AM_View/core/iPresetList.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"

#include <limits>

namespace {

// Finds the nearest control in the direction of an arrow, within the row or the column in which
// the run of arrows began.
class KeyFocusNeighbours {
public:
    KeyFocusNeighbours(AM_ViewControl& active, const AM_ViewControl& origin, char32_t arrow)
        : active_(active),
          arrow_(arrow),
          from_(turnToRight(active.getBounds())),
          row_(turnToRight(origin.getBounds())) {}

    void consider(AM_ViewControl& control) {
        const AM_Rect to = turnToRight(control.getBounds());
        if (&control == &active_ || to.y > row_.bottom() || row_.y > to.bottom() ||
            to.x < from_.centre().x || !control.isVisible() || !control.isValueEditableByText())
            return;
        const vec2 start{from_.right(), row_.centre().y};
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
        if (arrow_ == AM_Key::left || arrow_ == AM_Key::up)
            rect.x = -rect.right();
        return rect;
    }

    const AM_ViewControl& active_;
    char32_t arrow_;
    AM_Rect from_;
    AM_Rect row_;
    AM_ViewControl* best_ = nullptr;
    float bestDistance_ = std::numeric_limits<float>::max();
};

bool isArrowKey(char32_t key) {
    return key >= AM_Key::left && key <= AM_Key::down;
}

// Ctrl-Z is the host's until something has been changed here; from then on it stays the editor's,
// so that one press too many doesn't undo the song.
bool handleUndoKey(AM_ViewUndo& history, char32_t key, unsigned modifiers) {
    const bool isZ = key == 'z' || key == 'Z';
    const AM_UndoHistory& steps = history.getUndoHistory();
    // A run of keys is pending until something else is done.
    const bool hasSteps = steps.hasPendingStep() || steps.getUndoStep() || steps.getRedoStep();
    const bool isUndoKey = modifiers & AM_Modifier::alt
                               ? isZ || key == 'u' || key == 'r'
                               : isZ && (modifiers & AM_Modifier::control) && hasSteps;
    if (!isUndoKey)
        return false;
    if (key == 'r' || (isZ && (modifiers & AM_Modifier::shift)))
        history.redo();
    else
        history.undo();
    return true;
}

// Not while its page is shut: the arrow keys would load sounds unseen.
bool focusPresetSelector(AM_ViewMan& viewMan) {
    AM_ViewControl* found = nullptr;
    forEachViewControl(viewMan.tree().getRootControl(), [&](AM_ViewControl& control) {
        const auto* selector = dynamic_cast<const iPresetSelector*>(&control);
        if (!found && selector && selector->getModuleName() == mainPresetListName)
            found = &control;
    });
    if (!found || !found->ensureVisible())
        return false;
    viewMan.focus().setActiveControl(nullptr);
    viewMan.focus().setActiveControl(found);
    return true;
}

// What a click has laid over the page; the frontmost of several.
AM_View_Pane* findFloatingPane(AM_ViewMan& viewMan) {
    AM_View_Pane* front = nullptr;
    forEachViewControl(viewMan.tree().getRootControl(), [&](AM_ViewControl& control) {
        auto* pane = dynamic_cast<AM_View_Pane*>(&control);
        if (pane && pane->options().hideOnInit && pane->isVisible())
            front = pane;
    });
    return front;
}

bool closeFloatingPane(AM_ViewMan& viewMan) {
    AM_View_Pane* front = findFloatingPane(viewMan);
    if (!front)
        return false;
    viewMan.pointer().handleMouseLeave();  // what it pointed at may go
    front->setVisibleForLayer(false);
    return true;
}

AM_ViewControl* findPresetSelectorIn(const AM_View_Pane* pane) {
    AM_ViewControl* list = nullptr;
    forEachViewControl(pane ? pane->getFirstControl() : nullptr, [&](AM_ViewControl& control) {
        if (dynamic_cast<const iPresetSelector*>(&control))
            list = &control;
    });
    return list;
}

// Before the list is clicked, too, and again after its tags: the host would select all that it has.
bool selectAllInOpenList(AM_ViewMan& viewMan, char32_t key, unsigned modifiers) {
    if (modifiers != AM_Modifier::control || (key != 'a' && key != 'A'))
        return false;
    auto* list = dynamic_cast<iKeyList*>(findPresetSelectorIn(findFloatingPane(viewMan)));
    return list && list->handleListKey(key, modifiers);
}

// A list of presets that has been opened over the page gets the arrows before it is clicked, and
// Enter closes that of a module: the arrows have chosen.
bool handleOpenListKey(AM_ViewMan& viewMan, char32_t key, unsigned modifiers) {
    const bool isArrow = key == AM_Key::up || key == AM_Key::down;
    AM_View_Pane* pane = isArrow || key == AM_Key::enter ? findFloatingPane(viewMan) : nullptr;
    AM_ViewControl* const list = findPresetSelectorIn(pane);
    // Unless the folders beside it or a knob have been clicked since.
    const AM_ViewControl* active = viewMan.focus().getActiveControl();
    const AM_Port* port = active ? active->getPort(0) : nullptr;
    const bool isElsewhere =
        active && active != list && active->isVisible() && pane &&
        (active->isInside(*pane) || (port && port->isBoundTo(PortKind::typeable)));
    if (!list || isElsewhere)
        return false;
    if (!isArrow)
        return dynamic_cast<const iPresetSelector&>(*list).getModuleName() != mainPresetListName &&
               closeFloatingPane(viewMan);
    if (active != list)
        viewMan.focus().setActiveControl(list);
    return list->dispatchKeyEvent(key, modifiers);
}

// An edit without a change, so that the host takes the parameter for the one touched last.
void touchFirstParameter(AM_ViewControl& control) {
    const AM_Port* port = control.getPort(0);
    if (!port || !port->isBoundTo(PortKind::numbers))
        return;
    const int index = port->parameter->ParamID;
    AM_View_Interface& interface = control.viewInterface();
    interface.view_setParameter(index, interface.getParameterValue(index));
}

}  // namespace

bool AM_ViewKeys::handleKeyEvent(char32_t key, unsigned modifiers) {
    if (viewMan_.prompts().isModalWindowActive() || viewMan_.textInput().isTextInputOpen())
        return viewMan_.textInput().handleTextInputKey(key, modifiers);
    return viewMan_.pointer().handleKey(modifiers, [&] {
        if (handleUndoKey(viewMan_.history(), key, modifiers))
            return true;
        const bool isEditing = viewMan_.getProcessDescription().guiEditor;
        const AM_ControlRef<> active = viewMan_.focus().getActiveControl();
        auto* list = dynamic_cast<iKeyList*>(active.get());
        const bool isInList = list && active->isVisible();
        if (!isEditing && (isInList ? list->handleListKey(key, modifiers)
                                    : selectAllInOpenList(viewMan_, key, modifiers)))
            return true;
        const auto code = static_cast<char32_t>(AM_Key::toControlCode(key, modifiers));
        if (isEditing)
            return code != 0 && edit(code, modifiers);
        // Controls would take Home for '$' and Ctrl-M for Enter: what only has such a code is the
        // host's.
        return code == key && play(code, modifiers);
    });
}

// The space bar starts and stops the song, whatever has been clicked.
bool AM_ViewKeys::play(char32_t key, unsigned modifiers) {
    if (key == ' ')
        return false;
    if (key == AM_Key::escape && viewMan_.midiLearn().getLearnController()) {
        viewMan_.midiLearn().midiLearnStop();
        return true;
    }
    AM_ControlRef<> active = viewMan_.focus().getActiveControl();
    if (active && !active->isVisible())
        active.reset();
    if (handleOpenListKey(viewMan_, key, modifiers))
        return true;
    const bool typesValues = viewMan_.options().isKeyControlEnabled();
    if (active && (isArrowKey(key) || typesValues) && active->dispatchKeyEvent(key, modifiers))
        return true;
    if (active && typesValues && key == 'p')
        return focusPresetSelector(viewMan_);
    if (key == AM_Key::escape && closeFloatingPane(viewMan_))
        return true;
    if (!isArrowKey(key))
        arrowAxis_ = Axis::none;
    else if (active && moveFocus(*active, key))
        return true;
    viewMan_.pointer().clearEventGuard();
    return forwardKeyToKeyGrabber(key, modifiers);
}

bool AM_ViewKeys::moveFocus(AM_ViewControl& active, char32_t arrow) {
    const bool isHorizontal = arrow == AM_Key::left || arrow == AM_Key::right;
    const Axis axis = isHorizontal ? Axis::horizontal : Axis::vertical;
    // A press begins a new run, too.
    if (axis != arrowAxis_ || !arrowOrigin_ || viewMan_.focus().isActiveControlPressed())
        arrowOrigin_ = &active;
    arrowAxis_ = axis;

    const AM_ViewTree& tree = viewMan_.tree();
    KeyFocusNeighbours neighbours(active, *arrowOrigin_, arrow);
    forEachViewControl(tree.getRootControl(),
                       [&](AM_ViewControl& control) { neighbours.consider(control); });
    const AM_ViewControl* best = neighbours.getBest();
    AM_ViewControl* target = best ? tree.findControlAt(best->getBounds().centre()) : nullptr;
    if (!target)
        return false;
    touchFirstParameter(*target);
    viewMan_.focus().setActiveControl(target);
    target->invalidate();
    return true;
}

void AM_ViewKeys::setKeyGrabber(AM_ViewControl& control) {
    grabber_ = &control;
}

bool AM_ViewKeys::forwardKeyToKeyGrabber(char32_t key, unsigned modifiers) {
    return grabber_ && grabber_->dispatchKeyEvent(key, modifiers);
}
