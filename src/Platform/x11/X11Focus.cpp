// Takes and returns the focus, and passes keys on to the host.
#include "Platform/x11/X11Focus.h"

X11Focus::X11Focus(X11Connection& connection, xcb_window_t window, X11EventSink& sink)
    : connection_(connection),
      window_(window),
      holder_(connection, sink, window,
              XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_KEY_RELEASE | XCB_EVENT_MASK_FOCUS_CHANGE) {
    xcb_map_window(connection_.xcb(), holder_.id());
}

X11Focus::~X11Focus() {
    stopWaiting();
    giveBack();
}

void X11Focus::take() {
    constexpr int millisecondsToSettle = 5;
    stopWaiting();
    loan_.reset();
    settling_ = connection_.startTimer(millisecondsToSettle, [this] { settle(); });
    const xcb_window_t focus = connection_.focus();
    if (focus == holder_.id())
        return;
    // An inset that goes before this window does is no place to return to.
    const bool isOwnInset = connection_.hasSink(focus) && previous_ != XCB_NONE;
    if (!isOwnInset)
        previous_ = focus;
    hold();
}

// What appears by itself leaves the keys to the window in which the user types.
void X11Focus::takeHere() {
    const xcb_window_t focus = connection_.focus();
    const bool isFree = focus <= XCB_INPUT_FOCUS_POINTER_ROOT || connection_.hasSink(focus);
    if (isFree || !awaitReturn())
        take();
}

// Back in the host's window, the user goes on typing where he was. The window manager gives the
// focus to that window, of whose insides it knows nothing.
bool X11Focus::awaitReturn() {
    const xcb_window_t top = connection_.topWindow(window_);
    if (connection_.topWindow(connection_.focus()) == top)
        return false;
    stopWaiting();
    leftTop_ = top;
    connection_.watchFocus(top, *this);
    return true;
}

// Whoever clicks the title bar of the host's window, which is no part of it, goes on typing as
// well. A host that takes the focus back at once shall have it.
void X11Focus::wasLost() {
    constexpr std::chrono::milliseconds pause{200};
    const auto now = std::chrono::steady_clock::now();
    if (awaitReturn() || now < nextReclaim_)
        return;
    const std::vector<xcb_window_t> path = connection_.pathToTop(connection_.focus());
    const bool isOwn = std::any_of(path.begin(), path.end() - 1, [this](xcb_window_t window) {
        return connection_.hasSink(window);
    });
    if (isOwn || isPointerInside(path.back()))
        return;
    nextReclaim_ = now + pause;
    take();
}

void X11Focus::stopWaiting() {
    if (leftTop_ != XCB_NONE)
        connection_.endFocusWatch(std::exchange(leftTop_, XCB_NONE));
}

void X11Focus::handle(const xcb_generic_event_t& event) {
    if (x11EventType(event) != XCB_FOCUS_IN ||
        connection_.topWindow(connection_.focus()) != leftTop_)
        return;
    if (isHostClicked())
        stopWaiting();
    else
        take();
}

// For the same click the window manager offers the focus to the host, whose toolkit may accept it
// after us. The server grants that within the click's millisecond, and refuses it once we have
// taken the focus later.
void X11Focus::settle() {
    settling_.reset();
    const xcb_window_t focus = connection_.focus();
    const std::vector<xcb_window_t> path = connection_.pathToTop(focus);
    const bool isHosts = path.back() == connection_.topWindow(window_) &&
                         std::ranges::find(path, window_) == path.end();
    if (isHosts || focus == holder_.id())
        hold();
}

void X11Focus::hold() {
    xcb_set_input_focus(connection_.xcb(), XCB_INPUT_FOCUS_PARENT, holder_.id(), XCB_CURRENT_TIME);
    connection_.flush();
}

void X11Focus::giveBack() {
    loan_.reset();
    settling_.reset();
    if (connection_.focus() != holder_.id())
        return;
    const auto moveFocusTo = [this](xcb_window_t window) {
        return window != XCB_NONE &&
               connection_.succeeded(xcb_set_input_focus_checked(
                   connection_.xcb(), XCB_INPUT_FOCUS_PARENT, window, XCB_CURRENT_TIME));
    };
    if (!moveFocusTo(previous_))
        moveFocusTo(connection_.topWindow(window_));
}

// Toolkits run no shortcuts while their window lacks the focus, so the host has it for as long as
// the key is down. Repeats and the release then reach it by themselves.
void X11Focus::passPressToHost(const xcb_key_press_event_t& event) {
    constexpr int millisecondsBetweenLooks = 50;
    const bool isLending = loan_ || connection_.focus() == holder_.id();
    giveBack();
    sendToHost(event);
    passedKeys_.set(event.detail);
    if (isLending)
        loan_ =
            connection_.startTimer(millisecondsBetweenLooks, [this] { reclaimWhenKeysAreUp(); });
}

void X11Focus::passReleaseToHost(const xcb_key_release_event_t& event) {
    if (passedKeys_.test(event.detail))
        sendToHost(event);
    passedKeys_.reset(event.detail);
}

// To the nearest of the host's windows that listens to keys, else to its top window.
void X11Focus::sendToHost(xcb_key_press_event_t event) {
    const std::vector<xcb_window_t> path = connection_.pathToTop(window_);
    const auto listener = std::find_if(path.begin() + 1, path.end(), [this](xcb_window_t window) {
        const auto attributes =
            connection_.ask(xcb_get_window_attributes, xcb_get_window_attributes_reply, window);
        return attributes && attributes->all_event_masks & XCB_EVENT_MASK_KEY_PRESS;
    });
    const bool hasListener = listener != path.end();
    event.event = hasListener ? *listener : path.back();
    event.child = XCB_NONE;
    connection_.send(event.event, event, hasListener ? XCB_EVENT_MASK_KEY_PRESS : 0);
}

void X11Focus::reclaimWhenKeysAreUp() {
    const auto keys = connection_.ask(xcb_query_keymap, xcb_query_keymap_reply);
    if (keys && std::ranges::any_of(keys->keys, [](uint8_t bits) { return bits != 0; }))
        return;
    loan_.reset();
    if (connection_.focus() == previous_ && isPointerInside(window_))
        take();
}

// Whether a mouse button is down on one of the host's own controls, which then wants the keys.
bool X11Focus::isHostClicked() {
    const auto pointer = connection_.ask(xcb_query_pointer, xcb_query_pointer_reply, window_);
    constexpr uint16_t anyButton = XCB_BUTTON_MASK_1 | XCB_BUTTON_MASK_2 | XCB_BUTTON_MASK_3;
    if (!pointer || !(pointer->mask & anyButton) || !isPointerInside(leftTop_))
        return false;
    const std::vector<xcb_window_t> path = connection_.pathToTop(window_);
    return std::none_of(path.begin(), path.end() - 1, [this](xcb_window_t window) {
        return connection_.hasSink(window) && isPointerInside(window);
    });
}

bool X11Focus::isPointerInside(xcb_window_t window) const {
    const auto pointer = connection_.ask(xcb_query_pointer, xcb_query_pointer_reply, window);
    const auto size = connection_.ask(xcb_get_geometry, xcb_get_geometry_reply, window);
    return pointer && size && pointer->win_x >= 0 && pointer->win_x < size->width &&
           pointer->win_y >= 0 && pointer->win_y < size->height;
}
