// The folder tree: lookups, rebuilding, the rows of its view, their counts, and its display root.
#include "AM_STD/AM_TraceFormat.h"
#include "presets/folders/PresetSearchFolders.h"
#include "presets/lists/ModulePresetList.h"

namespace {

void addVisibleBranch(const PresetFolder& folder, std::uint32_t indent, bool withCollapsed,
                      std::vector<ModulePresetList::VisibleFolder>& rows) {
    if (!folder.isExpanded() && !withCollapsed)
        return;
    for (const auto& child : folder.getSubFolders()) {
        if (child->isHidden())
            continue;
        rows.push_back({indent, child.get()});
        addVisibleBranch(*child, indent + 1, withCollapsed, rows);
    }
}

template <typename Folder>
Folder* folderOfKey(const std::unordered_map<std::string, Folder*>& folders,
                    const std::string& key) {
    const auto found = folders.find(key);
    return found == folders.end() ? nullptr : found->second;
}

}  // namespace

const ModulePresetList::TreeViews& ModulePresetList::indexTree() const {
    if (treeViews_.byPath.empty())
        root_->forEachFolder([&](PresetFolder& folder) {
            treeViews_.byPath.emplace(folder.getDBPath().text(), &folder);
            if (PresetFileFolder* fileFolder = folder.asFileFolder())
                treeViews_.byDirectory.emplace(fileFolder->getPath().native(), fileFolder);
        });
    return treeViews_;
}

void ModulePresetList::retire(std::unique_ptr<PresetFolder> folder) {
    retired_.push_back(std::move(folder));
    forgetTreeViews();
}

PresetFolder* ModulePresetList::findFolder(const DbPath& path) const {
    return folderOfKey(indexTree().byPath, path.text());
}

PresetFileFolder* ModulePresetList::findFileFolder(const DbPath& path) const {
    PresetFolder* folder = findFolder(path);
    return folder ? folder->asFileFolder() : nullptr;
}

PresetFileFolder* ModulePresetList::findFileFolder(const Path& directory) const {
    return folderOfKey(indexTree().byDirectory, AM_Presets::plainAbsolutePath(directory).native());
}

PresetFileFolder* ModulePresetList::findDomainFolder(std::string_view name) const {
    return findFileFolder(DbPath(name));
}

std::vector<PresetFileFolder*> ModulePresetList::getDomainFolders() const {
    std::vector<PresetFileFolder*> folders;
    for (const auto& folder : root_->getSubFolders())
        if (PresetFileFolder* fileFolder = folder->asFileFolder())
            folders.push_back(fileFolder);
    return folders;
}

PresetSearchItemFolder* ModulePresetList::findSearchFolder(const AM_Presets::SearchItem& search) {
    catchUp();
    const auto findBy = [&](const auto& matches) {
        return static_cast<PresetSearchItemFolder*>(root_->findSubFolder([&](PresetFolder& folder) {
            const auto* searchFolder = dynamic_cast<PresetSearchItemFolder*>(&folder);
            return searchFolder && matches(*searchFolder->getSearch());
        }));
    };
    if (auto* same = findBy([&](const auto& other) { return &other == &search; }))
        return same;
    // The lists have been loaded anew since.
    return findBy([&](const auto& other) {
        return other.ID == search.ID && other.created == search.created && other == search;
    });
}

void ModulePresetList::rebuildFolderTree() {
    const auto tree = database_ ? database_->folderTree() : nullptr;
    for (PresetFileFolder* folder : getDomainFolders()) {
        if (std::error_code ignored; !folder->exists())
            create_directories(folder->getPath(), ignored);
        if (!database_)
            folder->rebuildSubFolders();
        else if (const auto* node =
                     tree ? findFolderNodeByPath(*tree, folder->getNameRef()) : nullptr)
            folder->createSubFolders(*node);
    }
}

void ModulePresetList::finishTreeSetup() {
    const int level = getFolderExpansionLevel();
    root_->forEachFolder([&](PresetFolder& folder) {
        folder.setExpanded(folder.isRoot() || static_cast<int>(folder.getDepth()) <= level);
    });
}

const std::vector<ModulePresetList::VisibleFolder>& ModulePresetList::getVisibleFolders(
    bool withCollapsed) {
    PresetFolder* top = getDisplayRootFolder();
    if (top)
        top->setExpanded(true);
    std::optional<std::vector<VisibleFolder>>& rows = treeViews_.rows[withCollapsed];
    if (rows)
        return *rows;
    rows.emplace();
    if (!top)
        return *rows;
    addVisibleBranch(*top, 1, withCollapsed, *rows);
    // Searches, tags and the like stay within reach below any display root.
    for (const auto& folder : root_->getSubFolders()) {
        if (top->isRoot() || folder->asFileFolder() || folder->isHidden())
            continue;
        rows->push_back({1, folder.get()});
        addVisibleBranch(*folder, 2, false, *rows);
    }
    return *rows;
}

bool ModulePresetList::updateItemsIncrementally(bool withCollapsed) {
    bool hasNewCounts = false;
    for (const BackgroundCounts::Count& count : counts_.take()) {
        auto* folder = dynamic_cast<PresetFolderWithCountInName*>(findFolder(count.folder));
        if (folder && countedRevision_ == revision_ && folder->getQuery() == count.query) {
            folder->refreshCount(count.result);
            hasNewCounts = true;
        }
    }
    const Database* database = getDatabase(Access::write);
    if (!database || counts_.isBusy())
        return hasNewCounts;

    std::vector<BackgroundCounts::Count> wanted;
    for (const VisibleFolder& row : getVisibleFolders(withCollapsed)) {
        const auto* folder = row.folder->isDrawn()
                                 ? dynamic_cast<PresetFolderWithCountInName*>(row.folder)
                                 : nullptr;
        if (folder && folder->isCountStale())
            wanted.push_back({folder->getDBPath(), folder->getQuery()});
    }
    countedRevision_ = revision_;
    if (!wanted.empty())
        counts_.start(*database, std::move(wanted));
    return hasNewCounts;
}

void ModulePresetList::changeDisplayRoot(PresetFolder& folder) {
    if (!folder.canBeDisplayRoot() || folder.getDBPath() == displayRootPath_)
        return;
    displayRootPath_ = folder.getDBPath();
    AM_STD::traceFormat("setDisplayRootFolder('{}')", displayRootPath_.text());
    forgetTreeViews();
    folder.setExpanded(true);
    notices_.values = true;
}

void ModulePresetList::setDisplayRootFolder(PresetFolder& folder) {
    changeDisplayRoot(folder);
    storeDisplayFolderInPatch();
    catchUp();
}

void ModulePresetList::storeDisplayFolderInPatch() {
    if (isMainList())
        setCoreText("DFold", displayRootPath_.text());
}

void ModulePresetList::followMovedFolder(const DbPath& from, const DbPath& to) {
    const auto follow = [&](DbPath& path) {
        const bool hasMoved = path.isWithin(from);
        if (hasMoved)
            path = to.join(path.below(from));
        return hasMoved;
    };
    follow(displayedFolderPath_);
    follow(current_.folder);
    if (follow(displayRootPath_))
        storeDisplayFolderInPatch();
    if (DbPath stored(getCoreText("PFold")); isMainList() && follow(stored))
        setCoreText("PFold", stored.text());
}
