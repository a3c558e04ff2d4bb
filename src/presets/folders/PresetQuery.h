// The statements that list and count one folder's presets, with the values for their parameters.
#pragma once

#include "presets/basics/PresetQueries.h"

// Empty for a folder that doesn't ask the database.
struct PresetQuery {
    std::string list;
    std::string count;
    std::vector<std::string> values = {};

    static PresetQuery of(const AM_Presets::PresetSelection& selection,
                          std::vector<std::string> values = {}) {
        return {selection.list(), selection.countPresets(), std::move(values)};
    }

    bool empty() const { return list.empty(); }
    bool operator==(const PresetQuery&) const = default;
};
