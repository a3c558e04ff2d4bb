/*
 * Copies a table out of a record and answers where an entry lies in its row and which cell a step
 * leads to. Reading a cell outside the table gives 0, and the scans along a row rely on that to
 * stop at its ends. Steps first move their start to the nearest cell, so a position from an
 * earlier, larger table still works.
 */
#include "AM_View/ControlsForThemes/pads/AM_ValueTable.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <limits>

namespace {

// Nothing beyond the ends, unless they are joined.
std::optional<int> stepWithin(int place, int direction, int count, bool wraps) {
    const int next = place + direction;
    if (next >= 0 && next < count)
        return next;
    // Adding the count keeps the remainder from being negative: with 4 places, -1 becomes 3 and 4
    // becomes 0.
    return wraps ? std::optional((next + count) % count) : std::nullopt;
}

}  // namespace

AM_ValueTable::AM_ValueTable(const AM_PortValue& record) {
    const std::optional<Coord> size = record.as<Coord>();
    // Leaves the table empty, and keeps a column count of 0 out of the division below.
    if (!size || size->row <= 0 || size->column <= 0)
        return;
    const std::span<const std::byte> bytes = record.bytes().subspan(sizeof(Coord));
    numColumns_ = size->column;
    // Bytes for 7 cells in 3 columns give 2 rows, and the seventh cell is dropped.
    numRows_ = std::min(size->row, static_cast<int>(bytes.size() / sizeof(int32_t)) / numColumns_);
    cells_.resize(static_cast<std::size_t>(numRows_ * numColumns_));
    std::ranges::copy(bytes.first(cells_.size() * sizeof(int32_t)),
                      std::as_writable_bytes(std::span(cells_)).begin());
    std::ranges::replace(cells_, std::numeric_limits<int32_t>::min(), 0);  // it has no opposite
}

// 0 outside the table.
int32_t AM_ValueTable::cellAt(Coord position) const {
    // The test for an empty table must come first, as clamping needs an upper bound that isn't
    // below 0.
    if (isEmpty() || nearestTo(position) != position)
        return 0;
    return cells_[static_cast<std::size_t>(position.row * numColumns_ + position.column)];
}

AM_ValueTable::Coord AM_ValueTable::nearestTo(Coord position) const {
    return {std::clamp(position.row, 0, numRows_ - 1),
            std::clamp(position.column, 0, numColumns_ - 1)};
}

std::optional<AM_ValueTable::Span> AM_ValueTable::findCellSpan(Coord position) const {
    const int32_t entry = std::abs(cellAt(position));
    if (entry == 0) {
        AM_STD::trace("table not valid!");
        return std::nullopt;
    }
    const auto cell = [&](int column) { return cellAt({position.row, column}); };
    Span span{entry - 1, 0, position.column, position.column};
    // Both scans end at the edge of the row, because the entry isn't 0 and cells outside are.
    while (std::abs(cell(span.first - 1)) == entry)
        --span.first;
    while (std::abs(cell(span.last + 1)) == entry)
        ++span.last;
    span.anchor = span.first;
    // Going from right to left lets the leftmost positive cell win. In the row 3 -3 -3 the value
    // is 2 and the anchor is the first column.
    for (int column = span.last; column >= span.first; --column)
        span.anchor = cell(column) > 0 ? column : span.anchor;
    return span;
}

std::optional<AM_ValueTable::Coord> AM_ValueTable::stepRow(Coord position, int direction,
                                                           bool wraps) const {
    if (isEmpty())
        return std::nullopt;
    const Coord start = nearestTo(position);
    const std::optional<int> row = stepWithin(start.row, direction, numRows_, wraps);
    // The column stays, even where it falls in the middle of a wide entry.
    return row ? std::optional(Coord{*row, start.column}) : std::nullopt;
}

std::optional<AM_ValueTable::Coord> AM_ValueTable::stepColumn(Coord position, int direction,
                                                              bool wraps) const {
    if (isEmpty())
        return std::nullopt;
    const Coord start = nearestTo(position);
    std::optional<int> column = start.column;
    // Passes over the cells of the entry it starts in: from the first column of 5 -5 2 a step to
    // the right lands on the 2. A wrapped row with a single entry comes back to the start and
    // gives nothing.
    while ((column = stepWithin(*column, direction, numColumns_, wraps)) &&
           column != start.column) {
        if (std::abs(cellAt({start.row, *column})) == std::abs(cellAt(start)))
            continue;
        const std::optional<Span> span = findCellSpan({start.row, *column});
        return span ? std::optional(Coord{start.row, span->anchor}) : std::nullopt;
    }
    return std::nullopt;
}
