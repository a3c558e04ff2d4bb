// A folder that is dragged out: its presets as a directory tree or as a zip archive.
#include "AM_Files/AM_FileArchive.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_TraceFormat.h"
#include "presets/basics/Unfinished.h"
#include "presets/folders/PresetFolder.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetTree.h"

#include <set>

namespace {

using AM_Clipboard::Type;

std::string_view kindWordOf(Type type) {
    return type == Type::folder ? "Folder" : type == Type::packedFolder ? "ZipArchive" : "File";
}

// "Lead 2.qpf" for the second "Lead.qpf"; a name that is free stays with the first to ask.
std::vector<std::filesystem::path> distinctNames(const std::vector<std::filesystem::path>& wanted) {
    std::set<std::filesystem::path> used(wanted.begin(), wanted.end());
    std::set<std::filesystem::path> given;
    std::vector<std::filesystem::path> names;
    for (const std::filesystem::path& plain : wanted) {
        std::filesystem::path name = plain;
        const bool isRepeat = !given.insert(plain).second;
        for (int count = 2; isRepeat && !used.insert(name).second; ++count)
            name = fmt::format("{} {}{}", plain.stem().native(), count, plain.extension().native());
        names.push_back(name);
    }
    return names;
}

struct BranchWriter {
    std::function<bool(const std::filesystem::path& directory)> addDirectory;
    std::function<bool(const std::filesystem::path& source, const std::filesystem::path& target)>
        addFile;
};

bool writeBranch(PresetFolder& folder, const std::filesystem::path& directory,
                 const BranchWriter& writer) {
    // Listed before anything is written: the directory may lie within the library.
    const PresetFolder::Paths presets = folder.getPresetPaths();
    std::vector<std::filesystem::path> wanted;
    for (const std::filesystem::path& preset : presets)
        wanted.push_back(preset.filename());
    for (const auto& child : folder.getSubFolders())
        wanted.emplace_back(child->getFileName());
    const std::vector<std::filesystem::path> names = distinctNames(wanted);

    auto name = names.begin();
    return writer.addDirectory(directory) &&
           std::ranges::all_of(
               presets,
               [&](const auto& preset) { return writer.addFile(preset, directory / *name++); }) &&
           std::ranges::all_of(folder.getSubFolders(), [&](const auto& child) {
               return writeBranch(*child, directory / *name++, writer);
           });
}

bool packBranch(const std::filesystem::path& archive, PresetFolder& folder) {
    AM_FileArchive::ZIP::Writer zip(std::string{AM_Presets::exportExtension});
    return zip.create(archive) &&
           writeBranch(folder, folder.getFileName(),
                       {[&](const auto& directory) { return zip.addDirectory(directory); },
                        [&](const auto& source, const auto& name) {
                            return zip.addFile(name, source, false);
                        }}) &&
           zip.close();
}

// The path to write to, which is the taken one when that is to be replaced.
std::optional<std::filesystem::path> askAboutTakenName(PresetFolder& folder, Type type,
                                                       const std::filesystem::path& target) {
    const auto freePath =
        PresetFiles::makeFreePath(target, AM_STD::anyNameLength, type == Type::folder);
    if (type == Type::packedFolder)
        return freePath;
    std::vector<std::string> buttons = {"Replace", "Keep Both", "Stop"};
    folder.forEachFolder([&](PresetFolder& each) {
        if (type == Type::folder &&
            std::ranges::any_of(each.getPresetPaths(), [&](const auto& preset) {
                return PresetFiles::liesWithin(preset, target);
            }))
            std::erase(buttons, "Replace");
    });
    const PresetPrompts& prompts = folder.getPresetList().prompts();
    const std::string directory = target.parent_path(), name = target.filename();
    const PresetPrompts::Placeholders names = {
        {"type", kindWordOf(type)}, {"path", directory}, {"name", name}};
    const std::string answer =
        prompts.ask(prompts.text("{type} already exists", names),
                    prompts.text("At '{path}' {type} '{name}' already exists", names), buttons);
    if (answer == "Replace")
        return target;
    return answer == "Keep Both" ? std::optional(freePath) : std::nullopt;
}

// The old one is deleted only when the new one has its place.
std::error_code putInPlace(const std::filesystem::path& written,
                           const std::filesystem::path& target) {
    const std::filesystem::path old = written.native() + ".delete";
    std::error_code error, ignored;
    if (PresetFiles::isPresent(target))
        rename(target, old, error);
    if (!error)
        rename(written, target, error);
    if (error)
        rename(old, target, ignored);
    else
        remove_all(old, ignored);
    return error;
}

}  // namespace

std::uint32_t PresetFolder::getDragOperations(FolderDragMode) const {
    return AM_Clipboard::Operation::copy | AM_Clipboard::Operation::assign |
           AM_Clipboard::Operation::addTag;
}

AM_Clipboard::Item& PresetFolder::addPromise(AM_Clipboard::Clipboard& clipboard, Type type,
                                             std::string_view extension) {
    AM_Clipboard::Item item;
    item.addPromise(
        [list = &list_, life = list_.lifetime(), path = dbPath_, type](
            const AM_Clipboard::Item& promised, const Path& directory) -> std::optional<Path> {
            PresetFolder* folder = life.expired() ? nullptr : list->tree().findFolder(path);
            return folder ? folder->fulfilPromise(promised, type, directory) : std::nullopt;
        },
        type);
    item.setUserData("DropName", getFileName().append(extension));
    item.addCompatibilityInfo(list_.getIdentity());
    return clipboard.addItem(std::move(item));
}

void PresetFolder::addToClipboard(AM_Clipboard::Clipboard& clipboard, FolderDragMode mode) {
    if (mode == FolderDragMode::packed)
        addPromise(clipboard, Type::packedFolder, AM_Presets::exportExtension);
    else
        addPromise(clipboard, Type::folder, "").addText(dbPath_.text(), Type::folderDatabasePath);
}

std::optional<PresetFolder::Path> PresetFolder::fulfilPromise(const AM_Clipboard::Item& item,
                                                              Type type, const Path& directory) {
    const std::string name = item.getUserDataString("DropName");
    std::optional<Path> target = directory / (AM_STD::isPlainFileName(name) ? name : getFileName());
    if (PresetFiles::isPresent(*target) && !(target = askAboutTakenName(*this, type, *target)))
        return std::nullopt;

    const Path written = AM_Presets::unfinishedPathIn(directory);
    const bool isWritten = providePromisedFile(type, written);
    if (isWritten && !putInPlace(written, *target))
        return target;
    AM_STD::traceFormat("Error: getPromisedPaths at '{}' for {} {} failed.", directory,
                        kindWordOf(type), name_);
    std::error_code ignored;
    remove_all(written, ignored);
    if (isWritten)
        list_.prompts().tellError(
            "Error replacing {type} {name}",
            list_.prompts().text("Make sure target folder can be accessed"),
            {{"type", kindWordOf(type)}, {"name", target->filename().native()}});
    return std::nullopt;
}

bool PresetFolder::providePromisedFile(Type type, const Path& target) {
    std::vector<std::pair<Path, Path>> copies;
    return list_.library().canRead() &&
           (type == Type::packedFolder ? packBranch(target, *this) : copyBranchTo(target, copies));
}

bool PresetFolder::copyBranchTo(const Path& target, std::vector<std::pair<Path, Path>>& copies) {
    std::error_code ignored;
    return writeBranch(*this, target,
                       {[&](const Path& directory) { return create_directory(directory, ignored); },
                        [&](const Path& source, const Path& copy) {
                            if (PresetFiles::copyItem(source, copy))
                                return false;
                            copies.emplace_back(source, copy);
                            return true;
                        }});
}
