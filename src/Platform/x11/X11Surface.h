// Brings pixels into a window: through memory shared with the server, else through the socket.
#pragma once

#include "Platform/x11/X11Server.h"

class X11Surface {
public:
    // The window has that many bits to a pixel, 24 or 32.
    X11Surface(X11Server& server, xcb_window_t window, uint8_t depth);
    ~X11Surface();
    X11Surface(const X11Surface&) = delete;
    X11Surface& operator=(const X11Surface&) = delete;

    void present(const AM_PixelView& pixels, const AM_PixelRect& area);

private:
    bool canShareMemory() const;
    bool share(int width, int height);
    void unshare();
    void presentShared(const AM_PixelView& pixels, const AM_PixelRect& area);
    void presentBySocket(const AM_PixelView& pixels, const AM_PixelRect& area) const;

    X11Server& server_;
    xcb_window_t window_;
    xcb_gcontext_t context_;
    uint8_t depth_;
    bool isSharing_ = false;
    // Each pixel has its own place here, so a server that reads late only finds a newer picture.
    AM_PixelView shared_;
    uint32_t segment_ = XCB_NONE;
};
