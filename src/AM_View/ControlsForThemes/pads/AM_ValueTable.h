// The values of a parameter laid out in rows and columns, as a module publishes them for a D-pad.
#pragma once

#include "AM_View/core/AM_Port.h"

// The record is the number of rows, that of columns, and the cells row by row, all 32-bit integers.
// A cell holds its value plus 1. Equal neighbours in a row are one entry: its anchor is positive,
// and the others are negative.
class AM_ValueTable {
public:
    struct Coord {
        int32_t row = 0;
        int32_t column = 0;

        bool operator==(const Coord&) const = default;
    };
    static_assert(sizeof(Coord) == 8);

    struct Span {
        int value;
        int anchor;  // columns
        int first;
        int last;
    };

    // Only the rows that the bytes hold whole.
    explicit AM_ValueTable(const AM_PortValue& record);

    bool isEmpty() const { return cells_.empty(); }
    // Nothing, and a trace line, for a cell of 0 or outside the table. Of several positive cells
    // the anchor is the first; without any, the first cell.
    std::optional<Span> findCellSpan(Coord position) const;

    // From the cell that is nearest to the position; nothing at an edge that isn't wrapped.
    std::optional<Coord> stepRow(Coord position, int direction, bool wraps) const;
    // To the anchor of the next entry.
    std::optional<Coord> stepColumn(Coord position, int direction, bool wraps) const;

private:
    Coord nearestTo(Coord position) const;
    int32_t cellAt(Coord position) const;

    int numRows_ = 0;
    int numColumns_ = 0;
    std::vector<int32_t> cells_;
};
