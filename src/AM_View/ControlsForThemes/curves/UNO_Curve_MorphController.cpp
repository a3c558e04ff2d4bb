// The two halves of the morph mode, the lines between them, and the curve on its way.
#include "AM_View/ControlsForThemes/curves/UNO_Curve_MorphController.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/drawing/AM_Context.h"

// Shows the source curve in the upper half, the morph target in the lower one, and the morphed
// curve travelling between them. setView lays out both halves, and getViewAndTools uses that
// layout to decide which of them a position belongs to. A press always starts a gesture: with a
// tool it edits, without one the drag sets position_. Drawing computes the morph first, because
// the connections and the travelling curve read its result. Type and easing of the morph are
// stored in the source curve.
UNO_Curve_MorphController::UNO_Curve_MorphController(UNO_Workspace& shared)
    : UNO_Curve_BaseController(shared, ToolCode::MorphVector) {
    // The empty area gets no tool in these sets, which leaves a drag there free to move the morph.
    for (const ToolCode code : {ToolCode::MoveXY, ToolCode::MoveX, ToolCode::MoveY})
        toolSets[code] = {.point = &workspace.pointTool};
    toolSets[ToolCode::MorphVector] = {.point = &workspace.pointTool, .morphVector = &vectorTool_};
}

// Both halves have the same scale in x.
void UNO_Curve_MorphController::setView(const UNO_ViewMapping& view) {
    // The wider curve fills the width: with curves 1 and 4 wide in a view of 400, the halves are
    // 100 and 400 wide. safeDivide covers a widest of 0.
    const float widest = std::max(workspace.editCurve.getWidth(), workspace.morphTarget.getWidth());
    const float height = (view.area.height - workspace.style.curveSeparation) / 2;
    const auto makeHalf = [&](UnoSpline::Array& curve, float top) {
        UNO_ViewMapping half = view;
        half.curve = &curve;
        half.area = {view.area.x, top, view.area.width * safeDivide(curve.getWidth(), widest),
                     height};
        return half;
    };
    mainView = makeHalf(workspace.editCurve, view.area.y);
    // Placed from the bottom edge, so the separation is left between the halves: a height of 210
    // with a separation of 10 gives two halves of 100.
    targetView_ = makeHalf(workspace.morphTarget, view.area.bottom() - height);
}

std::pair<UNO_ViewMapping, UNO_Curve_BaseController::ToolSet>
UNO_Curve_MorphController::getViewAndTools(vec2 position) {
    const ToolSet& tools = toolSets.at(currentTool);
    // The gap between the halves counts as part of the upper one.
    if (position.y < targetView_.area.y)
        return {mainView, tools};
    // Only points can be edited in the target; morph vectors are grabbed in the source half.
    return {targetView_, {.point = tools.point}};
}

bool UNO_Curve_MorphController::mouseDown(vec2 position, unsigned modifiers) {
    // Both curves are deselected before the base handles the press, so no selection from an
    // earlier press remains in either half.
    selectAll(workspace.editCurve, false);
    selectAll(workspace.morphTarget, false);
    UNO_Curve_BaseController::mouseDown(position, modifiers);
    // True even if the base found no tool, as the drag must still arrive to move the morph.
    return true;
}

void UNO_Curve_MorphController::mouseDrag(vec2 position, vec2 delta) {
    // Without a tool the drag sets the morph position directly. The delta counts from the press,
    // so each drag starts again at 0: a delta.y of -0.3 gives 0.3, and a positive one gives 0.
    if (hasActiveTool())
        UNO_Curve_BaseController::mouseDrag(position, delta);
    else
        position_ = unitRange.clamp(-delta.y);
}

void UNO_Curve_MorphController::executeTool(ToolCode code, int value) {
    using UnoSpline::MorphMode;
    UNO_Curve_BaseController::executeTool(code, value);
    UnoSpline::Array& source = workspace.editCurve;
    // The cast accepts any number; the range test below keeps an unknown mode from being stored.
    const auto mode = static_cast<MorphMode>(value);
    // Percent to a share from 0 to 1: 25 gives 0.25, and 150 is held at 1.
    const float share = unitRange.clamp(static_cast<float>(value) / 100.0f);
    if (code == ToolCode::MorphType && mode >= MorphMode::crossfade &&
        mode <= MorphMode::peaksAndValleys)
        source.morphMode = mode;
    else if (code == ToolCode::MorphEaseOut)  // out of the source, which is into the morph
        source.easeIn = share;
    else if (code == ToolCode::MorphEaseIn)
        source.easeOut = share;
}

// The base is asked only about codes not handled here, so it can't show the harmonic grid again.
void UNO_Curve_MorphController::updateItem(PaletteItem& item) {
    const UnoSpline::Array& source = workspace.editCurve;
    switch (codeOf(item)) {
        case ToolCode::HarmonicGrid:
            item.visible = item.enabled = false;
            return;
        case ToolCode::MorphType:
            item.value = static_cast<int>(source.morphMode);
            return showItem(item);
        case ToolCode::MorphEaseOut:
            // The reverse of the conversion in executeTool. Rounding keeps a product that falls
            // just short of a whole percent from losing one.
            item.value = roundToInt(source.easeIn * 100.0f);
            return showItem(item);
        case ToolCode::MorphEaseIn:
            item.value = roundToInt(source.easeOut * 100.0f);
            return showItem(item);
        default:
            return UNO_Curve_BaseController::updateItem(item);
    }
}

// Prepares the morph anew each time, since either curve may have been edited since. The returned
// reference is to result_, which the next call overwrites.
UnoSpline::Array& UNO_Curve_MorphController::computeMorph() {
    morph_.prepare(workspace.editCurve, workspace.morphTarget);
    result_ = morph_.curveAt(position_);
    selectAll(result_, false);
    return result_;
}

// The source and target are drawn without selection, their points lie over the connections, and
// the morph vectors come last, on top of the travelling curve.
void UNO_Curve_MorphController::draw(AM_Context& context) {
    computeMorph();
    UNO_CurveStyle style = workspace.style;
    style.showsSelection = false;
    const UNO_CurvePainter source(context, style, mainView);
    const UNO_CurvePainter target(context, style, targetView_);
    source.drawBackground();
    target.drawBackground();
    source.drawCurve();
    target.drawCurve();
    drawMorphConnections(context);
    source.drawPoints(getEmphasis(workspace.editCurve));
    target.drawPoints(getEmphasis(workspace.morphTarget));
    drawResult(context);
    source.drawMorphVectors(getEmphasis(workspace.editCurve));
}

void UNO_Curve_MorphController::drawResult(AM_Context& context) {
    UNO_ViewMapping view = mainView;
    view.curve = &result_;
    // The area moves down evenly with the position while its width follows the easing, matching
    // the paths in drawMorphConnections.
    view.area.y = std::lerp(mainView.area.y, targetView_.area.y, position_);
    view.area.width =
        std::lerp(mainView.area.width, targetView_.area.width, morph_.logic().ease(position_));
    // Marks the whole result as selected for this picture; computeMorph clears that at its next
    // call.
    selectAll(result_);
    const UNO_CurvePainter painter(context, workspace.style, view);
    painter.drawCurve();
    painter.drawPoints();
}

// Each is the way of a point: it follows the easing, while its view slides down evenly.
void UNO_Curve_MorphController::drawMorphConnections(AM_Context& context) const {
    constexpr uint32_t connectionColour = 0x00FFFF80;
    constexpr int fewestSteps = 2;
    constexpr int mostSteps = 61;
    const UnoSpline::Array& source = workspace.editCurve;
    const UnoSpline::Array& target = workspace.morphTarget;
    const bool isEased = source.easeIn != 0.0f || source.easeOut != 0.0f;
    const vec2 slide = targetView_.area.position() - mainView.area.position();
    context.setColourRGBA(connectionColour);
    for (const UnoSpline::MorphMatch& match : morph_.data.matches) {
        // A match may lack a valid point in one of the curves and then has no line to draw.
        if (!isPoint(source, match.source) || !isPoint(target, match.target))
            continue;
        const vec2 from = mainView.toView(source.Points[match.source].position);
        const vec2 to = targetView_.toView(target.Points[match.target].position);
        // About one step for every two units of horizontal way: a distance of 100 gives 49 steps,
        // 4 is raised to 2, and from 124 on it stays at 61. Without easing the way is straight and
        // one step is enough.
        const int wanted = AM_PixelRect::truncate(std::abs(to.x - from.x) / 2) - 1;
        const int steps = isEased ? std::clamp(wanted, fewestSteps, mostSteps) : 1;
        AM_Path& way = context.getPointBuffer();
        for (int step = 0; step <= steps; ++step) {
            const float t = static_cast<float>(step) / static_cast<float>(steps);
            // The slide is taken out of the eased part and added back evenly: from (0, 0) to (30,
            // 110) with a slide of (0, 100), an ease of 0.25 at t = 0.5 gives (7.5, 2.5) plus (0,
            // 50).
            way.push_back(from.towards(to - slide, morph_.logic().ease(t)) + slide * t);
        }
        const bool isHovered =
            getEmphasis(source).index == match.source || getEmphasis(target).index == match.target;
        context.strokePath(way, isEased && isHovered ? 3.0f : 1.0f, false);
    }
}
