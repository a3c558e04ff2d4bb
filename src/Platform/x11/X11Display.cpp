// Opens the display and creates the five kinds of window.
#include "Platform/x11/X11Display.h"

#include "Platform/x11/X11Monitors.h"
#include "Platform/x11/X11Window.h"

#include <span>
#include <xcb/xfixes.h>

namespace {

// One whose pixels are laid out like ours; the screen's own if it will do.
xcb_visualid_t findTrueColourVisual(const xcb_screen_t& screen, uint8_t depth) {
    xcb_visualid_t found = XCB_NONE;
    for (auto depths = xcb_screen_allowed_depths_iterator(&screen); depths.rem > 0;
         xcb_depth_next(&depths)) {
        if (depths.data->depth != depth)
            continue;
        for (const xcb_visualtype_t& visual :
             std::span(xcb_depth_visuals(depths.data), depths.data->visuals_len))
            if (visual._class == XCB_VISUAL_CLASS_TRUE_COLOR && visual.red_mask == 0xFF0000 &&
                (found == XCB_NONE || visual.visual_id == screen.root_visual))
                found = visual.visual_id;
    }
    return found;
}

// Screens of 30 or 16 bits have no 24, but nearly all servers offer pixels with alpha beside them.
X11Display::PixelFormat findPixelFormat(const xcb_screen_t& screen) {
    for (const uint8_t depth : {uint8_t{24}, uint8_t{32}})
        if (const xcb_visualid_t visual = findTrueColourVisual(screen, depth); visual != XCB_NONE)
            return {depth, visual};
    return {};
}

uint32_t eventMaskOf(X11Display::WindowKind kind) {
    constexpr uint32_t picture = XCB_EVENT_MASK_EXPOSURE | XCB_EVENT_MASK_VISIBILITY_CHANGE;
    constexpr uint32_t keys = XCB_EVENT_MASK_KEY_PRESS | XCB_EVENT_MASK_FOCUS_CHANGE;
    return picture | X11Window::pointerEvents | (X11Window::standsInsideAnother(kind) ? 0 : keys);
}

}  // namespace

std::unique_ptr<AM_Display> AM_Display::open(AM_EventLoop& loop, EntryGuard guard,
                                             std::string& error) {
    auto connection = std::make_shared<X11Connection>(loop, std::move(guard));
    if (!connection->isConnected()) {
        error = "there is no X display";
        return nullptr;
    }
    const X11Display::PixelFormat format = findPixelFormat(connection->screen());
    if (format.visual == XCB_NONE) {
        error = "the X display has no colours of 24 bits";
        return nullptr;
    }
    connection->listen();
    return std::make_unique<X11Display>(std::move(connection), format);
}

X11Display::X11Display(std::shared_ptr<X11Connection> connection, const PixelFormat& format)
    : connection_(std::move(connection)),
      format_(format),
      colourMap_(connection_->newId()),
      keyboard_(*connection_),
      cursors_(*connection_),
      clipboard_(*connection_) {
    xcb_create_colormap(connection_->xcb(), XCB_COLORMAP_ALLOC_NONE, colourMap_,
                        connection_->root(), format_.visual);
}

std::unique_ptr<AM_Window> X11Display::create(WindowKind kind, AM_NativeWindow parent,
                                              const AM_PixelRect& bounds, AM_WindowClient& client,
                                              const std::function<void(xcb_window_t)>& prepare) {
    // A parent of another depth has no border pixel or colour map that we could inherit.
    xcb_create_window_value_list_t values{};
    values.background_pixel = 0xFF000000;
    values.bit_gravity = XCB_GRAVITY_NORTH_WEST;
    values.override_redirect = kind == WindowKind::popup || kind == WindowKind::tip;
    values.event_mask = eventMaskOf(kind);
    values.colormap = colourMap_;
    constexpr uint32_t given = XCB_CW_BACK_PIXEL | XCB_CW_BORDER_PIXEL | XCB_CW_BIT_GRAVITY |
                               XCB_CW_OVERRIDE_REDIRECT | XCB_CW_EVENT_MASK | XCB_CW_COLORMAP;

    const xcb_window_t id = connection_->newId();
    if (!connection_->succeeded(xcb_create_window_aux_checked(
            connection_->xcb(), format_.depth, id, static_cast<xcb_window_t>(parent),
            static_cast<int16_t>(bounds.x), static_cast<int16_t>(bounds.y),
            X11Window::toSide(bounds.width), X11Window::toSide(bounds.height), 0,
            XCB_WINDOW_CLASS_INPUT_OUTPUT, format_.visual, given, &values)))
        return nullptr;
    auto window = std::make_unique<X11Window>(*this, kind, id, bounds, client);
    if (prepare)
        prepare(id);
    xcb_map_window(connection_->xcb(), id);
    connection_->flush();
    return window;
}

void X11Display::setWindowType(xcb_window_t window, std::string_view type) const {
    connection_->setWords(window, connection_->atom("_NET_WM_WINDOW_TYPE"), XCB_ATOM_ATOM,
                          {connection_->atom(type)});
}

std::unique_ptr<AM_Window> X11Display::createChild(AM_NativeWindow parent, int width, int height,
                                                   AM_WindowClient& client) {
    return create(WindowKind::child, parent, {0, 0, width, height}, client, [&](xcb_window_t id) {
        constexpr uint32_t protocolVersion = 0;
        constexpr uint32_t wantsToBeMapped = 1;
        const xcb_atom_t info = connection_->atom("_XEMBED_INFO");
        connection_->setWords(id, info, info, {protocolVersion, wantsToBeMapped});
    });
}

std::unique_ptr<AM_Window> X11Display::createInset(const AM_Window& parent,
                                                   const AM_PixelRect& bounds,
                                                   AM_WindowClient& client) {
    return create(WindowKind::inset, parent.nativeHandle(), bounds, client);
}

std::unique_ptr<AM_Window> X11Display::createPopup(const AM_PixelRect& screenBounds,
                                                   AM_WindowClient& client) {
    return create(WindowKind::popup, connection_->root(), screenBounds, client,
                  [&](xcb_window_t id) { setWindowType(id, "_NET_WM_WINDOW_TYPE_POPUP_MENU"); });
}

std::unique_ptr<AM_Window> X11Display::createTip(const AM_PixelRect& screenBounds,
                                                 AM_WindowClient& client) {
    return create(WindowKind::tip, connection_->root(), screenBounds, client, [&](xcb_window_t id) {
        setWindowType(id, "_NET_WM_WINDOW_TYPE_DND");
        X11Window::setShape(*connection_, id, XCB_SHAPE_SK_INPUT, {});
    });
}

std::unique_ptr<AM_Window> X11Display::createDialog(const AM_PixelRect& screenBounds,
                                                    const std::string& title,
                                                    const AM_Window* owner,
                                                    AM_WindowClient& client) {
    X11Connection& server = *connection_;
    return create(WindowKind::dialog, server.root(), screenBounds, client, [&](xcb_window_t id) {
        setWindowType(id, "_NET_WM_WINDOW_TYPE_DIALOG");
        for (const xcb_atom_t name : {xcb_atom_t{XCB_ATOM_WM_NAME}, server.atom("_NET_WM_NAME")})
            server.setBytes(id, name, server.atom("UTF8_STRING"), title);
        server.setWords(id, server.atom("WM_PROTOCOLS"), XCB_ATOM_ATOM,
                        {server.atom("WM_DELETE_WINDOW")});
        X11Window::fixSize(server, id, screenBounds.width, screenBounds.height);
        if (owner)
            server.setWords(id, XCB_ATOM_WM_TRANSIENT_FOR, XCB_ATOM_WINDOW,
                            {server.topWindow(static_cast<xcb_window_t>(owner->nativeHandle()))});
    });
}

AM_PixelRect X11Display::workAreaAt(int x, int y) const {
    return X11Monitor::nearestTo(*connection_, x, y).workArea;
}

std::unique_ptr<AM_Timer> X11Display::startTimer(int milliseconds, std::function<void()> callback) {
    return connection_->startTimer(milliseconds, std::move(callback));
}
