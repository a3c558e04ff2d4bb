// The tool that moves the loop region, or one of its ends.
#pragma once

#include "AM_View/ControlsForThemes/curvetools/Abstract_UNO_Edit.h"

// The points are stretched along with the markers, unless Option is held.
class UNO_Region_Tool : public Abstract_UNO_Edit {
public:
    UNO_Region_Tool() : Abstract_UNO_Edit({.allowsAxisLock = true, .snap = Snap::onDrag}) {}

    UNO_Hint getCursor(UNO_Part part) const override;
    void MouseDown(vec2 position) override;
    void MouseDrag(vec2 position) override;
    void MouseUp() override;

private:
    void showHeldEnds();
    void moveRegion(float distance);
    void moveMarker(float x);
    void dragLoopStart(float x);
    void dragLoopEnd(float x);
    void stretchLoopTo(float start, float end, bool stretchesInside);

    float pressX_ = 0.0f;
    bool movesStart_ = false;
    bool movesEnd_ = false;
    bool stretches_ = false;
    bool hasStartMarker_ = false;
    bool hasEndMarker_ = false;
};
