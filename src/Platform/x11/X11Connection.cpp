// Reads events, merges pointer moves, routes, and runs timers inside the editor's guard.
#include "Platform/x11/X11Connection.h"

#include "Platform/AM_EventLoop.h"

#include <poll.h>
#include <utility>
#include <xcb/randr.h>
#include <xcb/xfixes.h>

namespace {

class LoopTimer : public AM_Timer {
public:
    LoopTimer(AM_EventLoop& loop, int token, std::shared_ptr<std::function<void()>> callback)
        : loop_(loop), token_(token), callback_(std::move(callback)) {}
    ~LoopTimer() override { loop_.remove(token_); }

private:
    AM_EventLoop& loop_;
    int token_;
    std::shared_ptr<std::function<void()>> callback_;  // the loop's reference is weak
};

bool isPointerMove(const X11Event& event) {
    return x11EventType(*event) == XCB_MOTION_NOTIFY;
}

}  // namespace

// A call from the loop. At its end, one look shows whether events were read on the way.
struct X11Connection::Entry {
    explicit Entry(X11Connection& entered) : connection(entered) { ++connection.entries_; }
    ~Entry() {
        connection.flush();
        while (xcb_generic_event_t* event = xcb_poll_for_queued_event(connection.xcb()))
            connection.events_.emplace_back(event);
        if (!connection.events_.empty())
            connection.postWake();
        --connection.entries_;
    }

    X11Connection& connection;
};

X11Connection::X11Connection(AM_EventLoop& loop, AM_Display::EntryGuard guard)
    : loop_(loop), guard_(std::move(guard)) {}

X11Connection::~X11Connection() {
    afterTraffic_ = [] {};
    loop_.remove(descriptorToken_);
}

void X11Connection::listen() {
    // What the first menu needs.
    xcb_prefetch_extension_data(xcb(), &xcb_randr_id);
    learnAtoms({"_NET_WORKAREA", "_NET_CURRENT_DESKTOP", "_NET_WM_WINDOW_TYPE",
                "_NET_WM_WINDOW_TYPE_POPUP_MENU"});
    constexpr uint32_t fixesWithRegions = 2;
    if (hasExtension(xcb_xfixes_id) &&
        ask(xcb_xfixes_query_version, xcb_xfixes_query_version_reply, fixesWithRegions, 0u))
        fixesEvents_ = xcb_get_extension_data(xcb(), &xcb_xfixes_id)->first_event;
    descriptorToken_ =
        loop_.addDescriptor(xcb_get_file_descriptor(xcb()), guarded(&X11Connection::dispatch));
    afterTraffic_ = [this] {
        if (entries_ == 0)
            postWake();
    };
}

std::function<void()> X11Connection::guarded(std::function<void(X11Connection&)> entry) {
    return [guard = guard_, weak = weak_from_this(), entry = std::move(entry)] {
        guard([&] {
            if (const std::shared_ptr<X11Connection> connection = weak.lock()) {
                const Entry scope(*connection);
                entry(*connection);
            }
        });
    };
}

std::unique_ptr<AM_Timer> X11Connection::startTimer(int milliseconds,
                                                    std::function<void()> callback) {
    auto owned = std::make_shared<std::function<void()>>(std::move(callback));
    const auto fire = [weak = std::weak_ptr(owned)](X11Connection&) {
        if (const auto function = weak.lock())
            (*function)();
    };
    return std::make_unique<LoopTimer>(loop_, loop_.addTimer(milliseconds, guarded(fire)), owned);
}

void X11Connection::postWake() {
    if (std::exchange(isWakePosted_, true))
        return;
    loop_.post(guarded([](X11Connection& connection) {
        connection.isWakePosted_ = false;
        connection.dispatch();
    }));
}

void X11Connection::readEvents() {
    while (xcb_generic_event_t* event = xcb_poll_for_event(xcb()))
        events_.emplace_back(event);
    // The descriptor of a lost server would stay readable for ever.
    if (!isConnected())
        loop_.remove(descriptorToken_);
}

// What arrives meanwhile waits for the next turn, so that the host has its own in between.
void X11Connection::dispatch() {
    readEvents();
    for (std::size_t left = events_.size(); left > 0 && !events_.empty(); --left) {
        const X11Event event = std::move(events_.front());
        events_.pop_front();
        const bool isOvertaken = isPointerMove(event) && !events_.empty() &&
                                 isPointerMove(events_.front()) &&
                                 windowOf(*event) == windowOf(*events_.front());
        if (!isOvertaken)
            route(*event);
    }
}

void X11Connection::dispatchFor(xcb_window_t window) {
    const auto isForWindow = [&](const X11Event& event) { return windowOf(*event) == window; };
    for (;;) {
        flush();
        readEvents();
        const auto found = std::ranges::find_if(events_, isForWindow);
        if (found == events_.end())
            return;
        const X11Event event = std::move(*found);
        events_.erase(found);
        route(*event);
    }
}

void X11Connection::waitForServer(int milliseconds) const {
    pollfd watched{xcb_get_file_descriptor(xcb()), POLLIN, 0};
    ::poll(&watched, 1, milliseconds);
}

void X11Connection::watchFocus(xcb_window_t window, X11EventSink& watcher) {
    focusWatchers_[window] = &watcher;
    selectEvents(window, XCB_EVENT_MASK_FOCUS_CHANGE);
}

void X11Connection::endFocusWatch(xcb_window_t window) {
    if (focusWatchers_.erase(window) > 0)
        selectEvents(window, XCB_EVENT_MASK_NO_EVENT);
}

void X11Connection::route(const xcb_generic_event_t& event) {
    const int type = x11EventType(event);
    const xcb_window_t window = windowOf(event);
    const bool isWatched =
        (type == XCB_FOCUS_IN || type == XCB_FOCUS_OUT) && focusWatchers_.contains(window);
    const auto& sinks = isWatched ? focusWatchers_ : sinks_;
    if (const auto sink = sinks.find(window); sink != sinks.end())
        sink->second->handle(event);
}

xcb_window_t X11Connection::windowOf(const xcb_generic_event_t& event) const {
    const int type = x11EventType(event);
    if (fixesEvents_ && type == *fixesEvents_ + XCB_XFIXES_SELECTION_NOTIFY)
        return x11EventAs<xcb_xfixes_selection_notify_event_t>(event).window;
    switch (type) {
        case XCB_KEY_PRESS:
        case XCB_KEY_RELEASE:
        case XCB_BUTTON_PRESS:
        case XCB_BUTTON_RELEASE:
        case XCB_MOTION_NOTIFY:
        case XCB_LEAVE_NOTIFY:
            return x11EventAs<xcb_key_press_event_t>(event).event;  // they all begin alike
        case XCB_FOCUS_IN:
        case XCB_FOCUS_OUT:
            return x11EventAs<xcb_focus_in_event_t>(event).event;
        case XCB_EXPOSE:
            return x11EventAs<xcb_expose_event_t>(event).window;
        case XCB_VISIBILITY_NOTIFY:
            return x11EventAs<xcb_visibility_notify_event_t>(event).window;
        case XCB_PROPERTY_NOTIFY:
            return x11EventAs<xcb_property_notify_event_t>(event).window;
        case XCB_SELECTION_NOTIFY:
            return x11EventAs<xcb_selection_notify_event_t>(event).requestor;
        case XCB_CLIENT_MESSAGE:
            return x11EventAs<xcb_client_message_event_t>(event).window;
        default:
            return XCB_NONE;  // errors too: they tell of windows that the host has destroyed
    }
}

X11HiddenWindow::X11HiddenWindow(X11Connection& connection, X11EventSink& sink, xcb_window_t parent,
                                 uint32_t eventMask)
    : connection_(connection), id_(connection.createHiddenWindow(parent, eventMask)) {
    connection_.addSink(id_, sink);
}

X11HiddenWindow::~X11HiddenWindow() {
    connection_.removeSink(id_);
    xcb_destroy_window(connection_.xcb(), id_);
    connection_.flush();
}
