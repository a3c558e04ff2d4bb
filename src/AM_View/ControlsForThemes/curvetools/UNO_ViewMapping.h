// Where a curve lies in the view, and what of it lies under the mouse.
#pragma once

#include "AM_View/geometry/UnoSpline_Selection.h"

// The strip above the curve that holds the loop's markers, in view units.
struct UNO_RegionStrip {
    float size = 0.0f;
    float offset = 0.0f;
    float handleWidth = 0.0f;
    float handleSpread = 0.0f;
};

// The curve's y grows upwards.
struct UNO_ViewMapping {
    vec2 toView(vec2 point) const;
    vec2 toCurve(vec2 point) const;
    float toViewX(float x) const { return toView({x, 0.0f}).x; }
    // With a margin for rounding, so that the curve's own ends count.
    bool showsViewX(float x) const;
    // The segment that starts at that point.
    UnoSpline::Segment segmentToScreen(int index) const;

    UnoSpline::Array* curve = nullptr;  // sorted by x
    AM_Rect area = {};
    float visibleStart = 0.0f;  // as shares of the curve's width
    float visibleEnd = 1.0f;
    UNO_RegionStrip strip = {};
};

enum class UNO_Part {
    none,
    point,
    inHandle,
    outHandle,
    morphVector,
    segment,
    loopStart,
    loopEnd,
    loopInside,
};

// A part of a curve.
struct UNO_Target {
    bool operator==(const UNO_Target&) const = default;
    explicit operator bool() const { return part != UNO_Part::none; }
    bool is(UNO_Part wanted, int number) const { return part == wanted && index == number; }

    UNO_Part part = UNO_Part::none;
    int index = -1;      // the point; of a segment the one at its start
    float t = 0.0f;      // of a segment
    vec2 position = {};  // in the view: of a point, a handle or a morph vector
};

// The nearest part of each kind that is within reach.
struct MouseParameters {
    UNO_Target point;
    UNO_Target handle;  // of selected points only
    UNO_Target segment;
    UNO_Target morphVector;
    UNO_Target region;
};

MouseParameters UNO_hitTest(const UNO_ViewMapping& view, vec2 position);
