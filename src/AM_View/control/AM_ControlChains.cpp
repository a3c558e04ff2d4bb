/*
 * Walks the controls below a root to collect those that want timer calls, in a vector, and those
 * that display something, in a list linked through the controls themselves.
 */
#include "AM_View/core/AM_ControlChains.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/manager/ScopedFlag.h"

void AM_TimerChain::rebuild(AM_ViewControl* root) {
    controls_.clear();
    forEachViewControl(root, [&](AM_ViewControl& control) {
        if (control.isInTimerChain() && !control.isEditMode())
            controls_.emplace_back(&control);
    });
}

void AM_TimerChain::run() {
    if (isRunning_) {
        AM_STD::trace("circular timer!");
        return;
    }
    // Marks the run so that a timer() that leads back here returns at once instead of recursing.
    const ScopedFlag running(isRunning_, true);
    // Goes by index and asks for the size each time, since a timer() may rebuild the chain, which
    // would invalidate iterators.
    for (std::size_t i = 0; i < controls_.size(); ++i) {
        AM_ViewControl* control = controls_[i];
        if (control && !control->isDisposed())
            control->timer();
    }
}

void AM_DisplayChain::rebuild(AM_ViewControl* root) {
    // Points to the reference to be filled next: first_ to begin with, then nextDisplay_ of the
    // control added last.
    AM_ControlRef<>* link = &first_;
    forEachViewControl(root, [&](AM_ViewControl& control) {
        if (control.hasTypeFlag(ControlFlag::display))
            *std::exchange(link, &control.nextDisplay_) = &control;
    });
    // Ends the list, cutting off what an earlier build may have left behind the last control.
    link->reset();
}
