/*
 * Packs cells of different spans into a grid with a fixed number of columns and as many rows as
 * they need. For each cell, place() has findPlace search for a free area and then marks it in a
 * row-by-row map, which the next search reads. The order of the calls therefore decides the
 * layout.
 */
#include "AM_View/Controls/palette/PaletteGrid.h"

bool PaletteGrid::isFree(const AM_PixelRect& area) const {
    for (int row = area.y; row < area.bottom(); ++row) {
        for (int column = area.x; column < area.right(); ++column) {
            const auto index = static_cast<std::size_t>(row * columns_ + column);
            // Beyond the end of the map nothing has been placed, so it counts as free.
            if (index < taken_.size() && taken_[index])
                return false;
        }
    }
    return true;
}

int PaletteGrid::countUsedRows() const {
    int rows = 0;
    while (!isFree({0, rows, 1, 1}))
        ++rows;
    return rows;
}

int PaletteGrid::countUsedColumns() const {
    int columns = 0;
    while (columns < columns_ && !isFree({columns, 0, 1, 1}))
        ++columns;
    return columns;
}

AM_PixelRect PaletteGrid::findPlace(int width, int height) const {
    const int rows = countUsedRows();
    const AM_PixelRect inBand{0, rows, width, height};
    // With a band of 3 and one row used, a cell one row high goes to row 1. After three rows 3 % 3
    // is 0, and the search moves on to the next column.
    if (rows % band_ > 0 && rows % band_ + height <= band_ && isFree(inBand))
        return inBand;
    // Beside taller cells, within the rows in use.
    for (int column = 1; rows > height && column + width <= columns_; ++column) {
        for (int row = 0; row + height <= rows; ++row) {
            if (isFree({column, row, width, height}))
                return {column, row, width, height};
        }
    }
    for (int row = 0;; ++row) {
        for (int column = 0; column + width <= columns_; ++column) {
            if (isFree({column, row, width, height}))
                return {column, row, width, height};
        }
    }
}

AM_PixelRect PaletteGrid::place(int columnSpan, int rowSpan) {
    // A span wider than the grid would never fit, and the last search in findPlace would not end.
    const AM_PixelRect area = findPlace(std::min(columnSpan, columns_), rowSpan);
    taken_.resize(std::max(taken_.size(), static_cast<std::size_t>(area.bottom() * columns_)));
    for (int row = area.y; row < area.bottom(); ++row)
        std::fill_n(taken_.begin() + row * columns_ + area.x, area.width, true);
    return area;
}
