// Draws a graphic into a cursor's pixels, and names the system's cursors.
#include "AM_View/graphics/AM_ViewCursor.h"

#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "Platform/AM_Window.h"

namespace {

// The index is the kind, and createSystemCursor() casts that same number to AM_CursorShape, so the
// order here must stay that of the enum.
constexpr std::string_view systemCursorNames[AM_ViewCursor::numSystemCursors] = {
    "Arrow",        "DragMove",     "DragCopy",  "DragLink",       "NotAllowed", "ResizeLeftRight",
    "ResizeUpDown", "PointingHand", "Crosshair", "ContextualMenu", "ClosedHand", "OpenHand",
};

constexpr int largestCursorSide = 256;  // pixels; the size comes from a skin

}  // namespace

AM_ViewCursor::AM_ViewCursor(std::string name, AM_Graphic* graphic, vec2 hotspot,
                             std::optional<vec2> size)
    : name_(std::move(name)), graphic_(graphic), hotspot_(hotspot), size_(size) {
    rebuild(size);
}

std::unique_ptr<AM_ViewCursor> AM_ViewCursor::createSystemCursor(int kind) {
    // Without a graphic the constructor's rebuild() draws nothing, so an unknown kind keeps an
    // empty image.
    auto cursor = std::make_unique<AM_ViewCursor>("", nullptr, vec2{});
    if (kind >= 0 && kind < numSystemCursors) {
        cursor->name_ = systemCursorNames[kind];
        cursor->shape_ = static_cast<AM_CursorShape>(kind);
    }
    return cursor;
}

void AM_ViewCursor::rebuild(std::optional<vec2> size) {
    if (shape_)
        return;
    size_ = size;
    // Cleared ahead of the early returns, so that a rebuild that can't draw doesn't leave the old
    // picture behind.
    image_ = {};
    if (!graphic_)
        return;
    const vec2 wanted = size ? *size : vec2{graphic_->getWidth(), graphic_->getHeight()};
    // Each side is cut to whole pixels and capped by itself: 300.7 by 40 becomes 256 by 40.
    const AM_PixelRect area{0, 0, std::min(AM_PixelRect::truncate(wanted.x), largestCursorSide),
                            std::min(AM_PixelRect::truncate(wanted.y), largestCursorSide)};
    if (area.isEmpty())
        return;

    AM_AGG_Context context(area.width, area.height);
    graphic_->drawScaled(context, area.toRect());
    const AM_PixelView pixels = context.getPixels();
    // The hotspot counts in pixels of the finished image and isn't scaled with the size. The two
    // row pointers span all rows, from the first to one past the last.
    image_ = {area.width,
              area.height,
              AM_PixelRect::truncate(hotspot_.x),
              AM_PixelRect::truncate(hotspot_.y),
              {pixels.row(0), pixels.row(pixels.height)}};
}

void AM_ViewCursor::applyTo(AM_Window& window) const {
    if (shape_)
        window.setCursor(*shape_);
    else if (!image_.pixels.empty())
        window.setCursor(image_);
}
