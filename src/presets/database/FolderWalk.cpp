// The recursive walk, which follows links but no loops.
#include "presets/database/FolderWalk.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_TraceFormat.h"
#include "presets/basics/Unfinished.h"

#include <algorithm>

namespace AM_Presets {

void FolderWalk::addRoot(const RootFolder& root) {
    if (std::error_code ignored; is_directory(root.path, ignored))
        scanFolder(tree, root.path, root.name);
}

void FolderWalk::scanFolder(FolderNode& parent, const std::filesystem::path& folder,
                            const DbPath& dbPath) {
    try {
        const bool isKnown = !resolvedPaths_.insert(canonical(folder)).second;
        if (isKnown && is_symlink(folder))
            return;
        parent.children.push_back({folder, dbPath});
        FolderNode& node = parent.children.back();
        for (const auto& entry : std::filesystem::directory_iterator(folder)) {
            if (stop_.stop_requested())
                return;
            scanEntry(node, entry);
        }
        std::ranges::sort(node.children, [](const FolderNode& a, const FolderNode& b) {
            return naturalCompare(a.dbPath.last(), b.dbPath.last()) < 0;
        });
    } catch (const std::filesystem::filesystem_error& error) {
        AM_STD::traceFormat("ERROR: during directory scan(w) '{}' - {}", folder, error.what());
    }
}

void FolderWalk::scanEntry(FolderNode& node, const std::filesystem::directory_entry& entry) {
    const std::filesystem::path& item = entry.path();
    std::error_code ignored;
    if (isUnfinished(item)) {
        removeIfAbandoned(item);
    } else if (entry.is_directory(ignored)) {
        const std::string name = item.filename();
        if (name.find(DbPath::separator) == name.npos)
            scanFolder(node, item, node.dbPath.join(name));
        else
            AM_STD::traceFormat("WARNING: skipping folder '{}', its name holds a backslash.", item);
    } else if (finds_ == Finds::foldersAndPresets && isPresetExtension(item.extension().native()) &&
               entry.is_regular_file(ignored)) {
        if (std::optional<PresetRecord> record = scanPresetFile(item, node.dbPath))
            records.push_back(std::move(*record));
    }
}

}  // namespace AM_Presets
