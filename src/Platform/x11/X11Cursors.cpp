// Theme cursors through xcb-cursor, pictures through the Render extension.
#include "Platform/x11/X11Cursors.h"

#include "Platform/AM_Platform.h"

#include <span>
#include <xcb/render.h>
#include <xcb/xcb_cursor.h>

namespace {

struct CursorNames {
    const char* inThemes;
    const char* inCursorFont;  // which every server has
    uint16_t glyph;            // its place there
};

// In the order of AM_CursorShape.
constexpr CursorNames cursorNames[] = {
    {"default", "left_ptr", 68},
    {"move", "fleur", 52},
    {"copy", "plus", 90},
    {"alias", "exchange", 50},
    {"not-allowed", "circle", 24},
    {"ew-resize", "sb_h_double_arrow", 108},
    {"ns-resize", "sb_v_double_arrow", 116},
    {"pointer", "hand2", 60},
    {"crosshair", "crosshair", 34},
    {"context-menu", "left_ptr", 68},
    {"grabbing", "fleur", 52},
    {"grab", "hand1", 58},
    {"text", "xterm", 152},
    {"wait", "watch", 150},
};
static_assert(std::size(cursorNames) == static_cast<std::size_t>(AM_CursorShape::wait) + 1);

constexpr uint8_t depthWithAlpha = 32;

// xcb-cursor, which the runtimes of sandboxed hosts lack.
struct ThemeLibrary {
    template <typename Function>
    static Function* find(const char* name) {
        return reinterpret_cast<Function*>(
            AM_Platform::installedFunction("libxcb-cursor.so.0", name));
    }

    decltype(&xcb_cursor_context_new) open =
        find<decltype(xcb_cursor_context_new)>("xcb_cursor_context_new");
    decltype(&xcb_cursor_load_cursor) load =
        find<decltype(xcb_cursor_load_cursor)>("xcb_cursor_load_cursor");
    decltype(&xcb_cursor_context_free) close =
        find<decltype(xcb_cursor_context_free)>("xcb_cursor_context_free");
    bool isComplete = open && load && close;
};

const ThemeLibrary& themeLibrary() {
    static const ThemeLibrary library;
    return library;
}

}  // namespace

X11Cursors::~X11Cursors() {
    if (theme_)
        themeLibrary().close(theme_);
}

void X11Cursors::show(xcb_window_t window, AM_CursorShape shape) {
    if (!loaded_.contains(shape))
        loaded_[shape] = load(shape);
    if (loaded_[shape] != XCB_NONE)
        assign(window, loaded_[shape]);
}

xcb_cursor_t X11Cursors::load(AM_CursorShape shape) {
    if (!server_.isConnected())
        return XCB_NONE;
    const CursorNames& names = cursorNames[static_cast<std::size_t>(shape)];
    const ThemeLibrary& library = themeLibrary();
    if (!library.isComplete)
        return loadFromFont(names.glyph);
    if (!theme_ && library.open(server_.xcb(), &server_.screen(), &theme_) < 0)
        return XCB_NONE;
    const xcb_cursor_t themed = library.load(theme_, names.inThemes);
    return themed != XCB_NONE ? themed : library.load(theme_, names.inCursorFont);
}

xcb_cursor_t X11Cursors::loadFromFont(uint16_t glyph) const {
    constexpr std::string_view name = "cursor";
    constexpr uint16_t white = 0xFFFF;
    const xcb_font_t font = server_.newId();
    xcb_open_font(server_.xcb(), font, name.size(), name.data());
    const xcb_cursor_t cursor = server_.newId();
    // Each glyph's outline follows it.
    xcb_create_glyph_cursor(server_.xcb(), cursor, font, font, glyph, glyph + 1, 0, 0, 0, white,
                            white, white);
    xcb_close_font(server_.xcb(), font);
    return cursor;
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
