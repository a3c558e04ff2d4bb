// The shown folder, the selection, and which preset is the current one.
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "presets/lists/ModulePresetList.h"

#include <utility>

namespace {

template <typename Predicate>
ModulePresetList::Row findFirstRow(const std::vector<PresetListItem>& items, Predicate predicate) {
    const auto found = std::ranges::find_if(items, predicate, &PresetListItem::data);
    return found == items.end() ? ModulePresetList::Row()
                                : ModulePresetList::Row{&*found, found - items.begin()};
}

}  // namespace

PresetFolder* ModulePresetList::getDisplayedFolder() const {
    PresetFolder* folder = findFolder(displayedFolderPath_);
    const PresetFileFolder* fileFolder = folder ? folder->asFileFolder() : nullptr;
    return fileFolder && !fileFolder->exists() ? nullptr : folder;
}

void ModulePresetList::showFolder(PresetFolder& folder, bool notify) {
    if (const PresetFileFolder* fileFolder = folder.asFileFolder();
        fileFolder && !checkFileExists(fileFolder->getPath(), false))
        return;
    for (PresetFolder* above = folder.getParent(); above; above = above->getParent())
        above->setExpanded(true);
    listFolder(folder, notify);
}

void ModulePresetList::refreshDisplayedFolder(bool notify) {
    if (!canRead())
        return rows_.setItems({});
    PresetFolder* folder = getDisplayedFolder();
    if (const PresetFileFolder* vanished = folder ? nullptr : findFileFolder(displayedFolderPath_))
        checkFileExists(vanished->getPath(), false);
    if (!folder || folder->isRoot())
        folder = root_->firstSubFolder();
    listFolder(folder ? *folder : *root_, notify);
}

void ModulePresetList::listFolder(PresetFolder& folder, bool notify) {
    if (std::exchange(isInListFolder_, true))
        return;
    const bool isAnother =
        std::exchange(displayedFolderPath_, folder.getDBPath()) != folder.getDBPath();
    if (isAnother)
        rows_.setItems({});
    fetchRows(folder);
    if (isAnother) {
        whenListed([this] { selectCurrentPreset(); });
        post(AM_Message_FolderShown, getTypeName());
    }
    if (notify)
        notifyRowsChanged();
    isInListFolder_ = false;
    runListedActions();
}

void ModulePresetList::fetchRows(PresetFolder& folder) {
    const PresetQuery query = folder.getQuery();
    const Database* database = getDatabase(Access::read);
    if (!database || query.empty())
        return rows_.setItems(folder.getPresets());
    if (std::optional<Records> records = database->queryShortPresetList(query.list, query.values))
        return rows_.setItems(makePresetListItems(std::move(*records), &folder));
    rows_.startListing([database, query, owner = &folder] {
        return makePresetListItems(database->queryLongPresetList(query.list, query.values), owner);
    });
}

void ModulePresetList::notifyRowsChanged() {
    post(AM_Message_PresetListRebound, getModuleName());
    post(AM_Message_PresetChanged, getModuleName());
    notifySelectionChanged();
}

void ModulePresetList::whenListed(std::function<void()> action) {
    if (isListing())
        listedActions_.push_back(std::move(action));
    else
        action();
}

// An action may start another listing, for which the rest then waits.
void ModulePresetList::runListedActions() {
    for (std::function<void()>& action : std::exchange(listedActions_, {}))
        whenListed(std::move(action));
}

void ModulePresetList::takeListedRows() {
    rows_.finishListing();
    runListedActions();
    notifyRowsChanged();
}

void ModulePresetList::awaitRows() {
    while (isListing())
        takeListedRows();
}

const PresetListItem* ModulePresetList::findDisplayedItem(const Path& file) const {
    const std::optional<std::size_t> index = rows_.indexOf(file);
    return index ? &rows_.items()[*index] : nullptr;
}

ModulePresetList::Row ModulePresetList::findItemForPath(const Path& file) const {
    if (const PresetListItem* item = findDisplayedItem(file))
        return {item, item - rows_.items().data()};
    const std::string name = file.stem(), extension = file.extension();
    return findFirstRow(rows_.items(), [&](const PresetListItem::Data& data) {
        return data.name == name && data.extension == extension;
    });
}

ModulePresetList::Row ModulePresetList::findCurrentPresetInList() const {
    const std::optional<Path> file = getCurrentFile();
    const PresetListItem* item = file ? findDisplayedItem(*file) : nullptr;
    return item ? Row{item, item - rows_.items().data()} : Row();
}

ModulePresetList::Paths ModulePresetList::getSelection() const {
    Paths files;
    for (const PresetListItem* item : rows_.selection())
        files.push_back(item->getPath());
    return files;
}

void ModulePresetList::selectItem(const PresetListItem& item, bool notify) {
    rows_.select(item);
    if (notify)
        notifySelectionChanged();
}

void ModulePresetList::deselectItem(const PresetListItem& item, bool notify) {
    rows_.deselect(item);
    if (notify)
        notifySelectionChanged();
}

void ModulePresetList::selectAll() {
    whenListed([this, shown = displayedFolderPath_] {
        if (shown != displayedFolderPath_)
            return;
        rows_.clearSelection();
        for (const PresetListItem& item : rows_.items())
            rows_.select(item);
        notifySelectionChanged();
    });
}

void ModulePresetList::selectFiles(const Paths& files) {
    for (const Path& file : files)
        if (const PresetListItem* item = findDisplayedItem(file))
            rows_.select(*item);
    notifySelectionChanged();
}

void ModulePresetList::clearSelection(bool notify) {
    rows_.clearSelection();
    if (notify)
        notifySelectionChanged();
}

void ModulePresetList::notifySelectionChanged() {
    post(AM_Message_SelectionChanged, this);
}

void ModulePresetList::selectCurrentPreset() {
    rows_.clearSelection();
    if (const PresetListItem* item = findCurrentPresetInList().item)
        rows_.select(*item);
}

std::optional<ModulePresetList::Path> ModulePresetList::getCurrentFile() const {
    const PresetFileFolder* folder = findFileFolder(current_.folder);
    return folder ? std::optional(folder->getPath() / (current_.name + current_.extension))
                  : std::nullopt;
}

std::optional<AM_Presets::PresetID> ModulePresetList::getCurrentID() const {
    const Database* database = getDatabase(Access::read);
    const std::optional<Path> file = getCurrentFile();
    return database && file ? database->getPresetIDForPath(*file) : std::nullopt;
}

void ModulePresetList::setCurrentPresetName(std::string_view name, std::string_view extension) {
    nameCurrentPreset(name, extension, false);
}

void ModulePresetList::setPendingName(std::string_view name, std::string_view extension) {
    const std::lock_guard lock(pendingNameMutex_);
    pendingName_ = {std::string(name), std::string(extension)};
}

void ModulePresetList::applyPendingName() {
    std::unique_lock lock(pendingNameMutex_);
    const std::optional<CurrentPreset> pending = std::exchange(pendingName_, {});
    lock.unlock();
    if (!pending)
        return;
    nameCurrentPreset(pending->name, pending->extension, !isPositionPending_);
    viewMan_.invalidateRect();
    viewMan_.presetNameChanged();
}

void ModulePresetList::nameCurrentPreset(std::string_view name, std::string_view extension,
                                         bool keepsRoot) {
    const bool lacksDot =
        !extension.empty() && !extension.starts_with('.') && extension != CurrentPreset().extension;
    current_ = {std::string(name), (lacksDot ? "." : "") + std::string(extension)};
    if (isMainList())
        setDisplayRootFolderFromAudioMan(keepsRoot);
    locateCurrentPreset();
    isCurrentLocated_ = canWrite();
    catchUp();
    if (!std::exchange(hasBeenNamed_, true))
        updateCurrentPresetInfo();
    notifyCurrentPreset(false);
}

// The state says which folder was shown when its preset was loaded, and below which display root.
void ModulePresetList::setDisplayRootFolderFromAudioMan(bool keepsRoot) {
    const DbPath stored(getCoreText("PFold"));
    PresetFolder* folder = findFolder(stored);
    if (!folder && !stored.empty())
        folder = root_->findSubFolderByName(stored.last(), true);
    isPositionPending_ = !canRead() || (!folder && !stored.empty() && !canWrite());
    if (!canRead())
        return;

    PresetFolder* top =
        keepsRoot ? getDisplayRootFolder() : findFolder(DbPath(getCoreText("DFold")));
    if (!top)
        top = root_.get();
    if (folder && folder->asFileFolder() && !folder->isWithin(*top))
        return;
    changeDisplayRoot(*top);
    PresetFolder* shown = findFolder(displayedFolderPath_);
    const bool userIsBrowsing = shown && !shown->isRoot() && !shown->asFileFolder();
    if (folder && folder != shown && !userIsBrowsing)
        showFolder(*folder);
}

// All that is known is its name: the stored folder is asked, then the rows, then the library.
void ModulePresetList::locateCurrentPreset() {
    const Database* database = getDatabase(Access::read);
    const DbPath stored(getCoreText("PFold"));
    if (database && database->getPresetID(current_.name, current_.extension, stored))
        current_.folder = stored;
    whenListed([this] {
        if (current_.folder.empty())
            locateCurrentPresetByName();
        selectCurrentPreset();
        notifySelectionChanged();
    });
}

void ModulePresetList::locateCurrentPresetByName() {
    if (const Row row = findItemForPath(current_.name + current_.extension); row.item) {
        current_.folder = row.item->data().folderDBPath;
    } else if (const Database* database = getDatabase(Access::read)) {
        const std::vector<PresetID> named =
            database->findPresets(current_.name, current_.extension);
        if (!named.empty())
            current_.folder = database->getPresetPath(named.front());
        if (PresetFolder* folder = findFolder(current_.folder))
            showFolder(*folder);
    }
}

// Its folder is shown unless the rows hold it already.
void ModulePresetList::showAsCurrent(CurrentPreset preset) {
    awaitRows();
    current_ = std::move(preset);
    isCurrentLocated_ = true;
    isPositionPending_ = false;
    if (PresetFolder* folder = findFolder(current_.folder);
        folder && !findCurrentPresetInList().item)
        showFolder(*folder);
    selectCurrentPreset();
    notifySelectionChanged();
    sendCurrentPresetToAudioMan(displayedFolderPath_);
    if (const ParamInfo* name =
            nameParameter_ ? viewInterface().getParamInfo(static_cast<int>(*nameParameter_))
                           : nullptr)
        viewInterface().setStringParameter(*name, current_.name);
    notifyCurrentPreset(true);
}

void ModulePresetList::sendCurrentPresetToAudioMan(const DbPath& folder) {
    if (!isMainList())
        return;
    const bool hasDot = current_.extension.starts_with('.');
    setCoreText("PFile", current_.name + (hasDot ? "" : ".") + current_.extension);
    setCoreText("PFold", folder.text());
}

void ModulePresetList::notifyCurrentPreset(bool wasLoaded) {
    post(AM_Message_PresetChanged, getModuleName(), wasLoaded);
    if (isMainList())
        post(AM_Message_PresetName, current_.name);
}

void ModulePresetList::followMovedPreset(const Path& from, const Path& to) {
    if (getCurrentFile() != from)
        return;
    const PresetFileFolder* folder = findFileFolder(to.parent_path());
    const bool showsItsFolder = displayedFolderPath_ == current_.folder;
    current_ = {to.stem(), to.extension(), folder ? folder->getDBPath() : DbPath()};
    sendCurrentPresetToAudioMan(showsItsFolder ? current_.folder : displayedFolderPath_);
    notifyCurrentPreset(true);
}
