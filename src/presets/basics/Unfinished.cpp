// Makes and recognises the names of unfinished items.
#include "presets/basics/Unfinished.h"

#include "Platform/AM_Platform.h"

#include <algorithm>
#include <chrono>

namespace AM_Presets {

namespace {

constexpr std::string_view unfinishedCopyPrefix = ".copy-";
constexpr std::string_view unfinishedPrefixes[] = {unfinishedCopyPrefix, ".writing-"};

}  // namespace

std::filesystem::path unfinishedPathIn(const std::filesystem::path& directory) {
    return directory /
           (std::string(unfinishedCopyPrefix) + std::to_string(AM_Platform::nowNanoseconds()));
}

bool isUnfinished(const std::filesystem::path& item) {
    const std::string name = item.filename();
    return std::ranges::any_of(unfinishedPrefixes, [&](std::string_view prefix) {
        return name.size() > prefix.size() && name.starts_with(prefix) &&
               name.find_first_not_of("0123456789-", prefix.size()) == name.npos;
    });
}

void removeIfAbandoned(const std::filesystem::path& item) {
    constexpr std::chrono::days patience{1};
    std::error_code error;
    const auto written = last_write_time(item, error);
    if (!error && std::chrono::file_clock::now() - written > patience)
        remove_all(item, error);
}

}  // namespace AM_Presets
