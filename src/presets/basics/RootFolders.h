// The library's root folders, and the translation between real paths and tree paths.
#pragma once

#include "presets/basics/DbPath.h"

#include <filesystem>
#include <optional>
#include <vector>

namespace AM_Presets {

// Without dots and without a separator at its end, so that equal folders have equal texts.
std::filesystem::path plainAbsolutePath(const std::filesystem::path& item);

struct RootFolder {
    DbPath name;  // "\Local", "\User"
    std::filesystem::path path;
};

// One root may lie within another. What lies in both is named by the one that was added first.
class RootFolders {
public:
    // Does nothing if there is a root of that name.
    void add(const DbPath& name, const std::filesystem::path& folder);
    const std::vector<RootFolder>& all() const { return roots_; }

    // Has no value if the item lies in no root, or in a folder with a backslash in its name, which
    // a tree path would take for two folders.
    std::optional<DbPath> toDatabasePath(const std::filesystem::path& item) const;
    // Empty if no root has the name with which the path begins.
    std::filesystem::path toFileSystemPath(const DbPath& item) const;

private:
    std::vector<RootFolder> roots_;
};

}  // namespace AM_Presets
