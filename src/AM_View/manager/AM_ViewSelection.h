// The controls that are selected in the GUI editor, and the mouse gestures that select them.
#pragma once

#include "AM_View/core/AM_ControlRef.h"

class AM_ViewMan;

class AM_ViewSelection {
public:
    explicit AM_ViewSelection(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // The head of the chain of selected controls.
    AM_ViewControl* getFocusedControl() const { return focused_; }
    void setFocusedControl(AM_ViewControl* control);
    bool hasMultipleSelection() const;
    // Null deselects all.
    void selectControl(AM_ViewControl* control, bool selected);
    // Null, and the root view, leave nothing selected.
    void selectOnly(AM_ViewControl* control);
    // Chains the selected controls anew, after their bits or their places were changed.
    void rechain(AM_ViewControl* clicked = nullptr, bool clears = false);

    // While controls are selected, the inspector shows one of them.
    void setInspectedControl(AM_ViewControl& control) { inspected_ = &control; }

    // A press on the active control. True when it has started a sweep and goes no further.
    bool press(unsigned modifiers);
    // Until the release the controls under the pointer follow the one that was pressed.
    bool isSweeping() const { return sweep_ != Sweep::none; }
    void sweepOver(AM_ViewControl* control);
    void endSweep() { sweep_ = Sweep::none; }

private:
    enum class Sweep { none, selecting, deselecting };

    void markSelected(AM_ViewControl& control, bool selected);
    // Not while nothing is selected. Gives the clone that is dragged on; null when there is none.
    AM_ViewControl* cloneSelection(bool withAlt);

    AM_ViewMan& viewMan_;
    AM_ControlRef<> focused_;
    AM_ControlRef<> inspected_;
    Sweep sweep_ = Sweep::none;
};
