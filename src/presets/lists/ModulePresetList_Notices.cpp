// Gathers what the database, the preferences and the files tell, and catches up with it at once.
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/dialogs/AM_Modal.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "presets/folders/PresetSearchFolders.h"
#include "presets/lists/ModulePresetList.h"

#include <utility>

// Turns scattered news into one ordered update of the preset list. Database callbacks and the
// notify methods mostly just set flags in notices_, which catchUp takes out as a whole and hands
// to applyNotices; file events first gather in fileEvents_ until onFilesChanged picks a notify
// method. The timer drives this: the database gets its turn before catchUp, so what it reports is
// handled in the same round, and finished rows are taken after that. Retired objects are kept
// while a modal dialog waits, as code beneath it may still use them.
bool ModulePresetList::timerCallback() {
    if (!viewMan_.getModal().isWaiting())
        retired_.clear();
    if (database_)
        database_->timerCallback();
    catchUp();
    if (rows_.isListingDone())
        takeListedRows();
    applyPendingName();
    return true;
}

void ModulePresetList::onDatabaseStateChanged(Database*, AM_Presets::DatabaseState state, bool) {
    // Only the latest state is kept; one that comes and goes between two rounds is not posted.
    notices_.state = state;
    const bool isReady = state == AM_Presets::DatabaseState::ready;
    // The exchange runs on every call and stores whether a ready update is still owed. After
    // rescanning and then ready the tree and searches are flagged; a second ready in a row flags
    // nothing.
    if (std::exchange(needsReadyUpdate_, !isReady) && isReady)
        notices_.tree = notices_.searches = true;
}

void ModulePresetList::onFolderTreeChanged(Database*, bool rebuildTree) {
    (rebuildTree ? notices_.tree : notices_.values) = true;
}

void ModulePresetList::notifyChanged() {
    // Set here as well as through the database, so that the tree is rebuilt even without one.
    notices_.tree = true;
    if (database_)
        database_->notify(&DatabaseUpdatesDelegate::onFolderTreeChanged, true);
    catchUp();
}

void ModulePresetList::notifyTagsChanged() {
    if (database_)
        database_->notify(&DatabaseUpdatesDelegate::onTagsChanged);
    catchUp();
}

void ModulePresetList::notifyMetaValuesChanged(MetaField field) {
    if (database_)
        database_->notify(&DatabaseUpdatesDelegate::onMetaValuesChanged, field);
    catchUp();
}

void ModulePresetList::notifyFilesChanged() {
    notices_.folders = true;
    if (database_)
        database_->notifyFoldersChanged();
    catchUp();
}

void ModulePresetList::notifyDirectoriesChanged() {
    if (database_)
        database_->rescanChangedFolders();
    notifyChanged();
}

// What the views do on hearing of it waits for the next round.
void ModulePresetList::catchUp() {
    // The order of the two tests matters: with nothing to do, the flag must not be set, or no
    // later call would get through. A call from within applyNotices returns here and leaves its
    // new notices in notices_.
    if (notices_ == Notices() || std::exchange(isCatchingUp_, true))
        return;
    // Emptied before the work starts, so that notices raised during it are gathered afresh and not
    // wiped afterwards.
    applyNotices(std::exchange(notices_, {}));
    isCatchingUp_ = false;
}

void ModulePresetList::applyNotices(const Notices& notices) {
    // The flags build on each other: a new tree means new values, and new values mean new rows.
    // Tags alone refresh the rows but do not post that the list is ready.
    const bool valuesChanged = notices.tree || notices.folders || notices.values;
    const bool rowsChanged = valuesChanged || notices.tags;
    if (rowsChanged)
        ++revision_;
    if (notices.look)
        forgetTreeViews();
    if (notices.tree)
        rebuildFolderTree();
    // Follows the rebuild, so that the folders now in the tree are the ones told.
    if (valuesChanged)
        root_->forEachFolder(&PresetFolder::onDatabaseUpdated);
    if (notices.searches || notices.searchItem)
        followSearches();
    if (notices.tree)
        followTree();
    if (rowsChanged)
        refreshDisplayedFolder(true);
    else if (notices.presets)
        post(AM_Message_PresetChanged, getModuleName());

    if (valuesChanged || notices.look)
        post(AM_Message_PresetListReady, getModuleName());
    if (notices.searches)
        post(AM_Message_SearchesChanged, shortTypeName_);
    if (notices.content)
        post(AM_Message_ContentInstalled, nullptr);
    // Comes last, so that whoever hears that the database is ready finds the tree already rebuilt.
    if (notices.state)
        postState(*notices.state);
}

// What had to wait until the tree holds the library's folders.
void ModulePresetList::followTree() {
    if (!getDatabase(Access::read))
        return;
    if (!std::exchange(isTreeSetUp_, true))
        finishTreeSetup();
    if (!getDisplayRootFolder())
        changeDisplayRoot(*root_);
    if (isPositionPending_)
        setDisplayRootFolderFromAudioMan(false);
    // Without write access the exchange stores false, so the preset is looked for again at the
    // next new tree. Once a pass has write access, true is stored and the search is not repeated.
    if (current_.folder.empty() && !std::exchange(isCurrentLocated_, canWrite()))
        locateCurrentPreset();
}

void ModulePresetList::postState(AM_Presets::DatabaseState state) {
    using enum AM_Presets::DatabaseState;
    if (state == ready) {
        post(AM_Message_DatabaseReady, getModuleName());
        viewMan_.allowImageLoading();
    } else if (state == refreshing) {
        post(AM_Message_DatabaseRefresh, getModuleName());
    } else if (state >= rescanning) {
        // States from rescanning upwards carry their distance from it, so the state two above
        // rescanning posts 2. This relies on the order of the enum.
        post(AM_Message_DatabaseBusy, getModuleName(),
             static_cast<uint32_t>(state) - static_cast<uint32_t>(rescanning));
    }
}

// A search that was shown and has gone gives way to its equal, or to the first folder.
void ModulePresetList::followSearches() {
    const auto* shown = dynamic_cast<PresetSearchItemFolder*>(findFolder(displayedFolderPath_));
    // Copied before the folders hear of the change, because the shown folder may lose or change
    // its search then.
    const std::optional<AM_Presets::SearchItem> search =
        shown ? std::optional(*shown->getSearch()) : std::nullopt;
    root_->forEachFolder(&PresetFolder::onSearchesChanged);
    // The pointers are compared first, so the folder's search is read only if the path still leads
    // to that folder. The searches are compared too, since the same folder may now hold another
    // one.
    if (!search || (findFolder(displayedFolderPath_) == shown && *shown->getSearch() == *search))
        return;
    PresetFolder* equal = shown->getParent()->findSubFolder([&](PresetFolder& folder) {
        return *static_cast<PresetSearchItemFolder&>(folder).getSearch() == *search;
    });
    showFolder(equal ? *equal : *root_->firstSubFolder());
}

void ModulePresetList::checkSharedDatabase() {
    if (database_ && database_->checkSharedDatabase(scanOptions()))
        notifyChanged();
}

void ModulePresetList::rescanPresets() {
    // Cleared before the scan starts, so that a file found missing from now on marks the tree
    // again.
    treeOutOfDate_ = false;
    if (database_)
        database_->startRescan(scanOptions());
    notices_.tree = true;
    catchUp();
}

// Only the kind of item is noted, not its path or what happened to it, so removing, changing,
// renaming and moving all end up here.
void ModulePresetList::onFileCreated(const Path&, AM_FilesystemObserver::ItemKind kind) {
    (kind == AM_FilesystemObserver::ItemKind::file ? fileEvents_.files : fileEvents_.folders) =
        true;
}

void ModulePresetList::onFileRemoved(const Path& item, AM_FilesystemObserver::ItemKind kind) {
    onFileCreated(item, kind);
}

void ModulePresetList::onFileModified(const Path& item, AM_FilesystemObserver::ItemKind kind) {
    onFileCreated(item, kind);
}

void ModulePresetList::onFileRenamed(const Path&, const Path& to,
                                     AM_FilesystemObserver::ItemKind kind) {
    onFileCreated(to, kind);
}

void ModulePresetList::onFileMoved(const Path&, const Path& to,
                                   AM_FilesystemObserver::ItemKind kind) {
    onFileCreated(to, kind);
}

void ModulePresetList::onFilesChanged(bool inconclusive) {
    // A folder event outranks file events, because only this branch has the database rescan its
    // folders. Inconclusive news is treated the same way, as it may hide such an event.
    if (inconclusive || fileEvents_.folders)
        notifyDirectoriesChanged();
    else if (fileEvents_.files)
        notifyFilesChanged();
}
