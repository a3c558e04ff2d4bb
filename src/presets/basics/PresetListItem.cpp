// Makes list rows of preset records.
#include "presets/basics/PresetListItem.h"

#include "AM_Files/AM_NaturalSortKey.h"
#include "presets/basics/PresetFileKind.h"

#include <algorithm>
#include <tuple>

namespace {

struct SortedRecord {
    std::string key;
    PresetListItem::Data* record;

    // Presets of one name keep their order from one scan to the next.
    bool operator<(const SortedRecord& other) const {
        const auto rest = [](const PresetListItem::Data& data) {
            return std::tie(data.folderDBPath, data.extension, data.name, data.tagID);
        };
        const int order = key.compare(other.key);
        return order != 0 ? order < 0 : rest(*record) < rest(*other.record);
    }
};

}  // namespace

PresetListItem::PresetListItem(Data data) : data_(std::move(data)) {
    const std::string_view suffix = AM_Presets::displaySuffix(data_.extension);
    if (!suffix.empty())
        displayName_ = data_.name + std::string(suffix);
}

std::vector<PresetListItem> makePresetListItems(std::vector<PresetListItem::Data> records) {
    std::vector<SortedRecord> order;
    order.reserve(records.size());
    for (PresetListItem::Data& record : records)
        order.push_back({naturalSortKey(record.name), &record});
    std::sort(order.begin(), order.end());

    std::vector<PresetListItem> items;
    items.reserve(order.size());
    for (const SortedRecord& next : order)
        if (items.empty() || items.back().data().id != next.record->id)
            items.emplace_back(std::move(*next.record));
    return items;
}
