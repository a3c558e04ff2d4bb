// The steps of a scan.
#include "presets/database/PresetScan.h"

#include "AM_STD/AM_TraceFormat.h"
#include "presets/database/KeptMarks.h"
#include "presets/database/PresetReader.h"

#include <condition_variable>

namespace AM_Presets {

// Takes a library from its folders to its rows. walkFolders gathers tree and records in walk_,
// parsePresets fills these records from their files, and insertPresets writes them and brings the
// marks back, so the steps must run in this order. takeTree moves the tree out and belongs after
// walkFolders, which still needs it for the directory cache. The roots and tags are held by
// reference and must outlive the scan.
PresetScan::PresetScan(AM_Sqlite::Connection connection, const RootFolders& roots,
                       const AM_Tags::Description& tags, ScanOptions options, std::stop_token stop)
    : connection_(std::move(connection)),
      roots_(roots),
      tags_(tags),
      options_(options),
      stop_(stop),
      walk_(FolderWalk::Finds::foldersAndPresets, stop),
      profile_(options.verbose) {}

bool PresetScan::walkFolders() {
    profile_.traceLibraryCounts(connection_);
    for (const RootFolder& root : roots_.all()) {
        const double start = profile_.now();
        walk_.addRoot(root);
        profile_.rootWalked(root.path, start);
    }
    // A stopped walk may have found only part of the tree, which must not replace the cache.
    if (!goesOn())
        return false;
    const double start = profile_.now();
    updateDirectoryCache(walk_.tree, connection_);
    profile_.stepDone("update directory cache", start);
    return true;
}

// Compares name, format and folder but not the time, so a known file that has changed keeps its
// old row until a full scan.
void PresetScan::dropKnownFiles() {
    std::erase_if(walk_.records, [&](const PresetRecord& record) {
        return findPresetRow(connection_, record.file.stem().native(), record.format, record.dbPath)
            .has_value();
    });
}

bool PresetScan::parsePresets(std::atomic<float>& progress) {
    if (options_.onlyNewFiles)
        dropKnownFiles();
    PresetReader reader(tags_);
    std::size_t done = 0;
    for (PresetRecord& record : walk_.records) {
        if (!goesOn()) {
            AM_STD::traceText("terminate during scan presets detected.");
            return false;
        }
        const double start = profile_.now();
        if (reader.load(record.file)) {
            const double loaded = profile_.now();
            reader.parse(record);
            profile_.fileRead(record.file, start, loaded);
        } else {
            record.last = 0.0;  // so that nobody takes its empty texts for the file's
        }
        // Of four files the first gives 0.25 and the last 1. With no records the loop doesn't run,
        // so nothing is divided by zero and progress stays untouched.
        progress = static_cast<float>(++done) / static_cast<float>(walk_.records.size());
    }
    reader.traceDroppedTags();
    return goesOn();
}

bool PresetScan::waitIfThrottled() const {
    constexpr double throttledSeconds = 60.0;
    if (options_.throttle) {
        std::mutex mutex;
        std::unique_lock lock(mutex);
        // The minute counts from the start of the scan: after 45 seconds this waits 15 more, and
        // after 70 the negative time ends it at once. The predicate stays false so that a chance
        // wake-up doesn't end the wait, while a stop request does.
        std::condition_variable_any().wait_for(
            lock, stop_, std::chrono::duration<double>(throttledSeconds - profile_.now()),
            [] { return false; });
    }
    return goesOn();
}

bool PresetScan::writeRows(PresetID firstID) {
    const double start = profile_.now();
    PresetWriter writer(connection_);
    PresetID id = firstID;
    for (const PresetRecord& record : walk_.records) {
        if (!goesOn())
            return false;
        writer.insertPreset(id++, record);
    }
    profile_.stepDone("presets and tags inserted", start);
    return true;
}

// Must be asked before insertPresets stores tagCreate. A rebuilt schema has 0 there too, but the
// marks saved from the older tables then lie in favDump and show that the library isn't new.
bool PresetScan::isFirstScan() const {
    return queryInt64(connection_,
                      "SELECT tagCreate = 0 AND NOT EXISTS (SELECT 1 FROM main.favDump) "
                      "FROM main.globals;") != 0;
}

void PresetScan::importOldLists() const {
    constexpr std::int32_t firstFavouriteSet = 1;
    if (roots_.all().empty())
        return;
    const std::filesystem::path& folder = roots_.all().front().path;
    restoreOldFavourites(connection_, folder / "Junk.db.txt", junkMark, options_.verbose);
    restoreOldFavourites(connection_, folder / "Favourites.db.txt", firstFavouriteSet,
                         options_.verbose);
}

bool PresetScan::insertPresets(bool mayImportOldLists) {
    AM_Sqlite::Transaction transaction(connection_);
    if (!options_.onlyNewFiles) {
        // Both read the rows that are deleted next, so they have to come first.
        dumpFavourites(connection_);
        notePlaces(connection_);
        connection_.execute("DELETE FROM main.presets; DELETE FROM main.tagMap;");
    }
    // A full scan has emptied both tables and can number from 0. Returning without a commit also
    // takes back the deletion.
    if (!writeRows(options_.onlyNewFiles ? nextPresetID(connection_) : 0))
        return false;

    const double start = profile_.now();
    if (mayImportOldLists && isFirstScan())
        importOldLists();
    // Comes before restoreFavourites, which looks for presets at the places the dump names.
    if (!options_.onlyNewFiles)
        followMovedPresets(connection_);
    restoreFavourites(connection_, tags_.countMarks());
    restoreDeletedMarks(connection_);
    // After an incomplete walk, a missing preset may merely not have been seen, and its mark would
    // be lost.
    if (walk_.hasReadAll)
        forgetMarksOfDeletedPresets(connection_);
    // Only a full scan has looked up every file's tags in this definition; after a partial one,
    // older rows may still rest on another.
    if (!options_.onlyNewFiles)
        AM_Sqlite::Statement(connection_, "UPDATE main.globals SET tagCreate=?;")
            .run(tags_.creation);
    // rebuildSchema sets this to 1. Cleared in the same transaction as the rows are written, it
    // stays 1 if the scan is abandoned.
    connection_.execute("UPDATE main.globals SET scan=0;");
    incrementChangeCounter(connection_);
    transaction.commit();
    profile_.stepDone("favourites restore and transaction", start);
    profile_.scanCompleted();
    return true;
}

}  // namespace AM_Presets
