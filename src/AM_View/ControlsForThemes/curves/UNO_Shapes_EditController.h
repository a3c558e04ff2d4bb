// The mode in which the curve is built from shapes and steps, cell by cell.
#pragma once

#include "AM_View/ControlsForThemes/curves/UNO_Curve_BaseController.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_GridTools.h"

class UNO_Shapes_EditController : public UNO_Curve_BaseController {
public:
    explicit UNO_Shapes_EditController(UNO_Workspace& workspace);

    void setView(const UNO_ViewMapping& view) override;
    void draw(AM_Context& context) override;
    void executeTool(ToolCode code, int value) override;
    void updateItem(PaletteItem& item) override;

    std::vector<UnoSpline::Array> shapes;  // may be replaced, but not added to
    bool shapesChanged = true;             // their icons are out of date

private:
    std::pair<UNO_ViewMapping, ToolSet> getViewAndTools(vec2 position) override;
    UNO_Menu listCommands() override;

    UNO_Place_A_Shape_Tool placeTool_;
    UNO_Grid_Move_Y_Tool moveTool_;
    UNO_Grid_Step_Tool stepTool_;
    bool isFlippedX_ = false;
    bool isFlippedY_ = false;
};
