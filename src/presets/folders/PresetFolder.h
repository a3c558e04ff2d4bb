// A node of a preset list's tree: what every kind of folder can be asked.
#pragma once

#include "AM_View/transfer/AM_DragDrop.h"
#include "presets/basics/PresetListItem.h"
#include "presets/folders/PresetQuery.h"

#include <memory>

class AM_Graphic;
class AM_ViewMan;
class ModulePresetList;
class PresetFileFolder;
struct PreferenceDescriptor;
namespace AM_Menu {
class Menu;
}

// What a dragged folder offers.
enum class FolderDragMode {
    plain = 0,
    shifted = 1,  // favourites offer a favourites file
    packed = 2,   // with Shift and the command modifier: a zip archive
};

// GUI thread. A folder stays the same object for as long as its name stays under its parent. One
// that has left the tree is deleted on a later tick on which no handler waits for the user: a
// handler may hold a pointer to its end, while a control keeps the tree path and looks it up.
class PresetFolder {
public:
    using Path = std::filesystem::path;
    using Paths = std::vector<Path>;
    using DbPath = AM_Presets::DbPath;
    using Items = std::vector<PresetListItem>;

    // For a folder with a preference, that says whether it is hidden.
    struct Look {
        std::string iconName = {};
        bool isDraggable = true;
        const PreferenceDescriptor* hiddenBy = nullptr;
    };

    PresetFolder(ModulePresetList& list, std::string name, Look look);
    virtual ~PresetFolder();
    PresetFolder(const PresetFolder&) = delete;
    PresetFolder& operator=(const PresetFolder&) = delete;

    ModulePresetList& getPresetList() const { return list_; }

    // Names and look

    // Of a new name, in bytes and with its end: the longest that a disk takes.
    static constexpr std::size_t longestNameSize = 256;
    // The last element of the tree path.
    const std::string& getNameRef() const { return name_; }
    // What people call it.
    virtual std::string getLabel() const { return name_; }
    // As its row shows it: the label, perhaps with a count.
    virtual std::string getName() const { return getLabel(); }
    // The label, made safe for a file's name.
    std::string getFileName() const;
    // The kind of folder, such as "File Folder" or "Author".
    virtual std::string_view getTypeName() const { return {}; }
    // Null when it isn't wanted, or the skin lacks it.
    virtual AM_Graphic* getIcon(bool isWanted) const;
    virtual std::optional<AM_Presets::TagID> getTagID() const { return std::nullopt; }

    // The tree

    const DbPath& getDBPath() const { return dbPath_; }
    std::uint32_t getDepth() const { return depth_; }
    bool isRoot() const { return parent_ == nullptr; }
    PresetFolder* getParent() const { return parent_; }
    // Itself, when it lies no deeper.
    PresetFolder& getAncestorAtDepth(std::uint32_t depth);
    // Itself included.
    bool isWithin(const PresetFolder& ancestor) const;
    // Null for the other kinds.
    virtual PresetFileFolder* asFileFolder() { return nullptr; }
    virtual bool canBeDisplayRoot() const { return isRoot(); }

    const std::vector<std::unique_ptr<PresetFolder>>& getSubFolders() const { return children_; }
    virtual std::vector<PresetFolder*> getVisibleChildren() const;
    PresetFolder* firstSubFolder() const;
    PresetFolder* lastSubFolder() const;
    // All below it, or those in open branches.
    std::uint32_t countSubFolders(bool all) const;
    template <typename Folder, typename... Arguments>
    Folder& addSubFolder(Arguments&&... arguments) {
        return static_cast<Folder&>(
            attach(std::make_unique<Folder>(list_, std::forward<Arguments>(arguments)...)));
    }

    // In the order of the rows; null at the ends.
    PresetFolder* next(bool throughCollapsed) const;
    PresetFolder* previous(bool throughCollapsed) const;

    // These search what lies below the folder, the direct sub-folders first. Null for none.
    PresetFolder* findSubFolder(const std::function<bool(PresetFolder&)>& predicate) const;
    PresetFolder* findSubFolderByName(std::string_view name, bool fileFoldersOnly) const;
    // Itself and all below it, level by level. The function may rebuild a folder's sub-folders.
    void forEachFolder(const std::function<void(PresetFolder&)>& function);
    void dumpTree() const;

    bool isExpanded() const { return isExpanded_; }
    void setExpanded(bool expanded);
    bool isHidden() const;
    void setHidden(bool hidden);
    // Neither within a collapsed folder nor within a hidden one, itself included.
    bool isVisible() const;
    // The view marks the folders on its screen; only those are counted.
    bool isDrawn() const { return isDrawn_; }
    void setDrawn(bool drawn) { isDrawn_ = drawn; }

    // Presets; none while the database can't be read

    virtual PresetQuery getQuery() const { return {}; }
    // Each once, in natural order.
    virtual Items getPresets();
    Paths getPresetPaths();
    virtual std::uint32_t countPresets();
    bool hasPresets() { return countPresets() > 0; }
    // Itself or a folder below it, by the last count.
    virtual bool hasContent() const;

    // The list calls these when the library, or its searches, have changed.
    virtual void onDatabaseUpdated() {}
    virtual void onSearchesChanged() {}

    // Actions

    virtual bool canRename() const { return false; }
    // Tells the user why not.
    virtual bool rename(std::string_view newName) { return false; }
    virtual bool canCreateSubFolder() const { return false; }
    virtual bool canRemove() const { return false; }
    // Translated.
    virtual std::string getRemoveText() const;
    virtual void remove() {}
    // Disabled unless the folder can be removed.
    void addRemoveEntry(AM_Menu::Menu& menu);
    // Without a menu it only answers whether the folder has entries of its own.
    virtual bool addFolderMenuItems(AM_Menu::Menu* menu) { return false; }
    // What can be taken from presets that it lists; translated, and empty for nothing.
    virtual std::string getRemoveMarkText() const { return {}; }
    virtual void removeMarkFromPresets(const Paths& presets) {}

    // As the target of a drag

    // Also makes its answer the session's chosen operation.
    AM_DragDrop::DropDescription getDropDescription(AM_DragDrop::Session& session);
    // Gives the presets that it has changed or made.
    virtual Paths performDrop(AM_DragDrop::Session& session) { return {}; }

    // As the source of a drag or a copy

    virtual bool isDraggable(FolderDragMode mode) const { return look_.isDraggable; }
    // A set of AM_Clipboard::Operation bits.
    virtual std::uint32_t getDragOperations(FolderDragMode mode) const;
    // What it promises, the list fulfils for as long as the list and the folder are there.
    virtual void addToClipboard(AM_Clipboard::Clipboard& clipboard, FolderDragMode mode);
    // Writes the promised file or folder into the directory, asking when its name is taken.
    std::optional<Path> fulfilPromise(const AM_Clipboard::Item& item, AM_Clipboard::Type type,
                                      const Path& directory);
    // The same at a path that is free. After a failure a part of it may be there.
    virtual bool providePromisedFile(AM_Clipboard::Type type, const Path& target);
    // Its presets into a new directory, those of its sub-folders below it. Appends each file's
    // source and copy.
    bool copyBranchTo(const Path& target, std::vector<std::pair<Path, Path>>& copies);

protected:
    virtual AM_DragDrop::DropDescription describeDrop(AM_DragDrop::Session& session) { return {}; }
    AM_Clipboard::Item& addPromise(AM_Clipboard::Clipboard& clipboard, AM_Clipboard::Type type,
                                   std::string_view extension);

    // Keeps the sub-folders that bear one of the names, and has the others made by their position.
    void setSubFolders(const std::vector<std::string>& names,
                       const std::function<std::unique_ptr<PresetFolder>(std::size_t)>& make);

    ModulePresetList& list_;

private:
    PresetFolder& attach(std::unique_ptr<PresetFolder> child);
    PresetFolder* subFolderAt(std::size_t position) const;

    const std::string name_;
    const Look look_;
    PresetFolder* parent_ = nullptr;
    std::size_t position_ = 0;  // among its parent's sub-folders
    std::uint32_t depth_ = 0;
    DbPath dbPath_ = DbPath::root();
    std::vector<std::unique_ptr<PresetFolder>> children_;
    bool isExpanded_ = false;
    bool isHidden_ = false;
    bool isDrawn_ = false;
};

// Groups other folders and lists nothing itself; the root is one too.
using PresetVirtualFolder = PresetFolder;

// The graphic of that name, with or without ".svg"; null when the skin has none.
AM_Graphic* loadFolderIcon(AM_ViewMan& viewMan, const std::string& iconName);
