// The scroll bar that tables and the preferences page draw themselves: two arrows and a track.
#pragma once

#include "Platform/AM_Geometry.h"

class AM_Colour;
class AM_Context;
class AM_Graphic;

// A value, made anew whenever it is needed. The three lengths share a unit: rows, or editor units.
class TableScrollBar {
public:
    enum class Part { up, track, down };

    // Only the outline has to be set.
    struct Look {
        const AM_Colour* outline;
        const AM_Colour* track;
        const AM_Colour* handle;
        AM_Graphic* upArrow;
        AM_Graphic* downArrow;
    };

    TableScrollBar(const AM_Rect& bounds, float shownLength, float contentLength, float position);

    const AM_Rect& getBounds() const { return bounds_; }
    Part findPart(float y) const;
    // How far the handle can move.
    float getTravel() const { return lane_.height - handle_.height; }
    // Where a press holds the handle, from its top; beside the handle, in its middle.
    float getGrabOffset(float y) const;
    float getPositionForHandleTop(float y) const;

    void draw(AM_Context& context, const Look& look) const;

private:
    AM_Rect bounds_;
    AM_Rect track_;
    AM_Rect lane_;  // in which the handle moves
    AM_Rect handle_;
    float hiddenLength_;
};
