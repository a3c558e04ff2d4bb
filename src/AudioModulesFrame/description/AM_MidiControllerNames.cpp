/*
 * Builds a table of names for the MIDI controllers 1 to 119 at the first request and hands out a
 * view of it; a name is the number, followed by a function where one is listed.
 */
#include "AudioModulesFrame/description/AM_MidiControllerNames.h"

#include <string_view>
#include <vector>

namespace {

// Controllers in a row that share a name and are counted up, or a single one without a count.
struct FunctionName {
    int first;
    int last;
    std::string_view name;
    // The number that `first` gets; later controllers count on from it.
    int firstCount;  // 0: not counted
    std::string_view suffix = {};
};
constexpr FunctionName functionNames[] = {
    {1, 1, "Mod Wheel", 0},
    {2, 2, "Breath", 0},
    {4, 4, "Foot Ctrl", 0},
    {5, 5, "Portamento", 0},
    {7, 7, "Volume", 0},
    {8, 8, "Balance", 0},
    {9, 9, "", 0},  // its name ends in a blank
    {10, 10, "Pan", 0},
    {11, 11, "Expression", 0},
    {12, 13, "Effects ", 1},
    {16, 19, "General ", 1},
    {64, 64, "Sustain", 0},
    {65, 65, "Portamento", 0},
    {66, 66, "Sostenuto", 0},
    {67, 67, "Soft Pedal", 0},
    {68, 68, "Legato", 0},
    {69, 69, "Hold 2", 0},
    {70, 79, "Sound ", 1},
    {80, 83, "General ", 5},
    {84, 84, "Portamento", 0},
    {91, 95, "FX", 1, " Depth"},
};

// Controller n stands at index n - 1, so the ranges in `functionNames` must stay within 1 to 119.
std::vector<MidiControllerName> buildMidiCCNameTable() {
    constexpr int lastController = 119;
    std::vector<MidiControllerName> table;
    for (int number = 1; number <= lastController; ++number)
        table.push_back({number, "CC " + std::to_string(number)});
    for (const FunctionName& function : functionNames) {
        for (int number = function.first; number <= function.last; ++number) {
            std::string& name = table[static_cast<std::size_t>(number - 1)].name;
            name.append(" ").append(function.name);
            // Controller 81 lies in the row 80 to 83, which counts from 5: 5 + 81 - 80 gives "CC
            // 81 General 6".
            if (function.firstCount > 0)
                name += std::to_string(function.firstCount + number - function.first);
            name.append(function.suffix);
        }
    }
    return table;
}

}  // namespace

std::span<const MidiControllerName> getMidiCCNames() {
    // Built once, even when several threads ask at the same time, and not changed afterwards, so
    // the returned span stays valid.
    static const std::vector<MidiControllerName> table = buildMidiCCNameTable();
    return table;
}
