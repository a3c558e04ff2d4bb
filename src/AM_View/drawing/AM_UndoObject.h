// The record of one change that can be undone.
#pragma once

#include "AM_View/drawing/AM_GuiObject.h"

// A record notes the state before the change when it is made. Its name is the step's name.
class AM_UndoObject : public AM_GuiObject {
public:
    explicit AM_UndoObject(std::string_view name) { setName(name); }

    virtual void prepare() {}
    // Notes the state after the change; false when nothing has changed.
    virtual bool captureAfter() { return false; }
    virtual void undo() {}
    virtual void redo() {}
    // What it brings back, where a step may note that again: its first record counts.
    virtual const void* getSubject() const { return nullptr; }
    // Whether it can be undone once another skin is shown.
    virtual bool outlivesSkin() const { return false; }

    bool isActive() const { return isActive_; }
    void setActive(bool isActive) { isActive_ = isActive; }

private:
    bool isActive_ = true;
};
