// A command that changes a curve at once, from a menu, a palette or a key.
#pragma once

#include "AM_View/geometry/UnoSpline.h"

#include <functional>

struct UNO_Function_Tool {
    // How the curve's range is set while the function runs.
    enum class Scope {
        wholeCurve,
        pointOrSelection,  // the point under the mouse alone, when that isn't selected
        eachSelectedRun,
    };

    // The point is the one under the mouse, or -1.
    void run(UnoSpline::Array& curve, int point) const;

    std::function<void(UnoSpline::Array&)> function;
    Scope scope = Scope::wholeCurve;
    char32_t key = 0;
    unsigned modifiers = 0;
    std::function<bool()> isEnabled = {};  // always, without one
};
