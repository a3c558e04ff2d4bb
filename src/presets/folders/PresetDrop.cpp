// Sorts the items of a drag into files, directories and folders of the tree.
#include "presets/folders/PresetDrop.h"

#include "presets/basics/PresetFileKind.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetTree.h"

namespace {

bool isOfFormats(const std::filesystem::path& file, PresetDrop::Formats formats) {
    return formats == PresetDrop::Formats::native ? PresetFiles::isNativePresetFile(file)
                                                  : AM_Presets::isOrdinaryFileName(file);
}

}  // namespace

bool hasIdentification(const AM_Clipboard::Item& item) {
    return item.findRepresentation({.types = {AM_Clipboard::Type::shortModuleType}}) != nullptr;
}

PresetFolder* findPromisedFolder(const AM_Clipboard::Item& item, ModulePresetList& list) {
    const std::optional<std::string> path = item.getText(AM_Clipboard::Type::folderDatabasePath);
    const bool isOfThisLibrary =
        path && item.checkCompatibility(list.getIdentity()) == AM_Clipboard::Error::none &&
        item.getText(AM_Clipboard::Type::subProduct) == list.getProductNames().subProduct;
    return isOfThisLibrary ? list.tree().findFolder(AM_Presets::DbPath(*path)) : nullptr;
}

AM_DragDrop::DropDescription offerDrop(const AM_DragDrop::Session& session, std::size_t count,
                                       std::uint32_t operation, std::string message,
                                       std::string placeholder, std::string insertText) {
    if ((session.allowedOperations() & operation) == 0)
        return {};
    return {static_cast<std::uint32_t>(count), std::move(message), std::move(insertText),
            std::move(placeholder), operation};
}

AM_DragDrop::DropDescription refuseDrop(std::string message) {
    AM_DragDrop::DropDescription description;
    description.message = std::move(message);
    return description;
}

PresetDrop::PresetDrop(AM_DragDrop::Session& session, ModulePresetList& list, Formats accepted)
    : formats(accepted) {
    AM_Clipboard::Query query = {AM_Clipboard::Kind::file, list.getAcceptedClipboardQuery()};
    query.types.push_back(AM_Clipboard::Type::folder);
    for (const auto& [item, representation] : session.content().findAll(query)) {
        ++numOffered;
        const PresetFolder::Path* path = representation->path();
        if (!path) {
            if (PresetFolder* folder = findPromisedFolder(*item, list))
                treeFolders.push_back(folder);
        } else if (representation->type == AM_Clipboard::Type::folder) {
            if (list.tree().findFileFolder(*path))
                directories.push_back(*path);
        } else if (isOfFormats(*path, formats) && list.tree().findFileFolder(path->parent_path())) {
            files.push_back(*path);
        }
    }
}

std::uint32_t PresetDrop::count() const {
    return static_cast<std::uint32_t>(files.size() + directories.size() + treeFolders.size());
}

PresetFolder* PresetDrop::onlyTreeFolder() const {
    return numOffered == 1 && !treeFolders.empty() ? treeFolders.front() : nullptr;
}

PresetDrop::Paths PresetDrop::collectPresetPaths() const {
    Paths presets = files;
    const auto add = [&](const Paths& more) {
        std::ranges::copy_if(more, std::back_inserter(presets),
                             [&](const auto& file) { return isOfFormats(file, formats); });
    };
    add(PresetFiles::collectFiles(directories));
    for (PresetFolder* folder : treeFolders) {
        add(folder->getPresetPaths());
        for (const auto& child : folder->getSubFolders())
            add(child->getPresetPaths());
    }
    return presets;
}
