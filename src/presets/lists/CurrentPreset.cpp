// Names the current preset, finds it in the library, and keeps the instance's state in step.
#include "presets/lists/CurrentPreset.h"

#include "AM_View/core/AM_ViewInfoLines.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewPainter.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetNotices.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

#include <utility>

std::optional<CurrentPreset::Path> CurrentPreset::getCurrentFile() const {
    const PresetFileFolder* folder = list_.tree().findFileFolder(current_.folder);
    return folder ? std::optional(folder->getPath() / (current_.name + current_.extension))
                  : std::nullopt;
}

std::optional<AM_Presets::PresetID> CurrentPreset::getCurrentID() const {
    const Database* database = list_.library().getDatabase(Access::read);
    const std::optional<Path> file = getCurrentFile();
    return database && file ? database->getPresetIDForPath(*file) : std::nullopt;
}

void CurrentPreset::setCurrentPresetName(std::string_view name, std::string_view extension) {
    nameCurrentPreset(name, extension, false);
}

void CurrentPreset::setPendingName(std::string_view name, std::string_view extension) {
    const std::lock_guard lock(pendingNameMutex_);
    pendingName_ = {std::string(name), std::string(extension)};
}

void CurrentPreset::applyPendingName() {
    std::unique_lock lock(pendingNameMutex_);
    const std::optional<Identity> pending = std::exchange(pendingName_, {});
    lock.unlock();
    if (!pending)
        return;
    nameCurrentPreset(pending->name, pending->extension, !isPositionPending_);
    viewMan_.painter().invalidateRect();
    viewMan_.infoLines().presetNameChanged();
}

void CurrentPreset::nameCurrentPreset(std::string_view name, std::string_view extension,
                                      bool keepsRoot) {
    const bool lacksDot =
        !extension.empty() && !extension.starts_with('.') && extension != Identity().extension;
    current_ = {std::string(name), (lacksDot ? "." : "") + std::string(extension)};
    if (list_.isMainList())
        setDisplayRootFolderFromAudioMan(keepsRoot);
    locateCurrentPreset();
    isCurrentLocated_ = list_.library().canWrite();
    list_.notices().catchUp();
    if (!std::exchange(hasBeenNamed_, true))
        updateCurrentPresetInfo();
    notifyCurrentPreset(false);
}

// The state says which folder was shown when its preset was loaded, and below which display root.
void CurrentPreset::setDisplayRootFolderFromAudioMan(bool keepsRoot) {
    const DbPath stored(getCoreText("PFold"));
    PresetFolder* folder = list_.tree().findFolder(stored);
    if (!folder && !stored.empty())
        folder = list_.tree().getRoot().findSubFolderByName(stored.last(), true);
    isPositionPending_ =
        !list_.library().canRead() || (!folder && !stored.empty() && !list_.library().canWrite());
    if (!list_.library().canRead())
        return;

    PresetFolder* top = keepsRoot ? list_.tree().getDisplayRootFolder()
                                  : list_.tree().findFolder(DbPath(getCoreText("DFold")));
    if (!top)
        top = &list_.tree().getRoot();
    if (folder && folder->asFileFolder() && !folder->isWithin(*top))
        return;
    list_.tree().changeDisplayRoot(*top);
    PresetFolder* shown = list_.tree().findFolder(list_.shown().getDisplayedFolderPath());
    const bool userIsBrowsing = shown && !shown->isRoot() && !shown->asFileFolder();
    if (folder && folder != shown && !userIsBrowsing)
        list_.shown().showFolder(*folder);
}

// All that is known is its name: the stored folder is asked, then the rows, then the library.
void CurrentPreset::locateCurrentPreset() {
    const Database* database = list_.library().getDatabase(Access::read);
    const DbPath stored(getCoreText("PFold"));
    if (database && database->getPresetID(current_.name, current_.extension, stored))
        current_.folder = stored;
    list_.shown().whenListed([this] {
        if (current_.folder.empty())
            locateCurrentPresetByName();
        list_.shown().selectCurrentPreset();
        list_.shown().notifySelectionChanged();
    });
}

void CurrentPreset::locateCurrentPresetByName() {
    if (const ShownPresets::Row row =
            list_.shown().findItemForPath(current_.name + current_.extension);
        row.item) {
        current_.folder = row.item->data().folderDBPath;
    } else if (const Database* database = list_.library().getDatabase(Access::read)) {
        const std::vector<PresetID> named =
            database->findPresets(current_.name, current_.extension);
        if (!named.empty())
            current_.folder = database->getPresetPath(named.front());
        if (PresetFolder* folder = list_.tree().findFolder(current_.folder))
            list_.shown().showFolder(*folder);
    }
}

void CurrentPreset::showAsCurrent(Identity preset) {
    list_.shown().awaitRows();
    current_ = std::move(preset);
    isCurrentLocated_ = true;
    isPositionPending_ = false;
    if (PresetFolder* folder = list_.tree().findFolder(current_.folder);
        folder && !list_.shown().findCurrentPresetInList().item)
        list_.shown().showFolder(*folder);
    list_.shown().selectCurrentPreset();
    list_.shown().notifySelectionChanged();
    sendCurrentPresetToAudioMan(list_.shown().getDisplayedFolderPath());
    if (const ParamInfo* name =
            nameParameter_ ? viewInterface().getParamInfo(static_cast<int>(*nameParameter_))
                           : nullptr)
        viewInterface().setStringParameter(*name, current_.name);
    notifyCurrentPreset(true);
}

void CurrentPreset::sendCurrentPresetToAudioMan(const DbPath& folder) {
    if (!list_.isMainList())
        return;
    const bool hasDot = current_.extension.starts_with('.');
    setCoreText("PFile", current_.name + (hasDot ? "" : ".") + current_.extension);
    setCoreText("PFold", folder.text());
}

void CurrentPreset::notifyCurrentPreset(bool wasLoaded) {
    post(AM_Message_PresetChanged, list_.getModuleName(), wasLoaded);
    if (list_.isMainList())
        post(AM_Message_PresetName, current_.name);
}

void CurrentPreset::followMovedPreset(const Path& from, const Path& to) {
    if (getCurrentFile() != from)
        return;
    const PresetFileFolder* folder = list_.tree().findFileFolder(to.parent_path());
    const bool showsItsFolder = list_.shown().getDisplayedFolderPath() == current_.folder;
    current_ = {to.stem(), to.extension(), folder ? folder->getDBPath() : DbPath()};
    sendCurrentPresetToAudioMan(showsItsFolder ? current_.folder
                                               : list_.shown().getDisplayedFolderPath());
    notifyCurrentPreset(true);
}

void CurrentPreset::followMovedFolder(const DbPath& from, const DbPath& to) {
    current_.folder.followMove(from, to);
    if (DbPath stored(getCoreText("PFold")); list_.isMainList() && stored.followMove(from, to))
        setCoreText("PFold", stored.text());
}

void CurrentPreset::followTree() {
    if (isPositionPending_)
        setDisplayRootFolderFromAudioMan(false);
    if (current_.folder.empty() && !std::exchange(isCurrentLocated_, list_.library().canWrite()))
        locateCurrentPreset();
}

void CurrentPreset::updateCurrentPresetInfo() {
    if (list_.getKind() != PresetListKind::tuning)
        restorePoint_ = {current_, viewInterface().getModuleStateInfo(list_.getModuleName())};
}

void CurrentPreset::updatePatchMeta() {
    const std::optional<PresetID> current = getCurrentID();
    if (!current)
        return;
    const AM_Presets::PresetMeta meta = database()->getPresetMeta(*current);
    setCoreText("MetaB", meta.bank);
    setCoreText("MetaA", meta.author);
    setCoreText("MetaD", meta.desc);
    setCoreText("MetaH", meta.use);
    for (const auto& [parameter, group] : {std::pair{"MetaCat", AM_Tags::categoriesGroupName},
                                           {"MetaF", AM_Tags::featuresGroupName},
                                           {"MetaCha", AM_Tags::characterGroupName}})
        if (const auto tags = PresetFiles::listTags(group, meta, database()->tagDescription()))
            setCoreText(parameter, *tags);
}
