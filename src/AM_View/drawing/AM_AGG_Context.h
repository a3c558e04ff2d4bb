// The concrete drawing context: it adds a window, glyphs and pictures to AM_Context.
#pragma once

#include "AM_View/drawing/AM_Context.h"

#include <filesystem>

class AM_GlyphCache;
class AM_Window;

class AM_AGG_Context : public AM_Context {
public:
    // Without pixels until it is given a size.
    AM_AGG_Context();
    // Off the screen: so many transparent device pixels.
    AM_AGG_Context(int width, int height, float scale = 1.0f);
    ~AM_AGG_Context() override;

    // The window is a guest; null for none.
    void setWindow(AM_Window* window) { window_ = window; }
    AM_Window* getWindow() const { return window_; }
    void flushToWindow(const AM_Rect& rect) override;

    // The position is the view's logical origin, the size is in device pixels.
    void resizePixmap(const AM_Rect& rect);
    vec2 getViewOrigin() const { return viewOrigin_; }
    // In device pixels; whole ones unless the scale is 1.
    AM_Rect mapRect(const AM_Rect& rect) const;

    // One device pixel wide, without anti-aliasing.
    void drawRectOutline(const AM_Rect& rect);

    // Where the default face "Vera.ttf" lies, for all contexts of the process. Any thread.
    static void setFontFolder(const std::filesystem::path& folder);
    void setFont(const AM_Font* font) override;
    float measureText(std::string_view text) override;
    // Where a caret stands before each byte of the text and behind the last, in logical units.
    std::vector<float> findCarets(std::string_view text);
    void drawText(std::string_view text, const AM_Rect& rect, AM_TextAlignment alignment,
                  bool centreVertically = false) override;

    void drawGraphic(const AM_PixelMap& picture, const AM_Rect& rect, float angle,
                     float opacity) override;
    void drawGraphicFitted(const AM_PixelMap& picture, const AM_Rect& rect) override;
    // Resampled to the rectangle as it stands.
    void drawGraphicAt(const AM_PixelMap& picture, const AM_Rect& rect);
    // Pixel for pixel from the rectangle's corner: laid over what is there, or in its place.
    void blendGraphic(const AM_PixelMap& picture, const AM_Rect& rect);
    void copyGraphic(const AM_PixelMap& picture, const AM_Rect& rect);
    // Copied at 2 and at 2.5 times the size, whatever the context's scale.
    void copyGraphicDoubled(const AM_PixelMap& picture, const AM_Rect& rect);
    void copyGraphicEnlarged(const AM_PixelMap& picture, const AM_Rect& rect);

private:
    void drawResampled(const AM_PixelMap& picture, const AM_Rect& deviceRect, float angle,
                       float opacity);
    AM_GlyphCache& glyphCache();

    AM_Window* window_ = nullptr;
    std::shared_ptr<AM_GlyphCache> glyphCache_;
    std::string fontFile_;  // empty for the default face
};
