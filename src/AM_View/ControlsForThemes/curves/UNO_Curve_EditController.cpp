// The edit mode's tools, switches, keys and picture.
#include "AM_View/ControlsForThemes/curves/UNO_Curve_EditController.h"

#include "Platform/AM_Input.h"

namespace {

// In the order of the segment tools' shapes, which are the choices for the arrow.
constexpr ToolCode segmentToolCodes[] = {ToolCode::L,      ToolCode::S,      ToolCode::Lpointy,
                                         ToolCode::Lsharp, ToolCode::Ssharp, ToolCode::Q};

}  // namespace

// Both tables filled here hold pointers to this object's members or lambdas that capture `this`,
// so they are tied to this one instance.
UNO_Curve_EditController::UNO_Curve_EditController(UNO_Workspace& shared)
    : UNO_Curve_BaseController(shared, ToolCode::ArrowTool) {
    // The segment tools have to stand before addToolSets runs, since it stores the addresses of
    // the vector's elements. Growing the vector later could move them and leave those pointers
    // dangling.
    for (int shape = 0; shape < UNO_Segment_Standard_Tool::numShapes; ++shape)
        segmentTools_.emplace_back(static_cast<UNO_Segment_Standard_Tool::Shape>(shape));
    addToolSets();
    addSelectionFunctions();
    addShapingFunctions();
    addLoopFunctions();
    addGuideFunctions();
}

// Fills the table in which getViewAndTools looks up the current tool. The entries give only the
// point, segment and empty-area tools, in that order. Handle and region tools depend on the state
// of the moment and are added at each lookup; the morph vector stays null in this mode.
void UNO_Curve_EditController::addToolSets() {
    using enum ToolCode;
    Abstract_UNO_Edit* const move = &workspace.pointTool;
    Abstract_UNO_Edit* const select = &workspace.selectionRectangle;
    // A transforming tool can be started from a point or from a segment alike, while a press on
    // the empty area still draws a selection rectangle.
    const auto forBoth = [&](Abstract_UNO_Edit& tool) { return ToolSet{&tool, &tool, select}; };
    // The assignment replaces the whole map, so the segment tools' own entries have to be added
    // after it. The three move codes share one tool; the table doesn't tell their axes apart.
    toolSets = {
        {Select, {&workspace.pointToPointSelector, nullptr, select}},
        {HSelect, {&workspace.pointToPointSelector, nullptr, select}},
        {MoveXY, {move, nullptr, select}},
        {MoveX, {move, nullptr, select}},
        {MoveY, {move, nullptr, select}},
        {ArrowTool, {move, &segmentTools_.front(), select}},
        {AddPoints, {move, &cutTool_, &addTool_}},
        {Paint, {&paintTool_, nullptr, &paintTool_}},
        {Scale, {&scaleTool_, nullptr, select}},
        {PointSplit, {&splitTool_, nullptr, select}},
        {WarpLinear, forBoth(linearWarpTool_)},
        {WarpExpo, forBoth(exponentialWarpTool_)},
        {WarpCubic, forBoth(warpTool_)},
        {Multiply, forBoth(multiplyTool_)},
        {Rotate, forBoth(rotateTool_)},
        {ExpoForm, forBoth(expoFormTool_)},
        {Pinch, forBoth(pinchTool_)},
        {HandleRotate, forBoth(handleRotateTool_)},
    };
    // The index pairs a shape with its code, so segmentToolCodes needs one entry for each shape,
    // in the same order.
    for (std::size_t i = 0; i < segmentTools_.size(); ++i)
        toolSets[segmentToolCodes[i]] = {move, &segmentTools_[i], select};
}

// The position doesn't matter, because the whole view shows the one curve being edited. A current
// tool without an entry in the table would make `at` throw.
std::pair<UNO_ViewMapping, UNO_Curve_BaseController::ToolSet>
UNO_Curve_EditController::getViewAndTools(vec2 /*position*/) {
    // This is a copy, so the handle and region tools set below don't stay in the table when the
    // switches change.
    ToolSet tools = toolSets.at(currentTool);
    tools.handle = showsHandles_ ? &handleTool_ : nullptr;
    tools.region = isLoopCurve(workspace.editCurve) ? &workspace.regionTool : nullptr;
    return {viewOf(getEditCurve()), tools};
}

// ---- Guides ----

UnoSpline::Array& UNO_Curve_EditController::getEditCurve() {
    return editsGuide_ ? workspace.guides[guide_] : workspace.editCurve;
}

// Needs a shown guide: with guide_ at -1, editsGuide_ is false and the index would be out of
// range. Callers therefore test guide_ first.
UnoSpline::Array& UNO_Curve_EditController::getOtherCurve() {
    return editsGuide_ ? workspace.editCurve : workspace.guides[guide_];
}

// The gesture is dropped before the switch, as it belongs to the curve that was edited until now.
void UNO_Curve_EditController::setGuide(int index, bool edits) {
    abandonGesture();
    guide_ = index;
    // Keeps editsGuide_ false whenever no guide is shown; getEditCurve relies on it when it uses
    // guide_ as an index.
    editsGuide_ = edits && index >= 0;
}

// Without switching, repeated presses show guide 0 and then step through the others, with the last
// followed by 0 again. If a guide is shown but the curve is being edited, the press hides the
// guide. With switching, the same guide stays and editing passes to the other curve.
void UNO_Curve_EditController::pressGuideKey(bool switchesCurve) {
    if (guide_ < 0)
        setGuide(0, true);
    else if (switchesCurve)
        setGuide(guide_, !editsGuide_);
    else
        setGuide(editsGuide_ ? (guide_ + 1) % ModuleDescriptor::numGuides : -1, true);
}

// ---- The palette ----

void UNO_Curve_EditController::setClosing(uint32_t option, bool isOn) {
    using UnoSpline::Array;
    runFunction({[&](Array& curve) {
        // Both flags are cleared first because they exclude each other: turning one on turns the
        // other off, and turning either off leaves neither.
        curve.flags &= ~uint32_t{Array::startAtEndLevel | Array::endAtStartLevel};
        curve.flags |= isOn ? option : 0;
    }});
}

void UNO_Curve_EditController::executeTool(ToolCode code, int value) {
    using enum ToolCode;
    UNO_Curve_BaseController::executeTool(code, value);
    const bool isOn = value != 0;
    switch (code) {
        case GridSnapXY:
        case GridSnapX:
        case GridSnapY:
            // GridSnapX switched on gives x true and y false; GridSnapXY gives both. Switching off
            // any of the three stops snapping on both axes.
            snapsX = isOn && code != GridSnapY;
            snapsY = isOn && code != GridSnapX;
            return;
        case EditGuide:
            // The value is ignored: this toggles. With no guide shown, setGuide keeps the edit
            // curve.
            return setGuide(guide_, !editsGuide_);
        case Guide1:
        case Guide2:
        case Guide3:
            // Relies on the three codes being consecutive, so Guide3 shows guide 2.
            return setGuide(isOn ? code - Guide1 : -1, true);
        case Handles:
            showsHandles_ = isOn;
            return;
        case CurvatureSelect:
            // Values outside the range are ignored, which keeps curvature_ a valid index. Only the
            // arrow's segment tool changes; its point and empty-area tools stay.
            if (value >= 0 && value < std::ssize(segmentTools_)) {
                curvature_ = value;
                toolSets[ArrowTool].segment = &segmentTools_[value];
            }
            return;
        case CloseShapeLeft:
            return setClosing(UnoSpline::Array::startAtEndLevel, isOn);
        case CloseShapeRight:
            return setClosing(UnoSpline::Array::endAtStartLevel, isOn);
        default:
            return;
    }
}

void UNO_Curve_EditController::updateItem(PaletteItem& item) {
    using enum ToolCode;
    using UnoSpline::Array;
    UNO_Curve_BaseController::updateItem(item);
    const Array& curve = getEditCurve();
    switch (const ToolCode code = codeOf(item)) {
        case GridSnapXY:
        case GridSnapX:
        case GridSnapY:
            // Lit only for the exact combination: with both axes on, GridSnapXY is selected but
            // not GridSnapX, which requires y to be off. With both off, none is.
            return showItem(item, snapsX == (code != GridSnapY) && snapsY == (code != GridSnapX));
        case GX:
        case GY:
            return showItem(item);
        case EditGuide:
            return showItem(item, editsGuide_, guide_ >= 0);
        case Guide1:
        case Guide2:
        case Guide3:
            // A hidden guide is -1 and matches none of the codes, whose differences run from 0 to
            // 2.
            return showItem(item, guide_ == code - Guide1);
        case Handles:
            return showItem(item, showsHandles_);
        case ExpandSelectionL:
        case ExpandSelectionR:
        case MoveSelectionL:
        case MoveSelectionR:
            // With every point selected there is nothing left to grow into or move to.
            return showItem(item, false, countSelected(curve) < curve.numPoints);
        case CurvatureSelect:
            item.value = curvature_;
            return showItem(item, currentTool == ArrowTool);
        case CloseShapeLeft:
        case CloseShapeRight:
            item.visible = item.enabled = !isLoopCurve(curve);
            item.selected = curve.flags & (code == CloseShapeLeft ? Array::startAtEndLevel
                                                                  : Array::endAtStartLevel);
            return;
        case Add1:
        case Add4:
        case Double:
        case Half:
            item.visible = isLoopCurve(curve);
            item.enabled = item.visible && (code != Half || curve.getWidth() >= 2.0f);
            return;
        default:
            return;
    }
}

// ---- Keys ----

void UNO_Curve_EditController::showSelectedPointInfo() {
    // The info text is left as it was unless the selected span is a single point.
    const auto selected = pointsOf(getEditCurve(), getSelectedSpan(getEditCurve()));
    if (selected.size() == 1)
        showPointInfo(selected.front().position);
}

// By a tenth of a row, or a hundredth.
void UNO_Curve_EditController::nudgeSelection(float direction, bool isFine) {
    // With 10 rows the step is 0.01, or 0.001 when fine.
    const float step = (isFine ? 0.01f : 0.1f) / static_cast<float>(workspace.grid->rows);
    runFunction({[&](UnoSpline::Array& curve) {
        moveSelection(curve, {0.0f, direction * step}, UnoSpline::MoveMode::keepOrder);
    }});
    // Comes after the move, so that it reads the new position.
    showSelectedPointInfo();
}

bool UNO_Curve_EditController::handleKey(char32_t key, unsigned modifiers) {
    // A key isn't aimed at the point on which a menu was opened earlier, so that point is
    // forgotten before any command runs.
    contextPoint = -1;
    // The commands' own keys come first and need exactly matching modifiers: shift with escape
    // runs SelectAll, while plain escape falls through and clears the selection. Key 0 marks a
    // command without a key and must never match.
    for (const auto& [code, tool] : functionTools) {
        if (key != 0 && tool.key == key && tool.modifiers == modifiers) {
            runFunction(tool);
            return true;
        }
    }
    const bool hasShift = modifiers & AM_Modifier::shift;
    if (key == AM_Key::escape)
        selectAll(getEditCurve(), false);
    else if (key == '+' || key == '-')
        nudgeSelection(key == '+' ? 1.0f : -1.0f, hasShift);
    else if (key == 'g' || key == 'G')
        pressGuideKey(key == 'G' || hasShift);
    else
        return false;
    return true;
}

// ---- The picture ----

UNO_ViewMapping UNO_Curve_EditController::viewOf(UnoSpline::Array& curve) const {
    // Only the curve is exchanged, so the edit curve and the guide lie over each other in the same
    // scale.
    UNO_ViewMapping view = mainView;
    view.curve = &curve;
    return view;
}

// For a guide, guide_ must be a valid index. The selection shows only on the curve being edited.
UNO_CurveStyle UNO_Curve_EditController::styleOf(bool isGuide) const {
    UNO_CurveStyle style = workspace.style;
    if (isGuide)
        style.line = style.point = style.guideLines[guide_];
    style.showsSelection = isGuide == editsGuide_;
    style.showsHandles = showsHandles_;
    return style;
}

void UNO_Curve_EditController::draw(AM_Context& context) {
    const UNO_CurveStyle style = styleOf(editsGuide_);
    const UNO_ViewMapping view = viewOf(getEditCurve());
    const UNO_CurvePainter painter(context, style, view);
    painter.drawBackground();
    painter.drawLoopRegion();
    // The other curve is drawn before the grid and the edited one, so it lies beneath them. It is
    // the guide exactly when the edit curve is being edited, hence the negation.
    if (guide_ >= 0)
        UNO_CurvePainter(context, styleOf(!editsGuide_), viewOf(getOtherCurve())).drawCurve();
    painter.drawGrid(*workspace.grid);
    painter.drawCurve(getEmphasis(*view.curve));
    painter.drawPoints(getEmphasis(*view.curve));
    painter.shade(getToolRectangle());
}
