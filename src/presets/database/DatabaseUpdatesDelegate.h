// How preset lists hear of what happens in the preset database.
#pragma once

#include "presets/basics/BrowserVocabulary.h"
#include "presets/basics/DbPath.h"

#include <cstdint>

namespace AM_Presets {

class Database;

enum class DatabaseState : std::uint32_t {
    constructed = 0,
    initializing = 1,
    rescanning = 2,  // the folders are walked, or a soundset is installed; the old rows are good
    parsing = 3,     // the files are read; the old rows are still good
    waiting = 4,     // for another process, which may be scanning
    refreshing = 5,  // the rows are being written, or can't be trusted until they are
    ready = 6,
};

// Main thread. The database is null where a list without one tells itself. A delegate may add and
// remove delegates while it is being told.
class DatabaseUpdatesDelegate {
public:
    // The flag is false whenever the database tells.
    virtual void onDatabaseStateChanged(Database*, DatabaseState, bool flag) {}
    virtual void onPresetsChanged(Database*) {}
    virtual void onPresetMoved(Database*, std::filesystem::path from, std::filesystem::path to) {}
    virtual void onFolderMoved(Database*, DbPath from, DbPath to) {}
    // What folders hold has changed.
    virtual void onFoldersChanged(Database*) {}
    // Which folders there are has changed.
    virtual void onFolderTreeChanged(Database*, bool rebuildTree) {}
    virtual void onTagsChanged(Database*) {}
    virtual void onMetaValuesChanged(Database*, MetaField) {}
    virtual void onSearchesChanged(Database*) {}
    virtual void onSearchItemChanged(Database*) {}
    virtual void onDatabaseClosing(Database*) {}
    virtual void onContentInstalled(Database*) {}

    virtual ~DatabaseUpdatesDelegate() = default;
};

}  // namespace AM_Presets
