// The steps that an editor can undo and redo.
#pragma once

#include "AM_View/drawing/AM_UndoObject.h"

#include <deque>

// A step is a record whose children are the further records of the same action. Controls reach the
// history through AM_ViewUndo::addUndoObject and commitUndoStep, which also keep the buttons.
class AM_UndoHistory {
public:
    static constexpr std::size_t maximumSteps = 30;

    void add(std::unique_ptr<AM_UndoObject> record);
    // Keeps the pending step if it changed anything; that drops what could be redone.
    void commit();
    void undo();
    void redo();
    void clear();
    // The sound's steps stay, those of the skin's controls and colours go with them.
    void forgetSkin();

    bool hasPendingStep() const { return pending_ != nullptr; }
    // What the next undo or redo would take; null when there is nothing.
    AM_UndoObject* getUndoStep() const;
    AM_UndoObject* getRedoStep() const;

    // A run of keys or of wheel steps is one step: whoever adds its record opens the group, and
    // the next commit closes it.
    void openKeyGroup() { isKeyGroupOpen_ = true; }
    void openWheelGroup() { isWheelGroupOpen_ = true; }
    bool isKeyGroupOpen() const { return isKeyGroupOpen_; }
    bool isWheelGroupOpen() const { return isWheelGroupOpen_; }
    bool isGroupOpen() const { return isKeyGroupOpen_ || isWheelGroupOpen_; }

private:
    std::deque<std::shared_ptr<AM_UndoObject>> steps_;  // oldest first
    std::size_t numDone_ = 0;
    std::unique_ptr<AM_UndoObject> pending_;
    bool isKeyGroupOpen_ = false;
    bool isWheelGroupOpen_ = false;
};
