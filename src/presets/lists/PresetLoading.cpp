// Loads presets and tunings, steps through them, and goes back to the restore point.
#include "presets/lists/PresetLoading.h"

#include "AM_Files/AM_FileView.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewUndo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/formats/AM_TuningFile.h"
#include "Projects/Vantor/common/ProductRecords.h"
#include "presets/folders/PresetSearchFolders.h"
#include "presets/lists/CurrentPreset.h"
#include "presets/lists/LibraryDatabase.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetStateReader.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

namespace {

// One step of the history, if the change succeeds.
bool changeWithUndo(AM_ViewMan& viewMan, const std::function<bool()>& change) {
    auto record = std::make_unique<AM_ViewControl_StateUndo>(viewMan);
    if (!change())
        return false;
    viewMan.history().addUndoObject(std::move(record));
    viewMan.history().commitUndoStep();
    return true;
}

// Once round the tree, ending with the start. Without one, the file folders from their one end.
std::vector<PresetFolder*> foldersToStepThrough(const PresetFolder& root, PresetFolder* start,
                                                bool forwards) {
    std::vector<PresetFolder*> folders;
    for (PresetFolder* folder = root.next(true); folder; folder = folder->next(true))
        if (folder == start || folder->asFileFolder() ||
            (start && !folder->getAncestorAtDepth(1).isHidden()))
            folders.push_back(folder);
    if (!forwards)
        std::ranges::reverse(folders);
    if (const auto found = std::ranges::find(folders, start); found != folders.end())
        std::ranges::rotate(folders, found + 1);
    return folders;
}

}  // namespace

bool PresetLoading::loadPreset(const PresetListItem& item) {
    return loadAsCurrent(item.getPath(), Failures::told);
}

bool PresetLoading::loadDroppedPreset(const Path& file) {
    return loadAsCurrent(file, Failures::told);
}

bool PresetLoading::loadPresetFile(const Path& file) {
    return loadFile(file, Failures::told);
}

bool PresetLoading::loadAsCurrent(const Path& file, Failures failures) {
    list_.shown().awaitRows();  // what waits for them may load a preset too
    return changeWithUndo(viewMan_, [&] {
        if (!loadFile(file, failures))
            return false;
        const PresetFileFolder* folder = list_.tree().findFileFolder(file.parent_path());
        list_.current().showAsCurrent(
            {file.stem(), file.extension(), folder ? folder->getDBPath() : DbPath()});
        viewInterface().sendCom("AudioMan", "PRESET_CHANGED_VIA_GUI");
        return true;
    });
}

bool PresetLoading::loadFile(const Path& file, Failures failures) {
    if (!list_.library().checkFileExists(file, failures == Failures::told))
        return false;
    if (list_.getKind() == PresetListKind::tuning ? loadTuning(file) : loadState(file))
        return true;
    if (failures == Failures::told)
        prompts_.tellError("Loading preset failed!",
                           prompts_.text("'{filename}' is damaged, or no preset for this plug-in.",
                                         {{"filename", file.filename().native()}}));
    return false;
}

bool PresetLoading::loadState(const Path& file) {
    const std::optional<std::string> state = readPresetState(file, viewInterface().getPluginId());
    if (!state || !viewInterface().setModuleStateInfo(*state, list_.getModuleName()))
        return false;
    const ParamInfo* outdated = viewInterface().findParameterByName("PCore", "outDtd");
    if (outdated && viewInterface().getParameterValue(static_cast<int>(outdated->ParamID)) != 0.0f)
        prompts_.tell("Plug-In too old for Preset!",
                      prompts_.text("This preset was created with a much newer software version. "
                                    "It may not sound as intended.") +
                          "\n\n" +
                          prompts_.text("Please download the latest updates from {address}.",
                                        {{"address", makerSite}}));
    return true;
}

bool PresetLoading::loadTuning(const Path& file) {
    constexpr float highestPitch = 150.0f;
    if (!tuningParameter_) {
        AM_STD::traceText("Error can't load tuning: Tune Parameter ID not set.");
        return false;
    }
    const AM_FileView::Buffer text = AM_FileView::FileMap::open(file);
    if (text.size() == 0)
        return false;
    TuningTable table = parseTuningText(text.text());
    for (float& pitch : table)
        pitch = std::min(pitch, highestPitch);
    viewInterface().view_setParameter(static_cast<int>(*tuningParameter_),
                                      AM_PortValue::record(table));
    return true;
}

void PresetLoading::selectNextPreset() {
    step(true);
}

void PresetLoading::selectPreviousPreset() {
    step(false);
}

void PresetLoading::step(bool forwards) {
    if (!list_.library().canRead())
        return;
    list_.shown().awaitRows();
    if (PresetFolder* home = list_.tree().findFolder(list_.current().getCurrentPreset().folder);
        home && !list_.shown().findCurrentPresetInList().item)
        list_.shown().showFolder(*home);
    list_.shown().awaitRows();
    const ShownPresets::Row current = list_.shown().findCurrentPresetInList();
    PresetFolder* start =
        current.item ? list_.tree().findFolder(list_.shown().getDisplayedFolderPath()) : nullptr;
    if (start && loadFirstFrom(current.index + (forwards ? 1 : -1), forwards))
        return;
    if (dynamic_cast<PresetSearchItemFolder*>(start)) {
        post(AM_Message_EndSearch, list_.getTypeName());
        post(AM_Message_FolderShown, list_.getTypeName());
    }
    for (PresetFolder* folder : foldersToStepThrough(list_.tree().getRoot(), start, forwards)) {
        if (!folder->hasPresets())
            continue;
        list_.shown().showFolder(*folder);
        list_.shown().awaitRows();
        if (list_.shown().getDisplayedFolderPath() == folder->getDBPath() &&
            loadFirstFrom(forwards ? 0 : std::ssize(list_.shown().getDisplayedItems()) - 1,
                          forwards))
            return;
    }
}

bool PresetLoading::loadFirstFrom(std::int64_t index, bool forwards) {
    for (; index >= 0 && index < std::ssize(list_.shown().getDisplayedItems());
         index += forwards ? 1 : -1)
        if (loadAsCurrent(
                list_.shown().getDisplayedItems()[static_cast<std::size_t>(index)].getPath(),
                Failures::quiet))
            return true;
    return false;
}

void PresetLoading::reloadCurrentPreset() {
    if (const auto& restorePoint = list_.current().getRestorePoint())
        changeWithUndo(viewMan_, [&] {
            viewInterface().setModuleStateInfo(restorePoint->state, list_.getModuleName());
            list_.current().showAsCurrent(restorePoint->preset);
            return true;
        });
}
