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

#include <thread>

namespace {

using Clock = std::chrono::steady_clock;

constexpr std::chrono::seconds patience{5};

}  // namespace

// A scan would take what is still to be copied for deleted, and forget its marks.
bool LibraryDatabase::isBeingCopied() const {
    constexpr std::chrono::seconds pause{2};
    const auto isInWork = [&](const Path& folder) {
        std::error_code error;
        const auto lastChange = last_write_time(folder, error);
        const auto now = std::filesystem::file_time_type::clock::now();
        return error || (lastChange <= now && lastChange > now - pause);
    };
    const auto& roots = list_.tree().getRoot().getSubFolders();
    return isInWork(database_->file().parent_path()) ||
           std::ranges::any_of(roots, [&](const auto& root) {
               const PresetFileFolder* files = root->asFileFolder();
               return files && isInWork(files->getPath());
           });
}

// Without its file alone, the database serves until the editor is opened again.
bool LibraryDatabase::isAway() const {
    return database_ && database_->isMissing() && !list_.tree().hasDataFolder();
}

bool LibraryDatabase::tellIfAway() const {
    const bool isItAway = isAway();
    if (isItAway)
        prompts_.tellUnchangedDatabase();
    return isItAway;
}

void LibraryDatabase::checkSharedDatabase() {
    if (!database_ || database_->isMissing() || (database_->isReplaced() && isBeingCopied()))
        return;
    if (database_->isReplaced())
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
    isMissing_ = wasMissing ? database_->isMissing() || database_->isReplaced() : isAway();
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

LibraryDatabase::MovesInWork::MovesInWork(const LibraryDatabase& library)
    : database_(library.database_) {
    const auto end = Clock::now() + patience;
    // Another process may be moving presets for longer than that.
    const auto mayBegin = [&] {
        holdsScansBack_ = holdsScansBack_ || database_->holdScansBack();
        return holdsScansBack_ || (database_->canWrite() && Clock::now() > end);
    };
    if (!database_ || mayBegin() || library.viewMan_.prompts().getModal().waitUntil(mayBegin))
        return;
    database_->postponeScan();
    mayBegin();
}

LibraryDatabase::MovesInWork::~MovesInWork() {
    if (holdsScansBack_)
        database_->allowScans();
}

AM_Presets::Database* LibraryDatabase::awaitWriting() const {
    constexpr std::chrono::milliseconds longestStandstill{200};
    AM_Modal& modal = viewMan_.prompts().getModal();
    if (!modal.isCancelling())
        standstill_ = {};
    const Database* const known = getDatabase(Access::write);
    if (known && (known->isReplaced() || isAway()))
        return nullptr;  // the change would be lost
    const auto isFree = [&] {
        return !known || (FilesInWork::count == 0 && !known->isHeldByAnother());
    };
    const auto isFreeOrLate = [&, end = Clock::now() + patience] {
        return isFree() || Clock::now() > end;
    };
    if (!isFree() && !modal.waitUntil(isFreeOrLate)) {
        const auto start = Clock::now() - standstill_;
        while (!isFree() && Clock::now() - start < longestStandstill)
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        standstill_ = Clock::now() - start;
    }
    return isFree() ? getDatabase(Access::write) : nullptr;
}

AM_Presets::Database* LibraryDatabase::awaitWritingOrTell() const {
    Database* database = awaitWriting();
    if (!database)
        prompts_.tellUnchangedDatabase();
    return database;
}

bool LibraryDatabase::awaitScanOrTell() const {
    const auto isOverOrLate = [this, end = Clock::now() + patience] {
        return canWrite() || Clock::now() > end;
    };
    if (!canWrite())
        viewMan_.prompts().getModal().waitUntil(isOverOrLate);
    if (tellIfAway())
        return false;
    if (canWrite())
        return true;
    // What a closing editor can't tell, the next one does, when the scan may long be over.
    if (viewMan_.prompts().getModal().isCancelling())
        prompts_.tellUnchangedDatabase();
    else
        prompts_.tellError("Error", prompts_.text("scan"));
    return false;
}

bool LibraryDatabase::changeTogether(const std::function<bool()>& changes) const {
    AM_Modal& modal = viewMan_.prompts().getModal();
    const auto end = Clock::now() + std::chrono::minutes(1);
    const auto isScanOver = [&] { return canWrite() || Clock::now() > end; };
    Database* database = nullptr;
    do {  // another scan may begin while the files or another program are awaited
        if (!isScanOver() && !modal.waitUntil(isScanOver))
            database_->postponeScan();
        database = awaitWriting();
    } while (!database && !isScanOver() && modal.canWait());
    return database && database->changeTogether(changes);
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
