#include "Platform/AbandonedFiles.h"

#include <chrono>
#include <mutex>
#include <set>
#include <string_view>

namespace {

// ".writing-123-4" of AM_Platform::writeFileSafely; ".Pads.part" of an archive or a file from one,
// and libzip's ".Pads.part.Ab12Cd" beside it.
bool isNameOfUnfinished(std::string_view name) {
    constexpr std::string_view writing = ".writing-";
    constexpr std::string_view part = ".part";
    constexpr std::size_t longestSuffix = 7;
    if (name.starts_with(writing))
        return name.find_first_not_of("0123456789-", writing.size()) == name.npos;
    const std::size_t end = name.rfind(part);
    if (!name.starts_with('.') || end == name.npos || end == 0)
        return false;
    const std::string_view suffix = name.substr(end + part.size());
    return suffix.empty() || (suffix.size() == longestSuffix && suffix.front() == '.');
}

bool isFirstVisit(const std::filesystem::path& folder) {
    static std::mutex mutex;
    static std::set<std::filesystem::path> visited;
    const std::lock_guard lock(mutex);
    return visited.insert(folder).second;
}

}  // namespace

void removeAbandonedFiles(const std::filesystem::path& folder) {
    constexpr std::chrono::days patience{1};
    if (!isFirstVisit(folder))
        return;
    std::error_code error;
    std::filesystem::directory_iterator entry(folder, error);
    for (const std::filesystem::directory_iterator end; !error && entry != end;
         entry.increment(error)) {
        std::error_code ignored;
        if (isNameOfUnfinished(entry->path().filename().native()) &&
            entry->symlink_status(ignored).type() == std::filesystem::file_type::regular &&
            std::chrono::file_clock::now() - entry->last_write_time(ignored) > patience && !ignored)
            std::filesystem::remove(entry->path(), ignored);
    }
}
