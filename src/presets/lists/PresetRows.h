// The presets that a list shows, and those among them that are selected.
#pragma once

#include "presets/basics/PresetListItem.h"

#include <optional>
#include <unordered_map>
#include <unordered_set>

// A preset is known by its file. No lookup takes longer in a long list.
class PresetRows {
public:
    using Path = std::filesystem::path;

    const std::vector<PresetListItem>& items() const { return items_; }
    // The selection loses the presets that are no longer there.
    void setItems(std::vector<PresetListItem> items);
    std::optional<std::size_t> indexOf(const Path& file) const;

    // In the order in which they were selected.
    std::vector<Path> selection() const { return {selection_.begin(), selection_.end()}; }
    std::size_t countSelected() const { return selection_.size(); }
    bool isSelected(const PresetListItem& item) const;
    void select(const PresetListItem& item);
    void deselect(const PresetListItem& item);
    void clearSelection();

private:
    std::optional<std::size_t> indexOfKey(const std::string& key) const;

    std::vector<PresetListItem> items_;
    mutable std::unordered_map<std::string, std::size_t> indices_;  // filled at the first lookup
    std::vector<std::string> selection_;
    std::unordered_set<std::string> selected_;
};
