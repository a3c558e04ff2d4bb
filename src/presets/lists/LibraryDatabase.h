// The library behind a preset list: its database, if it has one, and whether the tree is true.
#pragma once

#include "presets/lists/PresetListPart.h"

#include <atomic>
#include <chrono>

class LibraryDatabase : public PresetListPart {
public:
    explicit LibraryDatabase(ModulePresetList& list) : PresetListPart(list) {}

    // Null if there is no database, or if its state doesn't allow the access.
    Database* getDatabase(Access access) const;
    // For a change: while another program holds the database, or FilesInWork lives, the calling
    // handler waits and the host goes on. Null also when that takes too long, which is a moment
    // where nothing can wait, as in a closing editor.
    Database* awaitWriting() const;
    // The same, and where it is null, the user is told that his change wasn't made.
    Database* awaitWritingOrTell() const;
    // For what depends on the library: while it is scanned, as when its disk has just come back,
    // the calling handler waits. False, after telling why, when that takes too long or the disk is
    // away.
    bool awaitScanOrTell() const;
    // In one transaction, for which the calling handler also waits while the library is scanned. If
    // the editor closes, the scan waits instead.
    bool changeTogether(const std::function<bool()>& changes) const;
    // Lives while a thread writes into files what the database says of them. A change in any list
    // of the process would read the old file again, and the database would forget the news.
    struct FilesInWork {
        FilesInWork() { ++count; }
        ~FilesInWork() { --count; }
        FilesInWork(const FilesInWork&) = delete;
        FilesInWork& operator=(const FilesInWork&) = delete;

        static inline std::atomic<int> count = 0;
    };
    // Lives while files have moved and their rows haven't: holds the scans of all processes back,
    // which would take them for new ones, without their marks. The calling handler first waits for
    // one that runs.
    class MovesInWork {
    public:
        explicit MovesInWork(const LibraryDatabase& library);
        ~MovesInWork();
        MovesInWork(const MovesInWork&) = delete;
        MovesInWork& operator=(const MovesInWork&) = delete;

    private:
        const std::shared_ptr<Database> database_;
        bool holdsScansBack_ = false;
    };
    // For work that may outlive the list.
    std::shared_ptr<Database> shareDatabase() const { return database_; }
    void setDatabase(std::shared_ptr<Database> database);
    // Both are true for a list without a database.
    bool canRead() const { return !database_ || database_->canRead(); }
    bool canWrite() const { return !database_ || database_->canWrite(); }
    bool isDatabaseReady() const { return getDatabase(Access::write) != nullptr; }
    const AM_Tags::Description* getTagDescription() const;

    AM_Presets::ScanOptions scanOptions() const;
    void checkSharedDatabase();
    void rescanPresets();
    // At every tick. The disk with the library may go and come back.
    void followDisk();
    bool isMissing() const { return isMissing_; }
    // Before a change that would find no files. True after telling why nothing can be changed.
    bool tellIfAway() const;

    // A missing file or folder makes the tree out of date.
    bool checkFileExists(const Path& item, bool report);
    // The tree's view then calls rescanPresets.
    bool isTreeOutOfDate() const { return treeOutOfDate_; }

private:
    bool isBeingCopied() const;
    bool isAway() const;

    std::shared_ptr<Database> database_;
    bool treeOutOfDate_ = false;
    bool isMissing_ = false;
    std::chrono::steady_clock::time_point nextLookAtDisk_;
    // How long changes that can't wait have kept the host, all together.
    mutable std::chrono::steady_clock::duration standstill_{};
};
