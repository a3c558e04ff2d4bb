// The bar by which a view scrolls its content along one axis: no control, but part of one.
#pragma once

#include "Platform/AM_Geometry.h"

#include <optional>

class AM_Colour;
class AM_Context;

// The owner passes its mouse events on, and moves its content whenever the answer is true.
class AM_ScrollBar {
public:
    enum class Orientation { vertical, horizontal };
    enum class Visibility { always, ifRequired, onScroll };
    enum class Placement { nextToView, overlay };
    enum class HandleStyle { square, rounded };

    struct Style {
        Orientation orientation = Orientation::vertical;
        Visibility visibility = Visibility::ifRequired;
        Placement placement = Placement::nextToView;
        HandleStyle handleStyle = HandleStyle::rounded;
        float thickness = 16.0f;
        float step = 1.0f;  // positions are its multiples
    };
    Style style;

    // Takes the right or bottom strip of the bounds; answers what is left for the content.
    AM_Rect layOut(const AM_Rect& bounds);
    const AM_Rect& getViewRect() const { return view_; }
    const AM_Rect& getStrip() const { return strip_; }
    AM_Rect getHandleRect() const;

    // These keep the position within its range; true when it has changed.
    bool setContentLength(float length);
    bool setPosition(float position);
    float getContentLength() const { return contentLength_; }
    float getPosition() const { return position_; }
    float getViewLength() const { return along(view_.size()); }
    bool isScrollable() const { return contentLength_ > getViewLength(); }
    // The component on the bar's axis.
    float along(vec2 vector) const { return isVertical() ? vector.y : vector.x; }
    bool isVertical() const { return style.orientation == Orientation::vertical; }

    // A press on the handle starts a drag; one beside it turns a page, and answers true.
    bool mouseDown(vec2 point);
    bool mouseDrag(vec2 point);
    void mouseUp() { grab_.reset(); }
    bool isDragging() const { return grab_.has_value(); }
    // In steps of the style; positive ones go towards the start. Times are AM_ViewClock::getTime's.
    bool mouseWheel(float steps, int64_t now);
    // Every tick, for Visibility::onScroll; true when the handle has come or gone.
    bool timer(int64_t now);
    bool isHandleShown() const;

    // Nothing without a handle colour.
    void draw(AM_Context& context, const AM_Colour* background, const AM_Colour* frame,
              const AM_Colour* handle) const;
    static void drawHandle(AM_Context& context, const AM_Colour& colour, const AM_Rect& rect,
                           HandleStyle handleStyle, Orientation orientation);

private:
    struct Grab {
        float coordinate;
        float position;
    };

    AM_Rect getTrack() const;
    float getTrackLength() const;
    bool moveTo(float position);

    AM_Rect view_;
    AM_Rect strip_;
    float contentLength_ = 0.0f;
    float position_ = 0.0f;
    std::optional<Grab> grab_;
    std::optional<int64_t> lastScrollTime_;
    bool isShownAfterScroll_ = false;
};
