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

// The first root that holds a path translates it.
class RootFolders {
public:
    // A name that is registered already keeps its folder.
    void add(const DbPath& name, const std::filesystem::path& folder);
    const std::vector<RootFolder>& all() const { return roots_; }

    // Nothing outside the roots, and for a folder with a backslash in its name.
    std::optional<DbPath> toDatabasePath(const std::filesystem::path& item) const;
    // Empty outside the roots.
    std::filesystem::path toFileSystemPath(const DbPath& item) const;

private:
    std::vector<RootFolder> roots_;
};

}  // namespace AM_Presets
