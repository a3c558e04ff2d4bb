// Makes and recognises the names of unfinished items.
#include "presets/basics/Unfinished.h"

#include "Platform/AM_Platform.h"

#include <chrono>
#include <fmt/format.h>

namespace AM_Presets {

namespace {

constexpr std::string_view unfinishedCopyPrefix = ".copy-";
constexpr std::string_view unfinishedWritePrefix = ".writing-";
// More than any date or count that a user gives to a copy of his own.
constexpr std::size_t unfinishedCopyDigits = 20;

bool isNumberedName(std::string_view name, std::string_view prefix, std::string_view digits) {
    return name.size() > prefix.size() && name.starts_with(prefix) &&
           name.find_first_not_of(digits, prefix.size()) == name.npos;
}

}  // namespace

std::filesystem::path unfinishedPathIn(const std::filesystem::path& directory) {
    return directory / fmt::format("{}{:0{}}", unfinishedCopyPrefix, AM_Platform::nowNanoseconds(),
                                   unfinishedCopyDigits);
}

bool isUnfinished(const std::filesystem::path& item) {
    const std::string name = item.filename();
    if (isNumberedName(name, unfinishedCopyPrefix, "0123456789"))
        return name.size() == unfinishedCopyPrefix.size() + unfinishedCopyDigits;
    std::error_code ignored;
    return isNumberedName(name, unfinishedWritePrefix, "0123456789-") &&
           !is_directory(item, ignored);
}

void removeIfAbandoned(const std::filesystem::path& item) {
    constexpr std::chrono::days patience{1};
    std::error_code error;
    const auto written = last_write_time(item, error);
    if (!error && std::chrono::file_clock::now() - written > patience)
        remove_all(item, error);
}

}  // namespace AM_Presets
