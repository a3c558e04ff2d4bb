// Authors and banks as folders.
#include "presets/folders/PresetMetaFolders.h"

#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "presets/folders/PresetDrop.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetTagging.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

namespace {

using AM_Presets::MetaField;

constexpr PresetMetaBranch metaBranches[] = {
    {MetaField::author, "Author", "author", AM_Presets::noAuthorName, "BrowserIcon-AuthorFolder",
     &AM_Presets::Preferences::hideAuthorFolder, "Remove Author from Presets",
     "AM_PresetFolder.newAuthor"},
    {MetaField::bank, "Bank", "bank", AM_Presets::noBankName, "BrowserIcon-BankFolder",
     &AM_Presets::Preferences::hideBankFolder, "Remove Presets from Bank",
     "AM_PresetFolder.newBank"},
};

bool isValidMetaValueName(std::string_view name, const PresetPrompts& prompts) {
    if (name.find_first_of("/\\") == name.npos)
        return true;
    prompts.tell("Invalid Characters", prompts.text("Name can't include / or \\ characters."));
    return false;
}

const char* describeNewValue(MetaField field, const PresetDrop& drop) {
    const bool hasFolders = drop.files.size() < drop.count();
    if (field == MetaField::author)
        return hasFolders ? "Assign New Author to Folder Content" : "Assign New Author to Presets";
    if (!hasFolders)
        return "Create New Bank with Presets";
    return drop.files.empty() ? "Create New Bank with Folder Content"
                              : "Create New Bank with Presets & Folder Contents";
}

std::string suggestBankName(const PresetDrop& drop) {
    if (!drop.files.empty()) {
        const std::filesystem::path first = drop.files[0];
        return drop.numOffered == 1 ? first.stem() : first.parent_path().filename();
    }
    if (!drop.directories.empty())
        return AM_Presets::plainAbsolutePath(drop.directories[0]).filename();
    return drop.treeFolders.at(0)->getFileName();
}

}  // namespace

const PresetMetaBranch* PresetMetaBranch::find(MetaField field) {
    const auto found = std::ranges::find(metaBranches, field, &PresetMetaBranch::field);
    return found == std::end(metaBranches) ? nullptr : found;
}

PresetMetaParentFolder::PresetMetaParentFolder(ModulePresetList& list, MetaField field)
    : PresetMetaParentFolder(list, *PresetMetaBranch::find(field)) {}

PresetMetaParentFolder::PresetMetaParentFolder(ModulePresetList& list,
                                               const PresetMetaBranch& branch)
    : PresetFolder(list, branch.typeName, {branch.iconName, true, branch.hiddenBy}),
      branch_(branch) {}

void PresetMetaParentFolder::onDatabaseUpdated() {
    const AM_Presets::Database* database =
        list_.library().getDatabase(LibraryDatabase::Access::read);
    if (!database)
        return;
    std::vector<std::string> values =
        database->queryStrings(buildValuesQuery(branch_.column, list_.tree().getDisplayRootPath()));
    std::vector<std::string> names = values;
    names.emplace_back(branch_.noValueName);
    values.emplace_back();
    setSubFolders(names, [&](std::size_t position) {
        return std::make_unique<PresetMetaDataFolder>(list_, branch_, values[position]);
    });
}

AM_DragDrop::DropDescription PresetMetaParentFolder::describeDrop(AM_DragDrop::Session& session) {
    const PresetDrop drop(session, list_, PresetDrop::Formats::native);
    if (drop.count() == 0 || drop.onlyTreeFolder() == this)
        return {};
    const AM_DragDrop::DropDescription offer =
        offerDrop(session, drop.count(), AM_Clipboard::Operation::assign,
                  list_.prompts().text(describeNewValue(branch_.field, drop)));
    if (!drop.files.empty())
        return offer;
    return drop.describe(session, {}, [offer, this](const PresetDrop::Counts& counts) {
        return counts.presets > 0
                   ? offer
                   : refuseDrop(list_.prompts().text("Folder empty - Nothing to Do"));
    });
}

PresetFolder::Paths PresetMetaParentFolder::performDrop(AM_DragDrop::Session& session) {
    const PresetDrop drop(session, list_, PresetDrop::Formats::native);
    const Paths presets = drop.collectPresetPaths();
    if (presets.empty())
        return {};
    const std::string suggestion = branch_.field == MetaField::bank ? suggestBankName(drop) : "";
    list_.getViewMan().prompts().showDialog(
        branch_.dialogName,
        {AM_Dialog::makeTextProperty("Name", suggestion),
         AM_Dialog::makeSizeProperty("Name", longestNameSize)},
        [list = &list_, life = list_.lifetime(), field = branch_.field,
         presets](const AM_Dialog::Result& result) {
            const std::string name = result.text("Name");
            if (result.action == "Create" && !life.expired() &&
                isValidMetaValueName(name, list->prompts()))
                list->tags().assignMetaValue(field, presets, name, false);
        });
    return presets;
}

PresetMetaDataFolder::PresetMetaDataFolder(ModulePresetList& list, const PresetMetaBranch& branch,
                                           std::string value)
    : PresetFolderWithCountInName(list, value.empty() ? std::string(branch.noValueName) : value,
                                  {value.empty() ? "BrowserIcon-UntaggedFolder" : branch.iconName}),
      branch_(branch),
      value_(std::move(value)) {}

PresetQuery PresetMetaDataFolder::getQuery() const {
    return PresetQuery::of(shownPresets().where(branch_.condition()), {value_});
}

bool PresetMetaDataFolder::rename(std::string_view newName) {
    return canRename() && isValidMetaValueName(newName, list_.prompts()) &&
           list_.tags().renameMetaValue(branch_.field, value_, std::string(newName));
}

std::string PresetMetaDataFolder::getRemoveText() const {
    return list_.prompts().text(branch_.removeText);
}

void PresetMetaDataFolder::remove() {
    list_.tags().setPresetMetaValue(getPresetPaths(), branch_.field, "");
}

bool PresetMetaDataFolder::isOfSameBranch(const PresetFolder* other) const {
    return other && other->getParent() == getParent();
}

AM_DragDrop::DropDescription PresetMetaDataFolder::describeDrop(AM_DragDrop::Session& session) {
    const PresetDrop drop(session, list_, PresetDrop::Formats::native);
    const PresetFolder* source = drop.onlyTreeFolder();
    if (drop.count() == 0 || source == this)
        return {};
    const PresetPrompts& prompts = list_.prompts();
    return offerDrop(
        session, drop.count(), AM_Clipboard::Operation::assign,
        isOfSameBranch(source)
            ? prompts.text("Merge {metaDataType} '{folderSource}' with '{folderDestination}'",
                           {{"metaDataType", branch_.typeName},
                            {"folderSource", source->getNameRef()},
                            {"folderDestination", getNameRef()}})
            : prompts.text("Change {metaDataTypeSource} to {metaDataTypeDestination}",
                           {{"metaDataTypeSource", branch_.typeName},
                            {"metaDataTypeDestination", getNameRef()}}));
}

PresetFolder::Paths PresetMetaDataFolder::performDrop(AM_DragDrop::Session& session) {
    const PresetDrop drop(session, list_, PresetDrop::Formats::native);
    const Paths presets = drop.collectPresetPaths();
    const bool merges = std::ranges::any_of(
        drop.treeFolders, [this](const PresetFolder* folder) { return isOfSameBranch(folder); });
    if (!presets.empty() && list_.tags().assignMetaValue(branch_.field, presets, value_, true) &&
        merges)
        list_.shown().showFolder(*this);
    return presets;
}
