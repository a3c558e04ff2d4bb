// The curve editor's mouse, keys and menu.
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/palette/AM_View_Palette.h"
#include "AM_View/ControlsForThemes/curves/AM_UnorderedSplineEditor.h"
#include "AM_View/ControlsForThemes/pads/AM_View_RangeSlider.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewCursors.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"

bool AM_UnorderedSplineEditor::mouseDown(vec2 point, unsigned modifiers) {
    isDragging_ = false;
    controller().mouseMove(point);
    // In the morph mode the right button moves points, since the left one pulls their vectors.
    const bool movesPoint = currentController_ == &morphController_ &&
                            controller().getHover().target.part == UNO_Part::point;
    if ((modifiers & AM_Modifier::secondary) && !movesPoint)
        return showContextMenu(point, modifiers, controller().buildContextMenu(point));

    const bool isTaken = controller().mouseDown(point, modifiers);
    finishEdit();
    return isTaken;
}

void AM_UnorderedSplineEditor::mouseDrag(vec2 point) {
    const vec2 way = point - getMouseDownPoint();
    isDragging_ |= way != vec2();
    if (!isDragging_)
        return;
    controller().mouseDrag(point,
                           {safeDivide(way.x, mouseTravel_), safeDivide(-way.y, mouseTravel_)});
    sendCurves();
    updateInfoLine();
    invalidate();
}

void AM_UnorderedSplineEditor::mouseUp(vec2 /*point*/) {
    controller().mouseUp(std::exchange(isDragging_, false));
    finishEdit();
}

void AM_UnorderedSplineEditor::mouseDoubleClick(vec2 point, unsigned /*modifiers*/) {
    noteUndo();
    controller().doubleClick(point);
    finishEdit();
}

// Zooms around the mouse, or around the point that it is near.
void AM_UnorderedSplineEditor::mouseWheel(int step, unsigned /*modifiers*/) {
    constexpr float reachOfFocus = 20.0f;
    constexpr float edgeShare = 0.01f;
    constexpr float shrinking = 0.75f;
    constexpr float growing = 1.5f;
    if (step == 0)
        return;
    vec2 focus = viewMan().pointer().getLastMousePoint();
    if (const UNO_Target& hovered = controller().getHover().target;
        hovered && (hovered.position - focus).length() < reachOfFocus)
        focus = hovered.position;
    const AM_Rect area = getView().area;
    float share = safeDivide(focus.x - area.x, area.width);
    share = share < edgeShare ? 0.0f : share > 1.0f - edgeShare ? 1.0f : share;

    const float width = zoomEnd_ - zoomStart_;
    const float change =
        std::max(width * (step > 0 ? shrinking : growing), getMinimumSpan()) - width;
    setVisibleRange(std::max(zoomStart_ - change * share, 0.0f),
                    std::min(zoomEnd_ + change * (1.0f - share), 1.0f));
    if (rangeSlider)
        rangeSlider->SetMinMax(zoomStart_, zoomEnd_, this);
}

// ---- Hovering ----

bool AM_UnorderedSplineEditor::handleMouseMove(vec2 previous, vec2 point) {
    mouseMove(previous, point);
    return true;
}

void AM_UnorderedSplineEditor::mouseMove(vec2 /*previous*/, vec2 point) {
    const float middle = getBounds().centre().y;
    const bool movesHint = showsHints_ && (hoverPoint_.y <= middle) != (point.y <= middle);
    hoverPoint_ = point;
    if (controller().mouseMove(point) || movesHint)
        invalidate();
    updateInfoLine();
    viewMan().cursors().setCursor(
        viewMan().cursors().getCursor(currentController_->getHover().hint.cursor));
}

void AM_UnorderedSplineEditor::mouseLeave(vec2 /*previous*/, vec2 /*point*/) {
    viewMan().cursors().setCursor(nullptr);
    if (controller().mouseMove(std::nullopt))
        invalidate();
}

void AM_UnorderedSplineEditor::updateInfoLine() {
    if (currentController_->getInfoText().empty())
        return;
    AM_ViewInfoLine& line = viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setLabel("Point");
    line.setValueText(currentController_->getInfoText());
    viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}

std::vector<std::string> AM_UnorderedSplineEditor::getCursorNames() const {
    std::vector<std::string> names;
    for (const char* tool :
         {"Arrow",          "ArrowSelect", "ArrowHSelect", "Curve_L",     "Curve_Lpointy",
          "Curve_Lsharp",   "Curve_S",     "Curve_Ssharp", "Shape",       "GridStep",
          "GridMoveY",      "AddPoints",   "SplitPoints",  "Paint",       "Scale",
          "Multiply",       "WarpLinear",  "WarpExpo",     "WarpCubic",   "Rotate",
          "HandleRotate",   "CutSegment",  "ExpoForm",     "MorphVector", "MoveRegionLeft",
          "MoveRegionRight"})
        names.push_back(std::string(type.name) + "." + tool);
    return names;
}

// ---- Keys and the menu ----

bool AM_UnorderedSplineEditor::handleKeyEvent(char32_t key, unsigned modifiers) {
    if (key == 'h' || key == 'm') {
        if (getPalette())
            getPalette()->selectStackMember(
                itemOf(key == 'h' ? ToolCode::HSelect : ToolCode::Select), false);
        return getPalette() != nullptr;
    }
    // The engine still has the curves as they were before the key.
    if (!controller().handleKey(key, modifiers))
        return false;
    if (AM_ViewUndo& history = viewMan().history(); !history.getUndoHistory().isKeyGroupOpen()) {
        pushUndoOfAllPorts(*this);
        history.openKeyGroup();
    }
    finishEdit();
    return true;
}

bool AM_UnorderedSplineEditor::showContextMenu(vec2 point, unsigned modifiers,
                                               const UNO_Menu& entries) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    for (const auto& [code, label] : entries) {
        const int id = static_cast<int>(code);
        if (code == ToolCode::Spacer)
            menu.addSeparator();
        else
            menu.addAction(label.empty() ? toolCodeName[id] : label,
                           whileAlive(*this, [this, id] { executeTool(id, 1); }))
                .setEnabled(isToolEnabled(id, 1));
    }
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
    return false;
}
