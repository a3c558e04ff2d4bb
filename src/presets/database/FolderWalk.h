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
    // Below a root. Nobody sorts sounds that deep, and who opens an editor waits for the tree.
    static constexpr int deepestLevel = 32;

    explicit FolderWalk(Finds finds, std::stop_token stop = {})
        : finds_(finds), stop_(std::move(stop)) {}

    // A root that is missing adds nothing.
    void addRoot(const RootFolder& root);

    FolderNode tree;
    std::vector<PresetRecord> records;  // not yet read
    bool hasReadAll = true;             // else a missing preset may be there all the same

private:
    struct Place {
        std::filesystem::path path;
        std::filesystem::path resolved;  // links followed
        DbPath dbPath;
        bool isLink = false;
        int level = 0;
    };
    void scanFolder(FolderNode& parent, const Place& place);
    void scanEntry(FolderNode& node, const Place& place,
                   const std::filesystem::directory_entry& entry);

    Finds finds_;
    std::stop_token stop_;
    std::set<std::filesystem::path> resolvedPaths_;  // of the tree's folders, links followed
};

}  // namespace AM_Presets
