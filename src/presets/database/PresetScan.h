// One scan, step by step: walk the folders, read the files, write all rows in one transaction.
#pragma once

#include "presets/database/Database.h"
#include "presets/database/FolderWalk.h"
#include "presets/database/ScanProfile.h"

namespace AM_Presets {

// Lives on the scan's thread. A step answers false once a stop is requested, and throws what the
// connection throws; either way presets, tags and marks are as they were.
class PresetScan {
public:
    PresetScan(AM_Sqlite::Connection connection, const RootFolders& roots,
               const AM_Tags::Description& tags, ScanOptions options, std::stop_token stop);

    // Stores the tree that it finds.
    bool walkFolders();
    FolderNode takeTree() { return std::move(walk_.tree); }
    bool parsePresets(std::atomic<float>& progress);
    bool waitIfThrottled() const;
    // The old lists of marks count only for a library that has never had a complete scan.
    bool insertPresets(bool mayImportOldLists);

private:
    bool goesOn() const { return !stop_.stop_requested(); }
    void dropKnownFiles();
    bool writeRows(PresetID firstID);
    bool isFirstScan() const;
    void importOldLists() const;

    const AM_Sqlite::Connection connection_;
    const RootFolders& roots_;
    const AM_Tags::Description& tags_;
    const ScanOptions options_;
    const std::stop_token stop_;
    FolderWalk walk_;
    ScanProfile profile_;
};

}  // namespace AM_Presets
