// Runs a batch of count statements on a connection of its own.
#include "presets/lists/BackgroundCounts.h"

#include "Platform/AM_Platform.h"
#include "presets/database/Attempt.h"
#include "presets/database/Database.h"

namespace {

std::uint32_t runCount(const AM_Sqlite::Connection& connection, const PresetQuery& query) {
    AM_Sqlite::Statement statement(connection, query.count);
    statement.bindAll(query.values);
    return static_cast<std::uint32_t>(statement.nextInt64().value_or(0));
}

}  // namespace

void BackgroundCounts::start(const AM_Presets::Database& database, std::vector<Count> counts) {
    counts_ = std::move(counts);
    isDone_ = false;
    AM_Presets::attempt([&] {
        thread_ = std::jthread([this, &database](const std::stop_token& stop) {
            AM_Platform::nameThread("preset counts");
            AM_Presets::attempt([&] {
                const AM_Sqlite::Connection connection = database.connect();
                for (Count& count : counts_)
                    if (!stop.stop_requested())
                        count.result =
                            AM_Presets::attempt([&] { return runCount(connection, count.query); });
            });
            isDone_ = true;
        });
    });
}

std::vector<BackgroundCounts::Count> BackgroundCounts::take() {
    if (!isBusy() || !isDone_)
        return {};
    thread_.join();
    return std::move(counts_);
}
