// The folders that mirror a directory.
#pragma once

#include "presets/folders/PresetFolder.h"

namespace AM_Presets {
struct FolderNode;
}

class PresetFileFolder : public PresetFolder {
public:
    PresetFileFolder(ModulePresetList& list, std::string name, const Path& directory,
                     bool isDraggable = true);

    const Path& getPath() const { return directory_; }
    bool exists() const;

    // From the disk, or from the database's copy of the tree.
    void rebuildSubFolders();
    void createSubFolders(const AM_Presets::FolderNode& node);

    PresetFileFolder* asFileFolder() override { return this; }
    std::string_view getTypeName() const override { return "File Folder"; }
    bool canBeDisplayRoot() const override { return true; }
    bool hasContent() const override { return true; }

    bool canRename() const override;
    bool rename(std::string_view newName) override;
    bool canCreateSubFolder() const override;
    bool canRemove() const override;
    void remove() override;

    // Where a drop goes: what comes from outside joins the user's presets, not the product's own.
    PresetFileFolder& getDropTarget(AM_DragDrop::Session& session);
    Paths performDrop(AM_DragDrop::Session& session) override;
    std::uint32_t getDragOperations(FolderDragMode mode) const override;
    void addToClipboard(AM_Clipboard::Clipboard& clipboard, FolderDragMode mode) override;
    // The directory as a zip archive.
    bool providePromisedFile(AM_Clipboard::Type type, const Path& target) override;

protected:
    AM_DragDrop::DropDescription describeDrop(AM_DragDrop::Session& session) override;
    virtual std::unique_ptr<PresetFolder> createSubFolder(std::string name,
                                                          const Path& directory) const = 0;

private:
    const Path directory_;
};

// Lists its directory: for module presets and tunings.
class PresetFSFolder : public PresetFileFolder {
public:
    using PresetFileFolder::PresetFileFolder;

    Items getPresets() override;
    std::uint32_t countPresets() override;

private:
    Paths listFiles() const;
    std::unique_ptr<PresetFolder> createSubFolder(std::string name,
                                                  const Path& directory) const override;
};

// Asks the database.
class PresetDBFolder : public PresetFileFolder {
public:
    using PresetFileFolder::PresetFileFolder;

    PresetQuery getQuery() const override;

private:
    std::unique_ptr<PresetFolder> createSubFolder(std::string name,
                                                  const Path& directory) const override;
};
