// An X server of the test's own, a user at its mouse and keys, and a host's window on it.
#pragma once

#include "Platform/AM_Window.h"

#include <memory>
#include <string>
#include <vector>

class X11Server;

// While it lives, DISPLAY names it. It has 1280 × 800 pixels and no window manager. Throws when
// Xvfb doesn't start.
class VirtualScreen {
public:
    explicit VirtualScreen(const std::string& furtherOptions = "");
    ~VirtualScreen();
    VirtualScreen(const VirtualScreen&) = delete;
    VirtualScreen& operator=(const VirtualScreen&) = delete;

    // Commands of xdotool, such as "mousemove 10 10 click 1". They are done when it returns.
    static void user(const std::string& commands);
    // What a shell command prints.
    static std::string run(const std::string& command);
    // Ends the server, as a crash would.
    void stop();
    // A frozen server takes connections and requests, and answers nothing.
    void setFrozen(bool freezes);

private:
    int process_ = 0;
};

// Dispatches the loop until the condition holds; false when it still doesn't after 30 seconds.
bool runLoopUntil(AM_EventLoop& loop, const std::function<bool()>& condition);

// A top window as a host has one, on a connection of its own. It listens to keys.
class HostWindow {
public:
    // With 32 bits, its pixels have alpha.
    explicit HostWindow(const AM_PixelRect& bounds, int depth = 24);
    ~HostWindow();

    AM_NativeWindow id() const { return id_; }
    X11Server& server() { return *server_; }

    void takeFocus();
    bool hasFocus() const;
    void destroy();
    // The X key codes that were pressed, and the types of the client messages that came, so far.
    const std::vector<int>& keys();
    const std::vector<std::string>& messages();
    // Of this window, and of the whole screen.
    int countChildren() const { return countChildrenOf(id_); }
    int countTopWindows() const;
    // 0xRRGGBB at a point of the screen.
    std::uint32_t pixel(int x, int y) const;

private:
    int countChildrenOf(std::uint32_t window) const;
    void readEvents();

    std::unique_ptr<X11Server> server_;
    std::uint32_t id_;
    std::vector<int> keys_;
    std::vector<std::string> messages_;
};
