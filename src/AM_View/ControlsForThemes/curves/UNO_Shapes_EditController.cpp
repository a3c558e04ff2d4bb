// The library of shapes, and the tools that stamp them into the grid.
#include "AM_View/ControlsForThemes/curves/UNO_Shapes_EditController.h"

#include "AM_View/geometry/UnoSpline_Ranges.h"

namespace {

// The points go in one by one through insertPoint, the call that also builds an edited curve, so a
// shape is a complete curve of its own.
UnoSpline::Array makeShape(std::initializer_list<UnoSpline::Point> points) {
    UnoSpline::Array shape;
    for (const UnoSpline::Point& point : points)
        shape.insertPoint(point);
    return shape;
}

// Each point: its place, the handle before it and the handle behind it.
std::vector<UnoSpline::Array> makeBuiltInShapes() {
    using UnoSpline::straightInHandle;
    // The order is part of the contract: the shape at index i belongs to the tool code Shape01 +
    // i, so a shape put in between shifts the codes of those behind it. Each one runs from x = 0
    // to x = 1, and two points at the same x, as in the fourth, make a vertical jump.
    return {
        makeShape({{{0, 1}, straightInHandle, {0.33333334f, 0.33333334f}},
                   {{1, 0}, {0.6666667f, 0.6666667f}}}),
        makeShape(
            {{{0, 1}, straightInHandle, {0.36338025f, 0}}, {{1, 0}, {0.6849884f, 0.5066228f}}}),
        makeShape({{{0, 1}, straightInHandle, {0.36338025f, 0}}, {{1, 0}, {0.63661975f, 1}}}),
        makeShape({{{0, 1}, straightInHandle, {0.5f, 0.5f}},
                   {{0.5f, 1}, {0.5f, 0.5f}, {0.5f, 0.5f}},
                   {{0.5f, 0}, {0.5f, 0.5f}, {0.5f, 0.5f}},
                   {{1, 0}, {0.5f, 0.5f}}}),
        makeShape({{{0, 1}, straightInHandle, {0, 0}}, {{1, 0}, {0, 1}}}),
        makeShape({{{0, 1}, straightInHandle, {0, 1}}, {{1, 0}, {1, 1}}}),
        makeShape({{{0, 1}, straightInHandle, {0, 0.4969697f}}, {{1, 0}, {0.5f, 1}}}),
        makeShape({{{0, 1}, straightInHandle, {0, 1}}, {{1, 0}, {0, 1}}}),
        makeShape({{{0, 0}, straightInHandle, {0.36338025f, 0}},
                   {{0.5f, 1}, {0.63661975f, 1}, {0.36338025f, 0}},
                   {{1, 0}, {0.63661975f, 1}}}),
        makeShape({{{0, 0}, straightInHandle, {0.74814814f, 0}},
                   {{0.5f, 1}, {1, 0.25454545f}, {0, 0.74545455f}},
                   {{1, 0}, {0.2518518f, 1}}}),
        makeShape({{{0, 0}, straightInHandle, {0.13578373f, 0.49687952f}},
                   {{0.5f, 1}, {0.5031205f, 0.86421627f}, {0.13966101f, 0.4902777f}},
                   {{1, 0}, {0.5097223f, 0.860339f}}}),
        makeShape({{{0, 0}, straightInHandle, {0.25185186f, 0.4969697f}},
                   {{0.25f, 1}, {0.5031205f, 0.86421627f}, {0, 0}},
                   {{0.5f, 0.5f}, {0, 1}, {0.33333334f, 0.33333334f}},
                   {{0.75f, 0.5f}, {0.6666667f, 0.6666667f}, {0, 0}},
                   {{1, 0}, {0, 1}}}),
    };
}

}  // namespace

// The base starts with the tool Shape01, and the body ends by giving placeTool_ the first shape,
// so the chosen tool and the stamped shape agree from the start. The tool sets hold pointers to
// this controller's own members.
UNO_Shapes_EditController::UNO_Shapes_EditController(UNO_Workspace& workspace)
    : UNO_Curve_BaseController(workspace, ToolCode::Shape01), shapes(makeBuiltInShapes()) {
    // The shape codes share one tool. What it stamps depends on placeTool_.shape, which
    // executeTool points at another element when the code changes.
    for (int i = 0; i < std::ssize(shapes); ++i)
        toolSets[ToolCode::Shape01 + i] = {.emptyArea = &placeTool_};
    toolSets[ToolCode::GridMoveY] = {.emptyArea = &moveTool_};
    toolSets[ToolCode::GridStep] = {.emptyArea = &stepTool_};
    // This points into the vector, so the elements must stay where they are. Growing the vector
    // could move them and leave the pointer dangling.
    placeTool_.shape = &shapes.front();
}

void UNO_Shapes_EditController::setView(const UNO_ViewMapping& view) {
    UNO_Curve_BaseController::setView(view);
    // The grid is dereferenced here, so the workspace must have one before the first view is set.
    placeTool_.setGrid(*workspace.grid);
    moveTool_.setGrid(*workspace.grid);
    stepTool_.setGrid(*workspace.grid);
}

// A press on the loop's markers moves them, and stamps nothing over them.
std::pair<UNO_ViewMapping, UNO_Curve_BaseController::ToolSet>
UNO_Shapes_EditController::getViewAndTools(vec2 position) {
    auto [view, tools] = UNO_Curve_BaseController::getViewAndTools(position);
    // The region tool is set here whichever tool is chosen, and is taken away when the curve has
    // no loop and so no markers to catch.
    tools.region = isLoopCurve(workspace.editCurve) ? &workspace.regionTool : nullptr;
    return {view, tools};
}

UNO_Menu UNO_Shapes_EditController::listCommands() {
    using enum ToolCode;
    // Asking for the list changes the curve: its points are deselected before the menu appears.
    selectAll(workspace.editCurve, false);
    return {{Copy}, {CopySVG}, {Paste}, {Spacer}, {FlipX}, {FlipY}};
}

void UNO_Shapes_EditController::executeTool(ToolCode code, int value) {
    UNO_Curve_BaseController::executeTool(code, value);
    const bool isOn = value > 0;
    // Mirrors the shapes only when the state really changes, because a second mirroring would undo
    // the first. With isFlippedX_ false, a value of 1 reverses them, another 1 does nothing, and 0
    // reverses them back.
    const auto flip = [&](bool& isFlipped, void (*mirror)(UnoSpline::Array&)) {
        if (std::exchange(isFlipped, isOn) != isOn) {
            // The shapes are changed in place, which keeps placeTool_.shape valid and lets the
            // chosen shape flip with the rest.
            std::ranges::for_each(shapes, mirror);
            shapesChanged = true;
        }
    };
    // Codes before Shape01 give a negative index and codes behind the last shape one that is too
    // large; both go on to the flip switches below.
    if (const int index = code - ToolCode::Shape01; index >= 0 && index < std::ssize(shapes))
        placeTool_.shape = &shapes[index];
    else if (code == ToolCode::ShapeAutoFlip)
        placeTool_.flipsAutomatically = isOn;
    else if (code == ToolCode::ShapeFlipX)
        flip(isFlippedX_, UnoSpline::reverseRange);
    else if (code == ToolCode::ShapeFlipY)
        flip(isFlippedY_, UnoSpline::invertRange);
}

void UNO_Shapes_EditController::updateItem(PaletteItem& item) {
    // The switches show the state kept here, and what this mode doesn't know is left to the base.
    switch (codeOf(item)) {
        case ToolCode::GX:
        case ToolCode::GY:
            return showItem(item);
        case ToolCode::ShapeAutoFlip:
            return showItem(item, placeTool_.flipsAutomatically);
        case ToolCode::ShapeFlipX:
            return showItem(item, isFlippedX_);
        case ToolCode::ShapeFlipY:
            return showItem(item, isFlippedY_);
        default:
            return UNO_Curve_BaseController::updateItem(item);
    }
}

// The layers go from back to front. The shade comes last, so that it veils the curve as well as
// the grid, and it draws nothing while the tool's rectangle is empty.
void UNO_Shapes_EditController::draw(AM_Context& context) {
    const UNO_CurvePainter painter(context, workspace.style, mainView);
    painter.drawBackground();
    painter.drawLoopRegion();
    painter.drawGrid(*workspace.grid);
    painter.drawCurve();
    painter.shade(getToolRectangle());
}
