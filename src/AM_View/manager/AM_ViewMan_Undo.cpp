// The editor's undo history, and the two buttons of a skin that show what it holds.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_ViewMan.h"

namespace {

void walkUndoHistory(AM_ViewMan& viewMan, void (AM_UndoHistory::*walk)(),
                     AM_UndoObject* (AM_UndoHistory::*getStep)() const) {
    AM_UndoHistory& history = viewMan.getUndoHistory();
    if (history.isGroupOpen())
        history.commit();

    // A step of several records restores every control by itself: clones must not follow as well.
    const bool broadcasts = viewMan.isGeometryBroadcast();
    const AM_UndoObject* step = (history.*getStep)();
    viewMan.setGeometryBroadcast(broadcasts && step && !step->getFirstChild());
    (history.*walk)();
    viewMan.setGeometryBroadcast(broadcasts);
    viewMan.updateUndoButtons();
}

void updateUndoButton(AM_ViewMan& viewMan, std::string_view name, std::string_view highlightName,
                      bool hasStep) {
    AM_ViewControl* button = viewMan.findControl(name);
    if (!button)
        return;
    AM_Graphic* highlight = hasStep ? viewMan.findGraphic(highlightName) : nullptr;
    if ((highlight || !hasStep) && highlight != button->getGraphic(0))
        button->setGraphic(highlight, 0);
}

}  // namespace

void AM_ViewMan::addUndoObject(std::unique_ptr<AM_UndoObject> record) {
    if (record)
        undoHistory_->add(std::move(record));
}

void AM_ViewMan::commitUndoStep() {
    const bool wasPending = undoHistory_->hasPendingStep();
    undoHistory_->commit();
    if (wasPending)
        updateUndoButtons();
}

void AM_ViewMan::undo() {
    walkUndoHistory(*this, &AM_UndoHistory::undo, &AM_UndoHistory::getUndoStep);
}

void AM_ViewMan::redo() {
    walkUndoHistory(*this, &AM_UndoHistory::redo, &AM_UndoHistory::getRedoStep);
}

void AM_ViewMan::flushUndoHistory() {
    AM_STD::trace("flushing Undo History");
    undoHistory_->clear();
    updateUndoButtons();
}

void AM_ViewMan::updateUndoButtons() {
    updateUndoButton(*this, "UndoButton", "UndoHighlight", undoHistory_->getUndoStep());
    updateUndoButton(*this, "RedoButton", "RedoHighlight", undoHistory_->getRedoStep());
}
