// Runs a folder's query, and keeps its count.
#include "presets/folders/PresetFolderWithCountInName.h"

#include "presets/lists/ModulePresetList.h"

PresetFolder::Items PresetQuery::listPresets(PresetFolder& folder) const {
    const auto* database = folder.getPresetList().getDatabase(ModulePresetList::Access::read);
    if (!database)
        return {};
    return makePresetListItems(database->queryPresetListBound(list, values), &folder);
}

std::uint32_t PresetQuery::countPresets(const PresetFolder& folder) const {
    const auto* database = folder.getPresetList().getDatabase(ModulePresetList::Access::read);
    return database ? database->queryCountBound(count, values) : 0;
}

std::string PresetFolderWithCountInName::getName() const {
    return getLabel() + " (" + (isCountStale() ? "*" : std::to_string(presetCount_)) + ')';
}

bool PresetFolderWithCountInName::isCountStale() const {
    return countedAt_ != list_.getRevision();
}

void PresetFolderWithCountInName::setCount(std::uint32_t count) {
    presetCount_ = count;
    countedAt_ = list_.getRevision();
}

AM_Presets::PresetSelection PresetFolderWithCountInName::shownPresets() const {
    return {list_.isShowJunk(), list_.getDisplayRootPath()};
}
