// Finds the folders and files of a list, and builds its first tree.
#include "presets/lists/AM_PresetManager.h"

#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "Platform/AM_Platform.h"
#include "presets/database/DamagedDatabase.h"
#include "presets/folders/PresetFavouriteFolders.h"
#include "presets/folders/PresetMetaFolders.h"
#include "presets/folders/PresetSearchFolders.h"
#include "presets/folders/PresetTagFolders.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

namespace {

void addModuleRootFolder(ModulePresetList& list) {
    const ProductNames names = list.getProductNames();
    const std::optional<std::filesystem::path> directory =
        list.getKind() == PresetListKind::tuning
            ? SFindDirectory(FolderKind::tuneFiles, FolderDomain::common, names)
            : SFindModuleDirectory(FolderDomain::common, names.maker, names.product,
                                   names.subProduct, list.getFolderName());
    if (!directory)
        return;
    auto& local = list.tree().getRoot().addSubFolder<PresetFSFolder>(
        std::string(AM_Presets::localRootName), *directory, false);
    local.rebuildSubFolders();
    list.tree().finishTreeSetup();

    const auto firstFilled = [&](std::string_view nameStart) {
        const auto found = std::ranges::find_if(local.getSubFolders(), [&](const auto& folder) {
            return folder->getNameRef().starts_with(nameStart) && folder->hasPresets();
        });
        return found == local.getSubFolders().end() ? nullptr : found->get();
    };
    PresetFolder* factory = firstFilled("Factory");
    PresetFolder* filled = factory ? factory : firstFilled("");
    list.shown().showFolder(filled && !local.hasPresets() ? *filled : local);
}

void createDomainFolder(ModulePresetList& list, FolderDomain domain, std::string_view name) {
    if (const auto directory = SFindDirectory(FolderKind::presets, domain, list.getProductNames()))
        list.tree().getRoot().addSubFolder<PresetDBFolder>(std::string(name), *directory, false);
    else
        AM_STD::traceText("AM_View_Interface::scanPresetFolders createDomainFolder failed");
}

PresetFolder& addGroupFolder(PresetFolder& parent, std::string_view name, bool isDraggable,
                             const PreferenceDescriptor* hiddenBy = nullptr) {
    return parent.addSubFolder<PresetVirtualFolder>(
        std::string(name),
        PresetFolder::Look{std::string(AM_Presets::tagsFolderIcon), isDraggable, hiddenBy});
}

void addTagFolders(PresetFolder& parent, const AM_Tags::TagGroup& group,
                   const AM_Tags::Description& tags, AM_Tags::NameForm form) {
    for (const AM_Tags::Tag& tag : group.tags)
        parent.addSubFolder<PresetTagFolder>(tags.getTagDisplayName(tag.tagID, form), tag.tagID);
}

void makeCategoriesFolder(PresetFolder& parent, const AM_Tags::Description& tags) {
    PresetFolder& folder = addGroupFolder(parent, AM_Tags::categoriesGroupName, false);
    const AM_Tags::TagGroup* categories = tags.findGroupByName(AM_Tags::categoriesGroupName);
    if (!categories)
        return;
    for (const AM_Tags::TagGroup* group : tags.getChildGroups(categories->tagGroupID)) {
        if (tags.displaysGroups)
            addTagFolders(addGroupFolder(folder, group->name, true), *group, tags,
                          AM_Tags::NameForm::plain);
        else
            addTagFolders(folder, *group, tags, AM_Tags::NameForm::alternative);
    }
}

void makeTagsFolder(PresetFolder& root, const AM_Tags::Description& tags) {
    PresetFolder& folder =
        addGroupFolder(root, "Tags", false, &AM_Presets::Preferences::hideTagsFolder);
    makeCategoriesFolder(folder, tags);
    for (const std::string_view name : {AM_Tags::featuresGroupName, AM_Tags::characterGroupName})
        if (const AM_Tags::TagGroup* group = tags.findGroupByName(name))
            addTagFolders(addGroupFolder(folder, name, name == AM_Tags::characterGroupName), *group,
                          tags, AM_Tags::NameForm::plain);
    folder.addSubFolder<PresetUntaggedFolder>();
}

void addQueryFolders(PresetFolder& root, const AM_Tags::Description& tags) {
    root.addSubFolder<PresetSearchFolder>(PresetSearchFolder::Kind::history);
    root.addSubFolder<PresetSearchFolder>(PresetSearchFolder::Kind::saved);
    root.addSubFolder<PresetMetaParentFolder>(AM_Presets::MetaField::bank);
    auto& favourites = root.addSubFolder<PresetFavouriteParentFolder>();
    for (std::int32_t set = AM_Presets::junkMark + 1; set < tags.countMarks(); ++set)
        favourites.addSubFolder<PresetFavouriteFolder>(set);
    root.addSubFolder<PresetFavouriteFolder>(AM_Presets::junkMark);
    if (tags.groups.size() > 1)
        makeTagsFolder(root, tags);
    root.addSubFolder<PresetMetaParentFolder>(AM_Presets::MetaField::author);
    root.addSubFolder<PresetDoubleNameFolder>();
}

std::string libraryFileName(const ModulePresetList& list, std::string_view extension) {
    return fmt::format("{}_{}{}", list.getProductNames().subProduct, list.getFolderName(),
                       extension);
}

// A second call only reloads the searches.
void startDatabase(AM_Presets::Database& database, const ModulePresetList& list,
                   const std::filesystem::path& scripts) {
    for (const auto& folder : list.tree().getRoot().getSubFolders())
        if (const PresetFileFolder* files = folder->asFileFolder())
            database.addRootFolder(folder->getDBPath(), files->getPath());
    database.initialize(scripts / libraryFileName(list, ".tags"),
                        scripts / (list.getProductNames().subProduct + ".nksmap"),
                        list.preferences().get(AM_Presets::Preferences::scanOnStartup),
                        list.library().scanOptions());
    database.publishState();
}

void renameLegacyDatabase(const std::filesystem::path& file) {
    const auto legacy = std::filesystem::path(file).replace_extension(".db");
    if (!PresetFiles::isPresent(file) && PresetFiles::isPresent(legacy))
        PresetFiles::moveItem(legacy, file);
}

std::shared_ptr<AM_Presets::Database> openDatabase(const ModulePresetList& list,
                                                   const std::filesystem::path& file) {
    const bool mayBeCopied = PresetFiles::hasJustChanged(file);
    try {
        return std::make_shared<AM_Presets::Database>(file);
    } catch (const AM_Sqlite::sqlite_exception& error) {
        if (!AM_Sqlite::isDamage(error) || mayBeCopied)
            throw;
    }
    if (const auto damaged = AM_Presets::replaceDamagedDatabase(file))
        list.prompts().tellError(
            "Preset Database damaged",
            list.prompts().text("All presets are being read anew. Favourites and searches that "
                                "could still be read are kept. The damaged file is '{path}'.",
                                {{"path", damaged->native()}}));
    auto database = std::make_shared<AM_Presets::Database>(file);
    database->requestRescan();  // another program may still own the damaged one
    return database;
}

// The user may have no other disk, so that one isn't mentioned again.
void tellOpeningFailed(const ModulePresetList& list, const std::filesystem::path& file,
                       const std::exception& error) {
    constexpr std::string_view title = "Preset Database not accessible";
    if (!dynamic_cast<const AM_Presets::DiskWithoutLocks*>(&error)) {
        list.prompts().tellError(
            title, list.prompts().text(
                       "Please fix permission, then restart. Path: '{path}' Error: '{message}'",
                       {{"path", file.native()}, {"message", error.what()}}));
        return;
    }
    const std::string folder = file.parent_path();  // that of all editions
    const ProductNames names = list.getProductNames();
    const std::string setting = fmt::format("{}/{}/DiskWithoutLocks", names.maker, names.product);
    constexpr auto scope = AM_Platform::SettingScope::user;
    if (AM_Platform::readSetting(scope, setting) == folder)
        return;
    AM_Platform::writeSetting(scope, setting, folder);
    list.prompts().tellError(
        title,
        list.prompts().text("The disk of '{path}' has no file locks. Favourites and searches "
                            "will be lost when your music program ends, unless you move the "
                            "data folder to another disk.",
                            {{"path", folder}}));
}

}  // namespace

AM_PresetManager& getPresetManager() {
    static AM_PresetManager manager;
    return manager;
}

AM_PresetManager::~AM_PresetManager() {
    for (const auto& [file, database] : databases_)
        database->notify(&AM_Presets::DatabaseUpdatesDelegate::onDatabaseClosing);
}

std::string modulePresetFolderName(std::string_view moduleName) {
    std::string_view name = moduleNameBeforeSlash(moduleName);
    name = name.substr(0, name.find_last_not_of("0123456789 \t") + 1);
    return std::string(name == "Amp Envelope" || name == "Mod Envelope" ? "Envelope" : name);
}

std::unique_ptr<ModulePresetList> AM_PresetManager::createPresetList(
    AM_ViewMan& viewMan, const PresetListRequest& request) {
    auto list = std::make_unique<ModulePresetList>(viewMan, request);
    if (!list->isMainList()) {
        addModuleRootFolder(*list);
        return list;
    }
    if (const auto scripts = viewMan.paths().getPath(AM_PathKind::scripts)) {
        AM_FilesystemSupport::ensureDirectory(*scripts);
        scanPresetFolders(*list, *scripts);
    }
    if (!list->library().getTagDescription())
        viewMan.clock().allowImageLoading();  // there is no scan to wait for
    return list;
}

void AM_PresetManager::scanPresetFolders(ModulePresetList& list,
                                         const std::filesystem::path& scripts) {
    const auto folder =
        SFindDirectory(FolderKind::presetDatabase, FolderDomain::user, list.getProductNames());
    if (!folder)
        AM_STD::traceText("Failed to initialize the database");
    createDomainFolder(list, FolderDomain::common, AM_Presets::localRootName);
    createDomainFolder(list, FolderDomain::user, AM_Presets::userRootName);
    if (list.tree().getRoot().getSubFolders().empty())
        return;

    // Where the folder can't be made, opening fails and the database lives in memory.
    const auto database = getOrCreateDatabase(
        list, folder.value_or(scripts / "PresetDatabase") / libraryFileName(list, ".presetsdb"),
        scripts);
    addQueryFolders(list.tree().getRoot(), database->tagDescription());
    list.library().setDatabase(database);
    list.tree().finishTreeSetup();
    list.notices().catchUp();
}

void AM_PresetManager::reopenDatabase(ModulePresetList& list) {
    const auto scripts = list.getViewMan().paths().getPath(AM_PathKind::scripts);
    if (!scripts)
        return;
    const std::filesystem::path file = list.library().shareDatabase()->file();
    list.library().setDatabase(getOrCreateDatabase(list, file, *scripts));
    list.notices().catchUp();
}

std::shared_ptr<AM_Presets::Database> AM_PresetManager::getOrCreateDatabase(
    ModulePresetList& list, const std::filesystem::path& file,
    const std::filesystem::path& scripts) {
    std::shared_ptr<AM_Presets::Database>& database = databases_[file];
    const auto isInMemory = [&] { return database && database->file() == AM_Sqlite::inMemory; };
    try {
        // The disk may have become writable since.
        if (!database || isInMemory() || database->fileState() != AM_Sqlite::FileState::present) {
            renameLegacyDatabase(file);
            database = openDatabase(list, file);
        }
        startDatabase(*database, list, scripts);
    } catch (const std::exception& error) {
        AM_STD::traceFormat(
            "ERROR: Preset Database not accessible at {}, {}. Changes to presets might not be "
            "saved.",
            file, error.what());
        if (!isInMemory()) {
            tellOpeningFailed(list, file, error);
            database = std::make_shared<AM_Presets::Database>(AM_Sqlite::inMemory);
        }
        startDatabase(*database, list, scripts);
    }
    return database;
}
