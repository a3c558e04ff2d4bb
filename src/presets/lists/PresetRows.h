// The presets that a list shows, and those among them that are selected.
#pragma once

#include "presets/basics/PresetListItem.h"
#include "presets/lists/BackgroundJobs.h"

#include <functional>
#include <future>
#include <optional>

// GUI thread. A preset is known by its file. Long lists are made and freed on a thread, so that
// nothing here but finishListing and stopListing takes long with many rows.
class PresetRows {
public:
    using Path = std::filesystem::path;
    using Items = std::vector<PresetListItem>;

    PresetRows();

    const Items& items() const;
    std::shared_ptr<const void> hold() const { return table_; }
    std::optional<std::size_t> indexOf(const Path& file) const;

    // Both supersede a listing that is under way. New rows keep the selection, less the presets
    // that are no longer there.
    void setItems(Items items);
    // The function runs on another thread. The rows stay as they are until finishListing.
    void startListing(std::function<Items()> list);

    bool isListing() const { return next_.valid(); }
    // Then finishListing needn't wait.
    bool isListingDone() const;
    void finishListing();
    // Returns when no function of startListing runs any more.
    void stopListing();

    // The items must be among items().
    bool isSelected(const PresetListItem& item) const { return isSelected_.at(rowOf(item)); }
    void select(const PresetListItem& item);
    void deselect(const PresetListItem& item);
    void clearSelection();
    std::size_t countSelected() const { return selection_.size(); }
    // In the order in which they were selected.
    std::vector<const PresetListItem*> selection() const;

private:
    struct Table;
    using SharedTable = std::shared_ptr<const Table>;

    std::size_t rowOf(const PresetListItem& item) const;
    void takeOver(SharedTable table);
    bool runAside(std::function<void()> job);

    SharedTable table_;
    std::vector<std::size_t> selection_;
    std::vector<bool> isSelected_;  // for each row
    std::future<SharedTable> next_;
    BackgroundJobs jobs_;
};
