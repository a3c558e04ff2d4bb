// Makes list rows of preset records.
#include "presets/basics/PresetListItem.h"

#include "presets/basics/PresetFileKind.h"

#include <algorithm>

PresetListItem::PresetListItem(Data data, PresetFolder* folder)
    : data_(std::move(data)), folder_(folder) {
    const std::string_view suffix = AM_Presets::displaySuffix(data_.extension);
    if (!suffix.empty())
        displayName_ = data_.name + std::string(suffix);
}

std::vector<PresetListItem> makePresetListItems(std::vector<PresetListItem::Data> records,
                                                PresetFolder* folder,
                                                PresetNameComparison compare) {
    std::vector<PresetListItem> items;
    items.reserve(records.size());
    for (PresetListItem::Data& record : records)
        items.emplace_back(std::move(record), folder);
    if (compare)
        std::ranges::stable_sort(items, [&](const PresetListItem& a, const PresetListItem& b) {
            return compare(a.key(), b.key()) < 0;
        });
    return items;
}
