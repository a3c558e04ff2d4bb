// What a preset list hears of changes, from database, preferences and files, and tells of its own.
#pragma once

#include "presets/lists/PresetListPart.h"

// A notice only marks the list, which catches up once on its next tick, however many there were.
class PresetNotices : public PresetListPart,
                      public AM_Presets::DatabaseUpdatesDelegate,
                      public AM_FilesystemObserver::Listener {
public:
    using PresetListPart::Path;

    explicit PresetNotices(ModulePresetList& list) : PresetListPart(list) {}

    // Whoever has changed the database himself may have that done at once.
    void catchUp();
    // All lists of the database rebuild their trees; this one at once.
    void notifyChanged();
    // The same after changes of tags or marks, of texts, of files, and of folders.
    void notifyTagsChanged();
    void notifyMetaValuesChanged(MetaField field);
    void notifyFilesChanged();
    void notifyDirectoriesChanged();
    // Whoever plays the preset follows it.
    void notifyPresetMoved(const Path& from, const Path& to);
    void notifyFolderMoved(const DbPath& from, const DbPath& to);
    void notifyTagInspectorToggled();
    // Rises with every change that may alter a count.
    std::uint64_t getRevision() const { return revision_; }

    void onPreferenceChanged(const PreferenceDescriptor& changed);
    void onDatabaseStateChanged(Database*, AM_Presets::DatabaseState state, bool flag) override;
    void onPresetsChanged(Database*) override { notices_.presets = true; }
    void onPresetMoved(Database*, Path from, Path to) override;
    void onFolderMoved(Database*, DbPath from, DbPath to) override;
    void onFoldersChanged(Database*) override { notices_.folders = true; }
    void onFolderTreeChanged(Database*, bool rebuildTree) override;
    void onTagsChanged(Database*) override { notices_.tags = true; }
    void onMetaValuesChanged(Database*, MetaField) override { notices_.values = true; }
    void onSearchesChanged(Database*) override { notices_.searches = true; }
    void onSearchItemChanged(Database*) override { notices_.searchItem = true; }
    void onDatabaseClosing(Database*) override;
    void onContentInstalled(Database*) override { notices_.content = true; }

    void onFileCreated(const Path&, AM_FilesystemObserver::ItemKind kind) override;
    void onFileRemoved(const Path& item, AM_FilesystemObserver::ItemKind kind) override;
    void onFileModified(const Path& item, AM_FilesystemObserver::ItemKind kind) override;
    void onFileRenamed(const Path&, const Path& to, AM_FilesystemObserver::ItemKind kind) override;
    void onFileMoved(const Path&, const Path& to, AM_FilesystemObserver::ItemKind kind) override;
    void onChangesBegin() override { fileEvents_ = {}; }
    void onFilesChanged(bool inconclusive) override;

private:
    struct Notices {
        std::optional<AM_Presets::DatabaseState> state;
        bool presets = false, folders = false, tree = false, tags = false, values = false;
        bool searches = false, searchItem = false, content = false;
        bool look = false;  // one of the browser's switches
        std::vector<std::pair<Path, Path>> moves;
        std::vector<std::pair<DbPath, DbPath>> folderMoves;

        bool operator==(const Notices&) const = default;
    };
    struct FileEvents {
        bool files = false, folders = false;
    };

    void applyNotices(const Notices& notices);
    void postState(AM_Presets::DatabaseState state);

    Notices notices_;
    FileEvents fileEvents_;
    bool isCatchingUp_ = false;
    bool needsReadyUpdate_ = true;
    std::uint64_t revision_ = 0;
};
