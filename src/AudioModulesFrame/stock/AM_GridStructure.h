// The placement and routing of the effect modules, as presets store it and the editor writes it.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

// Flags of a cell. An input names the column that it reads by one of four bits, column 0 first.
inline constexpr uint32_t AM_Grid_Active = 0x1;  // the module runs
inline constexpr uint32_t AM_Grid_Hidden = 0x2;  // taken off the grid; its cell waits for it
inline constexpr uint32_t AM_Grid_Generator = 0x4;
inline constexpr uint32_t AM_Grid_Add = 0x8;
inline constexpr uint32_t AM_Grid_NoInput = 0x10;
inline constexpr uint32_t AM_Grid_NoOutput = 0x20;
inline constexpr uint32_t AM_Grid_MultiChannelIn = 0x40;
inline constexpr uint32_t AM_Grid_FirstInput = 0x100;
inline constexpr uint32_t AM_Grid_FirstInputMask = 0xF00;
inline constexpr uint32_t AM_Grid_FirstInputFollows = 0x1000;  // it moves along with the module
inline constexpr uint32_t AM_Grid_SideChain = 0x2000;
inline constexpr uint32_t AM_Grid_SecondInput = 0x4000;
inline constexpr uint32_t AM_Grid_SecondInputMask = 0x3C000;
inline constexpr uint32_t AM_Grid_SecondInputFollows = 0x40000;
inline constexpr uint32_t AM_Grid_ClickToggles = 0x80000;  // a click switches the module
inline constexpr uint32_t AM_Grid_NumberedName = 0x100000;
inline constexpr uint32_t AM_Grid_TwoInputs = 0x200000;
inline constexpr uint32_t AM_Grid_FourInputs = 0x800000;
inline constexpr uint32_t AM_Grid_FourOutputs = 0x3000000;  // two bits: outputs less one

struct GridCell {
    char name[8];  // a module's short name; empty for a free cell
    uint32_t flags;

    // At most 7 characters, whatever a file or an editor wrote into the field.
    std::string_view getName() const {
        const std::string_view field(name, sizeof(name) - 1);
        return field.substr(0, field.find('\0'));
    }
    void setName(std::string_view text) {
        for (size_t i = 0; i < sizeof(name); ++i)
            name[i] = i < text.size() && i < sizeof(name) - 1 ? text[i] : '\0';
    }
    bool isFree() const { return name[0] == '\0'; }
    bool has(uint32_t flag) const { return (flags & flag) != 0; }
    // On the grid, running or not.
    void setActive(bool on) {
        flags = (flags & ~(AM_Grid_Active | AM_Grid_Hidden)) | (on ? AM_Grid_Active : 0);
    }
};

// The value of the parameter "Grid Structure". Little-endian, without gaps.
struct GridStructure {
    static constexpr uint32_t expectedTag = 0x47524944;
    static constexpr uint32_t maxColumns = 4;
    static constexpr uint32_t maxRows = 16;

    uint32_t tag = expectedTag;
    uint32_t GridChannels = 1;  // columns in use
    uint32_t GridRows = 5;      // rows in use

    // By row, then column
    std::array<std::array<GridCell, maxColumns>, maxRows> cells{};

    // For structures that big-endian computers have stored.
    void makeNative() {
        if (tag != __builtin_bswap32(expectedTag))
            return;
        for (uint32_t* word : {&tag, &GridChannels, &GridRows})
            *word = __builtin_bswap32(*word);
        for (auto& row : cells) {
            for (GridCell& cell : row)
                cell.flags = __builtin_bswap32(cell.flags);
        }
    }

    // In reading order; null if no cell has the name.
    GridCell* findCell(std::string_view name) {
        for (auto& row : cells) {
            for (GridCell& cell : row) {
                if (cell.getName() == name)
                    return &cell;
            }
        }
        return nullptr;
    }
};
static_assert(sizeof(GridStructure) == 780);
