// The few rectangles that wait to be painted.
#pragma once

#include "Platform/AM_Geometry.h"

#include <vector>

// Near rectangles merge, and there are never more than eight: painting one costs a walk over the
// controls and a call to the window system, whatever its size.
class AM_DirtyRects {
public:
    static constexpr size_t capacity = 8;

    void add(AM_Rect rect);
    // Leaves the list empty.
    std::vector<AM_Rect> take();
    bool isEmpty() const { return rects_.empty(); }

private:
    // The entry to merge with; null when the rectangle is better off alone.
    const AM_Rect* findPartner(const AM_Rect& rect) const;

    std::vector<AM_Rect> rects_;
};
