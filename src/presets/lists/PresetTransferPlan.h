// What a paste or a drop will copy or move into a folder, worked out before anything is changed.
#pragma once

#include "presets/folders/PresetFileFolder.h"

#include <stop_token>

struct PresetTransferEntry {
    enum class Kind { file = 0, folder = 1, treeFolder = 2 };
    enum class State { free = 0, taken = 1, inPlace = 2 };  // of the target

    Kind kind = Kind::file;
    std::filesystem::path source;  // empty for a folder of the tree that mirrors no directory
    PresetFolder* treeFolder = nullptr;
    std::filesystem::path target;  // counted up where the name is taken
    State state = State::free;
    bool replaces = false;  // what has the target's name
    bool hasFailed = false;
    bool isDone = false;
};

// Lives within one handler. Keeps the database in step; telling the lists is the caller's task.
class PresetTransferPlan {
public:
    using Path = std::filesystem::path;
    using Paths = std::vector<Path>;
    enum class Choice { replace = 2, keepBoth = 3, skip = 4 };  // for targets that are taken

    PresetTransferPlan(ModulePresetList& list, Path targetFolder)
        : list_(list), targetFolder_(std::move(targetFolder)) {}

    // An item that lies in the target folder already is copied beside itself, and not moved.
    void collectPresetPaths(const Paths& sources);
    void addDatabaseFolder(PresetFolder& folder);
    std::vector<PresetTransferEntry> getConflicts() const;

    // What is replaced goes to the trash, once the new one is sure to take its place. An entry
    // fails when the trash refuses, when its target holds one of the sources, and when a folder
    // would go into its own branch. All that a closing editor leaves undone has failed too.
    void copyPlan(Choice choice);
    void movePlan(Choice choice);

    bool hasFolders() const;
    struct Results {
        Paths done, failed;  // the targets
    };
    // The plan is then empty.
    Results takeResults();

private:
    using Entry = PresetTransferEntry;
    struct TreeMove {
        AM_Presets::DbPath from;
        AM_Presets::DbPath to;
    };

    using Batch = std::vector<Entry*>;

    void add(Entry entry, const Path& name);
    void run(Choice choice, std::string_view name,
             const std::function<bool(const Entry&)>& transfer,
             const std::function<void(const Batch&)>& updateDatabase);
    void chooseReplaced();
    bool holdsASource(const Path& target) const;
    using TransferItem = std::error_code(const Path&, const Path&, const std::stop_token&);
    bool transferItem(const Entry& entry, const Path& target, TransferItem* transfer);
    bool copy(const Entry& entry);
    bool copyTo(const Entry& entry, const Path& target);
    bool copyInPlaceOfOld(const Entry& entry);
    bool trashOld(const Entry& entry);
    bool move(const Entry& entry);
    std::optional<TreeMove> findTreeMove(const Entry& entry) const;
    void moveRows(const Batch& moved);
    bool moveRow(const Entry& entry);
    void followMove(const Entry& entry);

    ModulePresetList& list_;
    const Path targetFolder_;
    std::vector<Entry> entries_;
    std::vector<std::pair<Path, Path>> copies_;  // each copied file: from, to
};
