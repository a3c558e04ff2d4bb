// The window system X11: makes an editor's windows, and holds what they share.
#pragma once

#include "Platform/x11/X11Clipboard.h"
#include "Platform/x11/X11Cursors.h"
#include "Platform/x11/X11Keyboard.h"

class X11Window;

class X11Display : public AM_Display {
public:
    enum class WindowKind { child, inset, popup, tip, dialog };

    // What the pixels of all windows look like: 8 bits to a colour, with or without alpha.
    struct PixelFormat {
        uint8_t depth = 24;
        xcb_visualid_t visual = XCB_NONE;
    };

    X11Display(std::shared_ptr<X11Connection> connection, const PixelFormat& format);

    std::unique_ptr<AM_Window> createChild(AM_NativeWindow parent, int width, int height,
                                           AM_WindowClient& client) override;
    std::unique_ptr<AM_Window> createInset(const AM_Window& parent, const AM_PixelRect& bounds,
                                           AM_WindowClient& client) override;
    std::unique_ptr<AM_Window> createPopup(const AM_PixelRect& screenBounds,
                                           AM_WindowClient& client) override;
    std::unique_ptr<AM_Window> createTip(const AM_PixelRect& screenBounds,
                                         AM_WindowClient& client) override;
    std::unique_ptr<AM_Window> createDialog(const AM_PixelRect& screenBounds,
                                            const std::string& title, const AM_Window* owner,
                                            AM_WindowClient& client) override;
    AM_PixelRect workAreaAt(int x, int y) const override;
    std::unique_ptr<AM_Timer> startTimer(int milliseconds, std::function<void()> callback) override;
    AM_SystemClipboard& clipboard() override { return clipboard_; }

    X11Connection& connection() const { return *connection_; }
    uint8_t depth() const { return format_.depth; }
    X11Keyboard& keyboard() { return keyboard_; }
    X11Cursors& cursors() { return cursors_; }

private:
    // The preparation is what must be said of the window before it is shown.
    std::unique_ptr<AM_Window> create(WindowKind kind, AM_NativeWindow parent,
                                      const AM_PixelRect& bounds, AM_WindowClient& client,
                                      const std::function<void(xcb_window_t)>& prepare = {});
    void setWindowType(xcb_window_t window, std::string_view type) const;

    std::shared_ptr<X11Connection> connection_;
    PixelFormat format_;
    xcb_colormap_t colourMap_;
    X11Keyboard keyboard_;
    X11Cursors cursors_;
    X11Clipboard clipboard_;
};
