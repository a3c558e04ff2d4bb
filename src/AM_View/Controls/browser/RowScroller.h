// The scroll position of a list in whole lines, and the bar that shows and moves it.
#pragma once

#include "Platform/AM_Geometry.h"

#include <optional>

class AM_Colour;
class AM_Context;

// A line is a row, or a column where the list scrolls sideways. Whatever answers a bool says
// whether the position has changed.
class RowScroller {
public:
    struct Colours {
        const AM_Colour* track;
        const AM_Colour* border;
        const AM_Colour* thumb;
    };

    // The bar is centred in the strip.
    void layOut(const AM_Rect& strip, bool isVertical, float thumbWidth);
    void setRange(int numLines, int linesPerPage);

    int first() const { return first_; }
    // One past the last line that is shown.
    int end() const { return std::min(first_ + linesPerPage_, numLines_); }
    int linesPerPage() const { return linesPerPage_; }
    bool isScrollable() const { return numLines_ > linesPerPage_; }
    bool isAtEnd() const { return end() == numLines_; }
    bool shows(int line) const { return line >= first_ && line < first_ + linesPerPage_; }

    bool scrollTo(int line);
    bool scrollBy(int lines) { return scrollTo(first_ + lines); }
    // By as few lines as it takes.
    bool reveal(int line);

    bool isOnBar(vec2 point) const { return isScrollable() && strip_.contains(point); }
    // -1 before the thumb, 0 on it, 1 behind it.
    int sideOfThumb(vec2 point) const;
    // Brings the thumb's middle to the point.
    bool jumpTo(vec2 point);
    void grab(vec2 point) { grip_ = along(point) - thumbStart(); }
    bool drag(vec2 point);
    void release() { grip_.reset(); }

    void draw(AM_Context& context, const Colours& colours) const;

private:
    float along(vec2 vector) const { return isVertical_ ? vector.y : vector.x; }
    AM_Rect barRect(float start, float length) const;
    float laneStart() const;
    float laneLength() const;
    float thumbLength() const;
    float thumbStart() const;
    float pixelsPerLine() const;
    bool moveThumbTo(float start);

    AM_Rect strip_;
    bool isVertical_ = true;
    float thumbWidth_ = 0.0f;
    int numLines_ = 0;
    int linesPerPage_ = 1;
    int first_ = 0;
    std::optional<float> grip_;  // from the thumb's start to the pointer
};
