// What the curve editor's modes share: they find what is under the mouse and hand it to a tool.
#pragma once

#include "AM_View/Controls/palette/iPaletteClient.h"
#include "AM_View/ControlsForThemes/curves/AM_CurveModule.h"
#include "AM_View/ControlsForThemes/curves/ToolCode.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_CurvePainter.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_Function_Tool.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_Grids.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_PointTools.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_Region_Tool.h"

#include <map>

class AM_ViewMan;
class UNO_Edit_ZRM_Handler;

// What the editor owns and its controllers work on. The curves are always editable and sorted.
struct UNO_Workspace {
    UNO_Workspace(AM_ViewMan& manager, UNO_Edit_ZRM_Handler& handler)
        : viewMan(manager), pasteHandler(handler) {}

    AM_ViewMan& viewMan;
    UNO_Edit_ZRM_Handler& pasteHandler;
    UnoSpline::Array editCurve;
    UnoSpline::Array morphTarget;
    std::array<UnoSpline::Array, ModuleDescriptor::numGuides> guides;
    UNO_CurveStyle style;
    Abstract_UNO_Grid* grid = nullptr;  // never null once the editor stands

    UNO_Point_Tool pointTool;
    UNO_SelectionRectangle selectionRectangle;
    UNO_P2PSelector pointToPointSelector;
    UNO_Region_Tool regionTool;
};

struct UNO_MenuEntry {
    ToolCode code;                // `Spacer` is a separator
    std::string_view label = {};  // without one, the code's name
};
using UNO_Menu = std::vector<UNO_MenuEntry>;

inline ToolCode codeOf(const PaletteItem& item) {
    return static_cast<ToolCode>(item.id);
}
inline void showItem(PaletteItem& item, bool isSelected = false, bool isEnabled = true) {
    item.visible = true;
    item.enabled = isEnabled;
    item.selected = isSelected;
}

// Positions are those of the view. setView comes before every event and every painting.
class UNO_Curve_BaseController {
public:
    // For each kind of part its tool; null where that kind can't be edited.
    struct ToolSet {
        Abstract_UNO_Edit* point = nullptr;
        Abstract_UNO_Edit* segment = nullptr;
        Abstract_UNO_Edit* emptyArea = nullptr;
        Abstract_UNO_Edit* handle = nullptr;
        Abstract_UNO_Edit* morphVector = nullptr;
        Abstract_UNO_Edit* region = nullptr;
    };

    struct Hover {
        bool operator==(const Hover&) const = default;

        const UnoSpline::Array* curve = nullptr;
        UNO_Target target = {};
        UNO_Hint hint = {};
    };

    UNO_Curve_BaseController(const UNO_Curve_BaseController&) = delete;
    virtual ~UNO_Curve_BaseController() = default;

    // The view of the edit curve.
    virtual void setView(const UNO_ViewMapping& view) { mainView = view; }
    virtual void draw(AM_Context& context) = 0;

    // True: a gesture has begun. `delta` is the way since the press, as the tools take it.
    virtual bool mouseDown(vec2 position, unsigned modifiers);
    virtual void mouseDrag(vec2 position, vec2 delta);
    void mouseUp(bool hasDragged);
    // For when the curve is replaced under the mouse: the tool hears no more of the gesture.
    void abandonGesture();
    void doubleClick(vec2 position);
    // Nothing: the mouse has left. True when the picture changes.
    bool mouseMove(std::optional<vec2> position);
    virtual bool handleKey(char32_t /*key*/, unsigned /*modifiers*/) { return false; }
    // The next command is meant for the point there.
    UNO_Menu buildContextMenu(vec2 position);

    virtual void executeTool(ToolCode code, int value);
    bool isToolEnabled(ToolCode code) const;
    // The item comes hidden and disabled.
    virtual void updateItem(PaletteItem& item);

    const Hover& getHover() const { return hover_; }
    // The place of the point that was touched last, as the grid counts it; empty for none.
    const std::string& getInfoText() const { return infoText_; }
    // The one that commands work on, and the one that is heard.
    virtual UnoSpline::Array& getEditCurve() { return workspace.editCurve; }
    virtual const UnoSpline::Array& getCurrentAudibleCurve() { return workspace.editCurve; }
    UnoSpline::Array& getCurveAt(vec2 position) { return *getViewAndTools(position).first.curve; }
    // Of the guide that is shown, or -1.
    virtual int getGuideIndex() const { return -1; }

protected:
    UNO_Curve_BaseController(UNO_Workspace& shared, ToolCode firstTool);

    virtual std::pair<UNO_ViewMapping, ToolSet> getViewAndTools(vec2 position);
    virtual UNO_Menu listCommands() = 0;
    virtual const Abstract_UNO_Grid* getGrid() const { return workspace.grid; }

    void runFunction(const UNO_Function_Tool& tool);
    void showPointInfo(vec2 point);
    bool hasActiveTool() const { return activeTool_ != nullptr; }
    AM_Rect getToolRectangle() const {
        return activeTool_ ? activeTool_->getRectangle() : AM_Rect();
    }
    // What is emphasised in the picture of that curve.
    UNO_Target getEmphasis(const UnoSpline::Array& curve) const;

    UNO_Workspace& workspace;
    UNO_ViewMapping mainView;
    std::map<ToolCode, ToolSet> toolSets;
    std::map<ToolCode, UNO_Function_Tool> functionTools;
    ToolCode currentTool;
    int contextPoint = -1;  // the one on which the menu was opened
    bool snapsX = true;
    bool snapsY = true;

private:
    struct Choice {
        Abstract_UNO_Edit* tool = nullptr;
        UNO_Target target = {};
    };

    static Choice chooseTool(const MouseParameters& hit, const ToolSet& tools);
    void addSharedFunctions();
    void copyToClipboard(std::string text) const;
    bool selectForPress(const UNO_Target& target, bool adds);
    vec2 snapPoint(vec2 position) const;

    UNO_ViewMapping view_;  // of the gesture
    Abstract_UNO_Edit* activeTool_ = nullptr;
    UnoSpline::Array backup_;
    vec2 pressPosition_;
    bool movesX_ = true;
    bool movesY_ = true;
    Hover hover_;
    std::string infoText_;
};
