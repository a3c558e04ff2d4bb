// Walks the root folders, for the folder tree and for the preset files in it.
#pragma once

#include "presets/basics/FolderNode.h"
#include "presets/basics/RootFolders.h"
#include "presets/database/PresetRecord.h"

#include <set>
#include <stop_token>

namespace AM_Presets {

// What can't be read is traced and left out. What a killed process has left unfinished is cleared
// away. After a stop, the results are incomplete.
class FolderWalk {
public:
    enum class Finds { folders, foldersAndPresets };

    explicit FolderWalk(Finds finds, std::stop_token stop = {})
        : finds_(finds), stop_(std::move(stop)) {}

    // A root that is missing adds nothing.
    void addRoot(const RootFolder& root);

    FolderNode tree;
    std::vector<PresetRecord> records;  // not yet read

private:
    void scanFolder(FolderNode& parent, const std::filesystem::path& folder, const DbPath& dbPath);
    void scanEntry(FolderNode& node, const std::filesystem::directory_entry& entry);

    Finds finds_;
    std::stop_token stop_;
    std::set<std::filesystem::path> resolvedPaths_;  // of the tree's folders, links followed
};

}  // namespace AM_Presets
