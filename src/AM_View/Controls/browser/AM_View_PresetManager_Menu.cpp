// The folder tree's context menu, and the dialogs that create and rename folders.
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/Controls/browser/AM_View_PresetManager.h"
#include "AM_View/Controls/browser/BrowserSupport.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Platform.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/LibraryFiles.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetTagging.h"
#include "presets/lists/PresetTree.h"

namespace {

// Empty unless the dialog was left by that button.
std::string enteredFolderName(const AM_Dialog::Result& result, std::string_view button) {
    return result.action == button ? std::string(AM_STD::trim(result.text("Name"))) : "";
}

}  // namespace

std::function<void()> AM_View_PresetManager::actOn(const PresetFolder* folder,
                                                   std::function<void(PresetFolder&)> action) {
    return [this, place = folder ? folder->getDBPath() : DbPath(), action = std::move(action)] {
        if (PresetFolder* found = findFolder(place))
            action(*found);
    };
}

void AM_View_PresetManager::showFolderMenu(PresetFolder* folder, vec2 point, unsigned modifiers) {
    ModulePresetList* list = getList();
    if (!list)
        return;
    menuFolder_ = folder ? folder->getDBPath() : DbPath();
    invalidate();

    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    menu.setCallback([self = AM_ControlRef(this)](bool) {
        if (self) {
            self->menuFolder_ = {};
            self->invalidate();
        }
    });
    addFolderActions(menu, *list, folder);
    menu.addSeparator();
    if (folder)
        folder->addRemoveEntry(menu);
    menu.addSeparator();
    addExpansionMenu(menu, *list);
    addHiddenFoldersMenu(menu, *list);
    if (folder && folder->addFolderMenuItems(nullptr)) {
        menu.addSeparator();
        folder->addFolderMenuItems(&menu);
    }
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

void AM_View_PresetManager::addFolderActions(AM_Menu::Menu& menu, ModulePresetList& list,
                                             PresetFolder* folder) {
    const bool isIdle = isLibraryIdle(list);
    AM_Menu::Action& refresh =
        menu.addAction("Refresh", [&list] { list.library().rescanPresets(); }).setEnabled(isIdle);
    if (list.preferences().get(AM_Presets::Preferences::consolidateLibrary))
        menu.addAlternate(
                refresh, "Consolidate Presets",
                actOn(folder, [&list](PresetFolder& it) { list.tags().consolidatePresets({&it}); }))
            .setEnabled(isIdle && folder);

    menu.addAction("Create New...",
                   actOn(folder, [this](PresetFolder& it) { openNewFolderDialog(it); }))
        .setEnabled(isIdle && folder && folder->canCreateSubFolder());
    menu.addAction("Rename...",
                   actOn(folder, [this](PresetFolder& it) { openRenameFolderDialog(it); }))
        .setEnabled(isIdle && folder && folder->canRename());

    const PresetFileFolder* onDisk = folder ? folder->asFileFolder() : nullptr;
    const std::filesystem::path directory = onDisk ? onDisk->getPath() : "";
    AM_Menu::Action& open =
        menu.addAction("Open in Finder", [directory] { AM_Platform::openFolder(directory); })
            .setEnabled(isIdle && onDisk);
    menu.addAlternate(open, "Show in Finder",
                      [directory] { AM_FilesystemSupport::reveal(directory); })
        .setEnabled(isIdle && onDisk);
}

void AM_View_PresetManager::addExpansionMenu(AM_Menu::Menu& menu, const ModulePresetList& list) {
    const PreferenceDescriptor& preference = AM_Presets::Preferences::folderExpansionLevel;
    const int current = std::min(list.tree().getFolderExpansionLevel(),
                                 static_cast<int>(preference.choices.size()) - 1);
    AM_Menu::Menu& levels = menu.addSubMenu("On Open Expand to", AM_Menu::translated);
    int level = 0;
    for (const ValueName& choice : preference.choices) {
        const std::string_view name = choice.text;
        const auto store = [this, name] {
            viewMan().preferences().setPreference(preference.section, preference.key, name,
                                                  preference.id, preference.type);
        };
        levels.addAction(name, store).setChecked(level++ == current);
    }
}

void AM_View_PresetManager::addHiddenFoldersMenu(AM_Menu::Menu& menu,
                                                 const ModulePresetList& list) {
    AM_Menu::Menu* hidden = nullptr;
    for (const auto& folder : list.tree().getRoot().getSubFolders()) {
        if (folder->asFileFolder())
            continue;
        if (!hidden)
            hidden = &menu.addSubMenu("Hidden Folders", AM_Menu::translated);
        hidden
            ->addAction(folder->getLabel(), AM_Menu::verbatim,
                        actOn(folder.get(), [](PresetFolder& it) { it.setHidden(!it.isHidden()); }))
            .setChecked(folder->isHidden());
    }
}

void AM_View_PresetManager::openNewFolderDialog(const PresetFolder& parent) {
    const auto create = [self = AM_ControlRef(this),
                         place = parent.getDBPath()](const AM_Dialog::Result& result) {
        const std::string name = enteredFolderName(result, "Create");
        ModulePresetList* list = self && !name.empty() ? self->getList() : nullptr;
        if (!list)
            return;
        if (const PresetFileFolder* folder = list->tree().findFileFolder(place))
            list->files().createFolder(*folder, name);
        else
            AM_STD::traceFormat("ERROR: Could not find folder '{}' for create folder.",
                                place.text());
    };
    viewMan().prompts().showDialog(
        "AM_View_PresetManager.newFolder",
        {AM_Dialog::makeSizeProperty("Name", PresetFolder::longestNameSize)}, create);
}

void AM_View_PresetManager::openRenameFolderDialog(const PresetFolder& folder) {
    const auto rename = [self = AM_ControlRef(this),
                         place = folder.getDBPath()](const AM_Dialog::Result& result) {
        const std::string name = enteredFolderName(result, "Rename");
        if (PresetFolder* found = self && !name.empty() ? self->findFolder(place) : nullptr)
            found->rename(name);
    };
    const std::string label = folder.getLabel();
    const std::string title = viewMan().prompts().getLocale().getString(
        "rename {folderType}", {{"folderType", folder.getTypeName()}});
    viewMan().prompts().showDialog(
        "AM_View_PresetManager.renameFolder",
        {AM_Dialog::makeTextProperty("Title", title), AM_Dialog::makeTextProperty("Name", label),
         AM_Dialog::makeSizeProperty("Name",
                                     std::max(PresetFolder::longestNameSize, label.size() + 1))},
        rename);
}
