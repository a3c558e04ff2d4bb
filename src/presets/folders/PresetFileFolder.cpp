// Directories in the tree: what they list, and what dropping on them does.
#include "presets/folders/PresetFileFolder.h"

#include "AM_Files/AM_FileArchive.h"
#include "AM_Files/AM_FilesystemSupport.h"
#include "presets/basics/PresetQueries.h"
#include "presets/database/FolderWalk.h"
#include "presets/folders/PresetDrop.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/LibraryFiles.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetTransfers.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

namespace {

namespace Operation = AM_Clipboard::Operation;

// Mirrors directories as tree folders and carries out drops, dragging, trashing and zipping on
// them. A scan of the disk or a ready-made node tree passes through createSubFolders, which goes
// down level by level and lets the concrete class make each child. One concrete class reads
// presets from its directory, the other queries the database by tree path. For a drop, the
// description is worked out first and settles the session's chosen operation; performDrop then
// acts on that operation and doesn't read the keys again.
constexpr std::uint32_t deepestFolder = 6;

// What a drop could do, before the keys choose between moving and copying.
std::uint32_t possibleOperations(const PresetTransfers::PasteInfo& info, std::uint32_t allowed,
                                 bool holdsControl) {
    // An operation must be both doable with this content and allowed by the drag's source.
    const std::uint32_t possible = info.operations & allowed;
    if (info.packedCount == info.count)
        return possible & Operation::unpack;
    // Everything dragged is the target or already lies in it, so moving would change nothing. With
    // 3 of 3 presets already here, the answer is none, or copy while Ctrl is held.
    if (info.targetCount == info.count || info.inTargetCount == info.count)
        return holdsControl ? possible & Operation::copy : Operation::none;
    // Leaves a single bit, so that chooseOperation has nothing more to decide. Where copying isn't
    // possible, Ctrl has no effect and a move can remain.
    if (holdsControl && (possible & Operation::copy))
        return Operation::copy;
    return possible & (Operation::move | Operation::copy);
}

// Within the library and a volume things are moved, else copied; Ctrl and Shift turn that round.
std::uint32_t chooseOperation(const PresetTransfers::PasteInfo& info,
                              const AM_DragDrop::Session& session) {
    const bool holdsControl = session.keys() & AM_DragDrop::Key::control;
    const std::uint32_t possible =
        possibleOperations(info, session.allowedOperations(), holdsControl);
    // A single operation, unpacking or none is final; the preference below matters just when both
    // moving and copying are open.
    if (possible != (Operation::move | Operation::copy))
        return possible;
    // One item from elsewhere is enough to turn the whole drop into a copy: with 4 of 5 items
    // under the same root it copies, unless Shift is held.
    const bool prefersMove = (info.sameRootCount == info.count && info.outsideCount == 0) ||
                             (session.keys() & AM_DragDrop::Key::shift);
    return prefersMove ? Operation::move : Operation::copy;
}

// Tests each element of the path, so what lies inside a hidden directory is left out too:
// "Bass/.cache/a.qpf" goes because of ".cache".
bool isLeftOutOfArchives(const std::filesystem::path& entry) {
    return entry.extension() == ".json" || std::ranges::any_of(entry, [](const auto& element) {
               return element.native().starts_with('.') || element == "__MACOSX";
           });
}

// Adds up what each folder of the branch lists itself, this one included. A folder with 2 presets
// and two sub-folders with 3 and 4 gives 9.
std::uint32_t countShownBelow(PresetFolder& folder) {
    std::uint32_t count = folder.countPresets();
    for (const auto& child : folder.getSubFolders())
        count += countShownBelow(*child);
    return count;
}

}  // namespace

// The name and the directory are separate: the tree path is built from the name, while disk access
// uses the directory, made absolute here once.
PresetFileFolder::PresetFileFolder(ModulePresetList& list, std::string name, const Path& directory,
                                   bool isDraggable)
    : PresetFolder(list, std::move(name), {std::string(AM_Presets::fileFolderIcon), isDraggable}),
      directory_(AM_Presets::plainAbsolutePath(directory)) {}

// Asks the disk at each call, because the directory can disappear while its folder is still in the
// tree.
bool PresetFileFolder::exists() const {
    return PresetFiles::isDirectory(directory_);
}

void PresetFileFolder::rebuildSubFolders() {
    AM_Presets::FolderWalk walk(AM_Presets::FolderWalk::Finds::folders);
    walk.addRoot({getDBPath(), directory_});
    // One root was added, so the first child is the node of this directory. If the walk found
    // nothing, the childless tree itself is passed on and the sub-folders are dropped.
    createSubFolders(walk.tree.children.empty() ? walk.tree : walk.tree.children.front());
}

void PresetFileFolder::createSubFolders(const AM_Presets::FolderNode& node) {
    std::vector<std::string> names;
    for (const AM_Presets::FolderNode& child : node.children)
        names.emplace_back(child.dbPath.last());
    // Folders whose names are still there are kept as objects; the lambda runs just for new names.
    setSubFolders(names, [&](std::size_t position) {
        return createSubFolder(names[position], directory_ / names[position]);
    });
    // setSubFolders leaves the children in the order of the names, which is the order of the
    // nodes, so one position fits both. Kept folders are gone through as well, since something
    // deeper may have changed.
    for (std::size_t position = 0; position < names.size(); ++position)
        getSubFolders()[position]->asFileFolder()->createSubFolders(node.children[position]);
}

bool PresetFileFolder::canRename() const {
    return canRemove() && getNameRef() != "MIDI Programs";
}

bool PresetFileFolder::rename(std::string_view newName) {
    return canRename() && list_.files().renameFolder(*this, newName);
}

// The root has depth 0. A folder at depth 5 can still get a sub-folder, at depth 6, but that one
// can't have any.
bool PresetFileFolder::canCreateSubFolder() const {
    return getDepth() < deepestFolder && exists();
}

// Folders at depth 1, directly below the root, are fixed; renaming relies on this test too.
bool PresetFileFolder::canRemove() const {
    return getDepth() > 1 && exists();
}

void PresetFileFolder::remove() {
    // The list and the tree path are taken before the question is asked, because the folder is
    // looked up anew afterwards.
    ModulePresetList& list = list_;
    const PresetPrompts& prompts = list.prompts();
    const DbPath place = getDBPath();
    const bool isFactory = place.isWithin(DbPath(AM_Presets::localRootName));
    const std::uint32_t numShown = countShownBelow(*this);
    const auto* database = list.library().getDatabase(LibraryDatabase::Access::any);
    // Without a database the shown count stands in for the total, and hidesJunk below is then
    // false.
    const std::uint32_t numPresets =
        database ? database->queryCount(AM_Presets::buildFolderPresetsCountQuery("", true, place))
                 : numShown;
    const std::string title =
        numPresets > 1
            ? prompts.text("Move '{folderName}' and its {count} presets to the trash?",
                           {{"folderName", getLabel()}, {"count", std::to_string(numPresets)}})
            : prompts.text("Move '{folderName}' to the trash?", {{"folderName", getLabel()}});
    // The total exceeds what the tree shows, so the user would lose presets without having seen
    // them. With 1 in total and 0 shown it asks, although a single shown preset outside the
    // factory folders goes without a question.
    const bool hidesJunk = numPresets > numShown;
    if ((isFactory || hidesJunk || numPresets > 1) && !prompts.confirmTrashing(title, isFactory))
        return;
    // The tree may have been rebuilt meanwhile, without this folder.
    if (PresetFileFolder* folder = list.tree().findFileFolder(place))
        list.files().deleteFolder(*folder);
}

PresetFileFolder& PresetFileFolder::getDropTarget(AM_DragDrop::Session& session) {
    PresetFileFolder* const user = list_.tree().findDomainFolder(AM_Presets::userRootName);
    const bool isProducts = user && getDBPath().isWithin(DbPath(AM_Presets::localRootName));
    // A lambda, so that the dragged content is examined here just for folders within the product's
    // own root.
    const auto comesFromOutside = [&] {
        return list_.transfers().canPasteFromClipboard(*this, session.content()).outsideCount > 0;
    };
    return isProducts && comesFromOutside() ? *user : *this;
}

AM_DragDrop::DropDescription PresetFileFolder::describeDrop(AM_DragDrop::Session& session) {
    // The user's root yields itself as its own target, so this passes the call on once at most.
    if (PresetFileFolder& target = getDropTarget(session); &target != this)
        return target.describeDrop(session);
    const PresetTransfers::PasteInfo info =
        list_.transfers().canPasteFromClipboard(*this, session.content());
    const std::uint32_t operation = chooseOperation(info, session);
    if (operation == Operation::none || info.targetCount > 0)
        return {};
    // The order of the cases matters. When all items already lie here, a move has been ruled out,
    // so "Duplicate" stands for a copy made with Ctrl.
    const char* message = operation == Operation::move       ? "Move To {folder}"
                          : operation == Operation::unpack   ? "Unpack Into {folder}"
                          : info.inTargetCount == info.count ? "Duplicate"
                          : info.packedCount == 0            ? "Copy To {folder}"
                                                             : "Copy And Unpack To {folder}";
    return offerDrop(session, operation == Operation::unpack ? 0 : info.count, operation,
                     list_.prompts().text(message), "folder", getLabel());
}

PresetFolder::Paths PresetFileFolder::performDrop(AM_DragDrop::Session& session) {
    if (PresetFileFolder& target = getDropTarget(session); &target != this) {
        const Paths arrived = target.performDrop(session);
        // The presets landed in another folder than the one under the pointer, so that folder is
        // shown, but not if nothing arrived.
        if (!arrived.empty())
            list_.shown().showFolder(target);
        return arrived;
    }
    // The operation was set on the session by getDropDescription, which has to run before the
    // drop.
    if (session.chosenOperation() == Operation::move)
        return list_.transfers().moveFromClipboard(*this, session.content());
    if (session.chosenOperation() == Operation::copy ||
        session.chosenOperation() == Operation::unpack)
        return list_.transfers().copyFromClipboard(*this, session.content());
    return {};
}

std::uint32_t PresetFileFolder::getDragOperations(FolderDragMode mode) const {
    return PresetFolder::getDragOperations(mode) | Operation::move;
}

// Just the packed mode is left to the base class. Plain and shifted drags both hand over the
// directory itself by its path, together with the identity of the list it comes from.
void PresetFileFolder::addToClipboard(AM_Clipboard::Clipboard& clipboard, FolderDragMode mode) {
    if (mode == FolderDragMode::packed)
        return PresetFolder::addToClipboard(clipboard, mode);
    clipboard.addItem(AM_Clipboard::Item::fromPath(directory_, AM_Clipboard::Type::folder))
        .addCompatibilityInfo(list_.getIdentity());
}

bool PresetFileFolder::providePromisedFile(AM_Clipboard::Type, const Path& target) {
    AM_FileArchive::DIR::Reader reader;
    AM_FileArchive::ZIP::Writer zip(std::string{AM_Presets::exportExtension});
    const auto add = [&](const AM_FileArchive::Entry& entry) {
        // Entry names start with the directory's own name, hence the parent path. For
        // "Presets/Bass" an entry "Bass/Deep.qpf" is read from "Presets", and the archive unpacks
        // into one folder.
        return entry.isFolder
                   ? zip.addDirectory(entry.name)
                   : zip.addFile(entry.name, directory_.parent_path() / entry.name, false);
    };
    // Each step runs only if the one before succeeded, and the first entry that can't be added
    // ends the work. Closing counts as well: its failure makes the result false.
    return reader.open(directory_, true, isLeftOutOfArchives) && zip.create(target) &&
           std::ranges::all_of(reader.getEntries(), add) && zip.close();
}

// Both the listing and the count come from here, so they apply the same filter. The extension must
// match exactly, including its case, and a missing directory gives an empty list.
PresetFolder::Paths PresetFSFolder::listFiles() const {
    const char* extension = list_.getKind() == PresetListKind::tuning ? ".tun" : ".qpf";
    Paths files = exists() ? AM_FilesystemSupport::list(getPath(), false, false) : Paths();
    std::erase_if(files, [&](const Path& file) { return file.extension() != extension; });
    return files;
}

PresetFolder::Items PresetFSFolder::getPresets() {
    std::vector<PresetListItem::Data> records;
    // The first field is the number of records so far, which numbers the files 0, 1, 2 in listing
    // order; it isn't a database key.
    for (const Path& file : listFiles())
        records.push_back(
            {std::ssize(records), file.stem(), file.extension(), getPath(), getDBPath()});
    return makePresetListItems(std::move(records));
}

std::uint32_t PresetFSFolder::countPresets() {
    return static_cast<std::uint32_t>(listFiles().size());
}

// Sub-folders get the same class as their parent, so a whole branch reads its presets in one way,
// and asFileFolder, on which createSubFolders relies, isn't null for them.
std::unique_ptr<PresetFolder> PresetFSFolder::createSubFolder(std::string name,
                                                              const Path& directory) const {
    return std::make_unique<PresetFSFolder>(list_, std::move(name), directory);
}

// Matches the tree path exactly, so presets in sub-folders aren't included. The path is bound as a
// value, which lets a folder name contain quotes.
PresetQuery PresetDBFolder::getQuery() const {
    return PresetQuery::of(AM_Presets::PresetSelection(list_.isShowJunk(), {}).where("p.path=?"),
                           {getDBPath().text()});
}

std::unique_ptr<PresetFolder> PresetDBFolder::createSubFolder(std::string name,
                                                              const Path& directory) const {
    return std::make_unique<PresetDBFolder>(list_, std::move(name), directory);
}
