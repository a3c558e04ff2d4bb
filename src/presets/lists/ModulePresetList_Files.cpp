// Creates, renames, trashes and duplicates presets and folders: the disk first, then the database.
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_TraceFormat.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetFiles.h"

namespace {

// The marks are known by the name, so what the database can't follow gets its old name back.
std::error_code renameWithRows(const std::filesystem::path& from, const std::filesystem::path& to,
                               const std::function<bool()>& renameRows) {
    const std::error_code error = PresetFiles::moveItem(from, to);
    if (error || renameRows() || PresetFiles::moveItem(to, from))
        return error;
    return std::make_error_code(std::errc::io_error);
}

}  // namespace

PresetFileFolder* ModulePresetList::createFolder(const PresetFileFolder& parent,
                                                 std::string_view name) {
    constexpr std::string_view title = "Creating folder failed!";
    if (!prompts_.checkName(title, name))
        return nullptr;
    const Path directory = parent.getPath() / name;
    if (PresetFiles::isPresent(directory)) {
        prompts_.tellError(
            title, prompts_.text("Folder '{filename}' already exists.", {{"filename", name}}));
        return nullptr;
    }
    if (std::error_code error; !create_directory(directory, error)) {
        AM_STD::traceFormat("Error: Could not create folder: {}", error);
        prompts_.tellError(title, prompts_.text("Could not access directory '{filename}'.",
                                                {{"filename", parent.getNameRef()}}));
        return nullptr;
    }
    notifyDirectoriesChanged();
    PresetFileFolder* folder = findFileFolder(directory);
    if (folder)
        showFolder(*folder);
    return folder;
}

bool ModulePresetList::renamePreset(const PresetListItem::Data& preset, std::string_view newName) {
    constexpr std::string_view title = "Renaming preset failed!";
    const auto refuse = [&](std::string_view key, PresetPrompts::Placeholders placeholders) {
        prompts_.tellError(title, prompts_.text(key, placeholders));
        return false;
    };
    const std::string name(AM_STD::trim(newName));
    const Path from = preset.getPath();
    const Path to = Path(preset.directory) / (name + preset.extension);
    if (!canWrite() || !prompts_.checkName(title, newName) || !checkListedName(title, to))
        return false;
    if (name.size() >= getMaxNameLength())
        return refuse(
            "The name '{filename}' is too long. A maximum of {maxchars} characters are allowed.",
            {{"filename", newName}, {"maxchars", std::to_string(getMaxNameLength() - 1)}});
    if (!checkFileExists(from, true) || to == from)
        return false;
    if (PresetFiles::isTakenByAnother(to, from))
        return refuse(
            "Can not rename preset from '{oldFilename}' to '{newFilename}'. Preset already exists.",
            {{"oldFilename", preset.name}, {"newFilename", name}});

    const auto id = database_ ? database_->getPresetIDForPath(from) : std::nullopt;
    const auto renameRow = [&] { return !id || database_->renamePreset(*id, name); };
    if (const std::error_code error = renameWithRows(from, to, renameRow))
        return refuse(
            "Can not rename preset from '{oldFilename}' to '{newFilename}'. OS Error: "
            "'{osErrorMessage}'.",
            {{"oldFilename", preset.name},
             {"newFilename", name},
             {"osErrorMessage", error.message()}});

    const PresetListItem* oldItem = findDisplayedItem(from);
    const bool wasSelected = oldItem && isSelected(*oldItem);
    followMovedPreset(from, to);
    notifyFilesChanged();
    if (wasSelected)
        whenListed([this, to] { selectFiles({to}); });
    return true;
}

bool ModulePresetList::renameFolder(const PresetFileFolder& folder, std::string_view newName) {
    constexpr std::string_view title = "Renaming folder failed!";
    const std::string name(AM_STD::trim(newName));
    const Path to = folder.getPath().parent_path() / name;
    if (!canWrite() || !prompts_.checkName(title, newName) ||
        !checkFileExists(folder.getPath(), true) || to == folder.getPath())
        return false;
    if (PresetFiles::isTakenByAnother(to, folder.getPath())) {
        prompts_.tellError(title, prompts_.text("Can not rename folder from '{oldFolderName}' to "
                                                "'{newFolderName}'. Folder already exists.",
                                                {{"oldFolderName", folder.getNameRef()},
                                                 {"newFolderName", newName}}));
        return false;
    }
    const DbPath newPath = folder.getDBPath().parent().join(name);
    const auto renameRows = [&] {
        return !database_ || database_->moveFolder(folder.getDBPath(), newPath, false);
    };
    if (const std::error_code error = renameWithRows(folder.getPath(), to, renameRows)) {
        prompts_.tellFileError(title, error);
        return false;
    }
    followMovedFolder(folder.getDBPath(), newPath);
    notifyDirectoriesChanged();
    return true;
}

bool ModulePresetList::deleteFolder(PresetFileFolder& folder) {
    if (folder.getDepth() <= 1 || !canWrite() || !checkFileExists(folder.getPath(), true))
        return false;
    if (!trashItem(folder.getPath())) {
        prompts_.tellFileError("Deleting folder failed!");
        return false;
    }
    notifyChanged();
    return true;
}

bool ModulePresetList::moveToTrash(const Paths& items) {
    if (!canWrite())
        return false;
    Paths refused;
    for (const Path& item : items)
        if (PresetFiles::isPresent(item) && !AM_FilesystemSupport::moveToTrash(item))
            refused.push_back(item);
    deleteItems(items);
    if (!refused.empty())
        prompts_.tellFileError("Deleting preset failed!");
    return refused.empty();
}

bool ModulePresetList::trashItem(const Path& item) {
    if (!AM_FilesystemSupport::moveToTrash(item))
        return false;
    forgetItem(item);
    return true;
}

void ModulePresetList::deleteItems(const Paths& items) {
    const auto forgetMissing = [&] {
        for (const Path& item : items)
            if (!PresetFiles::isPresent(item))
                forgetItem(item);
        return true;
    };
    if (Database* database = getDatabase(Access::write))
        database->changeTogether(forgetMissing);
    else if (!database_)
        forgetMissing();
    notifyChanged();
}

// In place of a shown folder, the one in the row above it is shown.
void ModulePresetList::forgetItem(const Path& item) {
    if (const PresetFileFolder* folder = findFileFolder(item)) {
        if (const PresetFolder* above = folder->previous(false);
            above && displayedFolderPath_.isWithin(folder->getDBPath()))
            displayedFolderPath_ = above->getDBPath();
        if (database_)
            database_->removeFolder(folder->getDBPath());
    } else if (const auto id = database_ ? database_->getPresetIDForPath(item) : std::nullopt) {
        database_->deletePreset(*id);
    }
}

void ModulePresetList::duplicatePreset(const Records& presets) {
    if (!canWrite())
        return;
    const PresetFileFolder* user =
        preferences_.get(AM_Presets::Preferences::alwaysSaveIntoUserFolder)
            ? findDomainFolder(AM_Presets::userRootName)
            : nullptr;
    std::vector<std::pair<Path, Path>> copies;
    std::error_code failure;
    for (const PresetListItem::Data& preset : presets) {
        const Path source = preset.getPath();
        Path target = PresetFiles::makeFreePath(source, getMaxNameLength(), false);
        if (user && !preset.folderDBPath.isWithin(user->getDBPath()))
            target = user->getPath() / target.filename();
        if (PresetFiles::isPresent(target))
            target = PresetFiles::makeFreePath(target, getMaxNameLength(), false);
        if (!checkFileExists(source, true))
            continue;
        if (const std::error_code error = PresetFiles::copyItem(source, target))
            failure = error;
        else
            copies.emplace_back(source, target);
    }
    if (failure)
        prompts_.tellFileError("Duplicating preset failed!", failure);
    if (copies.empty())
        return;
    addCopies(copies);
    notifyFilesChanged();
    Paths files;
    for (const auto& [source, copy] : copies)
        files.push_back(copy);
    // Not put off, or it would replace a sound that the host or the user has set since.
    loadAsCurrent(files.front(), Failures::quiet);
    whenListed([this, files] { selectFiles(files); });
}

// A copy has the mark of its source.
void ModulePresetList::addCopies(const std::vector<std::pair<Path, Path>>& copies) {
    if (database_)
        database_->changeTogether([&] {
            for (const auto& [source, copy] : copies) {
                const auto original = database_->getPresetIDForPath(source);
                const auto mark = original ? database_->getTagsInRange(*original) : std::nullopt;
                const auto added = database_->addPresetInFolder(
                    copy.parent_path(), copy.stem().native(), copy.extension().native());
                if (added && original)
                    database_->dropWaitingMark(*added);
                if (added && mark)
                    database_->setTagInGroup(*added, *mark);
            }
            return true;
        });
}
