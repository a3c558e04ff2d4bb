// Loads presets and tunings, steps through them, and goes back to the restore point.
#include "AM_Files/AM_FileView.h"
#include "AM_STD/AM_TraceFormat.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AudioModulesFrame/basics/AM_Messages.h"
#include "AudioModulesFrame/formats/AM_TuningFile.h"
#include "Projects/Vantor/common/ProductRecords.h"
#include "presets/folders/PresetSearchFolders.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetFiles.h"
#include "presets/lists/PresetStateReader.h"

namespace {

// One step of the history, if the change succeeds.
bool changeWithUndo(AM_ViewMan& viewMan, const std::function<bool()>& change) {
    // Built before the change runs, because it stands for the state to go back to. If the change
    // fails, the record is dropped unused and the history gets no step.
    auto record = std::make_unique<AM_ViewControl_StateUndo>(viewMan);
    if (!change())
        return false;
    viewMan.addUndoObject(std::move(record));
    viewMan.commitUndoStep();
    return true;
}

// Once round the tree, ending with the start. Without one, the file folders from their one end.
std::vector<PresetFolder*> foldersToStepThrough(const PresetFolder& root, PresetFolder* start,
                                                bool forwards) {
    std::vector<PresetFolder*> folders;
    // A given start folder is kept whatever its kind, since the rotation below looks for it. Other
    // folders count if they are file folders or, when there is a start, if their ancestor at depth
    // 1 is not hidden.
    for (PresetFolder* folder = root.next(true); folder; folder = folder->next(true))
        if (folder == start || folder->asFileFolder() ||
            (start && !folder->getAncestorAtDepth(1).isHidden()))
            folders.push_back(folder);
    if (!forwards)
        std::ranges::reverse(folders);
    // Puts the folder after the start first and the start last. With A, B, C, D and start B this
    // gives C, D, A, B; backwards the reversed list D, C, B, A becomes A, D, C, B. A null start is
    // not found, so the order stays as it is.
    if (const auto found = std::ranges::find(folders, start); found != folders.end())
        std::ranges::rotate(folders, found + 1);
    return folders;
}

}  // namespace

bool ModulePresetList::checkFileExists(const Path& item, bool report) {
    // Has to come before the test, so that a file it puts back counts as existing.
    PresetFiles::restoreLoneBackup(item);
    // With the error code, a query that fails gives false and does not throw.
    if (std::error_code ignored; exists(item, ignored))
        return true;
    if (PresetFiles::isPresent(item))
        return false;  // a link to a disk that is away
    if (report)
        prompts_.tellError(
            "Files/Folder Changed Error!",
            prompts_.text("File at '{filename}' could not be found. Will refresh now.",
                          {{"filename", item.native()}}));
    // Only marks the tree as stale. The flag is cleared in rescanPresets, and callers just get
    // false.
    treeOutOfDate_ = true;
    return false;
}

bool ModulePresetList::loadPreset(const PresetListItem& item) {
    return loadAsCurrent(item.getPath(), Failures::told);
}

bool ModulePresetList::loadDroppedPreset(const Path& file) {
    return loadAsCurrent(file, Failures::told);
}

// Loads without an undo step and leaves the current preset as it is, unlike loadAsCurrent.
bool ModulePresetList::loadPresetFile(const Path& file) {
    return loadFile(file, Failures::told);
}

bool ModulePresetList::loadAsCurrent(const Path& file, Failures failures) {
    awaitRows();  // what waits for them may load a preset too
    return changeWithUndo(viewMan_, [&] {
        if (!loadFile(file, failures))
            return false;
        // A file from outside the tree has no folder here. It still becomes current, with an empty
        // folder path, so step cannot go back to its folder.
        const PresetFileFolder* folder = findFileFolder(file.parent_path());
        showAsCurrent({file.stem(), file.extension(), folder ? folder->getDBPath() : DbPath()});
        viewInterface().sendCom("AudioMan", "PRESET_CHANGED_VIA_GUI");
        return true;
    });
}

bool ModulePresetList::loadFile(const Path& file, Failures failures) {
    // Returns before the message about damaged files, so a file that is gone gives one error and
    // not two.
    if (!checkFileExists(file, failures == Failures::told))
        return false;
    if (getKind() == PresetListKind::tuning ? loadTuning(file) : loadState(file))
        return true;
    if (failures == Failures::told)
        prompts_.tellError("Loading preset failed!",
                           prompts_.text("'{filename}' is damaged, or no preset for this plug-in.",
                                         {{"filename", file.filename().native()}}));
    return false;
}

bool ModulePresetList::loadState(const Path& file) {
    const std::optional<std::string> state = readPresetState(file, viewInterface().getPluginId());
    if (!state || !viewInterface().setModuleStateInfo(*state, getModuleName()))
        return false;
    // Read after the state has been set, so that the value belongs to the preset just loaded. The
    // warning does not make the load fail.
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

bool ModulePresetList::loadTuning(const Path& file) {
    constexpr float highestPitch = 150.0f;
    if (!tuningParameter_) {
        AM_STD::traceText("Error can't load tuning: Tune Parameter ID not set.");
        return false;
    }
    const AM_FileView::Buffer text = AM_FileView::FileMap::open(file);
    if (text.size() == 0)
        return false;
    TuningTable table = parseTuningText(text.text());
    // Caps the upper end only: 162.5 becomes 150, while 60 stays 60.
    for (float& pitch : table)
        pitch = std::min(pitch, highestPitch);
    viewInterface().view_setParameter(static_cast<int>(*tuningParameter_),
                                      AM_PortValue::record(table));
    return true;
}

void ModulePresetList::selectNextPreset() {
    step(true);
}

void ModulePresetList::selectPreviousPreset() {
    step(false);
}

void ModulePresetList::step(bool forwards) {
    if (!canRead())
        return;
    awaitRows();
    // If the list shows another folder than the current preset's, goes back to that folder first,
    // so that the step starts from the preset and not from whatever is on display.
    if (PresetFolder* home = findFolder(current_.folder); home && !findCurrentPresetInList().item)
        showFolder(*home);
    // showFolder may have begun a new listing, so the rows are awaited again and the preset is
    // looked up afresh.
    awaitRows();
    const Row current = findCurrentPresetInList();
    PresetFolder* start = current.item ? findFolder(displayedFolderPath_) : nullptr;
    // From row 3 this tries row 4 forwards or row 2 backwards. Row 0 backwards gives -1, which
    // loadFirstFrom refuses, and the step moves on to the other folders.
    if (start && loadFirstFrom(current.index + (forwards ? 1 : -1), forwards))
        return;
    // The step leaves the search here, since nothing more in it could be loaded in this direction.
    // A null start fails the cast and posts nothing.
    if (dynamic_cast<PresetSearchItemFolder*>(start)) {
        post(AM_Message_EndSearch, getTypeName());
        post(AM_Message_FolderShown, getTypeName());
    }
    // The start folder comes last, so stepping past the end of the only folder with presets wraps
    // round to its other end.
    for (PresetFolder* folder : foldersToStepThrough(*root_, start, forwards)) {
        if (!folder->hasPresets())
            continue;
        showFolder(*folder);
        awaitRows();
        // The wait may have let something else change the display. Rows are used only if they
        // belong to the folder asked for.
        if (displayedFolderPath_ == folder->getDBPath() &&
            loadFirstFrom(forwards ? 0 : std::ssize(rows_.items()) - 1, forwards))
            return;
    }
}

// Quietly passes over files that do not load, until one does or the rows run out. The index is
// signed because -1 is a valid way to arrive here, also from an empty list stepped backwards. The
// rows are read anew on each turn, as loadAsCurrent waits for rows itself.
bool ModulePresetList::loadFirstFrom(std::int64_t index, bool forwards) {
    for (; index >= 0 && index < std::ssize(rows_.items()); index += forwards ? 1 : -1)
        if (loadAsCurrent(rows_.items()[static_cast<std::size_t>(index)].getPath(),
                          Failures::quiet))
            return true;
    return false;
}

void ModulePresetList::updateCurrentPresetInfo() {
    // Tuning lists get no restore point from here, and without one reloadCurrentPreset does
    // nothing.
    if (getKind() != PresetListKind::tuning)
        restorePoint_ = {current_, viewInterface().getModuleStateInfo(getModuleName())};
}

void ModulePresetList::reloadCurrentPreset() {
    if (restorePoint_)
        changeWithUndo(viewMan_, [&] {
            viewInterface().setModuleStateInfo(restorePoint_->state, getModuleName());
            showAsCurrent(restorePoint_->preset);
            return true;
        });
}
