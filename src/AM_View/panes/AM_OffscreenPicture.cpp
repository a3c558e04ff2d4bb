/*
 * Keeps a context of an area's size in pixels, to be drawn once and laid onto a destination later.
 * cover() must have succeeded before begin() or drawInto(), which use the context without testing
 * it.
 */
#include "AM_View/panes/AM_OffscreenPicture.h"

#include "AM_View/manager/AM_ViewMan.h"

bool AM_OffscreenPicture::cover(AM_ViewMan& viewMan, const AM_Rect& area) {
    constexpr float longestSide = 8192.0f;  // pixels
    const float scale = viewMan.getScale();
    const vec2 size = sizeOf(area, scale);
    // Negated as a whole, so that a NaN size fails as well.
    if (!(size.x >= 1.0f && size.y >= 1.0f && size.x <= longestSide && size.y <= longestSide))
        return false;

    if (!context_)
        context_ = viewMan.createContext({0.0f, 0.0f, size.x, size.y});
    if (context_->getScale() != scale || context_->getWidth() != static_cast<int>(size.x) ||
        context_->getHeight() != static_cast<int>(size.y)) {
        context_->setScaleAndSize(scale, size.x, size.y);
        isCurrent_ = false;
    }
    // Set on every call, since an area can move without changing its size.
    context_->setOrigin(-area.x, -area.y);
    // Worked back from whole pixels: a width of 100.6 at scale 1.5 gives 150 pixels and so 100
    // units.
    area_ = {area.x, area.y, size.x / scale, size.y / scale};
    return true;
}

AM_Context& AM_OffscreenPicture::begin(const AM_Context& model, bool keeps) {
    isCurrent_ = keeps;
    context_->beginDraw();
    context_->clearPixels();
    context_->setBlendMode(AM_BlendMode::normal);
    context_->setTextAntialiasing(model.getTextAntialiasing());
    return *context_;
}

void AM_OffscreenPicture::drawInto(AM_Context& destination, AM_BlendMode mode) const {
    context_->drawInto(destination, area_, mode);
}
