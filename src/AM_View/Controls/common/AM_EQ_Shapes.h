// The outlines of which the EQ views build their curves: pictures, not frequency responses.
#pragma once

#include "Platform/AM_Geometry.h"

#include <array>

namespace AM_EQ {

inline constexpr int numPoints = 101;
using Curve = std::array<vec2, numPoints>;

struct Band {
    float position = 0.0f;  // on the grid of points, 0..100
    float amount = 0.0f;    // in pixels, upwards
    float width = 0.0f;     // 0..100
};

// Each raises points of the curve, and takes any numbers.
using Shape = void (*)(Curve&, const Band&);
void addPeakShape(Curve& curve, const Band& band);
void addLowShelfShape(Curve& curve, const Band& band);
void addHighShelfShape(Curve& curve, const Band& band);
void addLowPassShape(Curve& curve, const Band& band);
void addHighPassShape(Curve& curve, const Band& band);
void addBandPassShape(Curve& curve, const Band& band);
// A band pass that stands alone: the amount is its whole height.
void addResonanceShape(Curve& curve, const Band& band);

}  // namespace AM_EQ
