// Keeps a folder's count, and knows when it is stale.
#include "presets/folders/PresetFolderWithCountInName.h"

#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetTree.h"

std::string PresetFolderWithCountInName::getName() const {
    return getLabel() + " (" + (isCountStale() ? "*" : std::to_string(presetCount_)) + ')';
}

bool PresetFolderWithCountInName::isCountStale() const {
    return countedAt_ != list_.notices().getRevision();
}

void PresetFolderWithCountInName::refreshCount(std::uint32_t count) {
    presetCount_ = count;
    countedAt_ = list_.notices().getRevision();
}

AM_Presets::PresetSelection PresetFolderWithCountInName::shownPresets() const {
    return {list_.isShowJunk(), list_.tree().getDisplayRootPath()};
}
