// The folders of a preset list: lookups, the rows of the tree's view, their counts, and its top.
#pragma once

#include "presets/folders/PresetFileFolder.h"
#include "presets/lists/BackgroundCounts.h"
#include "presets/lists/PresetListPart.h"

class PresetSearchItemFolder;

// A pointer is null when there is no such folder.
class PresetTree : public PresetListPart {
public:
    struct VisibleFolder {
        std::uint32_t indent;
        PresetFolder* folder;
    };

    explicit PresetTree(ModulePresetList& list);

    PresetFolder& getRoot() const { return *root_; }
    PresetFolder* findFolder(const DbPath& path) const;
    PresetFileFolder* findFileFolder(const DbPath& path) const;
    PresetFileFolder* findFileFolder(const Path& directory) const;
    // "Local" or "User".
    PresetFileFolder* findDomainFolder(std::string_view name) const;
    // Catches up first, so it finds a search that has just been stored.
    PresetSearchItemFolder* findSearchFolder(const AM_Presets::SearchItem& search);

    void rebuildFolderTree();
    bool hasDataFolder() const;
    // Opens the folders down to the expansion level, and closes the others.
    void finishTreeSetup();
    // The same once, when the library's folders have come.
    void setUpOnce();
    // The depth down to which folders are open at first.
    int getFolderExpansionLevel() const;
    void followMovedFolder(const DbPath& from, const DbPath& to);

    // Kept until the tree changes, so ask as often as you like.
    const std::vector<VisibleFolder>& getVisibleFolders(bool withCollapsed = false);
    // For every tick of the view: has the drawn folders counted whose counts are stale. Never
    // waits. True when new counts have come.
    bool updateItemsIncrementally(bool withCollapsed = false);
    void stopCounting() { counts_.cancel(); }

    // The top of the view; it also limits what tags, searches and values list.
    PresetFolder* getDisplayRootFolder() const { return findFolder(displayRootPath_); }
    const DbPath& getDisplayRootPath() const { return displayRootPath_; }
    void setDisplayRootFolder(PresetFolder& folder);
    // Leaves the instance's state as it is.
    void changeDisplayRoot(PresetFolder& folder);

    // For the folders themselves
    void forgetTreeViews() { treeViews_ = {}; }
    void retire(std::unique_ptr<PresetFolder> folder);
    void deleteRetired() { retired_.clear(); }

private:
    // What is worked out from the tree, at its first use after a change.
    struct TreeViews {
        std::unordered_map<std::string, PresetFolder*> byPath;
        std::unordered_map<std::string, PresetFileFolder*> byDirectory;
        std::optional<std::vector<VisibleFolder>> rows[2];  // without and with collapsed branches
    };

    const TreeViews& indexTree() const;
    std::vector<PresetFileFolder*> getDomainFolders() const;
    void storeDisplayFolderInPatch();

    std::unique_ptr<PresetFolder> root_;
    std::vector<std::unique_ptr<PresetFolder>> retired_;
    mutable TreeViews treeViews_;
    bool isTreeSetUp_ = false;
    DbPath displayRootPath_ = DbPath::root();
    BackgroundCounts counts_;
    std::uint64_t countedRevision_ = 0;  // at which the running batch began
};
