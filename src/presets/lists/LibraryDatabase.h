// The library behind a preset list: its database, if it has one, and whether the tree is true.
#pragma once

#include "presets/lists/PresetListPart.h"

#include <atomic>
#include <chrono>

// Whether the library may be changed now, or what is in the way. From the best to the worst.
enum class LibraryState {
    free,      // also without a database
    written,   // another thread or program is in the midst of a change
    scanned,   // by any program; the install of a soundset counts as a scan
    replaced,  // another database lies in its place, as when the disk has come back
    away,      // with the data folder
};

class LibraryDatabase : public PresetListPart {
public:
    explicit LibraryDatabase(ModulePresetList& list) : PresetListPart(list) {}

    // Null if there is no database, or if its state doesn't allow the access.
    Database* getDatabase(Access access) const;
    LibraryState state() const;

    // The editor takes no clicks meanwhile. A scan finds the files that were written, so they are
    // worth less of a wait than what only the database knows.
    static constexpr std::chrono::seconds patienceForFiles{3}, longPatience{60};
    // For a change: until the library is free, the calling handler waits, the host goes on, and the
    // info display says what for. Where nothing can wait, as in a closing editor, this process's
    // scan waits instead, and the host stands still for a moment. Null when the library has gone,
    // or isn't free in time.
    Database* awaitWriting() const;
    // The same, and where it is null, the user is told that his change wasn't made.
    Database* awaitWritingOrTell() const;
    // Before a search, which is stored but goes on during a scan, once the library can be read.
    void awaitSearching() const;
    // Before files are written, for which only a scan is in the way: false, after telling why, if
    // the disk is away or the editor closes.
    bool awaitScanOrTell() const;
    // The same wait, and then all in one transaction.
    bool changeTogether(const std::function<bool()>& changes,
                        std::chrono::seconds patience = longPatience) const;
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
    // which would take them for new ones, without their marks. The calling handler first waits as
    // above; without success it is false, and nothing may be moved.
    class MovesInWork {
    public:
        explicit MovesInWork(const LibraryDatabase& library);
        ~MovesInWork();
        MovesInWork(const MovesInWork&) = delete;
        MovesInWork& operator=(const MovesInWork&) = delete;

        explicit operator bool() const { return mayMove_; }

    private:
        std::shared_ptr<Database> database_;  // whose scans are held back
        const bool mayMove_;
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
    bool awaitState(LibraryState wanted, std::chrono::seconds patience,
                    const std::function<bool()>& begin = {}) const;
    void standStillUntil(const std::function<bool()>& condition) const;
    std::string describeWait(LibraryState state) const;

    std::shared_ptr<Database> database_;
    bool treeOutOfDate_ = false;
    bool isMissing_ = false;
    std::chrono::steady_clock::time_point nextLookAtDisk_;
    // How long changes that can't wait have kept the host, all together.
    mutable std::chrono::steady_clock::duration standstill_{};
};
