// Starts, runs and stops the scan's thread, and lets installs stand in for a scan.
#include "Platform/AM_Platform.h"
#include "presets/database/Attempt.h"
#include "presets/database/Database.h"
#include "presets/database/PresetScan.h"
#include "presets/tags/TagDatabase.h"

namespace AM_Presets {

namespace {

bool storeScanState(const AM_Sqlite::Connection& connection, ScanState state) {
    return attempt([&] {
        AM_Sqlite::Transaction transaction(connection);
        AM_Sqlite::Statement(connection, "UPDATE main.globals SET scan=?;").run(state);
        transaction.commit();
        return true;
    });
}

ScanState readScanState(const AM_Sqlite::Connection& connection) {
    try {
        const std::int64_t stored = queryInt64(connection, "SELECT scan FROM main.globals;");
        const bool isKnown = stored >= 0 && stored <= static_cast<int>(ScanState::interrupted);
        return isKnown ? static_cast<ScanState>(stored) : ScanState::none;
    } catch (const AM_Sqlite::sqlite_exception& error) {
        AM_STD::traceFormat("sqlite exception: {}", error.what());
        return ScanState::full;
    }
}

}  // namespace

ScanState Database::getScanState() {
    const ScanState stored = readScanState(connection_);
    if (stored == ScanState::none || stored == ScanState::interrupted || scanning_)
        return stored;
    if (areScansHeldBack())  // the scan's process has died
        return ScanState::interrupted;
    if (!isInMemory() && !scanLock_.tryLockFile())
        return stored;
    // Nobody scans: the scan has ended since the first look, or its process has died.
    const bool hasEnded = readScanState(connection_) == ScanState::none;
    scanLock_.unlock();
    return hasEnded ? ScanState::none : ScanState::interrupted;
}

// Of all threads and processes, one at a time gets the claim.
bool Database::claimScan(ScanState kind, DatabaseState state) {
    if (scanning_ || areScansHeldBack() || (!isInMemory() && !scanLock_.tryLockFile()))
        return false;
    if (!storeScanState(connection_, kind)) {
        scanLock_.unlock();
        updateFailed_ = true;
        return false;
    }
    scanning_ = true;
    scanProgress_ = 0.0f;
    state_ = state;
    return true;
}

void Database::releaseScan() {
    scanLock_.unlock();
    scanning_ = false;
    state_ = DatabaseState::ready;
}

void Database::requestRescan() {
    rescanRequested_ = true;
    if (!isInMemory())
        AM_Platform::writeFileSafely(rescanRequestFile(), "");
}

void Database::requestRescanOf(std::string_view edition) const {
    const std::string own = file_.filename();
    const Path other =
        file_.parent_path() /
        fmt::format("{}{}", edition, own.substr(AM_Tags::productOfLibraryFile(file_).size()));
    // Where there is none yet, its first scan finds everything.
    if (std::error_code ignored; !isInMemory() && exists(other, ignored))
        AM_Platform::writeFileSafely(rescanRequestFile(other), "");
}

bool Database::startRescan(ScanOptions options) {
    return state_ == DatabaseState::ready && fileState() != AM_Sqlite::FileState::replaced &&
           startScan(ScanState::rescan, DatabaseState::rescanning, options);
}

bool Database::startScan(ScanState kind, DatabaseState state, ScanOptions options) {
    // The old rows serve until another program's change is over.
    const bool canWait = state == DatabaseState::rescanning;
    if ((canWait && isHeldByAnother()) || !claimScan(kind, state)) {
        // One that is held back is still due. Where one runs, it does the work of both.
        const ScanState scan = getScanState();
        rescanRequested_ |=
            !updateFailed_ && (scan == ScanState::none || scan == ScanState::interrupted);
        return false;
    }
    if (std::error_code ignored; !options.onlyNewFiles) {
        rescanRequested_ = false;
        remove(rescanRequestFile(), ignored);
    }
    publishState();
    const bool hasStarted = attempt([&] {
        scanThread_ = std::jthread([this, options, roots = roots_](std::stop_token stop) {
            runScan(stop, options, roots);
        });
        return true;
    });
    if (!hasStarted)
        releaseScan();
    return hasStarted;
}

bool Database::holdScansBack() {
    if (!areScansHeldBack() &&
        (state_ != DatabaseState::ready || (!isInMemory() && !scanLock_.tryLockFile())))
        return false;
    ++scanHolds_;
    return true;
}

void Database::allowScans() {
    if (--scanHolds_ == 0)
        scanLock_.unlock();
}

void Database::abortScan() {
    if (!scanThread_.joinable())
        return;
    AM_STD::traceText("waiting for preset scan to abort...");
    scanThread_.request_stop();
    scanThread_.join();
}

void Database::postponeScan() {
    if (!scanThread_.joinable())
        return;
    abortScan();
    rescanRequested_ |= getScanState() == ScanState::interrupted;
    publishState();
}

// No exception may leave: it would end the host.
void Database::runScan(const std::stop_token& stop, ScanOptions options, const RootFolders& roots) {
    AM_Platform::nameThread("Tolvane preset scan");
    bool isComplete = false;
    try {
        isComplete = scanPresets(stop, options, roots);
    } catch (const std::exception& error) {
        AM_STD::traceFormat("ERROR: preset scan failed, the database stays as it was - {}",
                            error.what());
    } catch (...) {
        AM_STD::traceText("ERROR: preset scan failed, the database stays as it was.");
    }
    if (isComplete) {
        ++knownChangeCount_;
        scanProgress_ = 1.0f;
    } else {
        updateFailed_ = !stop.stop_requested();
        storeScanState(connection_, ScanState::interrupted);
    }
    releaseScan();
}

bool Database::scanPresets(const std::stop_token& stop, ScanOptions options,
                           const RootFolders& roots) {
    PresetScan scan(connect(), roots, tagDescription_, options, stop);
    if (!scan.walkFolders())
        return false;
    setFolderTree(scan.takeTree());
    if (state_ != DatabaseState::refreshing)
        state_ = DatabaseState::parsing;
    if (!scan.parsePresets(scanProgress_) || !scan.waitIfThrottled())
        return false;
    state_ = DatabaseState::refreshing;
    return scan.insertPresets(!wasUpgraded_);
}

bool Database::beginInstall() {
    if (state_ != DatabaseState::ready)
        return false;
    // Its end stores that no scan is due, so one that is must be remembered here.
    const bool isScanDue = getScanState() == ScanState::interrupted;
    if (!claimScan(ScanState::rescan, DatabaseState::rescanning))
        return false;
    rescanRequested_ |= isScanDue;
    installing_ = true;
    publishState();
    return true;
}

void Database::endInstall(ScanState next) {
    if (!installing_.exchange(false))
        return;
    storeScanState(connection_, next);
    releaseScan();
}

}  // namespace AM_Presets
