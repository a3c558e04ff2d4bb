// A connection to the X server, with atoms, properties and the window tree in plain calls.
#pragma once

#include "Platform/AM_Geometry.h"

#include <array>
#include <cstdlib>
#include <cstring>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include <xcb/xcb.h>

struct X11Free {
    void operator()(void* block) const { std::free(block); }
};

// Replies and events are the receiver's to free. A reply is null after an error.
template <typename Reply>
using X11Owned = std::unique_ptr<Reply, X11Free>;
using X11Event = X11Owned<xcb_generic_event_t>;

inline int x11EventType(const xcb_generic_event_t& event) {
    constexpr int sentByClient = 0x80;
    return event.response_type & ~sentByClient;
}

template <typename Event>
const Event& x11EventAs(const xcb_generic_event_t& event) {
    return reinterpret_cast<const Event&>(event);
}

// Requests about a window that has gone, or to a server that has, do nothing and answer nothing.
class X11Server {
public:
    struct Property {
        xcb_atom_t type = XCB_NONE;  // of a missing one
        std::string bytes;
    };
    using Words = std::vector<uint32_t>;
    using Message = std::array<uint32_t, 5>;

    // Connects to the display that the environment names.
    X11Server();
    ~X11Server();
    X11Server(const X11Server&) = delete;
    X11Server& operator=(const X11Server&) = delete;

    bool isConnected() const { return screen_ && !xcb_connection_has_error(xcb_); }
    xcb_connection_t* xcb() const { return xcb_; }
    xcb_screen_t& screen() const { return *screen_; }
    xcb_window_t root() const { return screen_->root; }
    uint32_t newId() const { return xcb_generate_id(xcb_); }
    void flush() const;
    // Returns when the server has done, and reported, all that was asked before.
    void synchronize() const { focus(); }

    // Sends a request. Whoever calls the result, once, waits for the reply: the server may be far
    // away, so what is needed together is posted together.
    template <typename Request, typename Reply, typename... Arguments>
    auto post(Request request, Reply reply, Arguments... arguments) const {
        return [this, reply, cookie = request(xcb_, arguments...)] {
            auto* answer = reply(xcb_, cookie, nullptr);
            afterTraffic_();
            return X11Owned<std::remove_pointer_t<decltype(answer)>>(answer);
        };
    }
    // Sends a request and waits for its reply.
    template <typename Request, typename Reply, typename... Arguments>
    auto ask(Request request, Reply reply, Arguments... arguments) const {
        return post(request, reply, arguments...)();
    }
    bool succeeded(xcb_void_cookie_t checkedRequest) const;
    // Using an extension that the server lacks would end the connection.
    bool hasExtension(xcb_extension_t& extension) const;

    xcb_atom_t atom(std::string_view name);
    // Spares their first uses the wait.
    void learnAtoms(const std::vector<std::string>& names);
    // Of the first few hundred: such lists come from other programs.
    std::vector<std::string> atomNames(const Words& atoms) const;

    Property property(xcb_window_t window, xcb_atom_t name, bool removeIt = false) const;
    Words words(xcb_window_t window, std::string_view name) { return postWords(window, name)(); }
    std::function<Words()> postWords(xcb_window_t window, std::string_view name);
    static Words toWords(std::string_view bytes);
    void setWords(xcb_window_t window, xcb_atom_t name, xcb_atom_t type, const Words& words) const;
    void setBytes(xcb_window_t window, xcb_atom_t name, xcb_atom_t type,
                  std::string_view bytes) const;

    // With no mask the event goes to the program that made the window.
    template <typename Event>
    void send(xcb_window_t destination, const Event& event, uint32_t mask = 0) const {
        std::array<char, 32> bytes{};
        static_assert(sizeof(Event) <= bytes.size());
        std::memcpy(bytes.data(), &event, sizeof(Event));
        xcb_send_event(xcb_, false, destination, mask, bytes.data());
        flush();
    }
    void sendMessage(xcb_window_t destination, xcb_window_t about, xcb_atom_t type,
                     const Message& words) const;

    // Of this connection's events; other programs keep theirs.
    void selectEvents(xcb_window_t window, uint32_t eventMask) const;
    // One pixel that shows nothing, outside its parent's picture, and not yet mapped.
    xcb_window_t createHiddenWindow(xcb_window_t parent, uint32_t eventMask) const;
    xcb_window_t focus() const;
    std::optional<AM_PixelRect> screenBounds(xcb_window_t window) const;
    // The window and its ancestors, up to the top window of its program.
    std::vector<xcb_window_t> pathToTop(xcb_window_t window);
    xcb_window_t topWindow(xcb_window_t window);

    std::optional<bool> sharesMemory;  // unknown before the first X11Surface

protected:
    // Sending and waiting for replies also reads events, of which the descriptor then tells
    // nothing.
    std::function<void()> afterTraffic_ = [] {};

private:
    auto postProperty(xcb_window_t window, xcb_atom_t name, bool removeIt) const {
        constexpr uint32_t mostWords = 64 << 20;
        return post(xcb_get_property, xcb_get_property_reply, removeIt, window, name,
                    XCB_GET_PROPERTY_TYPE_ANY, 0u, mostWords);
    }

    xcb_connection_t* xcb_ = nullptr;
    xcb_screen_t* screen_ = nullptr;
    std::map<std::string, xcb_atom_t, std::less<>> atoms_;
};
