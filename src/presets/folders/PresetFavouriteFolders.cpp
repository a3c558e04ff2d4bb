// Marks by dropping, and favourites files in both directions.
#include "presets/folders/PresetFavouriteFolders.h"

#include "AM_View/transfer/AM_Materialization.h"
#include "presets/folders/PresetDrop.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetTagging.h"
#include "presets/lists/PresetTree.h"

namespace {

using AM_Clipboard::Type;
using AM_Presets::favouriteSetName;

// Handles drags onto and out of the favourite folders. A drop is first searched for a favourites
// file; if there is one, a short-lived import object is built from it, once to describe the drop
// and again to perform it. Otherwise a folder for one mark gives that mark to the dragged presets,
// while the parent folder takes nothing else. In the other direction, a shifted drag only promises
// a file, which is written when the promise is called in.
constexpr std::uint32_t favouritesFileOperations =
    AM_Clipboard::Operation::unpack | AM_Clipboard::Operation::copy;

// A dragged favourites file, for one set or, without a target, for all.
class FavouritesImport {
public:
    static const AM_Clipboard::Item* findItem(AM_DragDrop::Session& session) {
        return session.content().findItem({AM_Clipboard::Kind::file, {Type::favourites}});
    }

    // An item that can't be materialised leaves an empty path. Reading the summary reports trouble
    // through its error, which describe() and perform() both test before anything else.
    FavouritesImport(const AM_Clipboard::Item& item, ModulePresetList& list,
                     std::optional<std::int32_t> target)
        : list_(list),
          prompts_(list.prompts()),
          target_(target),
          materialization_(item, Type::favourites, false),
          file_(materialization_.materialize().value_or("")),
          summary_(AM_Presets::readFavouritesSummary(file_)) {
        // Stays empty for a file with several sets. Below, an empty fileSet_ therefore means that
        // the file can't be treated as a single set.
        if (summary_.sets.size() == 1)
            fileSet_ = summary_.sets.front();
    }

    AM_DragDrop::DropDescription describe(const AM_DragDrop::Session& session) const {
        const auto offer = [&](std::string message, std::string placeholder) {
            // The message keeps one placeholder unfilled, and the target's name travels beside it
            // as the text to insert there.
            return offerDrop(session, 1, AM_Clipboard::Operation::unpack, std::move(message),
                             std::move(placeholder), target_ ? favouriteSetName(*target_) : "");
        };
        // A folder for one mark needs a file with exactly one set. The parent folder takes several
        // sets or a single one, but not a file that holds junk marks alone; with several sets
        // fileSet_ is empty and so differs from junkMark.
        if (summary_.error || (target_ ? !fileSet_ : fileSet_ == AM_Presets::junkMark))
            return {};
        if (!target_)
            return offer(prompts_.text("Import Favourites"), "");
        if (fileSet_ == target_)
            return offer(prompts_.text("Import {archive}"), "archive");
        // For a file of set 3 over the folder of set 5, the name of set 3 is filled in now, while
        // {favouriteTypeTo} stays in the message for the name of set 5.
        return offer(prompts_.text("Import {favouriteTypeFrom} to {favouriteTypeTo}",
                                   {{"favouriteTypeFrom", favouriteSetName(*fileSet_)}}),
                     "favouriteTypeTo");
    }

    // Where marks are there already, the user decides about them.
    void perform(bool meetsMarks) const {
        if (summary_.error)
            return prompts_.tell("Import Favourites",
                                 prompts_.text("Can't import Favourites file"));
        // The same rule as in describe(): several sets can't go into one target.
        if (target_ && !fileSet_)
            return;
        // The label is also the answer that is compared below, so it is built once. A file with
        // only set 3, dropped on the parent folder, gets "Replace Fav 3"; the other cases get
        // plain "Replace".
        const std::string replace =
            fileSet_ && !target_
                ? prompts_.text("Replace Fav {id}", {{"id", std::to_string(*fileSet_)}})
                : "Replace";
        // Without old marks there is nothing to decide, and merging does the job without a
        // question.
        const std::string answer =
            meetsMarks ? prompts_.ask(caption(), prompts_.text("What to do with old Favourites?"),
                                      {replace, "Merge", "Stop"})
                       : "Merge";
        // "Stop" matches neither label, so nothing is imported. The last two arguments are source
        // and destination: set 3 dropped on folder 5 passes 3 and 5, set 3 on the parent passes 3
        // twice, and a file with several sets on the parent passes two empty values.
        if (answer == replace || answer == "Merge")
            list_.tags().importFavourites(file_, answer == replace, fileSet_,
                                          target_ ? target_ : fileSet_);
    }

private:
    std::string caption() const {
        if (!fileSet_)
            return prompts_.text("Import all Favourites");
        // Without a target the set goes back into itself, so value_or makes both sides equal and
        // the shorter caption is used.
        if (target_.value_or(*fileSet_) == *fileSet_)
            return prompts_.text("Import {favouriteType}",
                                 {{"favouriteType", favouriteSetName(*fileSet_)}});
        return prompts_.text("Import {favouriteTypeFrom} to {favouriteTypeTo}",
                             {{"favouriteTypeFrom", favouriteSetName(*fileSet_)},
                              {"favouriteTypeTo", favouriteSetName(*target_)}});
    }

    ModulePresetList& list_;
    const PresetPrompts& prompts_;
    const std::optional<std::int32_t> target_;
    // Must stay declared before file_, and file_ before summary_: members are initialised in this
    // order, and each of the two is made from the one before it.
    AM_Clipboard::Materialization materialization_;
    const std::filesystem::path file_;
    const AM_Presets::FavouritesSummary summary_;
    std::optional<std::int32_t> fileSet_;  // when the file holds one set only
};

// An empty set exports the marks of all sets. False when the database can't be had for writing.
bool writeFavouritesFile(const ModulePresetList& list, const std::filesystem::path& file,
                         std::optional<std::int32_t> set) {
    const AM_Presets::Database* database =
        list.library().getDatabase(LibraryDatabase::Access::write);
    return database && database->exportFavourites(file, list.getProductNames(), set);
}

// In the whole library, whatever the display root.
bool isMarkInUse(const ModulePresetList& list, AM_Presets::TagID mark) {
    const AM_Presets::Database* database =
        list.library().getDatabase(LibraryDatabase::Access::read);
    return database &&
           database->queryCount(AM_Presets::buildTaggedPresetsCountQuery(mark, true, {})) > 0;
}

}  // namespace

// A mark that is neither special nor between 1 and highestFavouriteSet gives an empty name; mark 3
// gives "FavIcon-3".
std::string favouriteSetIconName(std::int32_t mark) {
    if (mark == AM_Presets::noMark)
        return "FavIcon-None";
    if (mark == AM_Presets::junkMark)
        return "JunkIcon";
    return mark > 0 && mark <= AM_Presets::highestFavouriteSet ? "FavIcon-" + std::to_string(mark)
                                                               : "";
}

AM_Graphic* loadFavouriteSetIcon(std::int32_t mark, AM_ViewMan& viewMan) {
    return loadFolderIcon(viewMan, favouriteSetIconName(mark));
}

PresetFavouriteFolder::PresetFavouriteFolder(ModulePresetList& list, std::int32_t mark)
    : PresetFolderWithCountInName(
          list, favouriteSetName(mark),
          {favouriteSetIconName(mark), true,
           mark == AM_Presets::junkMark ? &AM_Presets::Preferences::hideJunkFolder : nullptr}),
      mark_(mark) {}

// Limited to the display root. A drag of this folder onto another one collects its presets through
// this query, so it brings along those below that root.
PresetQuery PresetFavouriteFolder::getQuery() const {
    return PresetQuery::of(
        AM_Presets::PresetSelection(true, list_.tree().getDisplayRootPath()).withAnyTag({mark_}));
}

std::string PresetFavouriteFolder::getRemoveText() const {
    return list_.prompts().text("Remove All {FavouriteType} Marks",
                                {{"FavouriteType", getNameRef()}});
}

void PresetFavouriteFolder::remove() {
    // Removing the folder's content means giving its presets noMark; the folder itself stays.
    list_.tags().addPathsToFavourite(getPresetPaths(), AM_Presets::noMark);
}

AM_DragDrop::DropDescription PresetFavouriteFolder::describeDrop(AM_DragDrop::Session& session) {
    if (const AM_Clipboard::Item* item = FavouritesImport::findItem(session))
        return FavouritesImport(*item, list_, mark_).describe(session);
    const PresetDrop drop(session, list_, PresetDrop::Formats::any);
    // Null unless a favourite folder is dragged alone, since the cast passes on a null from
    // onlyTreeFolder(). A folder dropped on itself has nothing to change.
    const auto* source = dynamic_cast<PresetFavouriteFolder*>(drop.onlyTreeFolder());
    if (drop.count() == 0 || source == this)
        return {};
    if (source)
        return offerDrop(
            session, 1, AM_Clipboard::Operation::assign,
            list_.prompts().text("Merge {favouriteTypeSource} With {favouriteTypeDestination}",
                                 {{"favouriteTypeSource", source->getNameRef()},
                                  {"favouriteTypeDestination", getNameRef()}}));
    // The number offered counts dragged items, so a folder counts as one whatever it holds. Its
    // presets are collected only when the drop is performed.
    return offerDrop(session, drop.count(), AM_Clipboard::Operation::assign,
                     list_.prompts().text("Mark As {favouriteType}"), "favouriteType",
                     getNameRef());
}

PresetFolder::Paths PresetFavouriteFolder::performDrop(AM_DragDrop::Session& session) {
    if (const AM_Clipboard::Item* item = FavouritesImport::findItem(session)) {
        // Whether the mark is in use is looked up at the moment of the drop, and decides whether
        // the user is asked about the old marks.
        FavouritesImport(*item, list_, mark_).perform(isMarkInUse(list_, mark_));
        return {};
    }
    // This may wait for a long collection. The marked paths are returned, whereas an import
    // returns none.
    Paths presets = PresetDrop(session, list_, PresetDrop::Formats::any).collectPresetPaths();
    list_.tags().markFiles(presets, mark_);
    return presets;
}

std::uint32_t PresetFavouriteFolder::getDragOperations(FolderDragMode mode) const {
    return mode == FolderDragMode::plain ? PresetFolder::getDragOperations(mode)
                                         : favouritesFileOperations;
}

void PresetFavouriteFolder::addToClipboard(AM_Clipboard::Clipboard& clipboard,
                                           FolderDragMode mode) {
    // Only a promise is placed here; providePromisedFile() writes the file for this mark later.
    // The other modes are left to the base class.
    if (mode == FolderDragMode::shifted)
        addPromise(clipboard, Type::favourites, AM_Presets::favouritesExtension);
    else
        PresetFolder::addToClipboard(clipboard, mode);
}

bool PresetFavouriteFolder::providePromisedFile(Type type, const Path& target) {
    return type == Type::favourites ? writeFavouritesFile(list_, target, mark_)
                                    : PresetFolder::providePromisedFile(type, target);
}

PresetFavouriteParentFolder::PresetFavouriteParentFolder(ModulePresetList& list)
    : PresetFolder(
          list, std::string(AM_Tags::favouritesGroupName),
          {"BrowserIcon-FavFolder", false, &AM_Presets::Preferences::hideFavouritesFolder}) {}

AM_DragDrop::DropDescription PresetFavouriteParentFolder::describeDrop(
    AM_DragDrop::Session& session) {
    // Presets and folders are not looked at, because this folder stands for no single mark that
    // they could get.
    const AM_Clipboard::Item* item = FavouritesImport::findItem(session);
    return item ? FavouritesImport(*item, list_, {}).describe(session)
                : AM_DragDrop::DropDescription();
}

PresetFolder::Paths PresetFavouriteParentFolder::performDrop(AM_DragDrop::Session& session) {
    // Relies on each sub-folder having a tag ID, since the optional is dereferenced unchecked. One
    // mark in use is enough to have the user asked.
    const auto isInUse = [&](const auto& set) { return isMarkInUse(list_, *set->getTagID()); };
    if (const AM_Clipboard::Item* item = FavouritesImport::findItem(session))
        FavouritesImport(*item, list_, {}).perform(std::ranges::any_of(getSubFolders(), isInUse));
    return {};
}

std::uint32_t PresetFavouriteParentFolder::getDragOperations(FolderDragMode) const {
    return favouritesFileOperations;
}

void PresetFavouriteParentFolder::addToClipboard(AM_Clipboard::Clipboard& clipboard,
                                                 FolderDragMode mode) {
    // Unlike the folder of a single mark, this one adds nothing to the clipboard in a plain drag.
    if (mode == FolderDragMode::shifted)
        addPromise(clipboard, Type::favourites, AM_Presets::favouritesExtension);
    else if (mode == FolderDragMode::packed)
        PresetFolder::addToClipboard(clipboard, mode);
}

bool PresetFavouriteParentFolder::providePromisedFile(Type type, const Path& target) {
    // The empty set asks for all marks in one file, the counterpart of an import without a target.
    return type == Type::favourites ? writeFavouritesFile(list_, target, {})
                                    : PresetFolder::providePromisedFile(type, target);
}
