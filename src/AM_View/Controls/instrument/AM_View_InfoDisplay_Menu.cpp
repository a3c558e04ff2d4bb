// The menus of the info display: presets on a click, the expert's settings on a context click.
#include "AM_View/Controls/instrument/AM_View_InfoDisplay.h"
#include "AM_View/core/AM_DisplayInfo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"
#include "presets/lists/ModulePresetList.h"
#include "presets/lists/PresetLoading.h"
#include "presets/lists/PresetTree.h"
#include "presets/lists/ShownPresets.h"

namespace {

// Builds the panel's menu anew on each mouse press, from the state of that moment. A plain click
// lists presets, a context click offers MIDI controllers, channel layouts and version modes; both
// can cancel a running task and reset the plug-in. Entries for parameters go through ValueChoices,
// which numbers them in the order they are added, so the tables here must follow the order of the
// parameter's values. The actions run later and therefore capture what they need rather than the
// helpers that built them.
constexpr std::string_view controllerTypeNames[] = {"Encoder127", "Encoder64", "Continuous7bit",
                                                    "Continuous14bit"};

struct ChannelLayoutEntry {
    std::string_view name;
    int neededChannels;
};
// The row gives the parameter's value, counted from its minimum, so rows can't be reordered. A
// need of 0 channels makes a layout available at any channel count.
constexpr ChannelLayoutEntry channelLayoutEntries[] = {
    {"auto/surround", 0}, {"multichannel", 0},    {"stereo 1+2", 2},
    {"stereo 3+4", 4},    {"stereo 5+6", 6},      {"stereo 7+8", 8},
    {"mono", 0},          {"stereo-surround", 2}, {"mono-surround", 0},
};
// The row of "mono" above, counted from 0; addChannelEntries() compares it with the parameter's
// value, so it must move with the table.
constexpr int monoLayout = 6;

// Adds entries for the values of a parameter, from its minimum upwards. The engine may have
// narrowed its range to what the instance can do.
class ValueChoices {
public:
    ValueChoices(AM_Menu::Menu& menu, AM_View_Interface& engine, const ParamInfo& parameter,
                 AM_Menu::Label labels = AM_Menu::verbatim)
        : menu_(menu), engine_(engine), parameter_(parameter), labels_(labels) {}

    // Each call uses up one value, also for a disabled entry: from a minimum of 0, the third name
    // sets 2. A value above the maximum stays visible but can't be chosen. The action captures the
    // engine, index and value but not this object, which is gone by the time the menu is used.
    void add(std::string_view name, bool isEnabled = true) {
        const float value = std::exchange(next_, next_ + 1.0f);
        const int index = parameter_.ParamID;
        const auto choose = [&engine = engine_, index, value] {
            engine.view_setParameter(index, value);
        };
        menu_.addAction(name, labels_, choose)
            .setChecked(std::trunc(engine_.getParameterValue(index)) == value)
            .setEnabled(isEnabled && value <= parameter_.maxValue);
    }

private:
    AM_Menu::Menu& menu_;
    AM_View_Interface& engine_;
    const ParamInfo& parameter_;
    const AM_Menu::Label labels_;
    // Must stay declared after parameter_, as members are initialised in the order of their
    // declaration and this one reads it.
    float next_ = std::trunc(parameter_.minValue);
};

// Looks below the folder too, so that addFolderEntries() neither opens an empty sub-menu nor skips
// a folder whose presets lie only in its sub-folders.
bool holdsPresets(PresetFolder& folder) {
    return folder.hasPresets() || folder.findSubFolder(&PresetFolder::hasPresets);
}

// A sub-menu for each sub-folder that holds presets, then the folder's own.
void addFolderEntries(AM_Menu::Menu& menu, PresetFolder& folder) {
    for (const auto& child : folder.getSubFolders())
        if (holdsPresets(*child))
            addFolderEntries(menu.addSubMenu(child->getLabel()), *child);
    for (const PresetListItem& item : folder.getPresets())
        menu.addAction(item.key(), AM_Menu::verbatim,
                       [&list = folder.getPresetList(), file = item.getPath()] {
                           list.loading().loadDroppedPreset(file);
                       });
}

}  // namespace

bool AM_View_InfoDisplay::mouseDown(vec2 point, unsigned modifiers) {
    if (isEditMode())
        return false;
    const bool isContextClick = modifiers & AM_Modifier::secondary;
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    // The action holds its own shared pointer to the progress, because the timer may drop or a
    // message replace task_ while the menu is open.
    if (task_ && !task_->progress->isDone()) {
        menu.addAction("Cancel", AM_Menu::translated,
                       [progress = task_->progress] { progress->cancel(); });
        menu.addSeparator();
    }
    if (isContextClick)
        addMidiLearnMenu(menu);
    else
        addPresetEntries(menu);
    menu.addSeparator();
    menu.addAction("init", AM_Menu::verbatim, [this] { initPluginState(); });

    if (isContextClick && offersChannels_)
        addChannelEntries(menu);
    // The pointer is null on a plain click as well as without a version parameter, so one test
    // covers both. modeNames_ starts at the same minimum as ValueChoices, which makes each name
    // set its own value.
    if (const ParamInfo* version = isContextClick ? getParamInfo(versionPort) : nullptr) {
        menu.addSeparator();
        ValueChoices modes(menu, viewInterface(), *version);
        for (const std::string& name : modeNames_)
            modes.add(name);
    }
    if (isContextClick)
        showContextMenuAt(point, modifiers, std::move(menu));
    else
        viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
    return false;  // the menu has taken the release
}

void AM_View_InfoDisplay::addMidiLearnMenu(AM_Menu::Menu& menu) const {
    const ParamInfo* mode = getParamInfo(learnModePort);
    const ParamInfo* controllerType = getParamInfo(learnTypePort);
    // The sub-menu needs both parameters, and it is left out if the view has a MidiLearnPane.
    if (!mode || !controllerType || viewMan().tree().findControl("MidiLearnPane"))
        return;
    AM_Menu::Menu& controllers = menu.addSubMenu("MIDI Controllers", AM_Menu::translated);
    ValueChoices modes(controllers, viewInterface(), *mode);
    for (const ValueName& name : viewInterface().buildValueNameList(*mode))
        modes.add(name.text);
    controllers.addSeparator();
    // A second ValueChoices, since the count has to start again at this parameter's own minimum.
    ValueChoices types(controllers, viewInterface(), *controllerType);
    for (const std::string_view name : controllerTypeNames)
        types.add(name);
}

// The list may change while the menu is open, so an entry keeps its file and not its row.
void AM_View_InfoDisplay::addPresetEntries(AM_Menu::Menu& menu) const {
    ModulePresetList* list = ModulePresetList::find(viewMan());
    if (!list)
        return;
    // Comes before the first look at the rows, or a list still being filled could pass for an
    // empty one and bring up the library instead.
    list->shown().awaitRows();
    // A new instance shows the top of the factory library, whose sounds lie in sub-folders.
    if (PresetFolder* library = list->tree().findDomainFolder(AM_Presets::localRootName);
        library && list->shown().getDisplayedItems().empty())
        return addFolderEntries(menu, *library);
    // The check mark goes by address, not by name, so of two presets with the same name only the
    // current one is marked; a null pointer marks none.
    const PresetListItem* current = list->shown().findCurrentPresetInList().item;
    for (const PresetListItem& item : list->shown().getDisplayedItems()) {
        const auto load = [list, file = item.getPath()] {
            list->loading().loadDroppedPreset(file);
        };
        menu.addAction(item.key(), AM_Menu::verbatim, load).setChecked(&item == current);
    }
}

// Keeps a missing parameter apart from one whose value is 0, so each caller picks its own
// fallback. The cast drops the fraction: 2.7 gives 2.
std::optional<int> AM_View_InfoDisplay::getCoreValue(std::string_view name) const {
    const ParamInfo* parameter = findCoreParameter(name);
    if (!parameter)
        return std::nullopt;
    return static_cast<int>(viewInterface().getParameterValue(parameter->ParamID));
}

void AM_View_InfoDisplay::addChannelEntries(AM_Menu::Menu& menu) const {
    const ParamInfo* layout = findCoreParameter("ChLay");
    if (!layout)
        return;
    const auto isSet = [this](std::string_view name) {
        return getCoreValue(name).value_or(0) != 0;
    };
    // A mono input counts as one channel whatever ChOC says, and without ChOC two are assumed.
    // With 6 channels "stereo 5+6" is enabled and "stereo 7+8" is not; with 1 only the rows that
    // need 0 remain.
    const int numChannels = isSet("MonoIn") ? 1 : getCoreValue("ChOC").value_or(2);
    menu.addSeparator();
    ValueChoices layouts(menu, viewInterface(), *layout, AM_Menu::translated);
    for (const ChannelLayoutEntry& entry : channelLayoutEntries)
        layouts.add(entry.name, numChannels >= entry.neededChannels);

    const ParamInfo* surround = findCoreParameter("SurrO");
    if (!surround)
        return;
    // An empty optional never equals a number, so a missing value counts as not mono.
    const bool isMono = getCoreValue("ChLay") == monoLayout;
    menu.addSeparator();
    ValueChoices outputs(menu, viewInterface(), *surround, AM_Menu::translated);
    // The order of these three calls sets their values. An entry that doesn't apply is disabled
    // rather than left out, as leaving it out would shift the values of those after it.
    outputs.add("all channels");
    outputs.add("no lfe", isSet("LFE") && !isMono);
    outputs.add("dry c + lfe", (isSet("LFE") || isSet("Cen")) && !isMono);
}
