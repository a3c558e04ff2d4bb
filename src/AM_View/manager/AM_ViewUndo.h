// The editor's undo history, and the two buttons of a skin that show what it holds.
#pragma once

#include "AM_View/core/AM_UndoHistory.h"

class AM_ViewMan;

class AM_ViewUndo {
public:
    explicit AM_ViewUndo(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // The record joins the step that is being gathered.
    void addUndoObject(std::unique_ptr<AM_UndoObject> record);
    // Ends that step; it enters the history when it changed something.
    void commitUndoStep();
    // The step goes on while keys change the same values, and can be undone all along.
    void openKeyGroup();
    void undo();
    void redo();
    void flushUndoHistory();
    // What the sound's steps hold can be undone in the next skin, too.
    void forgetSkin();
    void updateUndoButtons();
    AM_UndoHistory& getUndoHistory() { return history_; }

private:
    AM_ViewMan& viewMan_;
    AM_UndoHistory history_;
};
