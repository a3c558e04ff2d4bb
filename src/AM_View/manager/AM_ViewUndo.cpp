/*
 * Gathers records into undo steps, walks through them and keeps two buttons of the skin in line
 * with what can be undone or redone. Undo and redo share one walk, which closes an open group
 * first. Whatever may change the steps on either side ends by refreshing the buttons; adding a
 * record doesn't, because a step still being gathered counts only once it is committed or its key
 * group is open.
 */
#include "AM_View/manager/AM_ViewUndo.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

// Both member pointers must name the same direction: getStep looks at the step that walk is about
// to take, so it is read before walk runs.
void walkUndoHistory(AM_ViewMan& viewMan, void (AM_UndoHistory::*walk)(),
                     AM_UndoObject* (AM_UndoHistory::*getStep)() const) {
    AM_UndoHistory& history = viewMan.history().getUndoHistory();
    // Committed first, so that an undo takes back what the open group holds and not the step
    // before it.
    if (history.isGroupOpen())
        history.commit();

    // A step of several records restores every control by itself: clones must not follow as well.
    const bool broadcasts = viewMan.editing().isGeometryBroadcast();
    const AM_UndoObject* step = (history.*getStep)();
    viewMan.editing().setGeometryBroadcast(broadcasts && step && !step->getFirstChild());
    (history.*walk)();
    // Puts back the value read above, so a broadcast that was off before stays off.
    viewMan.editing().setGeometryBroadcast(broadcasts);
    viewMan.history().updateUndoButtons();
}

void updateUndoButton(AM_ViewMan& viewMan, std::string_view name, std::string_view highlightName,
                      bool hasStep) {
    AM_ViewControl* button = viewMan.tree().findControl(name);
    if (!button)
        return;
    // When there is a step but the skin has no such graphic, the button stays as it is.
    AM_Graphic* highlight = hasStep ? viewMan.resources().findGraphic(highlightName) : nullptr;
    // As a record: the button may be selected, and the rest of the selection keeps its graphics.
    if ((highlight || !hasStep) && highlight != button->getGraphic(0))
        button->setProperty("graphics", 0, highlight ? highlight->getName() : "");
}

}  // namespace

void AM_ViewUndo::addUndoObject(std::unique_ptr<AM_UndoObject> record) {
    if (record)
        history_.add(std::move(record));
}

void AM_ViewUndo::commitUndoStep() {
    // Asked before the commit, since afterwards the answer no longer tells whether there was a
    // step to end.
    const bool wasPending = history_.hasPendingStep();
    history_.commit();
    if (wasPending)
        updateUndoButtons();
}

void AM_ViewUndo::openKeyGroup() {
    if (history_.isKeyGroupOpen())
        return;
    history_.openKeyGroup();
    updateUndoButtons();
}

void AM_ViewUndo::undo() {
    walkUndoHistory(viewMan_, &AM_UndoHistory::undo, &AM_UndoHistory::getUndoStep);
}

void AM_ViewUndo::redo() {
    walkUndoHistory(viewMan_, &AM_UndoHistory::redo, &AM_UndoHistory::getRedoStep);
}

void AM_ViewUndo::flushUndoHistory() {
    AM_STD::trace("flushing Undo History");
    history_.clear();
    updateUndoButtons();
}

void AM_ViewUndo::forgetSkin() {
    history_.forgetSkin();
    updateUndoButtons();
}

void AM_ViewUndo::updateUndoButtons() {
    // While a key group is open, undo is lit even if the history has no finished step, and redo
    // stays dark.
    const bool isStepOpen = history_.isKeyGroupOpen();
    updateUndoButton(viewMan_, "UndoButton", "UndoHighlight", isStepOpen || history_.getUndoStep());
    updateUndoButton(viewMan_, "RedoButton", "RedoHighlight",
                     !isStepOpen && history_.getRedoStep());
}
