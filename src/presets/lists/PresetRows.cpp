// Tables of rows that never change, the thread that makes and frees them, and the selection.
#include "presets/lists/PresetRows.h"

#include "presets/database/Attempt.h"

#include <unordered_map>
#include <utility>

struct PresetRows::Table {
    Items items;
    std::unordered_map<std::string, std::size_t> rowOfFile;
    // For each row of the table before, where its preset is now.
    std::vector<std::optional<std::size_t>> successors;

    Table() = default;
    Table(Items newItems, const Table& before)
        : items(std::move(newItems)), successors(before.items.size()) {
        rowOfFile.reserve(items.size());
        for (std::size_t row = 0; row < items.size(); ++row) {
            const PresetListItem::Data& data = items[row].data();
            std::string file = data.directory + '/' + data.name + data.extension;
            if (const std::optional<std::size_t> formerRow = before.find(file))
                successors[*formerRow] = row;
            rowOfFile.emplace(std::move(file), row);
        }
    }

    std::optional<std::size_t> find(const std::string& file) const {
        const auto found = rowOfFile.find(file);
        return found == rowOfFile.end() ? std::nullopt : std::optional(found->second);
    }
};

PresetRows::PresetRows() : table_(std::make_shared<Table>()) {}

const PresetRows::Items& PresetRows::items() const {
    return table_->items;
}

std::optional<std::size_t> PresetRows::indexOf(const Path& file) const {
    return table_->find(file.native());
}

void PresetRows::setItems(Items items) {
    takeOver(std::make_shared<Table>(std::move(items), *table_));
}

void PresetRows::startListing(std::function<Items()> list) {
    const auto task = std::make_shared<std::packaged_task<SharedTable()>>(
        [list = std::move(list), before = table_]() mutable {
            // The task lives as long as its result, and must not keep the old rows for that long.
            return std::make_shared<Table>(list(), *std::exchange(before, nullptr));
        });
    std::future<SharedTable> result = task->get_future();
    const bool isStarted = runAside([task] { (*task)(); });
    next_ = std::move(result);
    if (!isStarted)
        (*task)();
}

bool PresetRows::isListingDone() const {
    return isListing() && next_.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

void PresetRows::finishListing() {
    if (SharedTable table = AM_Presets::attempt([&] { return next_.get(); }))
        takeOver(std::move(table));
}

void PresetRows::stopListing() {
    jobs_.stop();
    next_ = {};
}

void PresetRows::takeOver(SharedTable table) {
    constexpr std::size_t rowsFreedAtOnce = 1000;
    SharedTable before = std::exchange(table_, std::move(table));
    isSelected_.assign(items().size(), false);
    for (const std::size_t row : std::exchange(selection_, {}))
        if (const std::optional<std::size_t> successor = table_->successors[row])
            select(items()[*successor]);
    if (isListing() || before->items.size() > rowsFreedAtOnce)
        runAside([garbage = std::move(before)] {});
}

// The listing that the job supersedes is freed on its thread too.
bool PresetRows::runAside(std::function<void()> job) {
    return jobs_.run("preset listing",
                     [superseded = std::move(next_), job = std::move(job)] { job(); });
}

std::size_t PresetRows::rowOf(const PresetListItem& item) const {
    return static_cast<std::size_t>(&item - items().data());
}

void PresetRows::select(const PresetListItem& item) {
    if (isSelected(item))
        return;
    isSelected_[rowOf(item)] = true;
    selection_.push_back(rowOf(item));
}

void PresetRows::deselect(const PresetListItem& item) {
    isSelected_.at(rowOf(item)) = false;
    std::erase(selection_, rowOf(item));
}

void PresetRows::clearSelection() {
    selection_.clear();
    isSelected_.assign(items().size(), false);
}

std::vector<const PresetListItem*> PresetRows::selection() const {
    std::vector<const PresetListItem*> selected;
    for (const std::size_t row : selection_)
        selected.push_back(&items()[row]);
    return selected;
}
