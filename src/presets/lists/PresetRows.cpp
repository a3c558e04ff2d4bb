// Rows and selection, each with a hash of its files beside it.
#include "presets/lists/PresetRows.h"

namespace {

// The file's path as text, without the cost of a path.
std::string fileKeyOf(const PresetListItem& item) {
    const PresetListItem::Data& data = item.data();
    return data.directory + '/' + data.name + data.extension;
}

}  // namespace

void PresetRows::setItems(std::vector<PresetListItem> items) {
    items_ = std::move(items);
    indices_.clear();
    std::erase_if(selection_,
                  [&](const std::string& key) { return !indexOfKey(key) && selected_.erase(key); });
}

std::optional<std::size_t> PresetRows::indexOf(const Path& file) const {
    return indexOfKey(file.native());
}

std::optional<std::size_t> PresetRows::indexOfKey(const std::string& key) const {
    if (indices_.empty()) {
        indices_.reserve(items_.size());
        for (std::size_t index = 0; index < items_.size(); ++index)
            indices_.emplace(fileKeyOf(items_[index]), index);
    }
    const auto found = indices_.find(key);
    return found == indices_.end() ? std::nullopt : std::optional(found->second);
}

bool PresetRows::isSelected(const PresetListItem& item) const {
    return selected_.contains(fileKeyOf(item));
}

void PresetRows::select(const PresetListItem& item) {
    if (const auto [key, isNew] = selected_.insert(fileKeyOf(item)); isNew)
        selection_.push_back(*key);
}

void PresetRows::deselect(const PresetListItem& item) {
    if (const std::string key = fileKeyOf(item); selected_.erase(key))
        std::erase(selection_, key);
}

void PresetRows::clearSelection() {
    selection_.clear();
    selected_.clear();
}
