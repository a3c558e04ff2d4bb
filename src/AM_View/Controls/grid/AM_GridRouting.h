// What a grid structure means: its cells' inputs and outputs, and who feeds whom.
#pragma once

#include "AudioModulesFrame/stock/AM_GridStructure.h"

#include <optional>
#include <string>

class AM_PortValue;

namespace AM_Grid {

// Row -1 holds the grid's own inputs, the row behind the last its outputs.
struct Position {
    int row = 0;
    int column = 0;

    bool operator==(const Position&) const = default;
};

struct Source {
    Position cell;
    int output = 0;
};

inline constexpr int firstInput = 0;
inline constexpr int secondInput = 1;  // input B, or the side chain

// The one way from a parameter's bytes to a structure. What it gives has 1 to 4 columns and 1 to
// 16 rows; anything else is traced and refused.
std::optional<GridStructure> readStructure(const AM_PortValue& value);

// Neither free nor taken off the grid.
bool isPlaced(const GridCell& cell);
bool isActive(const GridCell& cell);
int getNumInputs(const GridCell& cell);
int getNumOutputs(const GridCell& cell);
// The lane that an input reads; -1 for none.
int getInputSource(const GridCell& cell, int input);
// Whether it follows the module from lane to lane.
bool isInputSame(const GridCell& cell, int input);
void setInputSource(GridCell& cell, int input, int lane, bool follows);
std::string dumpRouting(const GridCell& cell);

int countRows(const GridStructure& structure);
int countColumns(const GridStructure& structure);
bool isInUse(const GridStructure& structure, Position position);
GridCell& cellAt(GridStructure& structure, Position position);
// A copy; also of the grid's inputs and outputs.
GridCell getCell(const GridStructure& structure, Position position);
std::optional<Position> findCell(const GridStructure& structure, std::string_view name);

// The last module before the position that has written the lane; else the grid's input, if it has
// any.
std::optional<Source> findSource(const GridStructure& structure, Position position, int lane,
                                 bool hasGridInputs);

// In a single lane the cells between close up; otherwise the two change places.
void moveModule(GridStructure& structure, Position from, Position to);

// All cells that have a name, also beyond the rows and columns in use, in reading order.
template <typename Visit>
void forEachModule(const GridStructure& structure, const Visit& visit) {
    for (uint32_t row = 0; row < GridStructure::maxRows; ++row) {
        for (uint32_t column = 0; column < GridStructure::maxColumns; ++column) {
            if (const GridCell& cell = structure.cells[row][column]; !cell.isFree())
                visit(cell, Position{static_cast<int>(row), static_cast<int>(column)});
        }
    }
}

}  // namespace AM_Grid
