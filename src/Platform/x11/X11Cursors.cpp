// Theme cursors through xcb-cursor, pictures through the Render extension.
#include "Platform/x11/X11Cursors.h"

#include <span>
#include <xcb/render.h>
#include <xcb/xcb_cursor.h>

namespace {

struct CursorNames {
    const char* inThemes;
    const char* inCursorFont;  // which every server has
};

// In the order of AM_CursorShape.
constexpr CursorNames cursorNames[] = {
    {"default", "left_ptr"},
    {"move", "fleur"},
    {"copy", "plus"},
    {"alias", "exchange"},
    {"not-allowed", "circle"},
    {"ew-resize", "sb_h_double_arrow"},
    {"ns-resize", "sb_v_double_arrow"},
    {"pointer", "hand2"},
    {"crosshair", "crosshair"},
    {"context-menu", "left_ptr"},
    {"grabbing", "fleur"},
    {"grab", "hand1"},
    {"text", "xterm"},
    {"wait", "watch"},
};
static_assert(std::size(cursorNames) == static_cast<std::size_t>(AM_CursorShape::wait) + 1);

constexpr uint8_t depthWithAlpha = 32;

}  // namespace

X11Cursors::~X11Cursors() {
    if (theme_)
        xcb_cursor_context_free(theme_);
}

void X11Cursors::show(xcb_window_t window, AM_CursorShape shape) {
    if (!loaded_.contains(shape))
        loaded_[shape] = load(shape);
    if (loaded_[shape] != XCB_NONE)
        assign(window, loaded_[shape]);
}

xcb_cursor_t X11Cursors::load(AM_CursorShape shape) {
    if (!server_.isConnected() ||
        (!theme_ && xcb_cursor_context_new(server_.xcb(), &server_.screen(), &theme_) < 0))
        return XCB_NONE;
    const CursorNames& names = cursorNames[static_cast<std::size_t>(shape)];
    const xcb_cursor_t themed = xcb_cursor_load_cursor(theme_, names.inThemes);
    return themed != XCB_NONE ? themed : xcb_cursor_load_cursor(theme_, names.inCursorFont);
}

void X11Cursors::show(xcb_window_t window, const AM_CursorImage& image) {
    if (!alphaFormat_)
        alphaFormat_ = findAlphaFormat();
    if (*alphaFormat_ == XCB_NONE || image.pixels.empty())
        return;
    xcb_connection_t* xcb = server_.xcb();
    const auto width = static_cast<uint16_t>(image.width);
    const auto height = static_cast<uint16_t>(image.height);

    const xcb_pixmap_t pixmap = server_.newId();
    xcb_create_pixmap(xcb, depthWithAlpha, pixmap, server_.root(), width, height);
    const xcb_gcontext_t context = server_.newId();
    xcb_create_gc(xcb, context, pixmap, 0, nullptr);
    xcb_put_image(xcb, XCB_IMAGE_FORMAT_Z_PIXMAP, pixmap, context, width, height, 0, 0, 0,
                  depthWithAlpha, static_cast<uint32_t>(image.pixels.size() * sizeof(AM_Pixel)),
                  reinterpret_cast<const uint8_t*>(image.pixels.data()));
    const xcb_render_picture_t picture = server_.newId();
    xcb_render_create_picture(xcb, picture, pixmap, *alphaFormat_, 0, nullptr);
    const xcb_cursor_t cursor = server_.newId();
    xcb_render_create_cursor(xcb, cursor, picture,
                             static_cast<uint16_t>(std::clamp(image.hotspotX, 0, width - 1)),
                             static_cast<uint16_t>(std::clamp(image.hotspotY, 0, height - 1)));
    assign(window, cursor);

    // The window keeps the cursor for as long as it shows it.
    xcb_free_cursor(xcb, cursor);
    xcb_render_free_picture(xcb, picture);
    xcb_free_gc(xcb, context);
    xcb_free_pixmap(xcb, pixmap);
}

void X11Cursors::assign(xcb_window_t window, xcb_cursor_t cursor) const {
    xcb_change_window_attributes(server_.xcb(), window, XCB_CW_CURSOR, &cursor);
    server_.flush();
}

uint32_t X11Cursors::findAlphaFormat() const {
    if (!server_.hasExtension(xcb_render_id))
        return XCB_NONE;
    const auto reply =
        server_.ask(xcb_render_query_pict_formats, xcb_render_query_pict_formats_reply);
    if (!reply)
        return XCB_NONE;
    for (const xcb_render_pictforminfo_t& format :
         std::span(xcb_render_query_pict_formats_formats(reply.get()), reply->num_formats))
        if (format.depth == depthWithAlpha && format.direct.alpha_mask == 0xFF &&
            format.direct.alpha_shift == 24 && format.direct.red_shift == 16)
            return format.id;
    return XCB_NONE;
}
