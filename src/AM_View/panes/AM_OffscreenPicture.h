// The pixels into which a pane or a surface draws, and whether they are still current.
#pragma once

#include "AM_View/drawing/AM_Context.h"

class AM_ViewMan;

class AM_OffscreenPicture {
public:
    // In pixels.
    static vec2 sizeOf(const AM_Rect& area, float scale) {
        return {std::round(std::floor(area.width) * scale),
                std::round(std::floor(area.height) * scale)};
    }
    // Makes it cover the area at the editor's scale, so that controls draw at their usual places.
    // A new size makes it stale. False for an area that has no pixels or far too many.
    bool cover(AM_ViewMan& viewMan, const AM_Rect& area);
    // Null until it has covered an area.
    AM_Context* getContext() const { return context_.get(); }

    bool isCurrent() const { return isCurrent_; }
    void markStale() { isCurrent_ = false; }
    // Clears it for drawing. With `keeps` it is current from now on, so that what changes while it
    // is being drawn makes it stale again.
    AM_Context& begin(const AM_Context& model, bool keeps);
    void drawInto(AM_Context& destination, AM_BlendMode mode = AM_BlendMode::selected) const;

private:
    std::unique_ptr<AM_Context> context_;
    AM_Rect area_;
    bool isCurrent_ = false;
};
