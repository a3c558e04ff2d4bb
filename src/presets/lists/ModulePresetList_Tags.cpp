// Marks, tags, authors and banks: the database first, in one transaction, then the files' headers.
#include "AM_STD/AM_TraceFormat.h"
#include "presets/folders/PresetMetaFolders.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetFiles.h"

#include <set>

namespace {

using AM_Presets::Database;
using AM_Presets::PresetID;
using AM_Presets::TagID;

void removeRivalTags(Database& database, PresetID preset, TagID tag) {
    const AM_Tags::TagGroup* group = database.tagDescription().findGroupOfTag(tag);
    if (group && group->mode == AM_Tags::GroupMode::pairs)
        database.removeTag(preset, tag ^ 1);
    else if (group && group->parentID && database.tagDescription().displaysGroups)
        database.removeTagRange(preset, group->minTagID,
                                tag == group->minTagID ? group->maxTagID : group->minTagID);
}

// The tag's group, with its siblings if it is a sub-category.
void removeTagsOfSameKind(Database& database, PresetID preset, TagID tag) {
    const AM_Tags::TagGroup* group = database.tagDescription().findGroupOfTag(tag);
    if (!group)
        return;
    // A group with a parent is replaced by all child groups of that parent, its own among them. A
    // group without one stands alone.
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

void tellOfUnwritableDatabase(const PresetPrompts& prompts) {
    prompts.tellError("Error", prompts.text("Preset database was not updated."));
}

bool isValueInUse(const ModulePresetList& list, const PresetMetaBranch& branch,
                  const std::string& value) {
    // Counts within what the list shows, by its junk setting and display root. The database is
    // used unchecked, so callers must first make sure that it is ready.
    const std::string count = buildFolderPresetsCountQuery(branch.condition(), list.isShowJunk(),
                                                           list.getDisplayRootPath());
    return list.getDatabase(ModulePresetList::Access::any)->queryCountBound(count, {value}) > 0;
}

std::vector<PresetID> nativeAmong(const Database::PresetRecords& presets) {
    // The set drops duplicates, as a preset may be listed in more than one folder.
    std::set<PresetID> ids;
    for (const PresetListItem::Data& preset : presets)
        if (PresetFiles::isNativePresetFile(preset.getPath()))
            ids.insert(preset.id);
    return {ids.begin(), ids.end()};
}

}  // namespace

std::size_t ModulePresetList::addPathsToFavourite(const Paths& items, std::int32_t mark) {
    Database* database = getDatabase(Access::write);
    if (!database)
        return 0;
    const Paths files = PresetFiles::collectFiles(items);
    std::size_t count = 0;
    // Stops at the first mark that cannot be set and gives up the whole transaction, so either all
    // known files are marked or none.
    const bool isStored = database->changeTogether([&] {
        return std::ranges::all_of(files, [&](const Path& file) {
            const std::optional<PresetID> preset = database->getPresetIDForPath(file);
            // A file the database does not know is passed over without failing the rest: of five
            // files with two unknown, three are counted.
            count += preset.has_value();
            return !preset || database->setTagInGroup(*preset, mark);
        });
    });
    if (!isStored)
        tellOfUnwritableDatabase(prompts_);
    notifyTagsChanged();
    // The count may already include presets whose marks were taken back, so it holds only if the
    // transaction did.
    return isStored ? count : 0;
}

void ModulePresetList::markPresets(const Records& presets, std::int32_t mark) {
    Paths files;
    for (const PresetListItem::Data& preset : presets)
        files.push_back(preset.getPath());
    addPathsToFavourite(files, mark);
}

void ModulePresetList::importFavourites(const Path& file, bool replace,
                                        std::optional<std::int32_t> fileSet,
                                        std::optional<std::int32_t> target) {
    Database* database = getDatabase(Access::write);
    if (!database)
        return;
    std::optional<std::string> error;
    const bool isImported = database->changeTogether([&] {
        // Clearing shares the transaction with the import, so a file that cannot be imported does
        // not cost the user the old favourites.
        if (replace && !database->clearFavouriteSets(target ? std::optional(std::vector{*target})
                                                            : std::nullopt))
            return false;
        error = database->importFavouritesFile(file, getProductNames(), fileSet, target).error;
        return !error;
    });
    // An error text comes from the import itself. Failure without one means that clearing or
    // storing did not work, which is the database's doing.
    if (error)
        prompts_.tellError("Error during importing Favourites file", *error);
    else if (!isImported)
        tellOfUnwritableDatabase(prompts_);
    notifyTagsChanged();
}

std::vector<PresetID> ModulePresetList::findNativePresets(const Paths& files) const {
    std::set<PresetID> presets;
    // Without a writable database the result is empty. The methods that edit rely on this, as
    // editPresets then returns before it touches database_.
    if (const Database* database = getDatabase(Access::write))
        for (const Path& file : files)
            if (PresetFiles::isNativePresetFile(file))
                if (const std::optional<PresetID> preset = database->getPresetIDForPath(file))
                    presets.insert(*preset);
    return {presets.begin(), presets.end()};
}

// Gives how many the edit has refused; those stay as they were.
std::size_t ModulePresetList::editPresets(const std::vector<PresetID>& presets,
                                          const std::function<bool(PresetID)>& edit) {
    // Also guards database_, which may be null when findNativePresets gave nothing.
    if (presets.empty())
        return 0;
    std::vector<PresetID> edited;
    const bool isStored = database_->changeTogether([&] {
        std::ranges::copy_if(presets, std::back_inserter(edited), [&](PresetID preset) {
            // Each preset has a transaction within the outer one. If the edit returns false, only
            // that preset's changes are undone, and it is left out of the edited ones.
            return database_->changeTogether([&] { return edit(preset); });
        });
        return true;
    });
    if (!isStored) {
        tellOfUnwritableDatabase(prompts_);
        // The error has been told already. Callers take any other number as refusals and would
        // show a second message.
        return 0;
    }
    // Files are written only once the database has stored everything, and only for presets whose
    // edit went through.
    writeHeaders(edited);
    // With ten presets and two refused, eight are in edited and the result is 2.
    return presets.size() - edited.size();
}

bool ModulePresetList::writeHeaders(const std::vector<PresetID>& presets) {
    bool areAllWritten = true;
    for (const PresetID preset : presets) {
        const std::optional<PresetListItem::Data> item = database_->getPresetListItem(preset);
        // Nothing is left to do for a preset that has gone from the database, is not a native
        // file, or was rewritten successfully. Only a failed rewrite goes on below.
        if (!item || !PresetFiles::isNativePresetFile(item->getPath()) ||
            PresetFiles::rewritePresetMeta(item->getPath(), database_->getPresetMeta(preset),
                                           database_->tagDescription()))
            continue;
        areAllWritten = false;
        // The file could not take the new values, so the database takes the file's again and the
        // two keep agreeing.
        database_->updatePresetFromFile(preset, item->getPath());
    }
    // One message for the whole batch, however many files failed.
    if (!areAllWritten)
        prompts_.tellFileError("Saving preset failed!");
    // The loaded preset keeps its own copy of these texts in parameters, which must follow when
    // its header was among those written.
    if (const std::optional<PresetID> current = getCurrentID();
        current && std::ranges::count(presets, *current))
        updatePatchMeta();
    return areAllWritten;
}

bool ModulePresetList::writePresetMetaToFile(PresetID preset) {
    return database_ && writeHeaders({preset});
}

void ModulePresetList::updatePatchMeta() {
    const std::optional<PresetID> current = getCurrentID();
    if (!current)
        return;
    const AM_Presets::PresetMeta meta = database_->getPresetMeta(*current);
    setCoreText("MetaB", meta.bank);
    setCoreText("MetaA", meta.author);
    setCoreText("MetaD", meta.desc);
    setCoreText("MetaH", meta.use);
    for (const auto& [parameter, group] : {std::pair{"MetaCat", AM_Tags::categoriesGroupName},
                                           {"MetaF", AM_Tags::featuresGroupName},
                                           {"MetaCha", AM_Tags::characterGroupName}})
        if (const auto tags = PresetFiles::listTags(group, meta, database_->tagDescription()))
            setCoreText(parameter, *tags);
}

bool ModulePresetList::setCategoryTag(PresetID preset, TagID tag, TagReach reach) {
    Database* database = getDatabase(Access::write);
    const auto item = database ? database->getPresetListItem(preset) : std::nullopt;
    if (!item || !PresetFiles::isNativePresetFile(item->getPath()))
        return false;
    return applyTag(preset, tag, reach);
}

bool ModulePresetList::applyTag(PresetID preset, TagID tag, TagReach reach) {
    // Removing rivals and adding the tag belong together: if the tag is refused, the rivals come
    // back.
    const bool isSet = database_->changeTogether([&] {
        removeRivalTags(*database_, preset, tag);
        return database_->addTag(preset, tag);
    });
    // With a reach of database the file is left alone. Any other reach also needs the header to be
    // written for the result to be true.
    const bool isDone = isSet && (reach == TagReach::database || writeHeaders({preset}));
    // Messages and notices are for the widest reach only; with a narrower one the caller has just
    // the result to go by.
    if (reach == TagReach::everywhere && !isSet)
        tellOfTagLimit(prompts_, 1);
    else if (reach == TagReach::everywhere)
        notifyTagsChanged();
    return isDone;
}

std::size_t ModulePresetList::setCategoryTagForAll(const Paths& files, TagID tag, bool replace) {
    const std::vector<PresetID> presets = findNativePresets(files);
    const std::size_t refused = editPresets(presets, [&](PresetID preset) {
        (replace ? removeTagsOfSameKind : removeRivalTags)(*database_, preset, tag);
        return database_->addTag(preset, tag);
    });
    if (refused > 0)
        tellOfTagLimit(prompts_, refused);
    notifyTagsChanged();
    // Counts the native presets found, including any that refused the tag.
    return presets.size();
}

std::size_t ModulePresetList::clearTags(const Paths& files, TagID lowest, TagID highest) {
    const std::vector<PresetID> presets = findNativePresets(files);
    // A count other than 0 means that some presets could not be changed. There is no tag limit to
    // blame when removing, so the database is named.
    if (editPresets(presets,
                    [&](PresetID id) { return database_->removeTagRange(id, lowest, highest); }))
        tellOfUnwritableDatabase(prompts_);
    notifyTagsChanged();
    return presets.size();
}

std::size_t ModulePresetList::setPresetMetaValue(const Paths& files, MetaField field,
                                                 std::string_view value) {
    const std::vector<PresetID> presets = findNativePresets(files);
    if (editPresets(presets,
                    [&](PresetID id) { return database_->setMetaValue(id, field, value); }))
        tellOfUnwritableDatabase(prompts_);
    notifyMetaValuesChanged(field);
    return presets.size();
}

bool ModulePresetList::renameMetaValue(MetaField field, const std::string& oldValue,
                                       const std::string& newValue) {
    const PresetMetaBranch* branch = PresetMetaBranch::find(field);
    if (!branch || !isDatabaseReady() || newValue == oldValue)
        return false;
    const PresetPrompts::Placeholders names = {{"type", branch->typeName}, {"name", newValue}};
    // Renaming to a value in use would join the two for good, so it needs a yes. Any answer but
    // Merge stops it.
    if (isValueInUse(*this, *branch, newValue) &&
        prompts_.ask(prompts_.text("Same {type}", names),
                     prompts_.text("There is already a {type} named '{name}'", names),
                     {"Cancel", "Merge"}) != "Merge")
        return false;
    // Asked again because the database may have changed state while the question was open.
    if (!isDatabaseReady())
        return false;

    // Gathered before the rename, as the old value would find nothing afterwards. The query is not
    // narrowed by the list's junk setting or display root, unlike the count above.
    const std::vector<PresetID> presets = nativeAmong(database_->queryPresetListBound(
        AM_Presets::buildFolderPresetsQuery(branch->condition(), true, {}), {oldValue}));
    const bool isRenamed = database_->changeTogether([&] {
        // Takes in what has changed in the files since they were last read, since writeHeaders
        // will put the database's values over it.
        for (const PresetID preset : presets)
            database_->rereadIfChanged(preset);
        return database_->renameMetaValue(field, oldValue, newValue);
    });
    if (!isRenamed) {
        tellOfUnwritableDatabase(prompts_);
        return false;
    }
    const bool areAllWritten = writeHeaders(presets);
    const DbPath parent(branch->typeName);
    // The folder's path contains the value, so a displayed folder would be lost by the rename. An
    // empty new value leads to the branch's folder for presets without one.
    if (displayedFolderPath_ == parent.join(oldValue))
        followMovedFolder(parent.join(oldValue),
                          parent.join(newValue.empty() ? branch->noValueName : newValue));
    notifyMetaValuesChanged(field);
    // False here does not mean that the rename was undone: it stands, except for presets whose
    // files could not be written.
    return areAllWritten;
}

bool ModulePresetList::assignMetaValue(MetaField field, const Paths& items,
                                       const std::string& value, bool isExisting) {
    const PresetMetaBranch* branch = PresetMetaBranch::find(field);
    if (!branch || !isDatabaseReady())
        return false;
    const PresetPrompts::Placeholders names = {{"type", branch->typeName}, {"name", value}};
    // The question is only for a name typed as new that turns out to exist. A value picked as
    // existing goes straight through.
    if (!isExisting && isValueInUse(*this, *branch, value) &&
        prompts_.ask(prompts_.text("{type} already exists", names),
                     prompts_.text("A {type} named '{name}' already exists", names),
                     {"Cancel", "Add"}) != "Add")
        return false;
    setPresetMetaValue(PresetFiles::collectFiles(items), field, value);
    // Tells whether the database is still ready, not whether each preset took the value; refusals
    // are reported by setPresetMetaValue.
    return isDatabaseReady();
}

void ModulePresetList::consolidatePresets(const std::vector<PresetFolder*>& folders) {
    if (!isDatabaseReady())
        return;
    AM_STD::traceText("Starting to consolidate presets...");
    Records records;
    // All records are collected before any preset is edited, so the folders are not walked while
    // their contents change.
    for (PresetFolder* top : folders)
        top->forEachFolder([&](PresetFolder& folder) {
            for (const PresetListItem& item : folder.getPresets())
                records.push_back(item.data());
        });
    const std::vector<PresetID> presets = nativeAmong(records);
    // The edit accepts each preset even if its file had not changed, so editPresets goes on to
    // write the header of every one. That brings file and database into line.
    editPresets(presets, [&](PresetID preset) {
        database_->rereadIfChanged(preset);
        return true;
    });
    AM_STD::traceFormat("Finished consolidating {} presets.", presets.size());
}
