// Merges dirty rectangles where that paints little in vain.
#include "AM_View/manager/AM_DirtyRects.h"

#include <limits>
#include <utility>

namespace {

// In square editor units.
constexpr float toleratedWaste = 500.0f;

float areaOf(const AM_Rect& rect) {
    return rect.width * rect.height;
}

}  // namespace

void AM_DirtyRects::add(AM_Rect rect) {
    while (const AM_Rect* partner = findPartner(rect)) {
        if (partner->contains(rect))
            return;
        rect = rect.united(*partner);
        rects_.erase(rects_.begin() + (partner - rects_.data()));
    }
    rects_.push_back(rect);
}

std::vector<AM_Rect> AM_DirtyRects::take() {
    return std::exchange(rects_, {});
}

const AM_Rect* AM_DirtyRects::findPartner(const AM_Rect& rect) const {
    const float area = areaOf(rect);
    const AM_Rect* best = nullptr;
    float smallestGrowth = std::numeric_limits<float>::max();
    for (const AM_Rect& entry : rects_) {
        const float growth = areaOf(entry.united(rect)) - areaOf(entry);
        if (growth < area + toleratedWaste)
            return &entry;
        if (growth < smallestGrowth) {
            smallestGrowth = growth;
            best = &entry;
        }
    }
    return rects_.size() < capacity ? nullptr : best;
}
