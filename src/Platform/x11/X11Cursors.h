// Shows the cursors of the desktop's theme, and pictures of our own.
#pragma once

#include "Platform/AM_Input.h"
#include "Platform/x11/X11Server.h"

struct xcb_cursor_context_t;

// A cursor that can't be made leaves the window's as it is.
class X11Cursors {
public:
    explicit X11Cursors(X11Server& server) : server_(server) {}
    ~X11Cursors();
    X11Cursors(const X11Cursors&) = delete;
    X11Cursors& operator=(const X11Cursors&) = delete;

    void show(xcb_window_t window, AM_CursorShape shape);
    void show(xcb_window_t window, const AM_CursorImage& image);

private:
    xcb_cursor_t load(AM_CursorShape shape);
    xcb_cursor_t loadFromFont(uint16_t glyph) const;
    void assign(xcb_window_t window, xcb_cursor_t cursor) const;
    uint32_t findAlphaFormat() const;

    X11Server& server_;
    xcb_cursor_context_t* theme_ = nullptr;
    std::map<AM_CursorShape, xcb_cursor_t> loaded_;  // they go with the connection
    std::optional<uint32_t> alphaFormat_;
};
