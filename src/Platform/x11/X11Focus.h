// The keyboard focus of a window that stands inside another: taken, lent to the host, given back,
// and taken by a dialog when the user returns from another window.
#pragma once

#include "Platform/x11/X11Connection.h"

#include <bitset>
#include <chrono>

// A child that selects key events gets them whenever the pointer is over it. So the window itself
// selects none, and a hidden child of it, which the pointer can't reach, holds the focus.
class X11Focus final : X11EventSink {
public:
    // The sink hears the key and focus events.
    X11Focus(X11Connection& connection, xcb_window_t window, X11EventSink& sink);
    ~X11Focus();

    void take();
    // At once if the user is in the host's window, else as soon as he comes to it.
    void takeHere();
    // Of a dialog that is still open.
    void wasLost();
    void giveBack();

    // For a key that the editor has no use for, and for every release.
    void passPressToHost(const xcb_key_press_event_t& event);
    void passReleaseToHost(const xcb_key_release_event_t& event);

private:
    void handle(const xcb_generic_event_t& event) override;
    void settle();
    void hold();
    // False if the user is in the host's window.
    bool awaitReturn();
    void stopWaiting();
    void sendToHost(xcb_key_press_event_t event);
    void reclaimWhenKeysAreUp();
    bool isPointerInside(xcb_window_t window) const;
    bool isHostClicked();

    X11Connection& connection_;
    xcb_window_t window_;
    X11HiddenWindow holder_;
    xcb_window_t previous_ = XCB_NONE;
    xcb_window_t leftTop_ = XCB_NONE;  // the host's window, while the user is in another
    std::chrono::steady_clock::time_point nextReclaim_;
    std::bitset<256> passedKeys_;
    std::unique_ptr<AM_Timer> loan_;  // runs while the host has the focus for a key's sake
    std::unique_ptr<AM_Timer> settling_;
};
