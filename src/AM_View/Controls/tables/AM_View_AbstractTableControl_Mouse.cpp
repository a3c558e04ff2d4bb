// Presses, drags and the wheel on a table's cells, buttons and scroll bar.
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/tables/AM_View_AbstractTableControl.h"

// The gap below a row belongs to it.
std::optional<AM_View_AbstractTableControl::Cell> AM_View_AbstractTableControl::findCell(
    vec2 point) const {
    constexpr float toleranceBelowRows = 3.0f;
    const vec2 place = point - getBounds().position() - vec2{0.0f, headerOffsetY_};
    // With a pitch of 20, a y of 45 is in row 2. Truncation turns -5 into row 0 as well, so the
    // test below must look at place.y itself.
    const int visibleRow = AM_PixelRect::truncate(safeDivide(place.y, getRowPitch()));
    if (place.y < 0.0f || place.y > getRowBlockHeight() + toleranceBelowRows || visibleRow < 0 ||
        visibleRow >= getNumVisibleRows())
        return std::nullopt;
    std::optional<Cell> cell;
    // Both edges of a column count as inside, so where two columns touch, the later one wins. A
    // point between columns finds no cell.
    for (const auto& column : columns_) {
        if (place.x >= column->getX() && place.x <= column->getRight())
            cell = Cell{getAbsoluteRow(visibleRow), &column->getInteraction()};
    }
    return cell;
}

// A press on a cell selects its row even if the column then refuses the press. A toolbar button
// gets the selected row instead, which is noRow when there is none.
bool AM_View_AbstractTableControl::mouseDown(vec2 point, unsigned modifiers) {
    if (const std::optional<Cell> cell = findCell(point)) {
        selectRow(cell->row);
        return press(*cell, point, modifiers);
    }
    for (std::size_t button = 0; hasToolbar() && button < buttons_.size(); ++button) {
        if (getButtonBounds(button).contains(point))
            return press({getSelectedRow(), &buttons_[button]->getInteraction()}, point, modifiers);
    }
    return !isChained() && getScrollBar().getBounds().contains(point) && pressScrollBar(point.y);
}

bool AM_View_AbstractTableControl::press(const Cell& cell, vec2 point, unsigned modifiers) {
    // The interaction may delete the table. After a refused press, self tells whether there is
    // still a table to tidy up.
    const AM_ControlRef<> self(this);
    if (cell.interaction->mouseDown(point, modifiers, cell.row)) {
        pressed_ = cell.interaction;
        return true;
    }
    if (self)
        endPress();
    return false;
}

// A press on the track starts a drag. The arrows move by one row and return false, as nothing is
// held.
bool AM_View_AbstractTableControl::pressScrollBar(float y) {
    const TableScrollBar bar = getScrollBar();
    const TableScrollBar::Part part = bar.findPart(y);
    if (part == TableScrollBar::Part::track)
        scrollGrabOffset_ = bar.getGrabOffset(y);
    else
        scrollTo(firstVisibleRow_ + (part == TableScrollBar::Part::up ? -1 : 1));
    return scrollGrabOffset_.has_value();
}

void AM_View_AbstractTableControl::mouseDrag(vec2 point) {
    if (scrollGrabOffset_) {
        // Subtracting the grab offset keeps the handle at the same spot under the pointer. A
        // position of 3.6 becomes row 4.
        const float row = getScrollBar().getPositionForHandleTop(point.y - *scrollGrabOffset_);
        scrollTo(AM_PixelRect::truncate(std::round(row)));
    } else if (pressed_) {
        pressed_->mouseDrag(point);
    }
}

void AM_View_AbstractTableControl::mouseUp(vec2) {
    endPress();
}

void AM_View_AbstractTableControl::endPress() {
    scrollGrabOffset_.reset();
    // pressed_ is cleared before the call, so an endPress() from within mouseUp() can't release it
    // twice.
    if (AbstractTableColumnInteraction* interaction = std::exchange(pressed_, nullptr))
        interaction->mouseUp();
    forEachTable([](AM_View_AbstractTableControl& table) { table.updateRows(); });
}

// No release follows a double click.
void AM_View_AbstractTableControl::mouseDoubleClick(vec2 point, unsigned modifiers) {
    // Looked up before the press, which may change the rows under the point.
    const std::optional<Cell> cell = findCell(point);
    if (!mouseDown(point, modifiers))
        return;
    endPress();
    if (cell)
        cell->interaction->doubleClick(cell->row);
}

// A positive step goes towards the top: from first row 5, a step of 2 asks for row 3.
void AM_View_AbstractTableControl::mouseWheel(int step, unsigned) {
    if (!isChained())
        scrollTo(firstVisibleRow_ - step);
}
