// The mode in which the curve, or one of its guides, is edited point by point.
#pragma once

#include "AM_View/ControlsForThemes/curves/UNO_Curve_BaseController.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_ExpoFormTool.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_Paint_Tool.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_SegmentTools.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_TransformTools.h"

// Edits one curve at a time, either the workspace's edit curve or the guide shown with it;
// getEditCurve decides which, and tools, commands and picture follow it. Palette codes come in
// through executeTool and keys through handleKey, which searches the command table before its own
// keys. The mouse gets its tools from getViewAndTools, which completes the current tool's table
// entry according to the state. Changing the guide goes through setGuide, which ends a running
// gesture first.
class UNO_Curve_EditController : public UNO_Curve_BaseController {
public:
    explicit UNO_Curve_EditController(UNO_Workspace& workspace);

    void draw(AM_Context& context) override;
    bool handleKey(char32_t key, unsigned modifiers) override;
    void executeTool(ToolCode code, int value) override;
    void updateItem(PaletteItem& item) override;
    UnoSpline::Array& getEditCurve() override;
    int getGuideIndex() const override { return guide_; }

private:
    std::pair<UNO_ViewMapping, ToolSet> getViewAndTools(vec2 position) override;
    UNO_Menu listCommands() override;

    void addToolSets();
    void addSelectionFunctions();
    void addShapingFunctions();
    void addLoopFunctions();
    void addGuideFunctions();
    void listGuideCommands(UNO_Menu& menu) const;
    void listClipboardCommands(UNO_Menu& menu);

    // -1 hides the guide.
    void setGuide(int index, bool edits);
    // While a guide is shown: that of the two curves which isn't edited.
    UnoSpline::Array& getOtherCurve();
    void pressGuideKey(bool switchesCurve);
    void nudgeSelection(float direction, bool isFine);
    void showSelectedPointInfo();
    void setClosing(uint32_t option, bool isOn);
    UNO_ViewMapping viewOf(UnoSpline::Array& curve) const;
    UNO_CurveStyle styleOf(bool isGuide) const;

    int guide_ = -1;
    // Can be true only while guide_ is 0 or more.
    bool editsGuide_ = false;
    // Governs both the drawing of the handles and whether they can be grabbed.
    bool showsHandles_ = false;
    int curvature_ = 0;  // the shape of the arrow's segment tool

    // Filled once in the constructor; toolSets points at its elements, so it must not grow
    // afterwards.
    std::vector<UNO_Segment_Standard_Tool> segmentTools_;  // by their shapes
    UNO_Paint_Tool paintTool_;
    UNO_PointHandle_Tool handleTool_;
    UNO_HandleRotate_Tool handleRotateTool_;
    UNO_Segment_Cut_Tool cutTool_;
    UNO_PointAdd_Tool addTool_;
    UNO_pointSplitTool splitTool_;
    UNO_ScaleTool scaleTool_;
    UNO_LinWarpTool linearWarpTool_;
    UNO_ExpLogWarpTool exponentialWarpTool_;
    UNO_WarpTool warpTool_;
    UNO_MultiplyTool multiplyTool_;
    UNO_RotateTool rotateTool_;
    UNO_ExpoFormTool expoFormTool_;
    UNO_PinchTool pinchTool_;
};
