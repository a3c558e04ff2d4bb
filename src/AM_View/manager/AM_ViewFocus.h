// The active control: the one that took the last press, or that the arrow keys have reached.
#pragma once

#include "AM_View/core/AM_ControlRef.h"

#include <array>

class AM_ViewMan;
struct ParamInfo;

// It gets the drag, the release and the keys.
class AM_ViewFocus {
public:
    explicit AM_ViewFocus(AM_ViewMan& viewMan) : viewMan_(viewMan) {}

    // Ends an undo step, and shows the control's value.
    void setActiveControl(AM_ViewControl* control, bool pressed = false);
    // Does neither: for a drag's receiver, and for what the GUI editor drags instead.
    void activate(AM_ViewControl* control);
    AM_ViewControl* getActiveControl() const { return active_; }
    bool isActiveControlPressed() const { return isPressed_; }
    // The control goes, or gets no more keys.
    void forgetActiveControl() { active_.reset(); }

    void rememberParameter(AM_ViewControl& pressed);
    // The parameter of the k-th last press on a bound control, k from 1 to 10.
    const ParamInfo* getRecentParameter(int k) const;

private:
    static constexpr int numRecentParameters = 10;

    AM_ViewMan& viewMan_;
    AM_ControlRef<> active_;
    bool isPressed_ = false;
    std::array<const ParamInfo*, numRecentParameters> recentParameters_{};  // the newest first
};
