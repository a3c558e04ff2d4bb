// Marks, tags, authors and banks: the database first, then the files' headers.
#include "presets/lists/PresetTagging.h"

#include "AM_STD/AM_TraceFormat.h"
#include "presets/folders/PresetMetaFolders.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/LongWork.h"
#include "presets/lists/PatchTexts.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

#include <ranges>
#include <set>
#include <span>

namespace {

using AM_Presets::Database;
using AM_Presets::PresetID;
using AM_Presets::TagID;

constexpr std::size_t filesAtOnce = 32;

void removeRivalTags(Database& database, PresetID preset, TagID tag) {
    const AM_Tags::TagGroup* group = database.tagDescription().findGroupOfTag(tag);
    if (group && group->mode == AM_Tags::GroupMode::pairs)
        database.removeTag(preset, tag ^ 1);
    else if (group && group->parentID && database.tagDescription().displaysGroups)
        database.removeTagRange(preset, group->minTagID,
                                tag == group->minTagID ? group->maxTagID : group->minTagID);
}

// With a category also if the preset has one of its sub-categories.
bool isTaggedWith(const Database& database, PresetID preset, TagID tag) {
    const AM_Tags::Description& tags = database.tagDescription();
    const AM_Tags::TagGroup* group = tags.findGroupOfTag(tag);
    const bool isCategory =
        group && group->parentID && tags.displaysGroups && tag == group->minTagID;
    return isCategory ? database.getPresetMeta(preset).tags.contains(group->tagGroupID)
                      : database.hasTag(preset, tag);
}

// The tag's group, with its siblings if it is a sub-category.
void removeTagsOfSameKind(Database& database, PresetID preset, TagID tag) {
    const AM_Tags::TagGroup* group = database.tagDescription().findGroupOfTag(tag);
    if (!group)
        return;
    for (const AM_Tags::TagGroup* each :
         group->parentID ? database.tagDescription().getChildGroups(*group->parentID)
                         : std::vector{group})
        database.removeTagRange(preset, each->minTagID, each->maxTagID);
}

void tellOfTagLimit(const PresetPrompts& prompts, std::size_t refused) {
    prompts.tellError(
        "Tag could not be set!",
        prompts.text(refused == 1 ? "Preset exceeded maximum number of category tags."
                                  : "Some presets exceeded maximum number of category tags."));
}

bool isValueInUse(const ModulePresetList& list, const PresetMetaBranch& branch,
                  const std::string& value) {
    const std::string count = buildFolderPresetsCountQuery(branch.condition(), list.isShowJunk(),
                                                           list.tree().getDisplayRootPath());
    return list.library()
               .getDatabase(LibraryDatabase::Access::any)
               ->queryCountBound(count, {value}) > 0;
}

struct Header {
    std::filesystem::path file;
    AM_Presets::PresetMeta meta;
};

// False unless all could be written. The disk makes sure of many files in the time of one.
bool writeTogether(const std::vector<Header>& headers, const AM_Tags::Description& description) {
    std::vector<std::future<bool>> writes;
    for (const Header& header : headers)
        writes.push_back(std::async(
            [&] { return PresetFiles::rewritePresetMeta(header.file, header.meta, description); }));
    return std::ranges::count_if(writes, [](std::future<bool>& write) { return write.get(); }) ==
           std::ssize(writes);
}

void rereadFiles(const LibraryDatabase& library, auto&& files) {
    const bool areRead = library.changeTogether([&] {
        for (const std::filesystem::path& file : files)
            library.shareDatabase()->addPresetFile(file);
        return true;
    });
    if (!areRead && library.shareDatabase())
        library.shareDatabase()->requestRescan();
}

}  // namespace

PresetTagging::Paths PresetTagging::collectFiles(const Paths& items) {
    if (list_.library().tellIfAway())
        return {};
    return LongWork(list_, "Reading presets", items.size())
        .doAside([items](const std::stop_token& stop) {
            return PresetFiles::collectFiles(items, stop);
        });
}

std::size_t PresetTagging::addPathsToFavourite(const Paths& items, std::int32_t mark) {
    return markFiles(collectFiles(items), mark);
}

std::size_t PresetTagging::markFiles(const Paths& files, std::int32_t mark) {
    if (!database())
        return 0;
    std::size_t count = 0;
    LongWork work(list_, "Updating preset database", files.size());
    const std::size_t marked = work.changeDatabase([&](std::size_t index) {
        const std::optional<PresetID> preset = database()->getPresetIDForPath(files[index]);
        count += preset.has_value();
        return !preset || database()->setTagInGroup(*preset, mark);
    });
    const bool isStored = marked == files.size();
    if (!isStored)
        prompts_.tellUnchangedDatabase();
    list_.notices().notifyTagsChanged();
    return isStored ? count : 0;
}

void PresetTagging::markPresets(const Records& presets, std::int32_t mark) {
    Paths files;
    for (const PresetListItem::Data& preset : presets)
        files.push_back(preset.getPath());
    addPathsToFavourite(files, mark);
}

void PresetTagging::importFavourites(const Path& file, bool replace,
                                     std::optional<std::int32_t> fileSet,
                                     std::optional<std::int32_t> target) {
    if (!database())
        return;
    std::optional<std::string> error;
    const bool isImported = list_.library().changeTogether([&] {
        if (replace && !database()->clearFavouriteSets(target ? std::optional(std::vector{*target})
                                                              : std::nullopt))
            return false;
        error =
            database()->importFavouritesFile(file, list_.getProductNames(), fileSet, target).error;
        return !error;
    });
    if (error)
        prompts_.tellError("Error during importing Favourites file", *error);
    else if (!isImported)
        prompts_.tellUnchangedDatabase();
    list_.notices().notifyTagsChanged();
}

// Batch by batch, so that files and database stay in step whatever ends the work. Presets that
// refuse the edit stay as they were. Known by their files, as a scan gives presets new IDs.
PresetTagging::Edited PresetTagging::editPresets(const Paths& files,
                                                 const std::function<bool(PresetID)>& edit) {
    std::set<Path> known;
    std::size_t refused = 0;
    bool isStored = true, areAllWritten = true;
    LongWork work(list_, "Saving presets", files.size());
    for (std::size_t first = 0; first < files.size(); first += filesAtOnce) {
        if (!work.goOn(first)) {
            isStored = false;
            prompts_.tellUnchangedDatabase();
            break;
        }
        std::vector<PresetID> edited;
        isStored = list_.library().changeTogether([&] {
            for (const Path& file :
                 std::span(files).subspan(first) | std::views::take(filesAtOnce)) {
                const std::optional<PresetID> preset = PresetFiles::isNativePresetFile(file)
                                                           ? database()->getPresetIDForPath(file)
                                                           : std::nullopt;
                if (!preset || !known.insert(file).second)
                    continue;
                if (database()->changeTogether([&] { return edit(*preset); }))
                    edited.push_back(*preset);
                else
                    ++refused;
            }
            return true;
        });
        if (!isStored) {
            prompts_.tellUnchangedDatabase();
            break;
        }
        areAllWritten &= writeBatch(edited, work);
    }
    finishWriting(areAllWritten);
    return {known.size(), refused, isStored && areAllWritten && refused == 0};
}

// Reads the files again: some may have refused, and a scan may have read them before the writing.
bool PresetTagging::writeBatch(std::span<const PresetID> presets, LongWork& work) {
    const std::shared_ptr<Database> database = list_.library().shareDatabase();
    if (!database)
        return false;
    std::vector<Header> headers;
    for (const PresetID preset : presets)
        if (const auto item = database->getPresetListItem(preset);
            item && PresetFiles::isNativePresetFile(item->getPath()))
            headers.push_back({item->getPath(), database->getPresetMeta(preset)});
    const bool areAllWritten =
        work.doAside([&, scope = std::make_unique<LibraryDatabase::FilesInWork>()]() mutable {
            const auto ended = std::move(scope);  // with the thread, as this handler may go on late
            return writeTogether(headers, database->tagDescription());
        });
    rereadFiles(list_.library(), headers | std::views::transform(&Header::file));
    if (!areAllWritten) {
        database->notifyPresetsChanged();
        database->notifyFoldersChanged();
    }
    return areAllWritten;
}

void PresetTagging::finishWriting(bool areAllWritten) {
    if (!areAllWritten)
        prompts_.tellFileError("Saving preset failed!");
    list_.texts().updatePatchMeta();
}

bool PresetTagging::writePresetMetaToFile(PresetID preset) {
    if (!database())
        return false;
    LongWork work(list_, "Saving presets", 1);
    const bool isWritten = writeBatch({&preset, 1}, work);
    finishWriting(isWritten);
    return isWritten;
}

bool PresetTagging::setCategoryTag(PresetID preset, TagID tag, TagReach reach) {
    Database* database = list_.library().getDatabase(Access::write);
    const auto item = database ? database->getPresetListItem(preset) : std::nullopt;
    if (!item || !PresetFiles::isNativePresetFile(item->getPath()))
        return false;
    return applyTag(item->getPath(), tag, reach);
}

// The wait may outlast a scan of another program, which numbers the presets anew.
bool PresetTagging::applyTag(const Path& file, TagID tag, TagReach reach) {
    const std::optional<PresetID> preset =
        list_.library().awaitWriting() ? database()->getPresetIDForPath(file) : std::nullopt;
    const bool isSet = preset && database()->changeTogether([&] {
        removeRivalTags(*database(), *preset, tag);
        return database()->addTag(*preset, tag);
    });
    const bool isDone = isSet && (reach == TagReach::database || writePresetMetaToFile(*preset));
    if (reach == TagReach::everywhere && !isSet)
        tellOfRefusedTag(!preset || database()->hasRoomForTag(*preset, tag));
    else if (reach == TagReach::everywhere)
        list_.notices().notifyTagsChanged();
    return isDone;
}

void PresetTagging::tellOfRefusedTag(bool hasRoom) const {
    hasRoom ? prompts_.tellUnchangedDatabase() : tellOfTagLimit(prompts_, 1);
}

std::size_t PresetTagging::setCategoryTagForAll(const Paths& files, TagID tag, bool replace) {
    const Edited presets = editPresets(files, [&](PresetID preset) {
        (replace ? removeTagsOfSameKind : removeRivalTags)(*database(), preset, tag);
        return database()->addTag(preset, tag);
    });
    if (presets.refused > 0)
        tellOfTagLimit(prompts_, presets.refused);
    list_.notices().notifyTagsChanged();
    return presets.found;
}

bool PresetTagging::changeTags(const Paths& files, const std::vector<TagID>& taken,
                               const std::vector<TagID>& given) {
    const Edited presets = editPresets(files, [&](PresetID preset) {
        const auto take = [&](TagID tag) { return database()->removeTag(preset, tag); };
        const auto give = [&](TagID tag) {
            if (isTaggedWith(*database(), preset, tag))
                return true;
            removeRivalTags(*database(), preset, tag);
            return database()->addTag(preset, tag);
        };
        database()->rereadIfChanged(preset);
        return std::ranges::all_of(taken, take) && std::ranges::all_of(given, give);
    });
    if (presets.refused > 0)
        tellOfTagLimit(prompts_, presets.refused);
    list_.notices().notifyTagsChanged();
    return presets.isComplete;
}

std::size_t PresetTagging::clearTags(const Paths& files, TagID lowest, TagID highest) {
    const Edited presets = editPresets(
        files, [&](PresetID id) { return database()->removeTagRange(id, lowest, highest); });
    if (presets.refused > 0)
        prompts_.tellUnchangedDatabase();
    list_.notices().notifyTagsChanged();
    return presets.found;
}

std::size_t PresetTagging::setPresetMetaValue(const Paths& files, MetaField field,
                                              std::string_view value) {
    const Edited presets =
        editPresets(files, [&](PresetID id) { return database()->setMetaValue(id, field, value); });
    if (presets.refused > 0)
        prompts_.tellUnchangedDatabase();
    list_.notices().notifyMetaValuesChanged(field);
    return presets.found;
}

bool PresetTagging::renameMetaValue(MetaField field, const std::string& oldValue,
                                    const std::string& newValue) {
    const PresetMetaBranch* branch = PresetMetaBranch::find(field);
    if (!branch || !database() || newValue == oldValue)
        return false;
    const PresetPrompts::Placeholders names = {{"type", branch->typeName}, {"name", newValue}};
    if (isValueInUse(list_, *branch, newValue) &&
        prompts_.ask(prompts_.text("Same {type}", names),
                     prompts_.text("There is already a {type} named '{name}'", names),
                     {"Cancel", "Merge"}) != "Merge")
        return false;
    if (!database())
        return false;

    const auto queryPresets = [&] {
        return database()->queryPresetListBound(
            AM_Presets::buildFolderPresetsQuery(branch->condition(), true, {}), {oldValue});
    };
    Paths files;
    const bool isRenamed = list_.library().changeTogether([&] {
        for (const PresetListItem::Data& preset : queryPresets())
            if (PresetFiles::isNativePresetFile(preset.getPath()))
                database()->rereadIfChanged(preset.id);
        for (const PresetListItem::Data& preset : queryPresets())
            files.push_back(preset.getPath());
        return database()->renameMetaValue(field, oldValue, newValue);
    });
    if (!isRenamed) {
        prompts_.tellUnchangedDatabase();
        return false;
    }
    // A scan may meanwhile have read the old value again.
    const Edited presets = editPresets(
        files, [&](PresetID id) { return database()->setMetaValue(id, field, newValue); });
    if (!presets.isComplete)  // some files keep the old value
        rereadFiles(list_.library(), files | std::views::filter(PresetFiles::isNativePresetFile));
    const DbPath parent(branch->typeName);
    if (list_.shown().getDisplayedFolderPath() == parent.join(oldValue))
        list_.tree().followMovedFolder(
            parent.join(oldValue), parent.join(newValue.empty() ? branch->noValueName : newValue));
    list_.notices().notifyMetaValuesChanged(field);
    return presets.isComplete;
}

bool PresetTagging::assignMetaValue(MetaField field, const Paths& items, const std::string& value,
                                    bool isExisting) {
    const PresetMetaBranch* branch = PresetMetaBranch::find(field);
    if (!branch || !database())
        return false;
    const PresetPrompts::Placeholders names = {{"type", branch->typeName}, {"name", value}};
    if (!isExisting && isValueInUse(list_, *branch, value) &&
        prompts_.ask(prompts_.text("{type} already exists", names),
                     prompts_.text("A {type} named '{name}' already exists", names),
                     {"Cancel", "Add"}) != "Add")
        return false;
    setPresetMetaValue(collectFiles(items), field, value);
    return list_.library().isDatabaseReady();
}

void PresetTagging::consolidatePresets(const std::vector<PresetFolder*>& folders) {
    if (!database())
        return;
    AM_STD::traceText("Starting to consolidate presets...");
    Paths files;
    for (PresetFolder* top : folders)
        top->forEachFolder([&](PresetFolder& folder) {
            std::ranges::move(folder.getPresetPaths(), std::back_inserter(files));
        });
    const Edited presets = editPresets(files, [&](PresetID preset) {
        database()->rereadIfChanged(preset);
        return true;
    });
    AM_STD::traceFormat("Finished consolidating {} presets.", presets.found);
}
