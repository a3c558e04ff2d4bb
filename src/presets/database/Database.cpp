// Opens the database, starts it up, and frames its changes.
#include "presets/database/Database.h"

#include "presets/database/Attempt.h"
#include "presets/database/PresetRecord.h"
#include "presets/database/Schema.h"
#include "presets/tags/TagDatabase.h"

namespace AM_Presets {

namespace {

enum class Opening { first, another };

AM_Sqlite::Connection openPresetDatabase(const std::filesystem::path& file, Opening opening) {
    const bool isFirst = opening == Opening::first && file != AM_Sqlite::inMemory;
    if (isFirst && !AM_FileLock(file.native() + ".try.lock").isPossible())
        throw DiskWithoutLocks("the disk has no file locks");
    const AM_Sqlite::Connection connection =
        isFirst ? AM_Sqlite::openSharedDatabase(file) : AM_Sqlite::openDatabase(file);
    if (connection.isReadOnly())
        throw AM_Sqlite::exceptions::readonly("the file is write-protected");
    connection.execute("PRAGMA foreign_keys=OFF; PRAGMA synchronous=3;");
    // Up to 16 MB: the rows of a large library stay in memory from one listing to the next.
    connection.execute("PRAGMA cache_size=-16384;");
    return connection;
}

AM_Sqlite::Connection openSoundPresetDatabase(const std::filesystem::path& file) {
    try {
        const AM_Sqlite::Connection connection = openPresetDatabase(file, Opening::first);
        checkIntegrity(connection);
        return connection;
    } catch (const AM_Sqlite::sqlite_exception& error) {
        AM_STD::traceFormat("ERROR: preset database '{}' can't be used - {}", file, error.what());
        throw;
    }
}

}  // namespace

Database::Database(const Path& file)
    : file_(file),
      ownerLock_(file.string() + ".lock"),
      scanLock_(file.string() + ".scan.lock"),
      connection_(openSoundPresetDatabase(file)) {}

Database::~Database() {
    abortScan();
}

// With a connection of its own, a scan never holds up a reader nor shows it half of its rows. But
// opening a file that is away, or just being copied back, would spoil the copy.
AM_Sqlite::Connection Database::connect() const {
    const bool isThere = !isInMemory() && fileState() == AM_Sqlite::FileState::present;
    return isThere ? openPresetDatabase(file_, Opening::another) : connection_;
}

void Database::addRootFolder(const DbPath& name, const Path& folder) {
    const std::lock_guard lock(treeMutex_);
    roots_.add(name, folder);
}

RootFolders Database::copyRoots() const {
    const std::lock_guard lock(treeMutex_);
    return roots_;
}

bool Database::initialize(const Path& tagDefinition, const Path& nksMap, bool forceRescan,
                          ScanOptions options) {
    if (state_ != DatabaseState::constructed) {
        loadSearches();
        return false;
    }
    const SchemaFound schema = setUpSchema(connection_, file_);
    const AM_Tags::TagDatabase tags = AM_Tags::createTagDatabase(tagDefinition, nksMap);
    tagDescription_ = {};
    tagDescription_.read(tags.connection);
    state_ = DatabaseState::initializing;
    wasUpgraded_ = schema == SchemaFound::outdated;

    knownChangeCount_ = attempt([&] { return getChangeCounter(connection_); });
    loadDirCache();
    savedSearches_.installPredefinedSearches(tags.connection);
    loadSearches();

    if (tryToOwn())
        return startAsOwner(schema != SchemaFound::current, forceRescan, options);
    const ScanState scan = getScanState();
    waitForOtherProcess(scan == ScanState::full || scan == ScanState::interrupted
                            ? DatabaseState::refreshing
                            : DatabaseState::waiting);
    return false;
}

bool Database::startAsOwner(bool isNew, bool forceRescan, ScanOptions options) {
    const auto readGlobal = [&](std::string_view statement) {
        return attempt([&] { return queryInt64(connection_, statement); });
    };
    const auto stored = static_cast<ScanState>(readGlobal("SELECT scan FROM main.globals;"));
    const bool wasCutShort = stored >= ScanState::full && stored <= ScanState::interrupted;
    const bool tagsChanged =
        readGlobal("SELECT tagCreate FROM main.globals;") != tagDescription_.creation;

    if (stored == ScanState::interrupted)
        AM_STD::traceText("Recovering database from quitting while scanning...");
    else if (wasCutShort && !isNew)
        AM_STD::traceText("ALERT! Recovering database from crash or misbehaving host...");
    else if (tagsChanged && !isNew)
        AM_STD::traceText(
            "TagsDB and PresetDB out of sync (tag creation changed). Requires scanning...");

    std::error_code ignored;
    const bool isRequested = exists(rescanRequestFile(), ignored);
    if (!forceRescan && !wasCutShort && !tagsChanged && !isRequested) {
        state_ = DatabaseState::ready;
        return true;
    }
    options.onlyNewFiles = false;
    if (startScan(isNew ? ScanState::full : ScanState::rescan,
                  tagsChanged ? DatabaseState::refreshing : DatabaseState::rescanning, options))
        return true;
    waitForOtherProcess(DatabaseState::waiting);
    return false;
}

void Database::loadSearches() {
    savedSearches_.load();
    searchHistory_.load();
}

bool Database::changeTogether(const std::function<bool()>& changes) {
    const std::int64_t known = knownChangeCount_;
    const bool isDone = attempt([&] {
        AM_Sqlite::Transaction transaction(connection_);
        if (!changes())
            return false;
        transaction.commit();
        return true;
    });
    if (!isDone)
        knownChangeCount_ = known;
    return isDone;
}

bool Database::change(const std::function<void()>& statements) {
    return changeTogether([&] {
        statements();
        incrementChangeCounter(connection_);
        ++knownChangeCount_;
        return true;
    });
}

}  // namespace AM_Presets
