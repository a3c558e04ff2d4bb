// The model behind a preset browser: folder tree, shown presets, selection, the current preset, and
// all that can be done with preset files.
#pragma once

#include "AM_View/core/iPresetList.h"
#include "presets/database/Database.h"
#include "presets/folders/PresetFileFolder.h"
#include "presets/lists/BackgroundCounts.h"
#include "presets/lists/PresetBrowserPreferences.h"
#include "presets/lists/PresetPrompts.h"
#include "presets/lists/PresetRows.h"

class AM_View_Interface;
class PresetSearchItemFolder;
enum class AM_PresetFormat : uint32_t;

// One for the whole sounds of an editor, which alone has a database, one for each module whose
// presets it shows, and one for tunings. GUI thread, but for setPendingName.
//
// The views hear of changes by messages from the root control; `data` is a `const char*`:
//
//   AM_Message_PresetChanged        module name; value 1 after a load
//   AM_Message_PresetListRebound    module name; the shown folder's content has changed
//   AM_Message_PresetListReady      module name; the tree or the display root has changed
//   AM_Message_DatabaseReady, AM_Message_DatabaseRefresh     module name
//   AM_Message_DatabaseBusy         module name; value: the database's state less 2
//   AM_Message_TagInspectorToggled  module name
//   AM_Message_FolderShown, AM_Message_EndSearch             type name
//   AM_Message_SearchesChanged      short type name
//   AM_Message_PresetName           the current preset's name; main list only
//   AM_Message_SelectionChanged, AM_Message_ShowInBrowser    `data` is the list itself
//   AM_Message_ContentInstalled     no data
//
// Pointers to items hold until the next operation or tick; keep paths instead. Operations copy what
// they need of the items that they are given. Those that may ask the user (saving, pasting,
// converting, merging) belong in a handler that can wait; failures are told on the next tick.
class ModulePresetList : public iPresetList,
                         public AM_Presets::DatabaseUpdatesDelegate,
                         public AM_FilesystemObserver::Listener,
                         public AM_TimerClient {
public:
    using Paths = std::vector<Path>;
    using Database = AM_Presets::Database;
    using DbPath = AM_Presets::DbPath;
    using MetaField = AM_Presets::MetaField;
    using PresetID = AM_Presets::PresetID;
    using TagID = AM_Presets::TagID;
    using Records = std::vector<PresetListItem::Data>;

    // With a bare root; AM_PresetManager fills it.
    ModulePresetList(AM_ViewMan& viewMan, const PresetListRequest& request);
    ~ModulePresetList() override;

    // The editor's list of that module name, or null.
    static ModulePresetList* find(AM_ViewMan& viewMan,
                                  std::string_view moduleName = mainPresetListName);

    // ---- What it is ----

    AM_ViewMan& getViewMan() const { return viewMan_; }
    const std::string& getModuleName() const override { return request_.moduleName; }
    const std::string& getTypeName() const { return request_.typeName; }
    // Without a module's number: "Envelope" for "Mod Envelope 2", and "Env" for "ModEnv2".
    const std::string& getFolderName() const { return folderName_; }
    const std::string& getShortTypeName() const { return shortTypeName_; }
    PresetListKind getKind() const override { return request_.kind; }
    bool isMainList() const { return getKind() == PresetListKind::main; }
    // In bytes; names are shorter.
    std::size_t getMaxNameLength() const { return request_.maximumNameLength; }
    ProductNames getProductNames() const;
    AM_Clipboard::ListIdentity getIdentity() const override;
    std::vector<AM_Clipboard::Type> getAcceptedClipboardQuery() const;
    const PresetPrompts& prompts() const { return prompts_; }
    // Expires with the list.
    std::weak_ptr<void> lifetime() const { return watched_.lifetime(); }

    void setTuningParameter(uint32_t parameterId) override { tuningParameter_ = parameterId; }
    // Receives the name of a module preset or a tuning that is loaded or saved.
    void setNameParameter(uint32_t parameterId) { nameParameter_ = parameterId; }

    // ---- Preferences ----

    PresetBrowserPreferences& preferences() { return preferences_; }
    const PresetBrowserPreferences& preferences() const { return preferences_; }
    bool isShowJunk() const override;
    void setShowJunk(bool show) override;
    void setShowEmptyFolders(bool show) override;
    bool isTagInspectorShown() const;
    void toggleTagInspector() override;
    // The depth down to which folders are open at first.
    int getFolderExpansionLevel() const;
    AM_Presets::ScanOptions scanOptions() const;
    // While the tagger is shown, a preset is saved under its own name and in its own folder.
    void setSavesInPlace(bool inPlace) { savesInPlace_ = inPlace; }

    // ---- The database ----

    enum class Access { read = 0, write = 1, any };
    // Null without one, and in a state that doesn't allow the access.
    Database* getDatabase(Access access) const;
    // For work that may outlive the list.
    std::shared_ptr<Database> shareDatabase() const { return database_; }
    void setDatabase(std::shared_ptr<Database> database);
    // Both are true for a list without a database.
    bool canRead() const { return !database_ || database_->canRead(); }
    bool canWrite() const { return !database_ || database_->canWrite(); }
    bool isDatabaseReady() const override { return getDatabase(Access::write) != nullptr; }
    const AM_Tags::Description* getTagDescription() const override;

    void checkSharedDatabase() override;
    void rescanPresets();
    // A file or folder was found missing; the tree's view then calls rescanPresets.
    bool isTreeOutOfDate() const { return treeOutOfDate_; }

    // ---- Notices ----

    // A notice only marks the list, which catches up once on its next tick, however many there
    // were. Whoever has changed the database himself may have that done at once.
    void catchUp();
    // All lists of the database rebuild their trees; this one at once.
    void notifyChanged() override;
    // The same after changes of tags or marks, and of texts.
    void notifyTagsChanged();
    void notifyMetaValuesChanged(MetaField field);
    // Rises with every change that may alter a count.
    std::uint64_t getRevision() const { return revision_; }

    void onDatabaseStateChanged(Database*, AM_Presets::DatabaseState state, bool flag) override;
    void onPresetsChanged(Database*) override { notices_.presets = true; }
    void onFoldersChanged(Database*) override { notices_.folders = true; }
    void onFolderTreeChanged(Database*, bool rebuildTree) override;
    void onTagsChanged(Database*) override { notices_.tags = true; }
    void onMetaValuesChanged(Database*, MetaField) override { notices_.values = true; }
    void onSearchesChanged(Database*) override { notices_.searches = true; }
    void onSearchItemChanged(Database*) override { notices_.searchItem = true; }
    void onDatabaseClosing(Database*) override { setDatabase(nullptr); }
    void onContentInstalled(Database*) override { notices_.content = true; }

    void onFileCreated(const Path&, AM_FilesystemObserver::ItemKind kind) override;
    void onFileRemoved(const Path& item, AM_FilesystemObserver::ItemKind kind) override;
    void onFileModified(const Path& item, AM_FilesystemObserver::ItemKind kind) override;
    void onFileRenamed(const Path&, const Path& to, AM_FilesystemObserver::ItemKind kind) override;
    void onFileMoved(const Path&, const Path& to, AM_FilesystemObserver::ItemKind kind) override;
    void onChangesBegin() override { fileEvents_ = {}; }
    void onFilesChanged(bool inconclusive) override;

    // Also ticks the database.
    bool timerCallback() override;

    // ---- The tree; a pointer is null when there is no such folder ----

    PresetFolder& getRoot() const { return *root_; }
    PresetFolder* findFolder(const DbPath& path) const;
    PresetFileFolder* findFileFolder(const DbPath& path) const;
    PresetFileFolder* findFileFolder(const Path& directory) const;
    // "Local" or "User".
    PresetFileFolder* findDomainFolder(std::string_view name) const;
    // Catches up first, so it finds a search that has just been stored.
    PresetSearchItemFolder* findSearchFolder(const AM_Presets::SearchItem& search);

    void rebuildFolderTree();
    // Opens the folders down to the expansion level and closes the others.
    void finishTreeSetup();

    struct VisibleFolder {
        std::uint32_t indent;
        PresetFolder* folder;
    };
    // The rows of the tree's view. Kept until the tree changes, so ask as often as you like.
    const std::vector<VisibleFolder>& getVisibleFolders(bool withCollapsed = false);
    // For every tick of that view: has the drawn folders counted whose counts are stale. Never
    // waits. True when new counts have come.
    bool updateItemsIncrementally(bool withCollapsed = false);

    // The top of the tree's view; it also limits what tags, searches and values list.
    PresetFolder* getDisplayRootFolder() const { return findFolder(displayRootPath_); }
    const DbPath& getDisplayRootPath() const { return displayRootPath_; }
    void setDisplayRootFolder(PresetFolder& folder);
    void storeDisplayFolderInPatch();

    // ---- The shown presets ----

    // Null also when its directory has gone.
    PresetFolder* getDisplayedFolder() const;
    const DbPath& getDisplayedFolderPath() const { return displayedFolderPath_; }
    void showFolder(PresetFolder& folder, bool notify = true);
    void refreshDisplayedFolder(bool notify) override;

    // A short list is there at once; a long one is made on a thread and comes on a later tick, with
    // its messages again. Until then a refreshed folder has its old rows, and another folder none.
    // So whoever does more with the rows than to draw them goes through one of the last two.
    bool isListing() const { return rows_.isListing(); }
    // At once, or when the rows have come.
    void whenListed(std::function<void()> action);
    void awaitRows();

    const std::vector<PresetListItem>& getDisplayedItems() const { return rows_.items(); }
    // Pointers to the present items stay good for as long as this is kept.
    std::shared_ptr<const void> holdRows() const { return rows_.hold(); }
    struct Row {
        const PresetListItem* item = nullptr;
        std::int64_t index = -1;
    };
    const PresetListItem* findDisplayedItem(const Path& file) const;
    // That file, else the first of its name.
    Row findItemForPath(const Path& file) const;
    Row findCurrentPresetInList() const;

    // The items are displayed ones. Those that notify send AM_Message_SelectionChanged; after many
    // changes send it once.
    std::vector<const PresetListItem*> getSelectedItems() const { return rows_.selection(); }
    Paths getSelection() const;
    std::size_t countSelected() const { return rows_.countSelected(); }
    bool isSelected(const PresetListItem& item) const { return rows_.isSelected(item); }
    void selectItem(const PresetListItem& item, bool notify);
    void deselectItem(const PresetListItem& item, bool notify);
    void selectAll();
    void clearSelection(bool notify);
    void notifySelectionChanged();

    // ---- The current preset ----

    struct CurrentPreset {
        std::string name = "...";
        std::string extension = "host";
        DbPath folder = {};  // empty when it is no preset of the tree
    };
    const CurrentPreset& getCurrentPreset() const { return current_; }
    const std::string& getCurrentName() const override { return current_.name; }
    const std::string& getCurrentExtension() const override { return current_.extension; }
    // Looked up afresh, since every scan gives new IDs.
    std::optional<PresetID> getCurrentID() const;
    // Also takes the browser's position from the instance's state.
    void setCurrentPresetName(std::string_view name, std::string_view extension) override;
    void setPendingName(std::string_view name, std::string_view extension) override;

    // What "Restore" goes back to. The browser sets it when it is shown.
    struct RestorePoint {
        CurrentPreset preset;
        std::string state;
    };
    const std::optional<RestorePoint>& getRestorePoint() const { return restorePoint_; }
    void updateCurrentPresetInfo();
    void dropRestorePoint() { restorePoint_.reset(); }
    void reloadCurrentPreset();

    // ---- Loading; after a failure sound, name and undo history are as they were ----

    // With an undo step; the preset becomes the current one.
    bool loadPreset(const PresetListItem& item);
    bool loadDroppedPreset(const Path& file);
    // Into the engine, and no more.
    bool loadPresetFile(const Path& file);
    // On into the next folder, and round at the end. Presets that can't be loaded are passed over.
    void selectNextPreset() override;
    void selectPreviousPreset() override;
    // A missing file or folder makes the tree out of date.
    bool checkFileExists(const Path& item, bool report);

    // ---- Saving; after a failure the old file and the current name are as they were ----

    struct SaveOptions {
        bool quiet = false;                  // overwrites the current preset without asking
        bool keepSelection = false;          // stays in the shown folder
        PresetFileFolder* folder = nullptr;  // else getSaveFolder()
    };
    // Whatever the list holds; a whole sound quietly.
    bool saveWithName(std::string_view name, bool keepSelection = false,
                      PresetFileFolder* folder = nullptr);
    bool savePatch(std::string_view name, SaveOptions options);
    bool saveModulePreset(std::string_view name);
    // Counted up when such a file exists and "Generational Save" is on.
    std::string proposeSaveName(std::string_view name) const;
    PresetFileFolder* getSaveFolder() const;
    // Of the format that the instance saves in, with its dot.
    std::string getSaveExtension() const;
    // Saves each again in that format. The sound stays.
    void convertPresets(const Records& presets);

    // ---- Files and folders ----

    PresetFileFolder* createFolder(const PresetFileFolder& parent, std::string_view name);
    bool renamePreset(const PresetListItem::Data& preset, std::string_view newName);
    bool renameFolder(const PresetFileFolder& folder, std::string_view newName);
    bool deleteFolder(PresetFileFolder& folder);
    // Files or folders. What the trash refuses keeps its rows and marks; the user is told.
    bool moveToTrash(const Paths& items);
    // Forgets those of the files and folders that a drag has moved away.
    void deleteItems(const Paths& items);
    void duplicatePreset(const Records& presets);

    // ---- Marks, tags and values; they need a database that can be written ----

    // AM_Presets::noMark clears. Directories stand for all below them. Gives how many were marked.
    std::size_t addPathsToFavourite(const Paths& items, std::int32_t mark);
    void markPresets(const Records& presets, std::int32_t mark);
    // Replacing first clears the target, or all sets when there is none.
    void importFavourites(const Path& file, bool replace, std::optional<std::int32_t> fileSet,
                          std::optional<std::int32_t> target);

    // Each does what those before it do, and more.
    enum class TagReach { database = 0, file = 1, everywhere = 2 };
    // Takes away the tag's opposite, or what it replaces in its sub-category.
    bool setCategoryTag(PresetID preset, TagID tag, TagReach reach);
    // These take the native presets that the database knows, rewrite their headers, tell all lists,
    // and give the number of presets. Replacing first clears the tag's whole top-level group.
    std::size_t setCategoryTagForAll(const Paths& files, TagID tag, bool replace = false);
    std::size_t clearTags(const Paths& files, TagID lowest, TagID highest);
    std::size_t setPresetMetaValue(const Paths& files, MetaField field, std::string_view value);

    // For authors and banks. Both ask before they use a value that presets have already.
    bool renameMetaValue(MetaField field, const std::string& oldValue, const std::string& newValue);
    bool assignMetaValue(MetaField field, const Paths& items, const std::string& value,
                         bool isExisting);

    // Makes the file's header say what the database says. If it can't, the user is told, and the
    // database says again what the file says.
    bool writePresetMetaToFile(PresetID preset);
    void consolidatePresets(const std::vector<PresetFolder*>& folders);
    // The instance's own copy of the current preset's texts and tags, which its next save writes.
    void updatePatchMeta();

    // ---- Clipboard ----

    struct PasteInfo {
        std::uint32_t operations = AM_Clipboard::Operation::none;  // unpack, move, copy
        std::size_t count = 0;
        std::size_t inTargetCount = 0;
        std::size_t sameRootCount = 0;  // outside the target, on its volume
        std::size_t packedCount = 0;
        std::size_t targetCount = 0;  // the target itself
    };
    PasteInfo canPasteFromClipboard(PresetFolder& target, AM_Clipboard::Clipboard& clipboard) const;
    // Both give the new files and folders.
    Paths copyFromClipboard(PresetFolder& target, AM_Clipboard::Clipboard& clipboard);
    Paths moveFromClipboard(PresetFolder& target, AM_Clipboard::Clipboard& clipboard);
    void copyToClipboard(const Paths& files, AM_Clipboard::Clipboard& clipboard) const;
    // Tells the user about the first file that the list can't take.
    void reportDropProblems(const Paths& files) const;

private:
    friend class PresetFolder;
    friend class PresetTransferPlan;

    struct Notices {
        std::optional<AM_Presets::DatabaseState> state;
        bool presets = false;
        bool folders = false;
        bool tree = false;
        bool tags = false;
        bool values = false;
        bool searches = false;
        bool searchItem = false;
        bool content = false;
        bool look = false;  // one of the browser's switches

        bool operator==(const Notices&) const = default;
    };
    struct FileEvents {
        bool files = false;
        bool folders = false;
    };
    // What is worked out from the tree, at its first use after a change.
    struct TreeViews {
        std::unordered_map<std::string, PresetFolder*> byPath;
        std::unordered_map<std::string, PresetFileFolder*> byDirectory;
        std::optional<std::vector<VisibleFolder>> rows[2];  // without and with collapsed branches
    };
    enum class Failures { told, quiet };

    AM_View_Interface& viewInterface() const;
    void post(uint32_t message, void* data, uint32_t value = 0);
    void post(uint32_t message, std::string text, uint32_t value = 0);
    std::string getCoreText(std::string_view parameter) const;
    void setCoreText(std::string_view parameter, std::string_view text);

    void applyNotices(const Notices& notices);
    void followTree();
    void postState(AM_Presets::DatabaseState state);
    void followSearches();
    void applyPendingName();

    void forgetTreeViews() { treeViews_ = {}; }
    void retire(std::unique_ptr<PresetFolder> folder);
    const TreeViews& indexTree() const;
    std::vector<PresetFileFolder*> getDomainFolders() const;
    void changeDisplayRoot(PresetFolder& folder);
    void followMovedFolder(const DbPath& from, const DbPath& to);
    void followMovedPreset(const Path& from, const Path& to);

    void listFolder(PresetFolder& folder, bool notify);
    void fetchRows(PresetFolder& folder);
    void notifyRowsChanged();
    void runListedActions();
    void takeListedRows();
    void selectCurrentPreset();
    void selectFiles(const Paths& files);
    void setDisplayRootFolderFromAudioMan(bool keepsRoot);
    void nameCurrentPreset(std::string_view name, std::string_view extension, bool keepsRoot);
    void locateCurrentPreset();
    void locateCurrentPresetByName();
    std::optional<Path> getCurrentFile() const;
    void showAsCurrent(CurrentPreset preset);
    void sendCurrentPresetToAudioMan(const DbPath& folder);
    void notifyCurrentPreset(bool wasLoaded);

    bool loadAsCurrent(const Path& file, Failures failures);
    bool loadFile(const Path& file, Failures failures);
    bool loadTuning(const Path& file);
    bool loadState(const Path& file);
    void step(bool forwards);
    bool loadFirstFrom(std::int64_t index, bool forwards);

    std::optional<Path> makeSaveFileName(std::string_view name, const Path& directory) const;
    // False, after telling so, for a file that the library would never list.
    bool checkListedName(std::string_view title, const Path& file) const;
    bool isStartUpPreset(const Path& file) const;
    bool writePresetFile(const Path& file, const std::string& bytes, bool keepsBackup);
    void showSavedPreset(const DbPath& place);
    bool writePatch(const Path& file, const DbPath& folder, bool keepsBackup);
    std::string makePatchBytes(const std::string& name);
    std::string withoutCoreTexts(std::initializer_list<std::string_view> parameters,
                                 const std::function<std::string()>& make);
    std::string makeNksPreset(const std::string& name);

    bool trashItem(const Path& item);
    void forgetItem(const Path& item);
    void addCopies(const std::vector<std::pair<Path, Path>>& copies);
    void notifyFilesChanged();
    void notifyDirectoriesChanged();

    std::vector<PresetID> findNativePresets(const Paths& files) const;
    bool applyTag(PresetID preset, TagID tag, TagReach reach);
    bool writeHeaders(const std::vector<PresetID>& presets);
    std::size_t editPresets(const std::vector<PresetID>& presets,
                            const std::function<bool(PresetID)>& edit);

    Paths transfer(PresetFolder& target, AM_Clipboard::Clipboard& clipboard, bool moves);

    AM_ViewMan& viewMan_;
    const PresetListRequest request_;
    const std::string folderName_;
    const std::string shortTypeName_;
    const PresetPrompts prompts_;
    const AM_Clipboard::Watched watched_;
    PresetBrowserPreferences preferences_;
    std::optional<uint32_t> tuningParameter_;
    std::optional<uint32_t> nameParameter_;
    bool savesInPlace_ = false;

    std::shared_ptr<Database> database_;
    Notices notices_;
    FileEvents fileEvents_;
    bool isCatchingUp_ = false;
    bool needsReadyUpdate_ = true;
    std::uint64_t revision_ = 0;
    std::uint64_t countedRevision_ = 0;  // at which the running batch began
    BackgroundCounts counts_;

    std::unique_ptr<PresetFolder> root_;
    std::vector<std::unique_ptr<PresetFolder>> retired_;
    mutable TreeViews treeViews_;
    bool isTreeSetUp_ = false;
    bool treeOutOfDate_ = false;
    DbPath displayRootPath_ = DbPath::root();
    DbPath displayedFolderPath_ = DbPath::root();
    bool isPositionPending_ = true;  // that of the instance's state waits for the database
    bool isInListFolder_ = false;
    PresetRows rows_;
    std::vector<std::function<void()>> listedActions_;

    CurrentPreset current_;
    std::optional<RestorePoint> restorePoint_;
    bool hasBeenNamed_ = false;
    bool isCurrentLocated_ = true;  // false: a scan may yet find it

    std::mutex pendingNameMutex_;
    std::optional<CurrentPreset> pendingName_;
};
