// The tree of the library's folders, and the table in which it outlives the process.
#pragma once

#include "presets/basics/DbPath.h"

#include <filesystem>
#include <vector>

namespace AM_Sqlite {
class Connection;
}

namespace AM_Presets {

// As constructed, it is a tree's root; its children are the root folders.
struct FolderNode {
    std::filesystem::path path = DbPath::root().text();
    DbPath dbPath = DbPath::root();
    std::vector<FolderNode> children = {};  // in natural order
};

// The direct child of that name, or null.
const FolderNode* findFolderNodeByPath(const FolderNode& node, std::string_view name);
bool folderTreeContainsPath(const FolderNode& tree, const std::filesystem::path& folder);

// Both throw what the connection throws.
void updateDirectoryCache(const FolderNode& tree, const AM_Sqlite::Connection& connection);
FolderNode restoreDirectoryCache(const AM_Sqlite::Connection& connection);

}  // namespace AM_Presets
