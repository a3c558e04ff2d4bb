// What a control link asks of the knobs, sliders and switches that it moves.
#pragma once

#include "Platform/AM_Geometry.h"

class AM_ViewControl;

// A control with a spot at which the depth of a modulation is dragged.
class iMatrixSpotOwner {
public:
    // True only while the spot is shown and takes the mouse.
    virtual bool isOnActiveSpot(vec2 point) const = 0;

protected:
    ~iMatrixSpotOwner() = default;
};

// A control's answer to AM_Message_CollectLinkable, with the message's value and data.
void offerAsLinkable(AM_ViewControl& control, uint32_t menu, void* linkedControl);
