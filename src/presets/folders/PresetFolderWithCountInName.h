// A folder that lists what a query finds, and shows how many presets that is.
#pragma once

#include "presets/folders/PresetFolder.h"

class PresetFolderWithCountInName : public PresetFolder {
public:
    using PresetFolder::PresetFolder;

    // "Bass (12)", and "Bass (*)" while the count is stale.
    std::string getName() const override;
    bool hasContent() const override { return presetCount_ > 0 || PresetFolder::hasContent(); }

    // Every change of the library makes all counts stale; the list has them counted anew.
    bool isCountStale() const;
    void refreshCount(std::uint32_t count);

protected:
    // Within the display root, and with junk if the user wants to see it.
    AM_Presets::PresetSelection shownPresets() const;
    void makeCountStale() { countedAt_.reset(); }

private:
    std::uint32_t presetCount_ = 0;
    std::optional<std::uint64_t> countedAt_;  // the list's revision
};
