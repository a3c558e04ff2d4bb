// A reference to a control that empties itself when the control is destroyed.
#pragma once

#include <memory>

class AM_ViewControl;

// Whoever keeps a control beyond one call keeps it this way. Reads like a pointer. GUI thread only.
template <typename Control = AM_ViewControl>
class AM_ControlRef {
public:
    AM_ControlRef() = default;
    AM_ControlRef(Control* control) : control_(control) {
        if (control)
            life_ = control->getLife();
    }

    Control* get() const { return life_.expired() ? nullptr : control_; }
    operator Control*() const { return get(); }
    Control* operator->() const { return get(); }
    Control& operator*() const { return *get(); }
    void reset() { *this = {}; }

private:
    Control* control_ = nullptr;
    std::weak_ptr<const void> life_;
};
