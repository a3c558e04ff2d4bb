// The editor's preset lists, the preset's name, and states on their way to and from the engine.
#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPaths.h"
#include "AudioModulesFrame/formats/Vst2File.h"

#include <algorithm>

// ---- lists -------------------------------------------------------------------------------------

iPresetList* AM_View_Interface::createPresetList(std::string_view moduleName,
                                                 std::string_view typeName, PresetListKind kind,
                                                 size_t maximumNameLength) {
    if (!isLive())
        return nullptr;
    std::unique_ptr<iPresetList> list = viewMan_->createPresetList(
        {std::string(moduleName), std::string(typeName), kind, maximumNameLength});
    // presetLists_ owns the list; the pointer handed out is good only as long as the list stays in
    // there. A null from the manager isn't stored.
    return list ? presetLists_.emplace_back(std::move(list)).get() : nullptr;
}

iPresetList* AM_View_Interface::findModule(std::string_view moduleName) const {
    const auto found = std::ranges::find(presetLists_, moduleName, &iPresetList::getModuleName);
    return found == presetLists_.end() ? nullptr : found->get();
}

bool AM_View_Interface::isPresetScanRunning() const {
    const iPresetList* list = findModule(mainPresetListName);
    // A main list that doesn't exist yet counts as still scanning.
    return !list || !list->isDatabaseReady();
}

const AM_Tags::Description* AM_View_Interface::getPresetsModuleData() const {
    const iPresetList* list = findModule(mainPresetListName);
    return list ? list->getTagDescription() : nullptr;
}

std::string AM_View_Interface::getTuningListName(const ParamInfo& info) {
    constexpr const char* name = "Tuning";
    // The list is made once; later calls just get its name back, and their info has no effect.
    if (findModule(name))
        return name;
    // The parameter's maxValue serves as the limit for the length of names.
    iPresetList* const list =
        createPresetList(name, name, PresetListKind::tuning, static_cast<size_t>(info.maxValue));
    // Nothing was stored in this case, so the next call tries again.
    if (!list)
        return "not applicable";
    // The table of frequencies follows the parameter that holds its name.
    list->setTuningParameter(info.ParamID + 1);
    return name;
}

// A list that goes may still ask for the others.
void AM_View_Interface::clearPresetLists() {
    while (!presetLists_.empty()) {
        // The list leaves the vector before it is destroyed at the end of the loop body. A
        // findModule call from its destructor thus meets only whole lists and no emptied pointer.
        const std::unique_ptr<iPresetList> last = std::move(presetLists_.back());
        presetLists_.pop_back();
    }
}

// ---- the preset's name -------------------------------------------------------------------------

void AM_View_Interface::presentPresetChanged() {
    iPresetList* const list = findModule(mainPresetListName);
    // Kept in a local because fileName is a view into its text and is used down to the last line.
    const std::string stored = getStringParameter(core_.presetFile);
    const std::string_view fileName = AM_ViewPaths::fileNameOfPath(stored);
    if (!list || fileName.empty())
        return;
    std::string name(fileName);
    AM_STD::stripExtension(name, AM_STD::presetExtensions);
    AM_STD::trace("AM_View_Interface::presentPresetChanged settingpreset to '%s'", name);
    // What was stripped from the end goes along as the extension, dot included: if ".abc" is among
    // the known extensions, "Pad.abc" is split into "Pad" and ".abc". If nothing was stripped, the
    // second part is empty.
    list->setPendingName({name, std::string(fileName.substr(name.size()))});
}

void AM_View_Interface::externSetPresetName(std::string_view name) {
    iPresetList* const list = findModule(mainPresetListName);
    // A name that is already current isn't set again, but a live editor refreshes its info lines
    // in either case.
    if (list && list->getCurrentName() != name)
        list->setCurrentPresetName({std::string(name), std::string(".") + getPresetExtension()});
    if (isLive())
        viewMan_->infoLines().presetNameChanged();
}

void AM_View_Interface::nativePresetChanged(std::string_view) {
    if (!isLive())
        return;
    viewMan_->clock().requestRefreshAll();
    viewMan_->infoLines().presetNameChanged();
}

// ---- states ------------------------------------------------------------------------------------

// 0 for the whole instance. No other name may come to that: a module's preset would replace
// everything.
std::optional<uint32_t> AM_View_Interface::findModuleOfList(std::string_view listName) const {
    // 0 is a valid answer, so callers must test the optional itself and not the number in it.
    if (listName == mainPresetListName)
        return 0;
    const ModuleInfo* const module = findModuleRecord(listName);
    if (module && module->moduleID != 0)
        return module->moduleID;
    AM_STD::trace("getStateInfo Module not found: %s", listName);
    return {};
}

std::string AM_View_Interface::getModuleStateInfo(std::string_view listName) {
    const std::optional<uint32_t> moduleId = findModuleOfList(listName);
    return moduleId ? readState(*moduleId) : std::string();
}

bool AM_View_Interface::setModuleStateInfo(std::string_view state, std::string_view listName) {
    const std::optional<uint32_t> moduleId = findModuleOfList(listName);
    // An unknown list name ends here with false, before loadAndShow has told any list.
    return moduleId && loadAndShow([&] { return loadState(state, *moduleId); });
}

bool AM_View_Interface::undoEdit(std::string_view state, std::string_view listName) {
    const std::optional<uint32_t> moduleId = findModuleOfList(listName);
    return moduleId && loadAndShow([&] { return restoreState(state, *moduleId); });
}

// The caller knows the preset's name better than the state does.
bool AM_View_Interface::loadAndShow(const std::function<bool()>& load) {
    // All lists are told before the load, so they hear of it even when it then fails.
    for (const std::unique_ptr<iPresetList>& list : presetLists_)
        list->stateLoads();
    if (!load())
        return false;
    // Without a live editor the state is loaded all the same, and the result is still true.
    if (isLive())
        showLoadedState();
    return true;
}

std::string AM_View_Interface::makeProgramFileImage() {
    const std::string state = getModuleStateInfo();
    // An empty state gives an empty image and not a program file without content.
    if (state.empty())
        return {};
    const iPresetList* const list = findModule(mainPresetListName);
    // "init" is used when the main list is missing as well as when its current name is empty.
    const bool isNamed = list && !list->getCurrentName().empty();
    return writeVst2Program(state, isNamed ? list->getCurrentName() : "init", getPluginId(),
                            static_cast<uint32_t>(getNumPublishedParameters()));
}
