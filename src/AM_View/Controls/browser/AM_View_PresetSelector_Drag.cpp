// The selector as the source of dragged presets, and as a target for the shown folder.
#include "AM_Files/AM_FileArchive.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/Controls/browser/AM_View_PresetSelector.h"
#include "presets/folders/PresetFileFolder.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetTransfers.h"
#include "presets/lists/ShownPresets.h"

#include <set>

namespace {

// Presets of different folders may bear one name.
std::string takeEntryName(const std::filesystem::path& file, std::set<std::string>& taken) {
    // Gives each file an entry name that is not in taken yet, and records it there. The suffix is
    // put on the original stem each time, so a third Lead.x becomes "Lead 3.x" and not "Lead 2
    // 3.x".
    std::string name = file.filename();
    for (int count = 2; !taken.insert(name).second; ++count)
        name = file.stem().native() + ' ' + std::to_string(count) + file.extension().native();
    return name;
}

// A file that cannot be added is traced and left out while the others still go in, so the result
// speaks for creating and closing the archive, not for each file.
bool writeZipArchive(const std::filesystem::path& archive, const ModulePresetList::Paths& files) {
    AM_FileArchive::ZIP::Writer zip(std::string{AM_Presets::exportExtension});
    if (!zip.create(archive)) {
        AM_STD::traceFormat("ERROR: could not create zip archive at '{}'.", archive.native());
        return false;
    }
    std::set<std::string> names;
    for (const std::filesystem::path& file : files)
        if (!zip.addFile(takeEntryName(file, names), file, false))
            AM_STD::traceFormat("ERROR: Could not add file '{}' to archive '{}'.", file.native(),
                                archive.native());
    return zip.close();
}

// A count of 0 gives the plain name, a count of 2 puts " 2" before the extension. exportPresets
// also hands the function itself to uniquePath, where the default argument does not apply.
std::string exportFileName(int count = 0) {
    return std::string(AM_Presets::exportFolderName) +
           (count > 0 ? ' ' + std::to_string(count) : "") +
           std::string(AM_Presets::exportExtension);
}

std::optional<std::filesystem::path> exportPresets(const ModulePresetList::Paths& files,
                                                   const std::filesystem::path& folder) {
    const auto archive = AM_STD::uniquePath(folder, exportFileName(), exportFileName);
    if (!archive || writeZipArchive(*archive, files))
        return archive;
    // What a failed write leaves behind is deleted from the target folder. The overload with an
    // error code keeps a failed deletion from throwing.
    std::error_code ignored;
    remove(*archive, ignored);
    return std::nullopt;
}

}  // namespace

void AM_View_PresetSelector::dragStarted(AM_Clipboard::Clipboard& content) {
    ModulePresetList* list = getList();
    if (!list)
        return;
    list->shown().awaitRows();
    if (dragsArchive_) {
        AM_Clipboard::Item& item = content.addItem({});
        // The paths are copied into the promise now, so the archive gets what was selected when
        // the drag began, although it is written only once a target folder is handed in.
        item.addPromise(
            [files = list->shown().getSelection()](const AM_Clipboard::Item&, const Path& folder) {
                return exportPresets(files, folder);
            },
            AM_Clipboard::Type::packedFolder);
        item.addCompatibilityInfo(list->getIdentity());
        item.setUserData("DropName", exportFileName());
    } else {
        list->transfers().copyToClipboard(list->shown().getSelection(), content);
    }
    // Runs after both branches, so the items that copyToClipboard adds are marked as well.
    for (AM_Clipboard::Item& item : content.items())
        item.setUserData("DropSource", AM_Clipboard::DropSource::editor);
}

std::uint32_t AM_View_PresetSelector::allowedOperations() {
    using namespace AM_Clipboard::Operation;
    return unpack | AM_Clipboard::Operation::move | AM_Clipboard::Operation::copy | assign | addTag;
}

AM_Clipboard::DragImageStyle AM_View_PresetSelector::getDragImageStyle(const AM_Clipboard::Item&) {
    AM_Clipboard::DragImageStyle style;
    style.fontSize = textSize_;
    return style;
}

// Null unless the session is accepted, the library can be written and the shown folder is a file
// folder. The list is used only after isOpenFor has agreed, so callers use getList() only once
// they hold a folder.
PresetFolder* AM_View_PresetSelector::findDropFolder(const AM_DragDrop::Session& session) {
    const ModulePresetList* list = getList();
    PresetFolder* shown = isOpenFor(session) && list->library().canWrite()
                              ? list->shown().getDisplayedFolder()
                              : nullptr;
    return shown ? shown->asFileFolder() : nullptr;
}

AM_DragDrop::DropDescription AM_View_PresetSelector::getDropDescription(
    AM_DragDrop::Session& session) {
    PresetFolder* folder = findDropFolder(session);
    if (!folder || !session.content().findItem({.types = getList()->getAcceptedClipboardQuery()}))
        return {};
    return folder->getDropDescription(session);
}

bool AM_View_PresetSelector::performDrop(AM_DragDrop::Session& session) {
    PresetFolder* folder = findDropFolder(session);
    if (!folder)
        return false;
    const PresetFolder::Paths arrived = folder->performDrop(session);
    // Revealing waits until the rows are listed. The control may be gone by then, hence the
    // reference that is tested first.
    getList()->shown().whenListed([self = AM_ControlRef(this), arrived] {
        if (self)
            self->revealOneOf(arrived);
    });
    return !arrived.empty();
}

// Scrolls only if none of the listed files is in view. With files at rows 40 and 5, in that order,
// nothing moves while row 5 is visible; with neither visible, row 40 is brought in.
void AM_View_PresetSelector::revealOneOf(const std::vector<Path>& files) {
    updateRows();
    std::optional<int> first;
    for (const Path& file : files) {
        const ShownPresets::Row row = getList()->shown().findItemForPath(file);
        if (!row.item)
            continue;
        if (scroller_.shows(lineOf(static_cast<int>(row.index))))
            return;
        first = first.value_or(static_cast<int>(row.index));
    }
    if (first)
        makeItemVisible(*first);
}
