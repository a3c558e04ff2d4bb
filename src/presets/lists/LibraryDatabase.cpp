// Access to the database, its scans, and what is missing on the disk.
#include "presets/lists/LibraryDatabase.h"

#include "AM_View/dialogs/AM_Modal.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "presets/lists/AM_PresetManager.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetTransfers.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"
#include "presets/lists/ShownWork.h"

#include <thread>

namespace {

using AM_Sqlite::FileState;
using Clock = std::chrono::steady_clock;

}  // namespace

// A scan would take what is still to be copied for deleted, and forget its marks.
bool LibraryDatabase::isBeingCopied() const {
    const auto& roots = list_.tree().getRoot().getSubFolders();
    return PresetFiles::hasJustChanged(database_->file().parent_path()) ||
           std::ranges::any_of(roots, [&](const auto& root) {
               const PresetFileFolder* files = root->asFileFolder();
               return files && PresetFiles::hasJustChanged(files->getPath());
           });
}

// Without its file alone, the database serves until the editor is opened again.
bool LibraryDatabase::isAway() const {
    return database_ && database_->fileState() == FileState::missing &&
           !list_.tree().hasDataFolder();
}

LibraryState LibraryDatabase::state() const {
    using enum AM_Presets::ScanState;
    if (!database_)
        return LibraryState::free;
    if (database_->fileState() == FileState::replaced)
        return LibraryState::replaced;
    if (isAway())
        return LibraryState::away;
    // The published state follows another program's scan at the next look only.
    const AM_Presets::ScanState scan = database_->getScanState();
    if (!canWrite() || scan == full || scan == rescan)
        return LibraryState::scanned;
    return FilesInWork::count > 0 || database_->isHeldByAnother() ? LibraryState::written
                                                                  : LibraryState::free;
}

bool LibraryDatabase::tellIfAway() const {
    const bool isItAway = isAway();
    if (isItAway)
        prompts_.tellUnchangedDatabase();
    return isItAway;
}

void LibraryDatabase::checkSharedDatabase() {
    const FileState file = database_ ? database_->fileState() : FileState::missing;
    if (file == FileState::missing || (file == FileState::replaced && isBeingCopied()))
        return;
    if (file == FileState::replaced)
        getPresetManager().reopenDatabase(list_);
    if (database_->checkSharedDatabase(scanOptions()))
        list_.notices().notifyChanged();
}

// What has come back is opened no sooner than the user returns to the editor.
void LibraryDatabase::followDisk() {
    constexpr std::chrono::milliseconds pause{500};
    if (!database_ || Clock::now() < nextLookAtDisk_ || viewMan_.prompts().getModal().isWaiting())
        return;
    nextLookAtDisk_ = Clock::now() + pause;
    const bool wasMissing = isMissing_;
    isMissing_ = wasMissing ? database_->fileState() != FileState::present : isAway();
    if (isMissing_ == wasMissing)
        return;
    if (wasMissing)
        list_.notices().notifyChanged();
    list_.notices().onDatabaseStateChanged(database_.get(), database_->state(), false);
}

void LibraryDatabase::rescanPresets() {
    treeOutOfDate_ = database_ && database_->areScansHeldBack();
    if (treeOutOfDate_)
        return;
    if (database_)
        database_->startRescan(scanOptions());
    list_.notices().onFolderTreeChanged(database_.get(), true);
    list_.notices().catchUp();
}

bool LibraryDatabase::checkFileExists(const Path& item, bool report) {
    PresetFiles::restoreLoneBackup(item);
    if (std::error_code ignored; exists(item, ignored))
        return true;
    if (PresetFiles::isPresent(item))
        return false;  // a link to a disk that is away
    if (report && !tellIfAway())
        prompts_.tellError(
            "Files/Folder Changed Error!",
            prompts_.text("File at '{filename}' could not be found. Will refresh now.",
                          {{"filename", item.native()}}));
    treeOutOfDate_ = true;
    return false;
}

AM_Presets::ScanOptions LibraryDatabase::scanOptions() const {
    return {.verbose = list_.preferences().get(AM_Presets::Preferences::profilePresetScan),
            .throttle = list_.preferences().get(AM_Presets::Preferences::slowPresetScan)};
}

AM_Presets::Database* LibraryDatabase::getDatabase(Access access) const {
    const bool isAllowed =
        access == Access::any || (access == Access::read ? canRead() : canWrite());
    return isAllowed ? database_.get() : nullptr;
}

std::string LibraryDatabase::describeWait(LibraryState state) const {
    if (state != LibraryState::scanned)
        return prompts_.text("Waiting for other changes...");
    const bool isOwn = !canWrite() && database_->state() != AM_Presets::DatabaseState::waiting;
    return prompts_.text(isOwn ? "scan" : "wait");
}

// What a change of the free library begins with may be refused by another program, and is tried
// until it succeeds.
bool LibraryDatabase::awaitState(LibraryState wanted, std::chrono::seconds patience,
                                 const std::function<bool()>& begin) const {
    constexpr std::chrono::milliseconds moment{300};  // shorter waits would only flicker
    AM_Modal& modal = viewMan_.prompts().getModal();
    LibraryState found = LibraryState::free;
    bool hasBegun = false;
    const auto isDecided = [&] {
        found = state();
        hasBegun = found <= wanted && (!begin || begin());
        return hasBegun || found >= LibraryState::replaced;
    };
    const auto waitFor = [&](Clock::duration time) {
        bool isOver = false;
        modal.waitUntil([&, end = Clock::now() + time] {
            isOver = isDecided();
            return isOver || Clock::now() > end;
        });
        return isOver;
    };
    bool isOver = isDecided() || waitFor(moment);
    if (!isOver && modal.canWait()) {
        constexpr float noPercentage = -1.0f;
        const ShownWork shown(viewMan_, describeWait(found), noPercentage);
        isOver = waitFor(patience);
    }
    if (!isOver && !modal.canWait())
        standStillUntil(isDecided);
    return hasBegun;
}

void LibraryDatabase::standStillUntil(const std::function<bool()>& condition) const {
    constexpr std::chrono::milliseconds longestStandstill{200};
    if (!viewMan_.prompts().getModal().isCancelling())
        standstill_ = {};
    database_->postponeScan();
    const auto start = Clock::now() - standstill_;
    while (!condition() && Clock::now() - start < longestStandstill)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    standstill_ = Clock::now() - start;
}

LibraryDatabase::MovesInWork::MovesInWork(const LibraryDatabase& library)
    : mayMove_(library.awaitState(LibraryState::free, longPatience, [&] {
          if (library.database_ && library.database_->holdScansBack())
              database_ = library.database_;
          return database_ == library.database_;
      })) {}

LibraryDatabase::MovesInWork::~MovesInWork() {
    if (database_)
        database_->allowScans();
}

AM_Presets::Database* LibraryDatabase::awaitWriting() const {
    return awaitState(LibraryState::free, longPatience) ? database_.get() : nullptr;
}

AM_Presets::Database* LibraryDatabase::awaitWritingOrTell() const {
    Database* database = awaitWriting();
    if (!database)
        prompts_.tellUnchangedDatabase();
    return database;
}

void LibraryDatabase::awaitSearching() const {
    awaitState(LibraryState::scanned, longPatience,
               [this] { return canRead() && !(database_ && database_->isHeldByAnother()); });
}

bool LibraryDatabase::awaitScanOrTell() const {
    const bool isLost = !awaitState(LibraryState::written, patienceForFiles) &&
                        (isAway() || viewMan_.prompts().getModal().isCancelling());
    if (isLost)
        prompts_.tellUnchangedDatabase();
    return !isLost;
}

bool LibraryDatabase::changeTogether(const std::function<bool()>& changes,
                                     std::chrono::seconds patience) const {
    return awaitState(LibraryState::free, patience) && database_ &&
           database_->changeTogether(changes);
}

void LibraryDatabase::setDatabase(std::shared_ptr<Database> database) {
    list_.tree().stopCounting();
    list_.transfers().dragCounts().leave();
    list_.shown().stopListing();
    if (database_)
        database_->removeDelegate(list_.notices());
    database_ = std::move(database);
    if (!database_)
        return;
    database_->addDelegate(list_.notices());
    list_.notices().onDatabaseStateChanged(database_.get(), database_->state(), false);
    list_.notices().onFolderTreeChanged(database_.get(), true);
    list_.notices().onSearchesChanged(database_.get());
}

const AM_Tags::Description* LibraryDatabase::getTagDescription() const {
    return database_ ? &database_->tagDescription() : nullptr;
}
