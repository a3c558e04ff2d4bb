/*
 * Reads and edits the routing that is packed into the flags of a grid's cells. readStructure()
 * checks a structure first, since the later functions index its cells by its row and column counts
 * without checking again. On top of the queries for one cell, findSource() walks back through the
 * cells in reading order to find who feeds a lane. getCell() also makes up cells for the grid's
 * own inputs and outputs, so that the same queries work on them.
 */
#include "AM_View/Controls/grid/AM_GridRouting.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_Port.h"

#include <algorithm>
#include <bit>

namespace AM_Grid {

namespace {

constexpr int allLanes = GridStructure::maxColumns;

// One bit among lanes names the lane that is read, counted from firstLane. The table below is
// indexed by firstInput and secondInput.
struct InputBits {
    uint32_t firstLane;
    uint32_t lanes;
    uint32_t follows;
};
constexpr InputBits inputBits[] = {
    {AM_Grid_FirstInput, AM_Grid_FirstInputMask, AM_Grid_FirstInputFollows},
    {AM_Grid_SecondInput, AM_Grid_SecondInputMask, AM_Grid_SecondInputFollows},
};

// By the number of their bit.
constexpr std::string_view flagNames[] = {
    "AM_Grid_Active",  "AM_Grid_Hidden",   "AM_Grid_Generator",     "AM_Grid_Add",
    "AM_Grid_NoInput", "AM_Grid_NoOutput", "AM_Grid_MultiChannelIn"};

std::string describeInput(const GridCell& cell, int input) {
    return AM_STD::toText(" -> %d%s\n", getInputSource(cell, input),
                          isInputSame(cell, input) ? " (Same)" : "");
}

}  // namespace

std::optional<GridStructure> readStructure(const AM_PortValue& value) {
    std::optional<GridStructure> structure = value.as<GridStructure>();
    if (structure)
        structure->makeNative();
    // The tag is compared after makeNative(), and the counts are looked at only once the tag fits.
    if (!structure || structure->tag != GridStructure::expectedTag) {
        AM_STD::trace(
            "ERROR: AM_View_Grid::setParameterValue encountered non-Grid parameter structure!");
        return std::nullopt;
    }
    // Counts beyond the maximum would lead cellAt() and getCell() outside the array, and a zero
    // would become a divisor in the geometry.
    if (structure->GridChannels < 1 || structure->GridChannels > GridStructure::maxColumns ||
        structure->GridRows < 1 || structure->GridRows > GridStructure::maxRows) {
        AM_STD::trace("ERROR: a grid can't have %u columns and %u rows", structure->GridChannels,
                      structure->GridRows);
        return std::nullopt;
    }
    return structure;
}

// ---- A cell ----

bool isPlaced(const GridCell& cell) {
    return !cell.isFree() && !cell.has(AM_Grid_Hidden);
}

bool isActive(const GridCell& cell) {
    return !cell.isFree() && cell.has(AM_Grid_Active);
}

int getNumInputs(const GridCell& cell) {
    if (cell.has(AM_Grid_NoInput))
        return 0;
    if (cell.has(AM_Grid_TwoInputs))
        return 2;
    return cell.has(AM_Grid_FourInputs) ? allLanes : 1;
}

int getNumOutputs(const GridCell& cell) {
    // The field holds the number of outputs beyond the first, so 0 means one output and 1 means
    // two.
    const uint32_t further =
        (cell.flags & AM_Grid_FourOutputs) >> std::countr_zero(AM_Grid_FourOutputs);
    return cell.has(AM_Grid_NoOutput) ? 0 : static_cast<int>(further) + 1;
}

int getInputSource(const GridCell& cell, int input) {
    // A module that reads all lanes needs no lane bits: its input 2 reads lane 2.
    if (getNumInputs(cell) == allLanes)
        return input;
    if (input > secondInput || !cell.has(inputBits[input].lanes))
        return -1;
    return std::countr_zero(cell.flags & inputBits[input].lanes) -
           std::countr_zero(inputBits[input].firstLane);
}

bool isInputSame(const GridCell& cell, int input) {
    return getNumInputs(cell) == allLanes ||
           (input <= secondInput && cell.has(inputBits[input].follows));
}

void setInputSource(GridCell& cell, int input, int lane, bool follows) {
    const InputBits& bits = inputBits[input];
    // The old lane must go first, or two bits would be set and getInputSource() would report the
    // lower. The input must be 0 or 1 and the lane not negative.
    cell.flags &= ~(bits.lanes | bits.follows);
    cell.flags |= bits.firstLane << lane | (follows ? bits.follows : 0);
}

std::string dumpRouting(const GridCell& cell) {
    const bool hasSideChain = cell.has(AM_Grid_SideChain);
    std::string text =
        AM_STD::toText("'%s': Inputs: %d Outputs: %d Sidechain: %s\n", cell.getName(),
                       getNumInputs(cell), getNumOutputs(cell), hasSideChain ? "true" : "false");
    for (int input = 0; input < getNumInputs(cell); ++input)
        text += "input #" + std::to_string(input) + describeInput(cell, input);
    // getNumInputs() does not count the side chain, so it gets a line of its own.
    if (hasSideChain)
        text += "side chain" + describeInput(cell, secondInput);
    text += AM_STD::toText("Flags[%u]: ", cell.flags);
    // Each round removes the lowest set bit. Flags of 5 print as 1 with the first name and 4 with
    // the third; a bit beyond the table prints without a name.
    for (uint32_t left = cell.flags; left != 0; left &= left - 1) {
        const int bit = std::countr_zero(left);
        text +=
            AM_STD::toText("%u:%s ", 1u << bit, bit < std::ssize(flagNames) ? flagNames[bit] : "");
    }
    return text;
}

// ---- The structure ----

int countRows(const GridStructure& structure) {
    return static_cast<int>(structure.GridRows);
}

int countColumns(const GridStructure& structure) {
    return static_cast<int>(structure.GridChannels);
}

bool isInUse(const GridStructure& structure, Position position) {
    return position.row < countRows(structure) && position.column < countColumns(structure);
}

// Gives the stored cell for editing, so the position must lie within the array. Only getCell()
// also takes the rows of the grid's inputs and outputs.
GridCell& cellAt(GridStructure& structure, Position position) {
    return structure
        .cells[static_cast<std::size_t>(position.row)][static_cast<std::size_t>(position.column)];
}

GridCell getCell(const GridStructure& structure, Position position) {
    if (position.row < 0)
        return {"Input", AM_Grid_Active | AM_Grid_NoInput};
    // An output reads the lane of its own column: in column 2 the source is lane 2.
    if (position.row >= countRows(structure))
        return {"Output", AM_Grid_Active | AM_Grid_NoOutput | AM_Grid_FirstInputFollows |
                              AM_Grid_FirstInput << position.column};
    return structure
        .cells[static_cast<std::size_t>(position.row)][static_cast<std::size_t>(position.column)];
}

std::optional<Position> findCell(const GridStructure& structure, std::string_view name) {
    std::optional<Position> found;
    forEachModule(structure, [&](const GridCell& cell, Position position) {
        // The visit can't be stopped early, so the test for an earlier find keeps the first match.
        if (!found && cell.getName() == name)
            found = position;
    });
    return found;
}

std::optional<Source> findSource(const GridStructure& structure, Position position, int lane,
                                 bool hasGridInputs) {
    if (lane < 0)
        return std::nullopt;
    const int columns = countColumns(structure);
    // The number of cells that come before, in reading order. In the position's own row they count
    // only for a lane to its left. With 4 columns, at row 2 and column 3, lane 1 gives 11 and the
    // search starts at row 2, column 2; lane 3 gives 8 and it starts at the end of row 1.
    const int behind = position.row * columns + (lane < position.column ? position.column : 0);
    for (int index = behind - 1; index >= 0; --index) {
        const Position place{index / columns, index % columns};
        const GridCell cell = getCell(structure, place);
        const int outputs = isActive(cell) ? getNumOutputs(cell) : 0;
        // A module with all outputs writes every lane, one with a single output just the lane of
        // its column. Inactive ones have none and let the search go on.
        if (outputs == allLanes)
            return Source{place, lane};
        if (outputs == 1 && place.column == lane)
            return Source{place};
    }
    return hasGridInputs ? std::optional(Source{{-1, lane}}) : std::nullopt;
}

void moveModule(GridStructure& structure, Position from, Position to) {
    if (countColumns(structure) > 1) {
        std::swap(cellAt(structure, from), cellAt(structure, to));
    } else {
        const int step = from.row < to.row ? 1 : -1;
        // Swapping neighbours step by step carries the module along: A B C D with A moved from 0
        // to 3 becomes B C D A.
        for (int row = from.row; row != to.row; row += step)
            std::swap(cellAt(structure, {row, 0}), cellAt(structure, {row + step, 0}));
    }
    for (const Position place : {from, to}) {
        // Inputs that follow their module must read the lane in which it now stands.
        if (GridCell& cell = cellAt(structure, place); cell.has(AM_Grid_FirstInputFollows))
            setInputSource(cell, firstInput, place.column, true);
    }
}

}  // namespace AM_Grid
