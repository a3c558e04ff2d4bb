// The recursive walk, which follows links but no loops.
#include "presets/database/FolderWalk.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_TraceFormat.h"
#include "presets/basics/Unfinished.h"

#include <algorithm>

namespace AM_Presets {

void FolderWalk::addRoot(const RootFolder& root) {
    if (std::error_code ignored; is_directory(root.path, ignored))
        scanFolder(tree, {root.path, canonical(root.path, ignored), root.name,
                          is_symlink(root.path, ignored)});
}

void FolderWalk::scanFolder(FolderNode& parent, const Place& place) {
    if (place.level > deepestLevel)
        return AM_STD::traceFormat("WARNING: skipping folder '{}', it lies too deep.", place.path);
    try {
        const bool isKnown = !resolvedPaths_.insert(place.resolved).second;
        if (isKnown && place.isLink)
            return;
        parent.children.push_back({place.path, place.dbPath});
        FolderNode& node = parent.children.back();
        for (const auto& entry : std::filesystem::directory_iterator(place.path)) {
            if (stop_.stop_requested())
                return;
            scanEntry(node, place, entry);
        }
        std::ranges::sort(node.children, [](const FolderNode& a, const FolderNode& b) {
            return naturalCompare(a.dbPath.last(), b.dbPath.last()) < 0;
        });
    } catch (const std::filesystem::filesystem_error& error) {
        hasReadAll = false;
        AM_STD::traceFormat("ERROR: during directory scan(w) '{}' - {}", place.path, error.what());
    }
}

void FolderWalk::scanEntry(FolderNode& node, const Place& place,
                           const std::filesystem::directory_entry& entry) {
    const std::filesystem::path& item = entry.path();
    std::error_code ignored;
    if (isUnfinished(item)) {
        removeIfAbandoned(item);
    } else if (entry.is_directory(ignored)) {
        const std::string name = item.filename();
        const bool isLink = entry.is_symlink(ignored);
        if (name.find(DbPath::separator) == name.npos)
            scanFolder(node, {item, isLink ? canonical(item, ignored) : place.resolved / name,
                              node.dbPath.join(name), isLink, place.level + 1});
        else
            AM_STD::traceFormat("WARNING: skipping folder '{}', its name holds a backslash.", item);
    } else if (finds_ == Finds::foldersAndPresets && isPresetExtension(item.extension().native()) &&
               entry.is_regular_file(ignored)) {
        if (std::optional<PresetRecord> record = scanPresetFile(item, node.dbPath))
            records.push_back(std::move(*record));
    }
}

}  // namespace AM_Presets
