// Files of settings that several programs share: where they lie, and the right to change one.
#pragma once

#include "AM_Files/AM_DataFolder.h"
#include "Platform/AM_FileLock.h"

#include <chrono>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>

// The folder "Support". The files are looked at every second, and to find it takes long: that is
// done again only when it has gone.
inline std::optional<std::filesystem::path> findSettingsFolder(const ProductNames& names) {
    static std::mutex lock;
    static std::map<std::string, std::filesystem::path> known;  // by product
    const std::lock_guard guard(lock);
    std::filesystem::path& folder = known[names.product];
    std::error_code error;
    if (folder.empty() || !std::filesystem::exists(folder, error))
        folder = SFindDirectory(FolderKind::support, FolderDomain::common, names).value_or("");
    return folder.empty() ? std::nullopt : std::optional(folder);
}

// Held from reading a file until its changed text is written. Without it, since a program has hung
// or the folder can't be written to, the change goes on: the host can't wait any longer.
class SettingsFileLock {
public:
    explicit SettingsFileLock(const std::filesystem::path& file)
        : lock_(file.parent_path() / ("." + file.filename().string() + ".lock")) {
        lock_.lockFile(longestWait);
    }

private:
    static constexpr std::chrono::milliseconds longestWait{300};

    AM_FileLock lock_;
};
