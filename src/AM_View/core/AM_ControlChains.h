// The lists by which the manager reaches the controls that want ticks or info lines.
#pragma once

#include "AM_View/core/AM_ControlRef.h"

#include <vector>

// The controls in play mode that have ControlFlag::timer, depth first.
class AM_TimerChain {
public:
    // From the root, which may be null, and the siblings behind it.
    void rebuild(AM_ViewControl* root);
    void clear() { controls_.clear(); }
    // A control's timer() may rebuild the chain, and destroy other controls.
    void run();

private:
    std::vector<AM_ControlRef<>> controls_;
    bool isRunning_ = false;
};

// The controls that have ControlFlag::display, depth first, linked by getNextDisplay().
class AM_DisplayChain {
public:
    void rebuild(AM_ViewControl* root);
    AM_ViewControl* getFirst() const { return first_; }

private:
    AM_ControlRef<> first_;
};
