// A control under the hands of the GUI editor: selected, dragged, renamed, cloned and deleted.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_TextRequest.h"
#include "AM_View/geometry/AM_RectHelpers.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewTextInput.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"

namespace {

constexpr std::size_t shortestControlName = 3;
constexpr int nextModuleCloneMode = 17;  // the modes below it count parameters

// In the order of AM_ResizeHandle.
constexpr uint32_t edgesOfHandle[] = {
    ControlState::dragLeft | ControlState::dragTop,     ControlState::dragTop,
    ControlState::dragTop | ControlState::dragRight,    ControlState::dragRight,
    ControlState::dragRight | ControlState::dragBottom, ControlState::dragBottom,
    ControlState::dragLeft | ControlState::dragBottom,  ControlState::dragLeft,
};

// snapToGrid hands back a distance through its second argument, so the snapped point is the sum of
// both.
vec2 snapPoint(const AM_ViewMan& viewMan, vec2 point) {
    vec2 correction;
    viewMan.editing().snapToGrid(point, correction);
    return point + correction;
}

// Chooses the parameter for a port of the copy from the clone count of the editing state. A null
// result makes clone() leave that port unconnected.
const ParamInfo* findParameterOfClone(const AM_ViewMan& viewMan, const ParamInfo& original) {
    const AM_View_Interface& engine = viewMan.getViewInterface();
    const int mode = viewMan.editing().getCloneCount();
    // While isCloning() holds, the count plays no part and the copy shares the parameter of the
    // original.
    if (viewMan.editing().isCloning())
        return &original;
    if (mode <= 0)
        return nullptr;
    // A small count is a step in parameter IDs: with a count of 3, a control bound to parameter 40
    // yields a copy bound to 43. The largest step is 16.
    if (mode < nextModuleCloneMode)
        return engine.getParamInfo(original.ParamID + mode);
    // From 17 on the size of the count no longer matters. The copy gets the parameter with the
    // same short name in the module whose ID is one higher, or none if there is no such module.
    const ModuleInfo* module = engine.getModuleInfo(original.moduleID + 1);
    return module ? engine.findParameterByName(module->shortName, original.shortName) : nullptr;
}

}  // namespace

void AM_ViewControl::setEditMode(bool on) {
    // The comparison needs the old mode, so it has to come before the bit is stored. A call that
    // changes nothing leaves the timer chain alone.
    if (on != isEditMode() && isInTimerChain())
        viewMan_.clock().invalidateTimerChain();
    setStateBits(ControlState::editMode, on);
    for (AM_ViewControl& child : subControls())
        child.setEditMode(on);
    invalidate();
}

void AM_ViewControl::setDisposed(bool disposed) {
    if (disposed)
        viewMan_.pointer().forgetHoverOver(*this);
    forEachControl([&](AM_ViewControl& control) {
        control.setStateBits(ControlState::disposed, disposed);
        // Cleared in both directions, so a control that returns from disposal comes back
        // unselected.
        control.setStateBits(ControlState::selected | ControlState::marked, false);
        if (disposed)
            viewMan_.tree().forgetControl(control);
    });
}

// The parameter is the number of layers that remain. If the current layer is gone, the last
// remaining one takes its place: with count 3, layer 5 becomes layer 2.
void AM_ViewControl::removeLayersFrom(int count) {
    numLayers_ = count;
    setCurrentLayer(std::min(currentLayer_, count - 1));
}

// ---- The selection ----

AM_ViewControl* AM_ViewControl::updateSelection(AM_ViewControl* clicked, bool clearFirst) {
    // The selected controls are first collected in tree order and linked afterwards, because
    // chainSelection() resets the link of each control that it visits.
    std::vector<AM_ViewControl*> chain;
    chainSelection(clicked, clearFirst, false, chain);
    AM_ViewControl* first = nullptr;
    // Linking runs from the back, so each control is given the one found just before. For A, B, C,
    // first C gets null, then B gets C and A gets B, and first ends as A.
    for (auto control = chain.rbegin(); control != chain.rend(); ++control)
        (*control)->nextSelected_ = std::exchange(first, *control);
    if (clicked)  // not during the walk: the inspector adds controls
        clicked->addInspectorRiders();
    return first;
}

// Walks the subtree, updates the selection bits and appends the selected controls to the chain.
// With mark set, an ancestor is selected already.
void AM_ViewControl::chainSelection(AM_ViewControl* clicked, bool clearFirst, bool mark,
                                    std::vector<AM_ViewControl*>& chain) {
    const uint32_t before = state_;
    // The clicked control is selected in any case; others keep their selection unless clearFirst
    // is set.
    setStateBits(ControlState::selected, this == clicked || (isSelected() && !clearFirst));
    setStateBits(ControlState::marked, mark);
    if (state_ != before && (isEditMode() || isFocusDrawn_))
        invalidate();

    nextSelected_.reset();
    // A selected control below another selected one stays out of the chain. moveBy() and clone()
    // take children along, so it would otherwise be moved or copied twice.
    if (isSelected() && !mark)
        chain.push_back(this);
    for (AM_ViewControl& child : subControls())
        child.chainSelection(clicked, clearFirst, mark || isSelected(), chain);
}

// Unlinks this control from the chain that starts at the focused control. Its own link is read for
// both repairs and may therefore be reset only at the end.
void AM_ViewControl::leaveSelection() {
    AM_ViewControl* before = viewMan_.selection().getFocusedControl();
    // The head of the chain has no predecessor to repair, so the focus passes to its successor,
    // which may be null.
    if (before == this)
        viewMan_.selection().setFocusedControl(nextSelected_);
    // Ends at the predecessor, or at null if this control was the head or isn't in the chain at
    // all.
    while (before && before->nextSelected_ != this)
        before = before->nextSelected_;
    if (before)
        before->nextSelected_ = nextSelected_;
    nextSelected_.reset();
}

// Follows the links from this control on, so it gives the whole selection only when called on the
// first one. The result holds this control even if it isn't selected. Callers loop over the
// finished list, so links that change meanwhile don't alter which controls they reach.
std::vector<AM_ViewControl*> AM_ViewControl::getSelectionFromHere() {
    std::vector<AM_ViewControl*> selection;
    for (AM_ViewControl* control = this; control; control = control->nextSelected_)
        selection.push_back(control);
    return selection;
}

void AM_ViewControl::selectionMessage(AM_Object& receiver, AM_Message message) {
    for (AM_ViewControl* control : getSelectionFromHere())
        receiver.receiveMessage(control, message);
}

void AM_ViewControl::dumpSelection() {
    for (const AM_ViewControl* control : getSelectionFromHere())
        AM_STD::trace("selected: %s", control->getName());
}

// ---- Moving and resizing with the mouse ----

AM_ViewControl& AM_ViewControl::getDraggedSelection() {
    // Without a focused control the gesture acts on this control alone.
    AM_ViewControl* first = viewMan_.selection().getFocusedControl();
    return first ? *first : *this;
}

// Decides what a press in the editor starts. True means that a drag has begun and its undo objects
// are stored; a press that opens the menu or meets a locked control gives false.
bool AM_ViewControl::beginEditGesture(vec2 point, unsigned modifiers) {
    // Drag bits of an earlier gesture must go first, or its edges would join those set below.
    setStateBits(ControlState::dragged, false);
    if (modifiers & AM_Modifier::secondary) {
        showEditMenu(point);
        return false;
    }
    if (hasState(ControlState::clickThrough))
        mouseDown(point, modifiers);
    showBoundsInInfoLine();
    if (hasState(ControlState::locked))
        return false;

    // dragEditGesture() measures from these bounds through the whole drag, while bounds_ itself
    // changes with each step.
    boundsAtDragStart_ = bounds_;
    // Handles count only while the bounds are shown and the control may be resized. Otherwise a
    // press on an edge moves the control.
    const AM_ResizeHandle handle =
        !hasState(ControlState::noResize) && viewMan_.editing().isShowBounds()
            ? hitTestResizeHandle(bounds_, point)
            : AM_ResizeHandle::none;
    if (handle == AM_ResizeHandle::none) {
        // Pushed at the press, before the first drag step changes any bounds.
        getDraggedSelection().pushEditUndo("move", EditKind::move);
        setStateBits(ControlState::dragMove, true);
    } else {
        getDraggedSelection().pushEditUndo("resize", EditKind::resize);
        // The handle is used directly as an index, so the table must keep the order of the
        // enumeration. A corner handle sets two edge bits at once.
        setStateBits(edgesOfHandle[static_cast<int>(handle)], true);
    }
    return true;
}

void AM_ViewControl::dragEditGesture(vec2 point) {
    if (!hasState(ControlState::dragged))
        return;
    // Taken from the start of the drag and the whole mouse distance, not from the last step, so
    // that snapping errors don't add up.
    const AM_Rect wanted = boundsAtDragStart_.translated(point - mouseDownPoint_);
    // This is the distance still to go from the present bounds. With a start at x 10, the mouse 13
    // to the right and a grid that takes 23 to 24, a control now at 16 gets 8.
    const vec2 corner = snapPoint(viewMan_, wanted.position()) - bounds_.position();
    // The far corner is snapped by itself, so a dragged right or bottom edge meets the grid even
    // where the opposite edge doesn't.
    const vec2 farCorner = snapPoint(viewMan_, wanted.position() + wanted.size()) -
                           (bounds_.position() + bounds_.size());
    const auto ifDragged = [&](uint32_t edge, float distance) {
        return hasState(edge) ? distance : 0.0f;
    };
    // Growth counts outwards, hence the minus for left and top: a left edge that goes 8 to the
    // left has corner.x -8 and grows by 8. Edges that aren't dragged give 0.
    const AM_Growth growth{ifDragged(ControlState::dragLeft, -corner.x),
                           ifDragged(ControlState::dragTop, -corner.y),
                           ifDragged(ControlState::dragRight, farCorner.x),
                           ifDragged(ControlState::dragBottom, farCorner.y)};

    // All selected controls get the distance worked out for this one. Snapping them one by one
    // would shift them against each other.
    for (AM_ViewControl* control : getDraggedSelection().getSelectionFromHere()) {
        if (hasState(ControlState::dragMove))
            control->moveBy(corner);
        else
            control->growBy(growth);
    }
    showBounds(true);
}

void AM_ViewControl::showBoundsInInfoLine() {
    if (isEditMode())
        showBounds(false);
}

void AM_ViewControl::showBounds(bool isChanging) {
    AM_ViewInfoLine& line = viewMan_.infoLines().getInfoLine(AM_ViewInfoLine::editLine);
    line.setSource(getName());
    line.setLabel("Bounds");
    line.setValueText(formatBoundsText(bounds_));
    viewMan_.infoLines().setInfoLineShown(AM_ViewInfoLine::editLine, isChanging);
}

// Stores one undo object for this control and then recurses along the links, so it has to be
// called on the first control of the selection to cover it all.
void AM_ViewControl::pushEditUndo(std::string_view name, EditKind kind) {
    if (kind == EditKind::remove)
        viewMan_.history().addUndoObject(std::make_unique<AM_ViewControl_DeleteUndo>(name, *this));
    else
        viewMan_.history().addUndoObject(
            std::make_unique<AM_ViewControl_BoundsUndo>(*this, name, kind == EditKind::resize));
    if (nextSelected_)
        nextSelected_->pushEditUndo(name, kind);
}

// ---- Names and menus ----

void AM_ViewControl::rename(std::string_view typed) {
    // Cut before the comparison and the search, so that both see the name as it would be stored.
    const std::string_view name = AM_STD::cutAtCharacter(typed, maximumNameLength);
    if (name == getName() ||
        !checkNewName(viewMan_, name, viewMan_.tree().findControl(name), shortestControlName))
        return;
    setName(name);
    invalidate();
}

void AM_ViewControl::requestRename() {
    if (hasState(ControlState::canvas))  // every skin names it as its parent
        return;
    viewMan_.textInput().requestTextInput(
        *this, {.text = getName(),
                .capacity = maximumNameLength + 1,
                .accept = [this](const std::string& name) { rename(name); }});
}

// ---- Clones ----

AM_ViewControl* AM_ViewControl::clone(AM_ViewControl* newParent, vec2 offset) {
    AM_ViewControl* parent = newParent ? newParent : getParentControl();
    // A control can't be cloned into its own subtree, nor without a parent or a create function in
    // its type.
    if (!getType().create || !parent || parent->isInside(*this))
        return nullptr;
    // The offset is applied to the place within the parent, so a copy under another parent keeps
    // its relative position.
    const vec2 place = getRelativePosition() + offset;
    AM_ViewControl& copy = parent->addOnLayers(
        getType().create(viewMan_, {place.x, place.y, bounds_.width, bounds_.height}), layerMask_);

    for (int slot = 0; slot < getNumColours(); ++slot)
        copy.storeColour(getColour(slot), slot);
    for (int slot = 0; slot < getNumGraphics(); ++slot)
        copy.storeGraphic(getGraphic(slot), slot);
    copy.copyProperties(*this, &AM_SettingUse::cloned);
    copy.setPrototype(this);
    copy.setStateFlags(isFlag20Set(), !isShown());
    for (const AM_Port& port : ports_) {
        if (const auto* bound =
                port.parameter ? findParameterOfClone(viewMan_, *port.parameter) : nullptr)
            copy.connectParameterPort(port.number, bound);
    }
    cloneChildrenInto(copy);
    copySettingsTo(copy);

    // The copy takes over the state, selection included, before the original is deselected. In the
    // opposite order the copy would never be selected.
    copy.setState(state_);
    setStateBits(ControlState::selected, false);
    invalidate();
    return &copy;
}

// The first children may be parts that the copy has built for itself.
void AM_ViewControl::cloneChildrenInto(AM_ViewControl& copy) {
    // If the new copy already has 2 children and the original has 5, the first 2 are passed over
    // and the other 3 are cloned.
    uint32_t numOwnParts = copy.countChildren();
    for (AM_ViewControl& child : subControls()) {
        if (numOwnParts > 0)
            --numOwnParts;
        else if (!child.clone(&copy))
            AM_STD::trace("ERROR: couldn't clone child of %s", getName());
    }
}

// Clones the selection from this control on and stores a creation undo for each copy. A control
// that can't be cloned is skipped; the result is the first copy that was made, or null if there is
// none.
AM_ViewControl* AM_ViewControl::cloneSelection(vec2 offset) {
    AM_ViewControl* first = nullptr;
    for (AM_ViewControl* control : getSelectionFromHere()) {
        AM_ViewControl* copy = control->clone(nullptr, offset);
        if (copy)
            pushCreationUndo(*copy);
        first = first ? first : copy;
    }
    return first;
}
