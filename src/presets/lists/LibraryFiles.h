// Creates, renames, trashes and duplicates presets and folders.
#pragma once

#include "presets/lists/PresetListPart.h"

class LibraryFiles : public PresetListPart {
public:
    explicit LibraryFiles(ModulePresetList& list) : PresetListPart(list) {}

    PresetFileFolder* createFolder(const PresetFileFolder& parent, std::string_view name);
    // These three wait for the database if another program holds it.
    bool renamePreset(PresetListItem::Data preset, std::string_view newName);
    bool renameFolder(const PresetFileFolder& folder, std::string_view newName);
    bool deleteFolder(PresetFileFolder& folder);
    // Files or folders. What the trash refuses keeps its rows and marks; the user is told.
    bool moveToTrash(const Paths& items);
    // Forgets those of the files and folders that a drag has moved away.
    void deleteItems(const Paths& items);
    void duplicatePreset(const Records& presets);

    // The views are not told of these two.
    bool trashItem(const Path& item);
    // For each copied file: from, to.
    void addCopies(const std::vector<std::pair<Path, Path>>& copies);

private:
    bool mayChange() const;
    void changeRows(std::size_t count, const std::function<bool(std::size_t)>& change);
    void forgetItem(const Path& item);
};
