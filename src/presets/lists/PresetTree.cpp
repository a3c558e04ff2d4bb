// The folder tree: lookups, rebuilding, the rows of its view, their counts, and its display root.
#include "presets/lists/PresetTree.h"

#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "presets/folders/PresetSearchFolders.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/ShownPresets.h"

#include <charconv>

namespace {

void addVisibleBranch(const PresetFolder& folder, std::uint32_t indent, bool withCollapsed,
                      std::vector<PresetTree::VisibleFolder>& rows) {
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

PresetTree::PresetTree(ModulePresetList& list)
    : PresetListPart(list),
      root_(std::make_unique<PresetVirtualFolder>(list, DbPath::root().text(),
                                                  PresetFolder::Look())) {}

const PresetTree::TreeViews& PresetTree::indexTree() const {
    if (treeViews_.byPath.empty())
        root_->forEachFolder([&](PresetFolder& folder) {
            treeViews_.byPath.emplace(folder.getDBPath().text(), &folder);
            if (PresetFileFolder* fileFolder = folder.asFileFolder())
                treeViews_.byDirectory.emplace(fileFolder->getPath().native(), fileFolder);
        });
    return treeViews_;
}

void PresetTree::retire(std::unique_ptr<PresetFolder> folder) {
    retired_.push_back(std::move(folder));
    forgetTreeViews();
}

PresetFolder* PresetTree::findFolder(const DbPath& path) const {
    return folderOfKey(indexTree().byPath, path.text());
}

PresetFileFolder* PresetTree::findFileFolder(const DbPath& path) const {
    PresetFolder* folder = findFolder(path);
    return folder ? folder->asFileFolder() : nullptr;
}

PresetFileFolder* PresetTree::findFileFolder(const Path& directory) const {
    if (PresetFileFolder* folder = folderOfKey(indexTree().byDirectory, directory.native()))
        return folder;
    return folderOfKey(indexTree().byDirectory, AM_Presets::plainAbsolutePath(directory).native());
}

PresetFileFolder* PresetTree::findDomainFolder(std::string_view name) const {
    return findFileFolder(DbPath(name));
}

std::vector<PresetFileFolder*> PresetTree::getDomainFolders() const {
    std::vector<PresetFileFolder*> folders;
    for (const auto& folder : root_->getSubFolders())
        if (PresetFileFolder* fileFolder = folder->asFileFolder())
            folders.push_back(fileFolder);
    return folders;
}

PresetSearchItemFolder* PresetTree::findSearchFolder(const AM_Presets::SearchItem& search) {
    list_.notices().catchUp();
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

bool PresetTree::hasDataFolder() const {
    return SFindDirectory(FolderKind::data, FolderDomain::user, list_.getProductNames(),
                          CreationMode::mustExist)
        .has_value();
}

void PresetTree::rebuildFolderTree() {
    const auto tree = database() ? database()->folderTree() : nullptr;
    // One that was moved away or unmounted must find its place free when it comes back, perhaps bit
    // by bit.
    const bool mayCreate = !list_.library().isMissing() && hasDataFolder();
    for (PresetFileFolder* folder : getDomainFolders()) {
        if (std::error_code ignored; mayCreate && !folder->exists())
            create_directories(folder->getPath(), ignored);
        if (!database())
            folder->rebuildSubFolders();
        else if (const auto* node =
                     tree ? findFolderNodeByPath(*tree, folder->getNameRef()) : nullptr)
            folder->createSubFolders(*node);
    }
}

void PresetTree::finishTreeSetup() {
    const int level = getFolderExpansionLevel();
    root_->forEachFolder([&](PresetFolder& folder) {
        folder.setExpanded(folder.isRoot() || static_cast<int>(folder.getDepth()) <= level);
    });
}

void PresetTree::setUpOnce() {
    if (!std::exchange(isTreeSetUp_, true))
        finishTreeSetup();
    if (!getDisplayRootFolder())
        changeDisplayRoot(*root_);
}

const std::vector<PresetTree::VisibleFolder>& PresetTree::getVisibleFolders(bool withCollapsed) {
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

bool PresetTree::updateItemsIncrementally(bool withCollapsed) {
    bool hasNewCounts = false;
    for (const BackgroundCounts::Count& count : counts_.take()) {
        auto* folder = dynamic_cast<PresetFolderWithCountInName*>(findFolder(count.folder));
        if (folder && countedRevision_ == list_.notices().getRevision() &&
            folder->getQuery() == count.query) {
            folder->refreshCount(count.result);
            hasNewCounts = true;
        }
    }
    const Database* database = list_.library().getDatabase(Access::write);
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
    countedRevision_ = list_.notices().getRevision();
    if (!wanted.empty())
        counts_.start(*database, std::move(wanted));
    return hasNewCounts;
}

void PresetTree::changeDisplayRoot(PresetFolder& folder) {
    if (!folder.canBeDisplayRoot() || folder.getDBPath() == displayRootPath_)
        return;
    displayRootPath_ = folder.getDBPath();
    AM_STD::traceFormat("setDisplayRootFolder('{}')", displayRootPath_.text());
    forgetTreeViews();
    folder.setExpanded(true);
    list_.notices().onFolderTreeChanged(database(), false);
}

void PresetTree::setDisplayRootFolder(PresetFolder& folder) {
    changeDisplayRoot(folder);
    storeDisplayFolderInPatch();
    list_.notices().catchUp();
}

void PresetTree::storeDisplayFolderInPatch() {
    if (list_.isMainList())
        setCoreText("DFold", displayRootPath_.text());
}

void PresetTree::followMovedFolder(const DbPath& from, const DbPath& to) {
    list_.shown().followMovedFolder(from, to);
    list_.current().followMovedFolder(from, to);
    if (displayRootPath_.followMove(from, to))
        storeDisplayFolderInPatch();
}

int PresetTree::getFolderExpansionLevel() const {
    constexpr int allLevels = 999;
    const PreferenceDescriptor& preference = AM_Presets::Preferences::folderExpansionLevel;
    const char* stored =
        viewMan_.preferences().getPreference(preference.section, preference.key, preference.id);
    const std::string_view text = stored ? stored : preference.defaultValue;
    int level = AM_ViewNames::positionOf(preference.choices, text);
    if (const char* end = text.data() + text.size();
        level < 0 && std::from_chars(text.data(), end, level).ptr != end)
        return -1;
    return level < std::ssize(preference.choices) - 1 ? level : allLevels;
}
