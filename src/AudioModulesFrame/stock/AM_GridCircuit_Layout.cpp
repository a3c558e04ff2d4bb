// What the effect grid makes of the structures that presets, the editor and scripts give it.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "AudioModulesFrame/stock/AM_GridCircuit.h"

#include <algorithm>
#include <bit>
#include <string>
#include <utility>

namespace {

// A structure of another size can't be read; all modules are switched off then.
bool hasPossibleSize(const GridStructure& structure) {
    if (structure.GridRows > GridStructure::maxRows)
        AM_STD::trace("wtf myStructure.GridRows > 16!\n");
    else if (structure.GridChannels > GridStructure::maxColumns)
        AM_STD::trace("wtf myStructure.GridChannels > 4!\n");
    else
        return true;
    return false;
}

// The first free cell of the given size, or null.
GridCell* findFreeCell(GridStructure& structure, uint32_t columns, uint32_t rows) {
    for (uint32_t row = 0; row < rows; ++row) {
        for (uint32_t column = 0; column < columns; ++column) {
            if (structure.cells[row][column].isFree())
                return &structure.cells[row][column];
        }
    }
    return nullptr;
}

// "Dist1" without a "Dist2".
bool isOnlyOneOfItsKind(const GridCell& cell, GridStructure& structure) {
    std::string name(cell.getName());
    if (name.back() != '1')
        return false;
    name.back() = '2';
    return !structure.findCell(name);
}

// Inputs are one bit per column; anything but exactly one bit means column 0.
uint32_t chooseColumn(GridCell& cell, uint32_t firstBit, uint32_t mask) {
    if (!std::has_single_bit(cell.flags & mask))
        cell.flags = (cell.flags & ~mask) | firstBit;
    return static_cast<uint32_t>(std::countr_zero(cell.flags & mask) - std::countr_zero(firstBit));
}

void setColumn(GridCell& cell, uint32_t firstBit, uint32_t mask, int32_t column) {
    cell.flags = (cell.flags & ~mask) | firstBit << column;
}

void switchOff(GridCell& cell) {
    cell.flags = (cell.flags & ~AM_Grid_Active) | AM_Grid_Hidden;
}

}  // namespace

void AM_GridCircuit::setCell(int32_t column, int32_t row, int32_t moduleID, int32_t inputColumn,
                             int32_t sideChainColumn, bool on) {
    resetIfUnnamed();
    const auto module = std::find_if(
        modules_.begin(), modules_.begin() + numModules_, [=](const Module& candidate) {
            return static_cast<int32_t>(candidate.object->getModuleID()) == moduleID;
        });
    if (module == modules_.begin() + numModules_)
        return;
    GridCell* cell = structure_.findCell(module->object->getShortName());
    if (!cell)
        return;

    const auto isColumn = [this](int32_t number) {
        return number >= 0 && number < static_cast<int32_t>(numColumns_);
    };
    if (row < 0 || row >= static_cast<int32_t>(numRows_) || !isColumn(column) ||
        !isColumn(inputColumn) || !isColumn(sideChainColumn)) {
        switchOff(*cell);
    } else {
        GridCell& target = structure_.cells[row][column];
        if (&target != cell) {
            switchOff(target);
            std::swap(target, *cell);
        }
        target.flags &= ~(AM_Grid_Hidden | AM_Grid_Active);
        target.flags |= on ? AM_Grid_Active : 0;
        setColumn(target, AM_Grid_FirstInput, AM_Grid_FirstInputMask, inputColumn);
        if (target.has(AM_Grid_SideChain))
            setColumn(target, AM_Grid_SecondInput, AM_Grid_SecondInputMask, sideChainColumn);
    }
    applyLayout();
}

void AM_GridCircuit::setCellActive(uint32_t row, uint32_t column, bool on) {
    if (row >= numRows_ || column >= numColumns_ || structure_.cells[row][column].isFree())
        return;
    GridCell& cell = structure_.cells[row][column];
    cell.flags = on ? cell.flags | AM_Grid_Active : cell.flags & ~AM_Grid_Active;
    applyLayout();
}

void AM_GridCircuit::clearCells() {
    resetIfUnnamed();
    for (uint32_t row = 0; row < numRows_; ++row) {
        for (uint32_t column = 0; column < numColumns_; ++column)
            switchOff(structure_.cells[row][column]);
    }
    applyLayout();
}

void AM_GridCircuit::applyLayout() {
    structure_.makeNative();
    if (!hasPossibleSize(structure_))
        structure_ = {.GridRows = numRows_};
    const uint32_t numStoredRows = std::min(structure_.GridRows, numRows_);
    structure_.GridChannels = numColumns_;
    structure_.GridRows = numRows_;
    placeModules(numStoredRows);

    GridOrder& order = order_.edit();
    order = makeOrder();
    for (uint32_t i = 0; i < numModules_; ++i) {
        isOn_[i] = std::ranges::any_of(order.get(),
                                       [=](const GridPlace& place) { return place.record == i; });
    }
    order_.publish();
    getOwner()->getParaMan()->refreshSourceUse();
}

uint32_t AM_GridCircuit::findModule(std::string_view name) const {
    uint32_t index = 0;
    while (index < numModules_ && !modules_[index].object->hasName(name))
        ++index;
    return index;
}

// A free cell for a module that the structure lacks. A sound from before the grid grew has none;
// there the last module makes room, since it may be the one that limits what comes before it.
GridCell& AM_GridCircuit::makeRoom(uint32_t numStoredRows) {
    if (GridCell* cell = findFreeCell(structure_, numColumns_, numStoredRows))
        return *cell;
    for (uint32_t i = numRows_ * numColumns_; i-- > 0;) {
        const uint32_t row = i / numColumns_;
        GridCell& last = structure_.cells[row][i % numColumns_];
        if (last.isFree())
            continue;
        if (row + 1 == numRows_)
            break;
        std::swap(last, structure_.cells[row + 1][i % numColumns_]);
        return last;
    }
    GridCell* cell = findFreeCell(structure_, numColumns_, numRows_);
    return cell ? *cell
                : *findFreeCell(structure_, GridStructure::maxColumns, GridStructure::maxRows);
}

// Gives every module exactly one cell, under its present name and within the grid.
void AM_GridCircuit::placeModules(uint32_t numStoredRows) {
    struct Place {
        GridCell* cell = nullptr;
        uint32_t column = 0;
    };
    std::array<Place, maxModules> places;
    for (auto& row : structure_.cells) {
        for (uint32_t column = 0; column < row.size(); ++column) {
            GridCell& cell = row[column];
            if (cell.isFree())
                continue;
            const uint32_t module = findModule(cell.getName());
            if (module == numModules_) {
                AM_STD::trace("ALERT! AM_GridCircuit::setShortNamesToCurrent() can not find %s",
                              cell.getName());
                cell = {};
                continue;
            }
            cell.setName(modules_[module].object->getShortName());
            // Of two cells for one module the left one counts.
            Place& place = places[module];
            if (place.cell && place.column <= column) {
                cell = {};
                continue;
            }
            if (place.cell)
                *place.cell = {};
            place = {&cell, column};
        }
    }

    for (uint32_t i = 0; i < numModules_; ++i) {
        if (places[i].cell)
            continue;
        GridCell& cell = makeRoom(numStoredRows);
        cell.setName(modules_[i].object->getShortName());
        cell.flags = modules_[i].cellFlags;
    }

    moveCellsInside();
}

void AM_GridCircuit::moveCellsInside() {
    for (uint32_t row = 0; row < GridStructure::maxRows; ++row) {
        for (uint32_t column = 0; column < GridStructure::maxColumns; ++column) {
            GridCell& cell = structure_.cells[row][column];
            if (cell.isFree() || (row < numRows_ && column < numColumns_))
                continue;
            if (cell.has(AM_Grid_Active)) {
                AM_STD::trace("Warning: %s was active outside the grid and is switched off",
                              cell.getName());
                cell.flags &= ~AM_Grid_Active;
            }
            if (GridCell* inside = findFreeCell(structure_, numColumns_, numRows_))
                std::swap(cell, *inside);
        }
    }
}

// Completes the cells' routing and collects the modules that run, in reading order.
GridOrder AM_GridCircuit::makeOrder() {
    const auto findChannel = [this](uint32_t column) {
        return static_cast<uint8_t>(getChannelBase() + columnWidth * column);
    };
    GridOrder order;
    for (auto& row : structure_.cells) {
        for (uint32_t column = 0; column < row.size(); ++column) {
            GridCell& cell = row[column];
            if (cell.isFree())
                continue;
            const uint32_t module = findModule(cell.getName());
            const uint32_t moduleFlags = modules_[module].cellFlags;
            if ((moduleFlags & AM_Grid_ClickToggles) != 0) {
                if (cell.has(AM_Grid_Hidden))
                    cell.flags &= ~AM_Grid_Active;
                cell.flags = (cell.flags & ~AM_Grid_Hidden) | AM_Grid_ClickToggles;
            }
            if (isOnlyOneOfItsKind(cell, structure_))
                cell.flags |= AM_Grid_NumberedName;

            const uint32_t input = chooseColumn(cell, AM_Grid_FirstInput, AM_Grid_FirstInputMask);
            const uint32_t secondInputs = moduleFlags & (AM_Grid_SideChain | AM_Grid_TwoInputs);
            if (secondInputs != 0) {
                cell.flags |= secondInputs;
                modules_[module].object->setSideChainBuffer(
                    findChannel(chooseColumn(cell, AM_Grid_SecondInput, AM_Grid_SecondInputMask)));
            }
            if (cell.has(AM_Grid_Active)) {
                order.places[order.count++] = {static_cast<uint8_t>(module),
                                               findChannel(input < numColumns_ ? input : column),
                                               findChannel(column)};
            }
        }
    }
    return order;
}
