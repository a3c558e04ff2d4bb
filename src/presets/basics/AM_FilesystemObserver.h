// How those who mirror folders hear of what other programs do in them.
#pragma once

#include <filesystem>

namespace AM_FilesystemObserver {

enum class ItemKind { file = 0, folder = 1 };

// Events come on the main thread, in batches from onChangesBegin to onFilesChanged.
class Listener {
public:
    using Path = std::filesystem::path;

    virtual ~Listener() = default;

    virtual void onFileCreated(const Path& item, ItemKind kind) = 0;
    virtual void onFileRemoved(const Path& item, ItemKind kind) = 0;
    virtual void onFileModified(const Path& item, ItemKind kind) = 0;
    virtual void onFileRenamed(const Path& from, const Path& to, ItemKind kind) = 0;
    virtual void onFileMoved(const Path& from, const Path& to, ItemKind kind) = 0;
    virtual void onChangesBegin() = 0;
    // Inconclusive: more has happened than the batch has told.
    virtual void onFilesChanged(bool inconclusive) = 0;
};

}  // namespace AM_FilesystemObserver
