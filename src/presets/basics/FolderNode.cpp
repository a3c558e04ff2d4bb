// Searches the folder tree, and keeps it in the table dirCache: one row a folder, parents first.
#include "presets/basics/FolderNode.h"

#include "presets/basics/AM_Sqlite.h"

#include <algorithm>

namespace AM_Presets {

namespace {

void insertDirectoryNode(const FolderNode& node, AM_Sqlite::Statement& insert, int level) {
    insert.run(level, node.path.native(), node.dbPath.text());
    for (const FolderNode& child : node.children)
        insertDirectoryNode(child, insert, level + 1);
}

}  // namespace

const FolderNode* findFolderNodeByPath(const FolderNode& node, std::string_view name) {
    const auto found = std::ranges::find_if(
        node.children, [&](const FolderNode& child) { return child.dbPath.last() == name; });
    return found == node.children.end() ? nullptr : &*found;
}

bool folderTreeContainsPath(const FolderNode& tree, const std::filesystem::path& folder) {
    return tree.path == folder || std::ranges::any_of(tree.children, [&](const FolderNode& child) {
               return folderTreeContainsPath(child, folder);
           });
}

void updateDirectoryCache(const FolderNode& tree, const AM_Sqlite::Connection& connection) {
    AM_Sqlite::Transaction transaction(connection);
    connection.execute("DELETE FROM main.dirCache;");
    AM_Sqlite::Statement insert(
        connection, "INSERT INTO main.dirCache (level, fsPath, dbPath) VALUES(?, ?, ?);");
    insertDirectoryNode(tree, insert, 0);
    transaction.commit();
}

FolderNode restoreDirectoryCache(const AM_Sqlite::Connection& connection) {
    FolderNode tree;
    std::vector<FolderNode*> branch = {&tree};  // from the root to the folder that was added last
    AM_Sqlite::Statement rows(connection,
                              "SELECT level, fsPath, dbPath FROM main.dirCache ORDER BY rowid;");
    while (rows.step()) {
        const std::int64_t level = rows.columnInt64(0);
        if (level <= 0) {
            if (rows.columnText(1) != tree.path)
                return {};  // an older form of the table, which the next walk replaces
            continue;
        }
        branch.resize(std::min(branch.size(), static_cast<std::size_t>(level)));
        std::vector<FolderNode>& siblings = branch.back()->children;
        siblings.push_back({rows.columnText(1), DbPath(rows.columnText(2))});
        branch.push_back(&siblings.back());
    }
    return tree;
}

}  // namespace AM_Presets
