// How a table is painted.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/tables/AM_View_AbstractTableControl.h"
#include "AM_View/drawing/AM_Context.h"

// Paints the header, the rows, the scroll bar and the toolbar, in that order, whenever draw()
// runs. Colours travel as a set of border, text and background: drawRows() picks the set for a row
// and drawRow() hands it to the columns, while drawToolbar() picks one for each button. The
// visible row number gives a cell's place and the absolute one its data, so the two must not be
// mixed up.
TableCellColours AM_View_AbstractTableControl::getNormalColours() const {
    return {TableCell::colourOr(*this, borderColour, "black"),
            TableCell::colourOr(*this, textColour, "white"), getColour(backgroundColour)};
}

// The border stays the normal one, as there is no slot for a selected border.
TableCellColours AM_View_AbstractTableControl::getSelectedColours() const {
    // Tries the selected slot, then the normal one, then the named colour. With neither background
    // set, a selected row is blue, where a normal row's background is null.
    const auto ownOr = [this](int slot, int normalSlot, std::string_view fallback) {
        return TableCell::colourOr(*this, getColour(slot) ? slot : normalSlot, fallback);
    };
    return {getNormalColours().border, ownOr(selectedTextColour, textColour, "white"),
            ownOr(selectedBackgroundColour, backgroundColour, "blue")};
}

// For the extra row and for disabled buttons. The background has no fallback and may be null.
TableCellColours AM_View_AbstractTableControl::getInactiveColours() const {
    return {TableCell::colourOr(*this, inactiveBorderColour, "black"),
            TableCell::colourOr(*this, inactiveTextColour, "white"),
            getColour(inactiveBackgroundColour)};
}

// Colours the row numbers too. Without a colour of its own the header takes the border's, which
// falls back to black.
const AM_Colour* AM_View_AbstractTableControl::getHeaderColour() const {
    const AM_Colour* own = getColour(headerTextColour);
    return own ? own : getNormalColours().border;
}

void AM_View_AbstractTableControl::drawTextCell(AM_Context& context, std::string_view text,
                                                const AM_Rect& cell,
                                                const TableCellColours& colours,
                                                AM_TextAlignment alignment) const {
    // The face goes first, or it would cover the text.
    TableCell::drawFace(context, cell, colours);
    TableCell::drawText(context, *this, text, cell, colours.text, alignment);
}

void AM_View_AbstractTableControl::draw(AM_Context& context) {
    const AM_ClipScope clip(context, getBounds());
    if (headerFontSize_ > 0.0f)
        drawHeader(context);
    drawRows(context);
    // mouseDown() makes the same test, so a bar that isn't drawn can't be pressed.
    if (!isChained()) {
        getScrollBar().draw(context, {getNormalColours().border, getColour(scrollTrackColour),
                                      getColour(scrollHandleColour), getGraphic(scrollUpGraphic),
                                      getGraphic(scrollDownGraphic)});
    }
    if (hasToolbar())
        drawToolbar(context);
}

void AM_View_AbstractTableControl::drawHeader(AM_Context& context) const {
    context.setFont(getFont());
    context.setFontSize(headerFontSize_);
    context.setColourObject(getHeaderColour());
    for (const auto& column : columns_) {
        // Column positions count from the table's left edge, hence the shift by the table's
        // position below. The height follows the row font, not headerFontSize_.
        const AM_Rect box{column->getX(), 1.0f, column->getWidth(), getRowHeight()};
        context.drawText(column->getHeaderText(), box.translated(getBounds().position()),
                         column->getHeaderAlignment(), true);
    }
}

void AM_View_AbstractTableControl::drawRows(AM_Context& context) const {
    const TableCellColours normal = getNormalColours();
    const int numVisibleRows = getNumVisibleRows();
    for (int visibleRow = 0; visibleRow < numVisibleRows; ++visibleRow) {
        AM_Rect reach = getCellBounds(visibleRow, 0);
        reach = {getBounds().x, reach.y, getBounds().width, reach.height};
        // Text may stand out of its row, so the row is grown before it is skipped as unseen: font
        // size 12 and offset -3 give 15.
        if (!reach.inset(-getFontSize() - std::abs(getFontVOffset())).meets(context.getClipRect()))
            continue;
        const int row = getAbsoluteRow(visibleRow);
        // With 8 rows, the data ends at row 7 and row 8 is the extra one. It is tested first, so
        // it keeps the inactive colours even when selected.
        if (row == getNumRows())
            drawRow(context, visibleRow, getInactiveColours());
        else
            drawRow(context, visibleRow, row == getSelectedRow() ? getSelectedColours() : normal);
    }
}

void AM_View_AbstractTableControl::drawRow(AM_Context& context, int visibleRow,
                                           const TableCellColours& colours) const {
    // At font size 12 the number has a box 48 wide from the table's left edge.
    constexpr float numberWidth = 4.0f;  // in font sizes
    const int row = getAbsoluteRow(visibleRow);
    ValueName number;
    AM_STD::sprintf(number.text, "%d", row + 1);
    useFont(context);
    context.setColourObject(getHeaderColour());
    context.drawText(number.text,
                     {getBounds().x, getCellBounds(visibleRow, 0).y, numberWidth * getFontSize(),
                      getRowHeight()},
                     AM_TextAlignment::right, true);
    for (std::size_t column = 0; column < columns_.size(); ++column)
        columns_[column]->drawCell(context, row, getCellBounds(visibleRow, column), colours);
}

void AM_View_AbstractTableControl::drawToolbar(AM_Context& context) const {
    for (std::size_t index = 0; index < buttons_.size(); ++index) {
        const TableToolbarButton& button = *buttons_[index];
        const AM_Rect bounds = getButtonBounds(index);
        TableCellColours colours = button.isEnabled() ? getNormalColours() : getInactiveColours();
        // A graphic stands in for the painted face, so border and background are dropped and
        // drawTextCell() adds just the caption.
        if (AM_Graphic* face = getGraphic(buttonFaceSlot_)) {
            drawGraphicSlot(context, button.isEnabled() ? face : nullptr, bounds);
            colours.background = colours.border = nullptr;
        }
        drawTextCell(context, button.getCaption(), bounds, colours, AM_TextAlignment::centre);
    }
}
