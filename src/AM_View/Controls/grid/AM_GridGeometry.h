// Where the boxes and pins of a grid lie.
#pragma once

#include "AM_View/Controls/grid/AM_GridRouting.h"
#include "Platform/AM_Geometry.h"

namespace AM_Grid {

// As the skin gives them.
struct Measures {
    vec2 box;  // negative: the boxes will share the bounds
    vec2 pin;
    float pinDistance = 0.0f;
    vec2 gap;
    vec2 margin;
};

enum class Side { top, bottom };

struct Geometry {
    Measures measures;
    AM_Rect bounds;
    int rows;
    int columns;

    // From one box to the next.
    vec2 pitch() const;
    // Those of the grid's inputs and outputs lie just outside the bounds.
    AM_Rect getBox(Position cell) const;
    // Where a line meets that one of so many pins.
    vec2 pinPosition(Position cell, Side side, int pin = 0, int numPins = 1) const;
    AM_Rect getPinRect(Position cell, Side side, int pin = 0, int numPins = 1) const;
    // The nearest, for a point beside the grid.
    Position cellAt(vec2 point) const;
    // The measures with boxes that share the bounds.
    Measures fitted() const;
    // Those of the skin, unless it was made for fewer rows and the last one would lie outside.
    Geometry withAllRows() const;
};

}  // namespace AM_Grid
