// An editor's connection on its instance's event loop: hands each event to the window it is about.
#pragma once

#include "Platform/AM_Window.h"
#include "Platform/x11/X11Server.h"

#include <deque>

struct X11EventSink {
    // May destroy the sink.
    virtual void handle(const xcb_generic_event_t& event) = 0;

protected:
    ~X11EventSink() = default;
};

// Shared by a display and all that it has made. The loop holds it only weakly and looks at it only
// inside the guard, so an editor may be closed while the loop's thread waits for its turn.
class X11Connection : public X11Server, public std::enable_shared_from_this<X11Connection> {
public:
    X11Connection(AM_EventLoop& loop, AM_Display::EntryGuard guard);
    ~X11Connection();

    // Once, when it is connected.
    void listen();

    void addSink(xcb_window_t window, X11EventSink& sink) { sinks_[window] = &sink; }
    void removeSink(xcb_window_t window) { sinks_.erase(window); }
    bool hasSink(xcb_window_t window) const { return sinks_.contains(window); }
    // Tells the watcher of a host's window's focus; what else happens to it goes to its sink.
    void watchFocus(xcb_window_t window, X11EventSink& watcher);
    void endFocusWatch(xcb_window_t window);

    std::unique_ptr<AM_Timer> startTimer(int milliseconds, std::function<void()> callback);

    // For code that can't wait for the loop: handles what has come for one window and leaves the
    // rest in its order.
    void dispatchFor(xcb_window_t window);
    // Sleeps until the server sends something, at most that long.
    void waitForServer(int milliseconds) const;

    // The first event number of XFixes; nothing without that extension.
    std::optional<int> fixesEvents() const { return fixesEvents_; }

    xcb_window_t grabbingWindow = XCB_NONE;

private:
    struct Entry;

    std::function<void()> guarded(std::function<void(X11Connection&)> entry);
    void readEvents();
    void dispatch();
    void route(const xcb_generic_event_t& event);
    void postWake();
    xcb_window_t windowOf(const xcb_generic_event_t& event) const;

    AM_EventLoop& loop_;
    AM_Display::EntryGuard guard_;
    int descriptorToken_ = 0;
    std::optional<int> fixesEvents_;
    std::map<xcb_window_t, X11EventSink*> sinks_;
    std::map<xcb_window_t, X11EventSink*> focusWatchers_;
    std::deque<X11Event> events_;
    int entries_ = 0;
    bool isWakePosted_ = false;
};

// A window that shows nothing and only receives events, for as long as the object lives.
class X11HiddenWindow {
public:
    X11HiddenWindow(X11Connection& connection, X11EventSink& sink, xcb_window_t parent,
                    uint32_t eventMask);
    ~X11HiddenWindow();
    X11HiddenWindow(const X11HiddenWindow&) = delete;
    X11HiddenWindow& operator=(const X11HiddenWindow&) = delete;

    xcb_window_t id() const { return id_; }

private:
    X11Connection& connection_;
    xcb_window_t id_;
};
