// Routing the mouse to the tools, and the commands that all modes have.
#include "AM_View/ControlsForThemes/curves/UNO_Curve_BaseController.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/ControlsForThemes/curves/AM_CurveText.h"
#include "AM_View/geometry/UnoSpline_Ranges.h"
#include "AM_View/geometry/UnoSpline_Text.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTransfers.h"
#include "AM_View/svg/AM_SvgCurves.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "Platform/AM_Input.h"

namespace {

// Routes the mouse to the tool for whatever part of the curve was hit, and runs the commands that
// come from the palette or the menu. A press picks the tool, sets the selection and keeps a copy
// of the curve in backup_; drags and the release go to that same tool, and settleEdit gets the
// result together with the copy. Commands pass through runFunction, which drops a gesture under
// way because it needs backup_ for itself. Which tools a press can find depends on currentTool,
// the key into toolSets.
void flipSelectedLevels(UnoSpline::Array& curve) {
    const UnoSpline::SelectionOrAll selection(curve, 1);
    // Levels are mirrored about the middle: 0.2 becomes 0.8, and 0.5 stays.
    for (UnoSpline::Point& point : pointsInRange(curve)) {
        if (point.has(UnoSpline::Point::selected))
            point.position.y = 1.0f - point.position.y;
    }
}

// Of a single selected point only its level, in percent.
std::string makeClipboardText(const UnoSpline::Array& curve) {
    const auto selected = pointsOf(curve, getSelectedSpan(curve));
    if (selected.size() == 1)
        return AM_STD::toText("%.5f", selected.front().position.y * 100.0f);
    return toCurveText(curve, true, 1);
}

}  // namespace

// Keeps the address of the shared edit curve, so the workspace must outlive the controller.
// toolSets gets nothing here, yet it must have an entry for firstTool before getViewAndTools looks
// it up.
UNO_Curve_BaseController::UNO_Curve_BaseController(UNO_Workspace& shared, ToolCode firstTool)
    : workspace(shared), mainView{&shared.editCurve}, currentTool(firstTool) {
    addSharedFunctions();
}

// ---- The mouse ----

std::pair<UNO_ViewMapping, UNO_Curve_BaseController::ToolSet>
UNO_Curve_BaseController::getViewAndTools(vec2 /*position*/) {
    return {mainView, toolSets.at(currentTool)};
}

UNO_Curve_BaseController::Choice UNO_Curve_BaseController::chooseTool(const MouseParameters& hit,
                                                                      const ToolSet& tools) {
    // The first pair with both a tool and a hit wins, so the order is the priority. A point goes
    // to the morph vector's tool if there is one, and otherwise to the point tool; if that is
    // missing too, a segment hit at the same place gets its chance.
    for (const Choice& choice : {Choice{tools.handle, hit.handle},
                                 {tools.morphVector, hit.morphVector},
                                 {tools.region, hit.region},
                                 {tools.morphVector, hit.point},
                                 {tools.point, hit.point},
                                 {tools.segment, hit.segment}}) {
        if (choice.tool && choice.target)
            return choice;
    }
    return {tools.emptyArea};
}

vec2 UNO_Curve_BaseController::snapPoint(vec2 position) const {
    constexpr float reach = 5.0f;
    const vec2 free = view_.toCurve(position);
    if (!getGrid())
        return free;
    const vec2 snapped = getGrid()->snap(free);
    // Measured in the view, so the reach is the same at any zoom. Each axis decides alone: with a
    // grid point 3 away across and 8 away in height, x snaps and y stays free.
    const vec2 way = view_.toView(snapped) - position;
    return {snapsX && std::abs(way.x) <= reach ? snapped.x : free.x,
            snapsY && std::abs(way.y) <= reach ? snapped.y : free.y};
}

// False when the press has only deselected a point.
bool UNO_Curve_BaseController::selectForPress(const UNO_Target& target, bool adds) {
    UnoSpline::Array& curve = *view_.curve;
    const bool isPoint = target.part == UNO_Part::point;
    const bool wasSelected = isPoint && isSelected(curve, target.index);
    // A press on a point that is already selected keeps the others selected, so that they can be
    // dragged together. A press on a segment leaves the selection alone too.
    if ((isPoint || !target) && !wasSelected && !adds)
        selectAll(curve, false);
    if (isPoint) {
        setSelected(curve, target.index, !(wasSelected && adds));
        showPointInfo(curve.Points[target.index].position);
    }
    curve.updateSegmentSelection();
    return !(wasSelected && adds);
}

bool UNO_Curve_BaseController::mouseDown(vec2 position, unsigned modifiers) {
    constexpr float reachBeyondArea = 20.0f;
    auto [view, tools] = getViewAndTools(position);
    // Without this tool chooseTool passes a hit point on to the point tool. The tools are a copy,
    // so the set itself keeps it.
    if (modifiers & AM_Modifier::secondary)
        tools.morphVector = nullptr;
    const auto [tool, target] = chooseTool(UNO_hitTest(view, position), tools);
    view_ = view;
    pressPosition_ = position;
    activeTool_ = nullptr;
    infoText_.clear();

    UnoSpline::Array& curve = *view.curve;
    const bool isEnd = target.index == 0 || target.index == curve.numPoints - 1;
    // selectForPress stands last because it changes the selection, which a press refused for
    // another reason must not do. The end points take no morph vector, and a region may be grabbed
    // from further outside than the 20 allowed to the others.
    if (!tool || (tool == tools.morphVector && isEnd) ||
        (tool != tools.region && !view.area.inset(-reachBeyondArea).contains(position)) ||
        !selectForPress(target, modifiers & AM_Modifier::shift))
        return false;

    activeTool_ = tool;
    hover_ = {&curve, target, tool->getCursor(target.part)};
    // Copied after selectForPress, so a tool that starts again from backup_ on each drag keeps the
    // selection just made.
    backup_ = curve;
    tool->beginGesture(curve, target, modifiers & AM_Modifier::control);
    tool->MouseDown(tool->snapsOnPress() ? snapPoint(position) : view_.toCurve(position));
    if (differsFrom(curve, backup_))
        settleEdit(curve, backup_);
    return true;
}

void UNO_Curve_BaseController::mouseDrag(vec2 position, vec2 delta) {
    if (!activeTool_)
        return;
    UnoSpline::Array& curve = *view_.curve;
    // Such a tool works from the curve as it was at the press, so its changes don't pile up from
    // one drag to the next.
    if (activeTool_->restoresBeforeDrag())
        curve = backup_;
    const auto placeOf = [&](vec2 inView) {
        return activeTool_->snapsOnDrag() ? snapPoint(inView) : view_.toCurve(inView);
    };
    vec2 place = placeOf(position);
    if (activeTool_->allowsAxisLock() && !(movesX_ && movesY_)) {
        // A point keeps its coordinate exactly, or the two points of a step might change places.
        const vec2 held = hover_.target.part == UNO_Part::point
                              ? backup_.Points[hover_.target.index].position
                              : placeOf(pressPosition_);
        // The coordinate that must not move: with MoveX, movesX_ is true and y is held.
        const auto locked = movesX_ ? &vec2::y : &vec2::x;
        place.*locked = held.*locked;
        delta.*locked = 0.0f;
    }
    activeTool_->MouseDrag(place);
    activeTool_->MouseDragDelta(delta);
    settleEdit(curve, backup_);
    showPointInfo(place);
}

void UNO_Curve_BaseController::mouseUp(bool hasDragged) {
    Abstract_UNO_Edit* tool = std::exchange(activeTool_, nullptr);
    if (!tool)
        return;
    // A release without a drag is offered as a click first, and MouseUp follows unless the tool
    // has taken it.
    if (hasDragged || !tool->Click())
        tool->MouseUp();
    settleEdit(*view_.curve, backup_);
    hover_.target = {};
}

void UNO_Curve_BaseController::abandonGesture() {
    activeTool_ = nullptr;
    hover_.target = {};
}

void UNO_Curve_BaseController::doubleClick(vec2 position) {
    const auto [view, tools] = getViewAndTools(position);
    const auto [tool, target] = chooseTool(UNO_hitTest(view, position), tools);
    UnoSpline::Array& curve = *view.curve;
    abandonGesture();
    backup_ = curve;
    // The end points can't be removed this way. Double-clicking one does nothing, as the other
    // branch wants an empty target.
    if (target.part == UNO_Part::point && target.index > 0 && target.index + 1 < curve.numPoints) {
        curve.removePoint(target.index);
    } else if (tool && !target) {
        const vec2 place = view.toCurve(position);
        const float x = UnoSpline::limited(place.x, firstX(curve), lastX(curve));
        curve.splitAtX(x);
        // Several points may share this x, as in a step; the last of them takes the level.
        if (const auto there = pointsOf(curve, findPointsAt(curve, x)); !there.empty())
            there.back().position.y = place.y;
    }
    settleEdit(curve, backup_);
}

bool UNO_Curve_BaseController::mouseMove(std::optional<vec2> position) {
    if (activeTool_)
        return false;
    infoText_.clear();
    Hover hover;
    if (position) {
        const auto [view, tools] = getViewAndTools(*position);
        const auto [tool, target] = chooseTool(UNO_hitTest(view, *position), tools);
        hover = {view.curve, target, tool ? tool->getCursor(target.part) : UNO_Hint()};
        if (target.part == UNO_Part::segment)  // the same wherever it is touched
            hover.target = {target.part, target.index};
        else if (target.part == UNO_Part::point)
            showPointInfo(view.curve->Points[target.index].position);
    }
    return std::exchange(hover_, hover) != hover;
}

// Under a tool points come and go, so the number of the pressed one doesn't hold.
UNO_Target UNO_Curve_BaseController::getEmphasis(const UnoSpline::Array& curve) const {
    const bool isStale = activeTool_ && hover_.target.part == UNO_Part::point;
    return hover_.curve == &curve && !isStale ? hover_.target : UNO_Target();
}

void UNO_Curve_BaseController::showPointInfo(vec2 point) {
    Abstract_UNO_Grid::Coordinates shown{
        {std::max(point.x, 0.0f), UnoSpline::limited(point.y, 0.0f, 1.0f)}};
    if (getGrid())
        shown = getGrid()->toGridCoordinates(shown.position);
    infoText_ = (shown.cycle != 0 ? std::to_string(shown.cycle) + "." : "") +
                AM_STD::toText("%f|%f", shown.position.x, shown.position.y);
}

// ---- Commands ----

UNO_Menu UNO_Curve_BaseController::buildContextMenu(vec2 position) {
    // Remembered until runFunction hands it to the command and sets it back to -1.
    contextPoint = UNO_hitTest(getViewAndTools(position).first, position).point.index;
    return listCommands();
}

void UNO_Curve_BaseController::runFunction(const UNO_Function_Tool& tool) {
    UnoSpline::Array& curve = getEditCurve();
    abandonGesture();
    infoText_.clear();
    backup_ = curve;
    tool.run(curve, contextPoint);
    contextPoint = -1;
    // Flags are compared separately, so a command that changes nothing else is settled as well.
    if (differsFrom(curve, backup_) || curve.flags != backup_.flags)
        settleEdit(curve, backup_);
}

void UNO_Curve_BaseController::executeTool(ToolCode code, int value) {
    if (toolSets.contains(code)) {
        if (value != 0)
            currentTool = code;
        // Stands outside the test of value, so the axes are set even when the value is 0 and the
        // tool doesn't change.
        if (code == ToolCode::MoveXY || code == ToolCode::MoveX || code == ToolCode::MoveY) {
            movesX_ = code != ToolCode::MoveY;
            movesY_ = code != ToolCode::MoveX;
        }
    } else if (value != 0 && functionTools.contains(code)) {
        runFunction(functionTools.at(code));
    }
}

bool UNO_Curve_BaseController::isToolEnabled(ToolCode code) const {
    const auto found = functionTools.find(code);
    // A code is enabled unless its function has a test that says no; codes without a function or a
    // test pass.
    return found == functionTools.end() || !found->second.isEnabled || found->second.isEnabled();
}

void UNO_Curve_BaseController::updateItem(PaletteItem& item) {
    if (toolSets.contains(codeOf(item)))
        showItem(item, codeOf(item) == currentTool);
    else if (functionTools.contains(codeOf(item)))
        item.enabled = true;
}

void UNO_Curve_BaseController::copyToClipboard(std::string text) const {
    copyTextToClipboard(workspace.viewMan.transfers().startCopySession()->content(),
                        std::move(text));
}

void UNO_Curve_BaseController::addSharedFunctions() {
    using Scope = UNO_Function_Tool::Scope;
    using UnoSpline::Array;
    constexpr float svgSize = 100.0f;
    functionTools[ToolCode::FlipY] = {flipSelectedLevels, Scope::pointOrSelection};
    functionTools[ToolCode::FlipX] = {UnoSpline::reverseRange, Scope::eachSelectedRun};
    functionTools[ToolCode::Copy] = {
        [this](Array& curve) { copyToClipboard(makeClipboardText(curve)); }, Scope::wholeCurve, 'c',
        AM_Modifier::alt};
    functionTools[ToolCode::CopySVG] = {
        [this](Array& curve) { copyToClipboard(curveToSvgText(curve, svgSize, 0.0f)); }};
    // The last entry is the test that isToolEnabled calls. It looks at the clipboard anew each
    // time, so the answer follows what is there.
    functionTools[ToolCode::Paste] = {
        [this](Array& curve) {
            pasteFromClipboard(workspace.viewMan.transfers().startPasteSession()->content(), curve,
                               workspace.pasteHandler);
        },
        Scope::wholeCurve, 'v', AM_Modifier::alt,
        [this] {
            return countPasteItemsOnClipboard(
                       workspace.viewMan.transfers().startPasteSession()->content()) > 0;
        }};
}
