// A window that we paint whole: a menu, a dialog, a field over a control.
#pragma once

#include "AM_View/drawing/AM_GlyphCache.h"
#include "AM_View/prompts/AM_PromptPainter.h"
#include "Platform/AM_Window.h"

namespace AM_Prompt {

// What stands open and waits for the user.
class Question {
public:
    virtual ~Question() = default;

    virtual bool key(char32_t code, unsigned modifiers) = 0;
    virtual void tick() = 0;
    // Another question has opened over this one, or has gone again.
    virtual void setCovered(bool covered) = 0;
};

class PaintedWindow : public AM_WindowClient {
public:
    explicit PaintedWindow(const Surroundings& surroundings) : painter_(surroundings) {}

    Painter& painter() { return painter_; }
    // Null before it is shown, and when the window system has refused it.
    AM_Window* window() const { return window_.get(); }

    void repaint() {
        if (!window_)
            return;
        painter_.context().beginDraw();
        paint();
        exposed();
    }

    // Every tick: fonts may come after the first picture.
    void followFonts() {
        const int revision = AM_GlyphCache::getFontRevision();
        if (std::exchange(fontRevision_, revision) != revision)
            repaint();
    }

    void exposed() override {
        const AM_PixelView pixels = painter_.context().getPixels();
        if (window_)
            window_->present(pixels, pixels.bounds());
    }

protected:
    virtual void paint() = 0;

    void show(std::unique_ptr<AM_Window> window, const AM_PixelRect& bounds, float cornerRadius) {
        window_ = std::move(window);
        painter_.context().setPixelSize(bounds.width, bounds.height);
        if (window_ && cornerRadius > 0.0f)
            window_->setCornerRadius(toPixels(cornerRadius));
        repaint();
    }

    // The ground, with a rim that also takes what the window's own corners leave.
    void paintGround(float radius, Colour colour, Colour rim) {
        const AM_Rect all = painter_.context().getPixels().bounds().toRect().scaled(1.0f / scale());
        painter_.fill(all, Palette::ground);
        painter_.box(all, radius, colour, rim);
    }

    float scale() const { return painter_.scale(); }
    int toPixels(float units) const { return AM_PixelRect::truncate(std::round(units * scale())); }

private:
    Painter painter_;
    int fontRevision_ = AM_GlyphCache::getFontRevision();
    std::unique_ptr<AM_Window> window_;
};

}  // namespace AM_Prompt
