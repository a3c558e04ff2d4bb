// The concrete context's window and its text.
#include "AM_View/drawing/AM_AGG_Context.h"

#include "AM_View/drawing/AM_Font.h"
#include "AM_View/drawing/AM_GlyphCache.h"
#include "AM_View/drawing/AM_PixelMath.h"
#include "Platform/AM_Window.h"

namespace {

// Pixels by which outlines grow, for each unit of the font size.
constexpr float textBoldening = 0.018f;

// The glyph size is in device pixels, while the boldening follows the unscaled size: 12 units at
// scale 2 give 24 pixels and still 0.216 of growth.
AM_GlyphCache::Style textStyleOf(const AM_Context& context, std::string_view file) {
    const float size = context.getFontSize();
    return {file, {size * context.getScale(), size * textBoldening, context.getTextAntialiasing()}};
}

}  // namespace

AM_AGG_Context::AM_AGG_Context() = default;

AM_AGG_Context::AM_AGG_Context(int width, int height, float scale) {
    setScaleAndSize(scale, static_cast<float>(width), static_cast<float>(height));
}

AM_AGG_Context::~AM_AGG_Context() = default;

void AM_AGG_Context::flushToWindow(const AM_Rect& rect) {
    const AM_PixelView pixels = getPixels();
    // Cut to the pixels that exist; when nothing is left, the window isn't called.
    const AM_PixelRect area = AM_PixelRect::enclosing(toDevice(rect)).intersected(pixels.bounds());
    if (window_ && !area.isEmpty()) {
        window_->present(pixels, area);
    }
}

void AM_AGG_Context::resizePixmap(const AM_Rect& rect) {
    viewOrigin_ = rect.position();
    setPixelSize(AM_PixelRect::truncate(rect.width), AM_PixelRect::truncate(rect.height));
}

AM_Rect AM_AGG_Context::mapRect(const AM_Rect& rect) const {
    return getScale() == 1.0f ? toDevice(rect) : toWholePixels(rect).toRect();
}

void AM_AGG_Context::drawRectOutline(const AM_Rect& rect) {
    const AM_Rect device = toDevice(rect);
    const int left = AM_PixelRect::truncate(device.x);
    const int top = AM_PixelRect::truncate(device.y);
    // Taken between the truncated edges, not from the width itself: with edges at 0.6 and 2.1 the
    // sides stand at 0 and 2, though the width of 1.5 would truncate to 1.
    const int width = AM_PixelRect::truncate(device.right()) - left;
    const int height = AM_PixelRect::truncate(device.bottom()) - top;
    // Each side leaves one of its corners to a neighbour, so that in a box at least one pixel wide
    // and high no corner is blended twice, which a translucent colour would show. Width 3 and
    // height 2 give the rim of 4 by 3 pixels, 10 in all.
    const AM_PixelRect sides[] = {{left, top, width, 1},
                                  {left + width, top, 1, height},
                                  {left + 1, top + height, width, 1},
                                  {left, top + 1, 1, height}};

    const AM_PixelView pixels = getPixels();
    const AM_Pixel colour = getColour().toPixel();
    for (const AM_PixelRect& side : sides) {
        const AM_PixelRect area = side.intersected(getDeviceClip());
        for (int y = area.y; y < area.bottom(); ++y) {
            for (int x = area.x; x < area.right(); ++x) {
                pixels.at(x, y) = AM_PixelMath::over(pixels.at(x, y), colour);
            }
        }
    }
}

void AM_AGG_Context::setFontFolder(const std::filesystem::path& folder) {
    AM_GlyphCache::setFontFolder(folder);
}

void AM_AGG_Context::setFont(const AM_Font* font) {
    // The path is copied, so the context keeps no pointer to the font.
    fontFile_ = font ? std::string_view(font->getPath().native()) : std::string_view();
}

AM_GlyphCache& AM_AGG_Context::glyphCache() {
    if (!glyphCache_) {
        // Acquired at the first use of text and then held as long as the context lives.
        glyphCache_ = AM_GlyphCache::acquire();
    }
    return *glyphCache_;
}

float AM_AGG_Context::measureText(std::string_view text) {
    return glyphCache().measure(textStyleOf(*this, fontFile_), text);
}

std::vector<float> AM_AGG_Context::findCarets(std::string_view text) {
    std::vector<float> carets = glyphCache().findCarets(textStyleOf(*this, fontFile_), text);
    for (float& caret : carets) {
        // The style carried the scaled size, so the scale is taken out again: at scale 2 a caret
        // at 30 comes to 15.
        caret /= getScale();
    }
    return carets;
}

void AM_AGG_Context::drawText(std::string_view text, const AM_Rect& rect,
                              AM_TextAlignment alignment, bool centreVertically) {
    // Letters reach beyond their rectangle, and must be there however little is repainted.
    const float size = getFontSize();
    const AM_PixelRect clip = getDeviceClip();
    if (text.empty() || clip.isEmpty() || !rect.inset(-2.0f * size).meets(getClipRect())) {
        return;
    }

    // Owns the words that text views after shortening, so it must live until they are drawn.
    std::string shortened;
    if (const float width = rect.width * getScale(); !fitsWidth(text, width)) {
        text = shortened = abbreviateText(text, width);
    }
    // The height of the baseline: with a size of 12 in a height of 20 it lies 16 below the top
    // when centred, else 12.
    vec2 pen{rect.x, rect.y + (centreVertically ? (rect.height + size) * 0.5f : size)};
    if (alignment == AM_TextAlignment::centre || alignment == AM_TextAlignment::right) {
        // Measured after the shortening, as the words shown are what must be aligned. A width of
        // 100 and a text of 40.7 leave 60: centred text moves by 30, right-aligned by 60.
        const float room = rect.width - std::trunc(measureString(text));
        pen.x += alignment == AM_TextAlignment::centre ? room * 0.5f : room;
    }
    pen = toDevice(pen);
    // The pen is rounded down first, since truncation alone would take -0.5 to 0 instead of -1.
    glyphCache().draw(
        textStyleOf(*this, fontFile_), text, AM_PixelRect::truncate(std::floor(pen.x)),
        AM_PixelRect::truncate(std::floor(pen.y)), getColour().toPixel(), getPixels(), clip);
}
