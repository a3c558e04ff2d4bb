// The editor's side of an install that has ended: messages, and the lists brought up to date.
#include "AM_Files/AM_FilesystemSupport.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewTasks.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "presets/basics/PresetMessages.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"
#include "presets/lists/UntoldNews.h"
#include "soundsets/archives/SoundsetInstall.h"

namespace AM_FileArchive {

namespace {

void tellOfBackups(AM_ViewMan& viewMan, const path& backups) {
    viewMan.tasks().defer([prompts = PresetPrompts(viewMan), backups] {
        const std::string answer =
            prompts.ask(prompts.text("Installation completed"),
                        prompts.text("Some modified files were found and have been backed up"),
                        {"OK", "Show..."});
        if (answer == "Show...")
            AM_FilesystemSupport::reveal(backups);
    });
}

void announceInstall(AM_Presets::Database& database) {
    database.publishState();
    database.rescanChangedFolders();
    database.notifyPresetsChanged();
    database.notifyFoldersChanged();
    database.notify(&AM_Presets::DatabaseUpdatesDelegate::onContentInstalled);
}

void showSoundset(ModulePresetList& list, const std::string& title) {
    const PresetFolder* user = list.tree().findDomainFolder(AM_Presets::userRootName);
    if (PresetFolder* folder = user ? user->findSubFolderByName(title, true) : nullptr)
        list.shown().showFolder(*folder);
}

}  // namespace

void InstallNews::tell(AM_ViewMan& viewMan) const {
    const PresetPrompts prompts(viewMan);
    if (errorCount > 0)
        prompts.tell("Error During Installation!",
                     prompts.text("{ErrorCount} errors during install, first error: "
                                  "{SystemMessage}",
                                  {{"ErrorCount", std::to_string(errorCount)},
                                   {"SystemMessage", firstError}}));
    if (!keptFiles.empty())
        prompts.tell("Installation completed",
                     prompts.text("Your own files of the same names stay as they are ({count}): "
                                  "'{filename}'",
                                  {{"count", std::to_string(keptFiles.size())},
                                   {"filename", keptFiles.front().native()}}));
    if (backupsFolder)
        tellOfBackups(viewMan, *backupsFolder);
}

void InstallThreadContext::finish(AM_ViewMan& viewMan) {
    tell(viewMan);
    if (database)
        announceInstall(*database);
    if (ModulePresetList* list = ModulePresetList::find(viewMan)) {
        list->library().rescanPresets();
        showSoundset(*list, lastTitle);
    }
    for (const std::string& name : moduleNames)
        viewMan.tree().getRootControl()->sendMessage(AM_TYPE_ViewControl,
                                                     AM_Message_ModulePresetsChanged{name});
}

void InstallThreadContext::abandon() {
    ThreadContext::abandon();
    if (database)
        database->rescanChangedFolders();  // now, or once the worker is done
    if (hasEnded_)
        tellNextEditor();
}

// The worker may end while the editor goes, so either calls it.
void InstallThreadContext::tellNextEditor() {
    if (!isTold_.exchange(true))
        UntoldNews::add([news = InstallNews(*this)](AM_ViewMan& viewMan) { news.tell(viewMan); });
}

}  // namespace AM_FileArchive
