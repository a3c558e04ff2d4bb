// The second click of a double click, for the controls to which it is a click like the first.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

// With the host's gesture and the undo step of a press, and released at once.
inline void clickAgain(AM_ViewControl& control, vec2 point, unsigned modifiers) {
    if (control.trackMouseDown(point, modifiers))
        control.trackMouseUp(point);
}
