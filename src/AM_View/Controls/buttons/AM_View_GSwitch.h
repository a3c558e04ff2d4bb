// Opens the menu of skins, sizes, text smoothing and gamma from any place of a skin.
#pragma once

#include "AM_View/core/AM_ViewControl.h"

class AM_View_GSwitch : public AM_ViewControl {
public:
    static const AM_ControlType type;
    enum Port { filePort, scalePort };

    // Binds itself to the instance's skin and size.
    AM_View_GSwitch(AM_ViewMan& viewMan, const AM_Rect& bounds);

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseWheel(int /*step*/, unsigned /*modifiers*/) override {}
    void draw(AM_Context& context) override;
};
