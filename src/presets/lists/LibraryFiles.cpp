// Creates, renames, trashes and duplicates presets and folders: the disk first, then the database.
#include "presets/lists/LibraryFiles.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_TraceFormat.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/LongWork.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetLoading.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetSaving.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

#include <ranges>

namespace {

// The marks are known by the name, so what the database can't follow gets its old name back.
std::error_code renameWithRows(const std::filesystem::path& from, const std::filesystem::path& to,
                               const std::function<bool()>& renameRows) {
    const std::error_code error = PresetFiles::moveItem(from, to);
    if (error || renameRows() || PresetFiles::moveItem(to, from))
        return error;
    std::error_code ignored;
    const bool isFull = std::filesystem::space(from.parent_path(), ignored).available == 0;
    return std::make_error_code(isFull ? std::errc::no_space_on_device : std::errc::io_error);
}

}  // namespace

PresetFileFolder* LibraryFiles::createFolder(const PresetFileFolder& parent,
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
    list_.notices().notifyDirectoriesChanged();
    PresetFileFolder* folder = list_.tree().findFileFolder(directory);
    if (folder)
        list_.shown().showFolder(*folder);
    return folder;
}

// A change of files that the database can't follow is not made.
bool LibraryFiles::mayChange() const {
    return !database() || list_.library().awaitWritingOrTell();
}

bool LibraryFiles::renamePreset(PresetListItem::Data preset, std::string_view newName) {
    constexpr std::string_view title = "Renaming preset failed!";
    const auto refuse = [&](std::string_view key, PresetPrompts::Placeholders placeholders) {
        prompts_.tellError(title, prompts_.text(key, placeholders));
        return false;
    };
    const std::string name(AM_STD::trim(newName));
    const Path from = preset.getPath();
    const Path to = Path(preset.directory) / (name + preset.extension);
    if (!prompts_.checkName(title, newName) || !list_.saving().checkListedName(title, to))
        return false;
    if (name.size() >= list_.getMaxNameLength()) {
        // The limit is in bytes, of which many alphabets need several a letter.
        const auto fitting = AM_STD::cutAtCharacter(name, list_.getMaxNameLength() - 1);
        return refuse(
            "The name '{filename}' is too long. A maximum of {maxchars} characters are allowed.",
            {{"filename", newName},
             {"maxchars", std::to_string(AM_STD::utf8ToWideText(fitting).size())}});
    }
    const LibraryDatabase::MovesInWork moves(list_.library());
    if (!moves)
        prompts_.tellUnchangedDatabase();
    if (!moves || !list_.library().checkFileExists(from, true) || to == from)
        return false;
    if (PresetFiles::isTakenByAnother(to, from))
        return refuse(
            "Can not rename preset from '{oldFilename}' to '{newFilename}'. Preset already exists.",
            {{"oldFilename", preset.name}, {"newFilename", name}});

    const auto id = database() ? database()->getPresetIDForPath(from) : std::nullopt;
    const auto renameRow = [&] { return !id || database()->renamePreset(*id, name); };
    if (const std::error_code error = renameWithRows(from, to, renameRow))
        return refuse(
            "Can not rename preset from '{oldFilename}' to '{newFilename}'. OS Error: "
            "'{osErrorMessage}'.",
            {{"oldFilename", preset.name},
             {"newFilename", name},
             {"osErrorMessage", error.message()}});

    const PresetListItem* oldItem = list_.shown().findDisplayedItem(from);
    const bool wasSelected = oldItem && list_.shown().isSelected(*oldItem);
    list_.notices().notifyPresetMoved(from, to);
    list_.notices().notifyFilesChanged();
    if (wasSelected)
        list_.shown().whenListed([this, to] { list_.shown().selectFiles({to}); });
    return true;
}

bool LibraryFiles::renameFolder(const PresetFileFolder& folder, std::string_view newName) {
    constexpr std::string_view title = "Renaming folder failed!";
    const std::string name(AM_STD::trim(newName));
    const Path from = folder.getPath(), to = from.parent_path() / name;
    if (!prompts_.checkName(title, newName))
        return false;
    const LibraryDatabase::MovesInWork moves(list_.library());
    if (!moves)
        prompts_.tellUnchangedDatabase();
    if (!moves || !list_.library().checkFileExists(from, true) || to == from)
        return false;
    if (PresetFiles::isTakenByAnother(to, from)) {
        prompts_.tellError(title, prompts_.text("Can not rename folder from '{oldFolderName}' to "
                                                "'{newFolderName}'. Folder already exists.",
                                                {{"oldFolderName", folder.getNameRef()},
                                                 {"newFolderName", newName}}));
        return false;
    }
    const DbPath newPath = folder.getDBPath().parent().join(name);
    const auto renameRows = [&] {
        return !database() || database()->moveFolder(folder.getDBPath(), newPath, false);
    };
    if (const std::error_code error = renameWithRows(from, to, renameRows)) {
        prompts_.tellFileError(title, error);
        return false;
    }
    list_.notices().notifyFolderMoved(folder.getDBPath(), newPath);
    list_.notices().notifyDirectoriesChanged();
    return true;
}

bool LibraryFiles::deleteFolder(PresetFileFolder& folder) {
    if (folder.getDepth() <= 1 || !mayChange() ||
        !list_.library().checkFileExists(folder.getPath(), true))
        return false;
    if (!trashItem(folder.getPath())) {
        prompts_.tellFileError("Deleting folder failed!");
        return false;
    }
    list_.notices().notifyChanged();
    return true;
}

bool LibraryFiles::moveToTrash(const Paths& items) {
    if (!mayChange())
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

bool LibraryFiles::trashItem(const Path& item) {
    if (!AM_FilesystemSupport::moveToTrash(item))
        return false;
    forgetItem(item);
    return true;
}

void LibraryFiles::deleteItems(const Paths& items) {
    const auto forgetIfMissing = [&](std::size_t index) {
        if (!PresetFiles::isPresent(items[index]))
            forgetItem(items[index]);
        return true;
    };
    if (database())
        changeRows(items.size(), forgetIfMissing);
    else
        std::ranges::for_each(std::views::iota(std::size_t{0}, items.size()), forgetIfMissing);
    list_.notices().notifyChanged();
}

// For files that have changed already. What can't be stored now, the next scan finds.
void LibraryFiles::changeRows(std::size_t count, const std::function<bool(std::size_t)>& change) {
    if (LongWork(list_, "Updating preset database", count).changeDatabase(change) < count)
        database()->requestRescan();
}

// In place of a shown folder, the one in the row above it is shown.
void LibraryFiles::forgetItem(const Path& item) {
    if (const PresetFileFolder* folder = list_.tree().findFileFolder(item)) {
        if (const PresetFolder* above = folder->previous(false);
            above && list_.shown().getDisplayedFolderPath().isWithin(folder->getDBPath()))
            list_.shown().setDisplayedFolderPath(above->getDBPath());
        if (database())
            database()->removeFolder(folder->getDBPath());
    } else if (const auto id = database() ? database()->getPresetIDForPath(item) : std::nullopt) {
        database()->deletePreset(*id);
    }
}

void LibraryFiles::duplicatePreset(const Records& presets) {
    if (!mayChange())
        return;
    const PresetFileFolder* user =
        list_.preferences().get(AM_Presets::Preferences::alwaysSaveIntoUserFolder)
            ? list_.tree().findDomainFolder(AM_Presets::userRootName)
            : nullptr;
    std::vector<std::pair<Path, Path>> copies;
    std::error_code failure;
    for (const PresetListItem::Data& preset : presets) {
        const Path source = preset.getPath();
        Path target = PresetFiles::makeFreePath(source, list_.getMaxNameLength(), false);
        if (user && !preset.folderDBPath.isWithin(user->getDBPath()))
            target = user->getPath() / target.filename();
        if (PresetFiles::isPresent(target))
            target = PresetFiles::makeFreePath(target, list_.getMaxNameLength(), false);
        if (!list_.library().checkFileExists(source, true))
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
    list_.notices().notifyFilesChanged();
    Paths files;
    for (const auto& [source, copy] : copies)
        files.push_back(copy);
    // Not put off, or it would replace a sound that the host or the user has set since.
    list_.loading().loadAsCurrent(files.front(), PresetLoading::Failures::quiet);
    list_.shown().whenListed([this, files] { list_.shown().selectFiles(files); });
}

// A copy has the mark of its source.
void LibraryFiles::addCopies(const std::vector<std::pair<Path, Path>>& copies) {
    if (!database())
        return;
    const auto addCopy = [&](std::size_t index) {
        const auto& [source, copy] = copies[index];
        const auto original = database()->getPresetIDForPath(source);
        const auto mark = original ? database()->getTagsInRange(*original) : std::nullopt;
        const auto added = database()->addPresetInFolder(copy.parent_path(), copy.stem().native(),
                                                         copy.extension().native());
        if (added && original)
            database()->dropWaitingMark(*added);
        if (added && mark)
            database()->setTagInGroup(*added, *mark);
        return true;
    };
    changeRows(copies.size(), addCopy);
}
