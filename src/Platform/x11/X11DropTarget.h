// Takes other programs' drags over a window that stands inside the host's.
#pragma once

#include "Platform/x11/X11SelectionFetch.h"

// Sources look only at top windows, and hosts don't pass drags on. So the window becomes the proxy
// of the host's top window, and in turn passes on what happens outside its own area.
class X11DropTarget final : public X11EventSink {
public:
    X11DropTarget(X11Connection& connection, xcb_window_t window, AM_DropClient& client);
    ~X11DropTarget();

    // For whenever the host may have moved the window into another.
    void followTopWindow();
    void handle(const xcb_generic_event_t& event) override;

private:
    using Message = X11Server::Message;  // its first word is the source's window

    enum class Stage { outside, withHost, fetching, withClient };

    struct Drag {
        xcb_window_t addressee;  // the window that the source thinks it talks to
        Message enter;
        Message position = {};  // the last
        Stage stage = Stage::outside;
        bool isDropWaiting = false;
        AM_DropAction action = AM_DropAction::none;
        std::optional<AM_DataOffer> offer = {};
    };

    void leaveTopWindow();
    void move(const Message& position);
    void moveInside();
    void moveOutside();
    void leaveStage();
    void drop(const Message& message);
    void fetchOffer();
    void offerArrived();
    void answerPosition(AM_DropAction action);
    void passToHost(std::string_view type, const Message& message);
    Message enterForHost() const;
    xcb_window_t hostReceiver() const;
    std::optional<vec2> pointInWindow() const;
    AM_DropActions allowedActions() const;
    AM_DropAction permitted(AM_DropAction action) const;

    X11Connection& connection_;
    xcb_window_t window_;
    AM_DropClient& client_;
    xcb_window_t top_ = XCB_NONE;
    xcb_window_t earlierProxy_ = XCB_NONE;
    bool wasTopAware_ = false;
    std::optional<Drag> drag_;
    std::unique_ptr<X11SelectionFetch> fetch_;
};
