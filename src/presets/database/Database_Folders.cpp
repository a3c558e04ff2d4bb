// The folder tree, and folders that are moved or removed with all their presets.
#include "presets/database/Attempt.h"
#include "presets/database/Database.h"
#include "presets/database/FolderWalk.h"
#include "presets/database/KeptMarks.h"

namespace AM_Presets {

namespace {

// An empty path and the root would both stand for the whole library.
bool namesOneFolder(const DbPath& folder) {
    return !folder.empty() && !folder.isRoot();
}

}  // namespace

std::shared_ptr<const FolderNode> Database::folderTree() const {
    const std::lock_guard lock(treeMutex_);
    return folderTree_;
}

void Database::setFolderTree(FolderNode tree) {
    auto shared = std::make_shared<const FolderNode>(std::move(tree));
    const std::lock_guard lock(treeMutex_);
    folderTree_.swap(shared);
}

void Database::loadDirCache() {
    attempt([&] { setFolderTree(restoreDirectoryCache(connection_)); });
}

void Database::restoreDirCaches() {
    if (!folderCacheBlocked_)
        loadDirCache();
}

bool Database::rescanChangedFolders() {
    if (folderCacheBlocked_)
        return false;
    if (scanning_) {
        rescanRequested_ = true;
        return false;
    }
    FolderWalk walk(FolderWalk::Finds::folders);
    for (const RootFolder& root : roots_.all())
        walk.addRoot(root);
    const bool isStored = change([&] { updateDirectoryCache(walk.tree, connection_); });
    setFolderTree(std::move(walk.tree));
    return isStored;
}

bool Database::moveFolder(const DbPath& from, const DbPath& to, bool rebuildTree) {
    const bool isMoved =
        namesOneFolder(from) && namesOneFolder(to) && change([&] {
            AM_Sqlite::Statement(
                connection_,
                "UPDATE main.presets SET path = ?1 || substr(path, length(?2) + 1) "
                "WHERE " +
                    buildPathCondition(from, "path"))
                .run(to.text(), from.text());
        });
    if (isMoved && rebuildTree)
        rescanChangedFolders();
    return isMoved;
}

bool Database::removeFolder(const DbPath& folder) {
    if (!namesOneFolder(folder))
        return false;
    const bool isRemoved = change([&] {
        noteDeletedMarks(connection_, buildPathCondition(folder, "path"));
        connection_.execute(
            fmt::format("DELETE FROM main.tagMap WHERE presetID IN (SELECT presetID FROM "
                        "main.presets WHERE {0});"
                        "DELETE FROM main.presets WHERE {0};"
                        "DELETE FROM main.dirCache WHERE {1};",
                        buildPathCondition(folder, "path"), buildPathCondition(folder, "dbPath")));
    });
    restoreDirCaches();
    return isRemoved;
}

}  // namespace AM_Presets
