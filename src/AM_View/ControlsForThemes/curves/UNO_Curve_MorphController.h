// The mode that shows how the edit curve, above, turns into the next curve, below.
#pragma once

#include "AM_View/ControlsForThemes/curves/UNO_Curve_BaseController.h"
#include "AM_View/geometry/AM_SplineMorph.h"

// A drag downwards beside the points shows, and plays, the curves in between.
class UNO_Curve_MorphController : public UNO_Curve_BaseController {
public:
    explicit UNO_Curve_MorphController(UNO_Workspace& workspace);

    void setView(const UNO_ViewMapping& view) override;
    void draw(AM_Context& context) override;
    bool mouseDown(vec2 position, unsigned modifiers) override;
    void mouseDrag(vec2 position, vec2 delta) override;
    void executeTool(ToolCode code, int value) override;
    void updateItem(PaletteItem& item) override;
    UnoSpline::Array& getEditCurve() override { return computeMorph(); }
    const UnoSpline::Array& getCurrentAudibleCurve() override { return computeMorph(); }

private:
    std::pair<UNO_ViewMapping, ToolSet> getViewAndTools(vec2 position) override;
    UNO_Menu listCommands() override { return {{ToolCode::Copy}, {ToolCode::CopySVG}}; }
    const Abstract_UNO_Grid* getGrid() const override { return nullptr; }

    UnoSpline::Array& computeMorph();
    void drawMorphConnections(AM_Context& context) const;
    void drawResult(AM_Context& context);

    UNO_ViewMapping targetView_;
    UnoSpline::MorphLogicSet morph_;
    UnoSpline::Array result_;
    UNO_MorphVector_Tool vectorTool_;
    float position_ = 0.0f;
};
