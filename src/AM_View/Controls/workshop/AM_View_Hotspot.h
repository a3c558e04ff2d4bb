// Marks a spot of a panel for a web page that explains it.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

// A click writes that page, an image map of the parent with all hotspots of the skin, to the trace.
class AM_View_Hotspot : public AM_ViewControl {
public:
    static const AM_ControlType type;

    AM_View_Hotspot(AM_ViewMan& viewMan, const AM_Rect& bounds);

    std::vector<std::string> composePage();

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void draw(AM_Context& context) override;
};
