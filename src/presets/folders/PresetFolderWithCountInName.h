// A folder that lists what a query finds, and shows how many presets that is.
#pragma once

#include "presets/basics/PresetQueries.h"
#include "presets/folders/PresetFolder.h"

// The statements of one folder, with the values for their parameters.
struct PresetQuery {
    std::string list;
    std::string count;
    std::vector<std::string> values = {};

    static PresetQuery of(const AM_Presets::PresetSelection& selection,
                          std::vector<std::string> values = {}) {
        return {selection.list(), selection.countPresets(), std::move(values)};
    }

    // Each preset once, in natural order. Nothing while the database can't be read.
    PresetFolder::Items listPresets(PresetFolder& folder) const;
    std::uint32_t countPresets(const PresetFolder& folder) const;

    bool operator==(const PresetQuery&) const = default;
};

class PresetFolderWithCountInName : public PresetFolder {
public:
    using PresetFolder::PresetFolder;

    virtual PresetQuery getQuery() const = 0;

    // "Bass (12)", and "Bass (*)" while the count is stale.
    std::string getName() const override;
    Items getPresets() override { return getQuery().listPresets(*this); }
    std::uint32_t countPresets() override { return getQuery().countPresets(*this); }
    bool hasContent() const override { return presetCount_ > 0 || PresetFolder::hasContent(); }

    // Every change of the library makes all counts stale; the list has them counted anew.
    bool isCountStale() const;
    void setCount(std::uint32_t count);
    void refreshCount() { setCount(countPresets()); }

protected:
    // Within the display root, and with junk if the user wants to see it.
    AM_Presets::PresetSelection shownPresets() const;
    void makeCountStale() { countedAt_.reset(); }

private:
    std::uint32_t presetCount_ = 0;
    std::optional<std::uint64_t> countedAt_;  // the list's revision
};
