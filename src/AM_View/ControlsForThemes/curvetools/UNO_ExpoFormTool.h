// The tool that turns a run of points into a power curve through the mouse.
#pragma once

#include "AM_View/ControlsForThemes/curvetools/Abstract_UNO_Edit.h"

// The run keeps its ends and the number of its points, but has at least three.
class UNO_ExpoFormTool : public Abstract_UNO_Edit {
public:
    UNO_ExpoFormTool();

    UNO_Hint getCursor(UNO_Part part) const override;
    void MouseDown(vec2 position) override;
    void MouseDrag(vec2 position) override;

private:
    void selectRun();
    void buildForm(vec2 position);

    UnoSpline::Array prepared_;  // with the run selected and split
    UnoSpline::PointRun run_;
};
