/*
 * Turns a value into a rectangle along a track, for the bar and for the handle. Y grows downwards,
 * so vertical results are measured from the bottom.
 */
#include "AM_View/Controls/common/AM_ValueBar.h"

#include "AM_View/graphics/AM_Graphic.h"

AM_Rect makeValueBar(const AM_Rect& track, bool isVertical, const AM_ValueRange& range,
                     float value) {
    // In a range of -10 to 10, the value 5 gives 0.5 to 0.75. In 20 to 100, zero lies below the
    // range and is clamped to the track's start.
    const float low = unitRange.clamp(range.shareOf(std::min(value, 0.0f)));
    const float high = unitRange.clamp(range.shareOf(std::max(value, 0.0f)));
    if (isVertical)
        return {track.x, track.bottom() - track.height * high, track.width,
                track.height * (high - low)};
    return {track.x + track.width * low, track.y, track.width * (high - low), track.height};
}

AM_Rect placeHandle(const AM_Rect& track, bool isVertical, AM_Graphic& handle, float share) {
    if (isVertical) {
        const float height = safeDivide(handle.getHeight() * track.width, handle.getWidth());
        return {track.x, track.y + (1.0f - share) * (track.height - height), track.width, height};
    }
    const float width = safeDivide(handle.getWidth() * track.height, handle.getHeight());
    return {track.x + share * (track.width - width), track.y, width, track.height};
}
