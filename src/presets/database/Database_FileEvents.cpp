// Follows what other programs do to preset files, and tells of it once for each batch.
#include "AM_STD/AM_TraceFormat.h"
#include "presets/basics/PresetFileKind.h"
#include "presets/database/Database.h"
#include "presets/tags/TagDatabase.h"

#include <utility>

namespace AM_Presets {

// During a scan nothing is applied; another scan follows it.
bool Database::admitsEvent(std::string_view event, const Path& item, const Path* target) {
    if (!isOwner())
        return false;
    if (state_ == DatabaseState::ready)
        return true;
    if (target)
        AM_STD::traceFormat("-{} of '{}' to '{}' blocked.", event, item, *target);
    else
        AM_STD::traceFormat("-{} of '{}' blocked.", event, item);
    rescanRequested_ = true;
    return false;
}

void Database::fileAppeared(const Path& file) {
    using AM_Clipboard::Type;
    const Type type =
        AM_Parser::determinteTypeFromFile(file, AM_Tags::productOfLibraryFile(file_)).type;
    const bool isPreset = isKindOf(type, Type::nativePatch) || isKindOf(type, Type::preset);
    if (isPreset && !getPresetIDForPath(file) && addPresetFile(file))
        pending_.presets = pending_.folders = true;
}

void Database::onFileCreated(const Path& item, ItemKind kind) {
    if (!admitsEvent("creation", item))
        return;
    if (kind == ItemKind::file)
        fileAppeared(item);
    else
        pending_.tree = pending_.newFolder = true;
}

void Database::onFileRemoved(const Path& item, ItemKind kind) {
    if (!admitsEvent("removal", item))
        return;
    if (kind == ItemKind::folder) {
        if (removeFolder(toDatabasePath(item).value_or(DbPath())))
            pending_.folders = pending_.tree = true;
    } else if (const std::optional<PresetID> preset = getPresetIDForPath(item)) {
        deletePreset(*preset);
        pending_.presets = pending_.folders = true;
    }
}

void Database::onFileModified(const Path& item, ItemKind kind) {
    if (!admitsEvent("modification", item) || kind != ItemKind::file)
        return;
    if (const std::optional<PresetID> preset = getPresetIDForPath(item))
        pending_.presets |= addPresetFile(item, preset).has_value();
}

void Database::onFileRenamed(const Path& from, const Path& to, ItemKind kind) {
    if (admitsEvent("renaming", from, &to))
        itemRelocated(from, to, kind);
}

void Database::onFileMoved(const Path& from, const Path& to, ItemKind kind) {
    if (admitsEvent("moving", from, &to))
        itemRelocated(from, to, kind);
}

// What enters the library counts as created, and what leaves it as removed.
void Database::itemRelocated(const Path& from, const Path& to, ItemKind kind) {
    const std::optional<DbPath> source = toDatabasePath(from);
    const std::optional<DbPath> target = toDatabasePath(to);
    if (kind == ItemKind::folder && source && target) {
        pending_.tree |= moveFolder(*source, *target, true);
        return;
    }
    const auto preset = kind == ItemKind::file ? getPresetIDForPath(from) : std::nullopt;
    if (preset && addPresetFile(to, preset)) {
        pending_.presets = pending_.folders = true;
        return;
    }
    onFileRemoved(from, kind);
    if (target) {
        onFileModified(to, kind);
        onFileCreated(to, kind);
    }
}

void Database::onChangesBegin() {
    if (!isOwner() || rescanRequested_)
        return;
    pending_ = {};
    folderCacheBlocked_ = true;
}

void Database::onFilesChanged(bool inconclusive) {
    folderCacheBlocked_ = false;
    if (!isOwner())
        return;
    if (rescanRequested_) {
        if (!startRescan())
            AM_STD::traceText("NOTE: file system changes blocked by database scan.");
        return;
    }
    const PendingChanges changes = std::exchange(pending_, {});
    if (inconclusive) {
        AM_STD::traceText("NOTE: Encountered inconclusive filesystem event, rescan is required.");
        rescanChangedFolders();
        return;
    }
    if (changes.tree) {
        rescanChangedFolders();
        notify(&Delegate::onFolderTreeChanged, true);
    }
    if (changes.presets)
        notifyPresetsChanged();
    if (changes.folders)
        notifyFoldersChanged();
    if (changes.newFolder)
        startRescan({.onlyNewFiles = true});
}

}  // namespace AM_Presets
