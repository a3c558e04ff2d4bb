// The press from which knobs and faders count a drag.
#pragma once

#include "Platform/AM_Geometry.h"

class AM_PortPosition;

// A member of its control, which may let the drag start from something else.
struct AM_ValuePress {
    // With Control the press sets the default, and no drag follows: false. With Shift it is fine.
    bool begin(AM_PortPosition& value, vec2 point, unsigned modifiers);
    // Moves a drag that is under way; the control then drags to the pointer again.
    void turnWheel(int steps);

    // Upwards, in editor units.
    float distance() const { return start.y - pointer.y; }
    // A knob turns by its step for every two units.
    float turnedValue(float step) const;

    float startValue = 0.0f;
    vec2 start = {};
    vec2 pointer = {};  // at the last drag event
    bool isFine = false;
};
