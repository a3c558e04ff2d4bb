// How the editors of envelopes, waves and steps draw their lines and dots, and find a dot again.
#pragma once

#include "AM_View/drawing/AM_View_Property.h"
#include "Platform/AM_Geometry.h"

class AM_Context;

// A member of its control, which publishes the properties.
struct AM_CurveStyle {
    enum class DotShape { square, circle };

    AM_CurveStyle() { properties().reset(); }
    AM_Properties properties();

    AM_Rect dotBox(vec2 centre) const;
    // In the context's colour.
    void drawDot(AM_Context& context, vec2 centre) const;

    float lineWidth;
    float dotSize;
    DotShape dotShape;
};

// Of the dots 0 to count - 1 the nearest within the pointer's reach; the lower one of two as near.
template <typename PositionOf>
std::optional<int> findNearestDot(vec2 pointer, int count, const PositionOf& positionOf) {
    constexpr float squaredReach = 59.0f;
    std::optional<int> nearest;
    float least = squaredReach;
    for (int dot = 0; dot < count; ++dot) {
        if (const float distance = (positionOf(dot) - pointer).lengthSquared(); distance < least) {
            least = distance;
            nearest = dot;
        }
    }
    return nearest;
}
