// The tool that draws a curve freehand.
#pragma once

#include "AM_View/ControlsForThemes/curvetools/Abstract_UNO_Edit.h"

// Painting back erases. The release turns the stroke into a few smooth segments.
class UNO_Paint_Tool : public Abstract_UNO_Edit {
public:
    UNO_Paint_Tool() : Abstract_UNO_Edit(Traits{}) {}

    UNO_Hint getCursor(UNO_Part part) const override;
    void MouseDown(vec2 position) override;
    void MouseDrag(vec2 position) override;
    void MouseUp() override;

private:
    vec2 attractedToCurve(vec2 position) const;
    void extendPath(vec2 position);
    void commitPath();
    void setValueAt(vec2 position);

    AM_Path path_;  // from the press on, in one direction of x
    std::size_t numReduced_ = 0;
};
