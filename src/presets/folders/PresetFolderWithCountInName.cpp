// Runs a folder's query, and keeps its count.
#include "presets/folders/PresetFolderWithCountInName.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "presets/lists/ModulePresetList.h"

PresetFolder::Items PresetQuery::listPresets(PresetFolder& folder) const {
    const auto* database = folder.getPresetList().getDatabase(ModulePresetList::Access::read);
    if (!database)
        return {};
    auto records = database->queryPresetListBound(list, values, naturalCompare);
    // The database gives one row for each of a preset's marks.
    const auto repeats = std::ranges::unique(records, {}, &PresetListItem::Data::id);
    records.erase(repeats.begin(), repeats.end());
    return makePresetListItems(std::move(records), &folder);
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
