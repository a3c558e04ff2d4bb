// What a control link asks of the knobs, sliders and switches that it moves.
#pragma once

#include "AM_View/Controls/common/AM_PeerMessages.h"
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

// A control's answer.
void offerAsLinkable(AM_ViewControl& control, const AM_Message_CollectLinkable& request);
