// A display's menus: its values, the targets of a destination, and the GUI editor's entries.
#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/Controls/knobs/AM_View_Display.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace {

constexpr int mostFollowingEntries = 100;
constexpr int numRecentTargets = 10;

bool canBeModulated(const ParamInfo* parameter) {
    return parameter && parameter->kind == ParamKind::continuous &&
           parameter->hasFlag(ParamFlag::midiLearn);
}

// "Curve" of "Matrix 2 #1 Curve".
std::string_view withoutSlotName(std::string_view name) {
    constexpr std::size_t markerLength = 3;
    std::size_t start = 0;
    for (std::size_t place = 0; place + markerLength < name.size(); ++place) {
        if (name[place] == '#' && name[place + 1] <= '9' && name[place + 2] == ' ')
            start = place + markerLength;
    }
    return name.substr(start);
}

}  // namespace

void AM_View_Display::selectMenuValue(int index, const ParamInfo* parameter) {
    AM_ChoiceControl::selectMenuValue(index, parameter);
    if (getParamInfo() && (!parameter || parameter == getParamInfo()))
        showLayer(index);  // also when the value was that already
}

// ---- The menus of a click ----

void AM_View_Display::showMenu(vec2 point, unsigned modifiers) {
    const bool isContextMenu = (modifiers & AM_Modifier::secondary) != 0;
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    if (hasKind(ParamKind::target))
        addModulationItems(menu);
    else if (!isContextMenu || iterates() || getRange().span() < listedSpanLimit)
        addValueItems(menu);
    if (!isContextMenu) {
        // Automation goes on while the list is open; the choice is an edit of its own.
        viewInterface().notifyHostParameterChange(static_cast<int>(getParamInfo()->ParamID), false);
        viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
        return;
    }
    menu.addSeparator();
    buildMidiLearnActions(menu);
    showContextMenuAt(point, modifiers, std::move(menu));
}

void AM_View_Display::addChoice(AM_Menu::Menu& menu, std::string_view label, int index,
                                bool isTicked, const ParamInfo* parameter) {
    const auto choose = [this, index, parameter] { selectMenuValue(index, parameter); };
    menu.addAction(label, AM_Menu::verbatim, whileAlive(*this, choose)).setChecked(isTicked);
}

void AM_View_Display::addValueItems(AM_Menu::Menu& menu) {
    const AM_ValueRange range = getRange();
    const AM_ValueNameTable& names = getOwnNames();
    const ValueNameList* nameList = getValueNameList(valuePort);
    const auto add = [&](std::string_view name, int value) {
        if (name != hiddenValueName && isAllowed(value))
            addChoice(menu, name, value - roundToInt(range.minimum),
                      value == getWholeValue() && !isCommandParameter(*getParamInfo()));
    };
    for (int place = names.first(); place <= names.last(); ++place) {
        const int value = isMenuUpsideDown_ ? names.first() + names.last() - place : place;
        add(*names.nameOf(value), value);
    }
    if (!nameList)
        return;
    for (const AM_MenuRegistry::Item& item : nameList->items) {
        if (item.name == AM_Menu::separatorText)
            menu.addSeparator();
        else
            add(item.name, item.name == "default" ? roundToInt(range.defaultValue) : item.value);
    }
}

void AM_View_Display::addModulationItems(AM_Menu::Menu& menu) {
    if (getParamInfo()->hasFlag(destinationFlags))
        addFollowingParameterMenus(menu);
    menu.addSeparator();
    addRecentTargets(menu);
    addUnassignItem(menu);

    int lastGroup = -1;
    for (int id = 0; id < viewInterface().getNumModules(); ++id)
        lastGroup = std::max(lastGroup, viewInterface().getModuleInfo(id)->group);
    for (int group = 0; group <= lastGroup; ++group) {
        menu.addSeparator();
        addTargetsOfGroup(menu, group);
    }
}

// For those that no control of the skin shows.
void AM_View_Display::addFollowingParameterMenus(AM_Menu::Menu& menu) {
    const AM_View_Interface& engine = viewInterface();
    int numEntries = 0;
    for (const ParamInfo* parameter : listFollowingParameters()) {
        const int id = parameter->ParamID;
        if (engine.hasConnectedControls(id))
            continue;
        AM_Menu::Menu& values = menu.addSubMenu(withoutSlotName(parameter->getDisplayName()));
        const int present = roundToInt(engine.getParameterValue(id) - parameter->minValue);
        int index = 0;
        for (const ValueName& name : engine.buildValueNameList(*parameter)) {
            addChoice(values, name.text, index, index == present, parameter);
            ++index;
            if (++numEntries == mostFollowingEntries)
                return;
        }
    }
}

void AM_View_Display::addRecentTargets(AM_Menu::Menu& menu) {
    std::vector<const ParamInfo*> targets;
    for (int age = 1; age <= numRecentTargets; ++age) {
        const ParamInfo* recent = viewMan().focus().getRecentParameter(age);
        if (canBeModulated(recent) && std::ranges::count(targets, recent) == 0)
            targets.push_back(recent);
    }
    if (targets.empty())
        return;
    AM_Menu::Menu& recents = menu.addSubMenu("Assign Recent", AM_Menu::translated);
    for (const ParamInfo* target : targets) {
        const int index = target->ParamID;
        addChoice(recents, describeTarget(*target), index, index == getWholeValue());
    }
}

void AM_View_Display::addUnassignItem(AM_Menu::Menu& menu) {
    AM_Locale& locale = viewMan().prompts().getLocale();
    if (getWholeValue() == -1) {
        addChoice(menu, locale.getString("not assigned"), unassignedIndex, true);
    } else if (const ParamInfo* target = viewInterface().getParamInfo(getWholeValue())) {
        const std::string label = locale.getString(
            "Unassign {moduleName}:{parameterName}",
            {{"moduleName", viewInterface().getModuleInfo(target->moduleID)->getDisplayName()},
             {"parameterName", target->getDisplayName()}});
        addChoice(menu, label, unassignedIndex, false);
    }
}

// A sub-menu for each module that is in use. Module 0, the main output, is never offered.
void AM_View_Display::addTargetsOfGroup(AM_Menu::Menu& menu, int group) {
    const AM_View_Interface& engine = viewInterface();
    int moduleId = 0;
    AM_Menu::Menu* moduleMenu = nullptr;
    for (int index = 0; index < engine.getNumParameters(); ++index) {
        const ParamInfo* target = engine.getParamInfo(index);
        if (!canBeModulated(target) || target->hasFlag(ParamFlag::presetOnly))
            continue;
        if (std::exchange(moduleId, target->moduleID) != moduleId) {
            const ModuleInfo* module = engine.getModuleInfo(moduleId);
            const bool isOffered =
                module && module->group == group && engine.isModuleInUse(module->shortName);
            moduleMenu = isOffered ? &menu.addSubMenu(module->getDisplayName()) : nullptr;
        }
        if (moduleMenu)
            addChoice(*moduleMenu, target->getDisplayName(), index, index == getWholeValue());
    }
}

// ---- The GUI editor ----

void AM_View_Display::addContextMenuItems(AM_Menu::Menu& menu) {
    menu.addSeparator();
    addAttachPaneMenu(menu, clientPane_);
    AM_ChoiceControl::addContextMenuItems(menu);
}

void AM_View_Display::buildEditMenu() {
    AM_ChoiceControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    addAttachPaneEntries(*this, clientPane_);
}

// The pane turns to the value's page with the next value, not under the GUI editor's hands.
bool AM_View_Display::executeMenuCommand(const AM_MenuChoice& choice) {
    if (choice.context != editMenuContext || choice.entry.command() != ControlCommand::attachPane)
        return AM_ChoiceControl::executeMenuCommand(choice);
    clientPane_ = dynamic_cast<AM_View_Pane*>(choice.entry.pointer<AM_ViewControl>());
    invalidate();
    return true;
}
