// Counts the presets of folders on a thread of its own, so that no tick waits for a query.
#pragma once

#include "presets/folders/PresetFolderWithCountInName.h"

#include <atomic>
#include <thread>

namespace AM_Presets {
class Database;
}

// Used by the GUI thread; one batch at a time.
class BackgroundCounts {
public:
    struct Count {
        AM_Presets::DbPath folder;
        PresetQuery query;
        std::uint32_t result = 0;
    };

    bool isBusy() const { return thread_.joinable(); }
    // The database outlives the batch.
    void start(const AM_Presets::Database& database, std::vector<Count> counts);
    // Empty until the batch is done.
    std::vector<Count> take();
    // Waits for the query that is running.
    void cancel() { thread_ = {}; }

private:
    std::vector<Count> counts_;
    std::atomic<bool> isDone_ = false;
    std::jthread thread_;
};
