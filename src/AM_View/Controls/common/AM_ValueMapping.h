// Arithmetic between values, shares of their range and pixels, safe for empty ranges.
#pragma once

#include "AM_View/geometry/AM_Path.h"
#include "AudioModulesFrame/basics/AM_Types.h"
#include "Platform/AM_Geometry.h"

inline float finiteOrZero(float number) {
    return std::isfinite(number) ? number : 0.0f;
}

// 0 where there is no finite quotient.
inline float safeDivide(float dividend, float divisor) {
    return divisor != 0.0f ? finiteOrZero(dividend / divisor) : 0.0f;
}

// Halves go up.
inline int roundToInt(float value) {
    return AM_PixelRect::truncate(std::floor(value + 0.5f));
}

struct AM_ValueRange {
    float minimum = 0.0f;
    float maximum = 1.0f;
    float defaultValue = 0.0f;

    static constexpr AM_ValueRange of(const ParamInfo& parameter) {
        return {parameter.minValue, parameter.maxValue, parameter.defaultValue};
    }

    constexpr float span() const { return maximum - minimum; }
    constexpr bool contains(float value) const { return value >= minimum && value <= maximum; }
    // NaN becomes the minimum.
    constexpr float clamp(float value) const {
        return value > minimum ? std::min(value, maximum) : minimum;
    }
    // 0 at the minimum and 1 at the maximum; neither of the two clamps.
    float shareOf(float value) const { return safeDivide(value - minimum, span()); }
    constexpr float at(float share) const { return minimum + span() * share; }
};

inline constexpr AM_ValueRange unitRange;

// 0 degrees point up, and they grow clockwise.
inline vec2 pointOnCircle(vec2 centre, float radius, float degrees) {
    return centre + dialVector(degrees) * radius;
}

// The reverse, from -180 to 180.
inline float degreesOfDirection(vec2 direction) {
    constexpr float degreesPerRadian = 57.29578f;
    return std::atan2(direction.x, 0.0f - direction.y) * degreesPerRadian;
}

constexpr AM_Rect squareAround(vec2 centre, float radius) {
    return AM_Rect{centre.x, centre.y, 0.0f, 0.0f}.inset(-radius);
}
