// Steps, moved columns and shapes in the cells of the grid.
#include "AM_View/ControlsForThemes/curvetools/UNO_GridTools.h"

#include "AM_View/ControlsForThemes/curvetools/UNO_Grids.h"
#include "AM_View/geometry/UnoSpline_Ranges.h"

// Turns a drag into a rectangle of whole grid cells and lets the tool at hand edit the curve
// there. The press is kept and treated as a first drag, so it takes effect at once. Each drag
// snaps the area between press and mouse into `cells`, then calls apply(), which may still reshape
// that field before the rectangle is shown. The grid must be set before, as the snapping reads its
// lines.
void UNO_Grid_Based_Tool::MouseDown(vec2 position) {
    pressPosition = position;
    MouseDrag(position);
}

void UNO_Grid_Based_Tool::MouseDrag(vec2 position) {
    cells = snapRectToCells(pressPosition, position);
    if (cells.width > 0.0f)
        apply(position);
}

AM_Rect UNO_Grid_Based_Tool::snapRectToCells(vec2 first, vec2 second) const {
    const auto columnOf = [&](float x) {
        int line = 0;
        // A place right on a line belongs to the cell before it: with lines at 0, 0.25 and 0.5, x
        // = 0.25 stays in column 0.
        while (grid_->verticalLinePos(line + 1) < x)
            ++line;
        return line;
    };
    const auto rowOf = [&](float y) {
        int line = 0;
        while (grid_->horizontalLinePos(line + 1) < y)
            ++line;
        return line;
    };
    first = limitedToCurve(first);
    second = limitedToCurve(second);
    const vec2 low = limitedToCurve({grid_->verticalLinePos(columnOf(std::min(first.x, second.x))),
                                     grid_->horizontalLinePos(rowOf(std::min(first.y, second.y)))});
    const vec2 high =
        limitedToCurve({grid_->verticalLinePos(columnOf(std::max(first.x, second.x)) + 1),
                        grid_->horizontalLinePos(rowOf(std::max(first.y, second.y)) + 1)});
    return AM_Rect::fromEdges(low.x, low.y, high.x, high.y);
}

UNO_Grid_Step_Tool::UNO_Grid_Step_Tool()
    : UNO_Grid_Based_Tool(
          {"UnoSplineWave.GridStep", "Click & drag: Draw horizontal Lines on Grid"}) {}

void UNO_Grid_Step_Tool::apply(vec2 position) {
    // Columns run from the press to the mouse, but the row is that of the mouse alone.
    cells = snapRectToCells({pressPosition.x, position.y}, position);
    // Takes the nearer edge of the row: in one from 0.25 to 0.5, y = 0.4 gives 0.5.
    const float level = position.y >= cells.centre().y ? cells.bottom() : cells.y;
    UnoSpline::Array& curve = workSpline();
    clearRange(curve, cells.x, cells.right());
    const int start = findPointsAt(curve, cells.x).last;
    if (!isPoint(curve, start) || !isPoint(curve, start + 1))
        return;
    // Both points go in right after `start`, so the right one comes first and the left one then
    // pushes it along. An end that already has the level gets no second point.
    if (positionOf(start + 1).y != level)
        curve.insertPoint({.position = {cells.right(), level}}, start);
    if (positionOf(start).y != level)
        curve.insertPoint({.position = {cells.x, level}}, start);
}

UNO_Grid_Move_Y_Tool::UNO_Grid_Move_Y_Tool()
    : UNO_Grid_Based_Tool({"UnoSplineWave.GridMoveY",
                           "Click & drag: Move everything inside Grid Column up or down"}) {}

void UNO_Grid_Move_Y_Tool::apply(vec2 position) {
    cells = {cells.x, 0.0f, cells.width, 1.0f};
    const float distance = position.y - pressPosition.y;
    if (distance == 0.0f)
        return;
    UnoSpline::Array& curve = workSpline();
    curve.splitAtX(cells.x);
    curve.splitAtX(cells.right());
    const UnoSpline::PointRun left = findPointsAt(curve, cells.x);
    const UnoSpline::PointRun right = findPointsAt(curve, cells.right());
    if (left.last < left.first || right.last < right.first)
        return;

    // Copies of the edges' points stay where they are.
    selectAll(curve, false);
    const UnoSpline::Point leftCopy = curve.Points[left.last];
    const UnoSpline::Point rightCopy = curve.Points[right.first];
    for (UnoSpline::Point& point : pointsOf(curve, {left.last, right.first}))
        point.set(UnoSpline::Point::selected, true);
    moveSelection(curve, {0.0f, distance}, UnoSpline::MoveMode::squish);
    // A single point at an edge has moved with the column, so its copy goes on the outer side to
    // hold the neighbouring segment. The right edge is done first, because an insertion at the
    // left shifts its index.
    if (right.first == right.last)
        curve.insertPoint(rightCopy, right.first);
    if (left.first == left.last && left.first > 0)
        curve.insertPoint(leftCopy, left.first - 1);
}

UNO_Place_A_Shape_Tool::UNO_Place_A_Shape_Tool()
    : UNO_Grid_Based_Tool(
          {"System.PointingHand", "Click & drag: Place selected Shape into Grid Cells."}) {}

void UNO_Place_A_Shape_Tool::apply(vec2 position) {
    if (!shape || cells.isEmpty())
        return;
    UnoSpline::Array placed = *shape;
    if (flipsAutomatically) {
        const float start = placed.Points[0].position.y;
        // A drag upwards needs a shape that starts in the lower half, where y is above 0.5.
        if (pressPosition.y > position.y ? start < 0.5f : start > 0.5f)
            invertRange(placed);
        if (pressPosition.x > position.x)
            reverseRange(placed);
    }
    mapToRegion(placed, cells);
    insertOverRange(workSpline(), placed, true);
}
