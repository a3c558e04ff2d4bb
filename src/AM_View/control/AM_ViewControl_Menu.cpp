// The entries that the context menus of all controls share, and what choosing them does.
#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_Learnable.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/AM_View_Pane.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_MidiLearn.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewRegistry.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"

#include <algorithm>

namespace {

using MenuParameters = std::span<const ParamInfo* const>;

// A control with more ports than this gets menu entries for the first 20 parameters only.
constexpr std::size_t mostMenuParameters = 20;
constexpr uint32_t wheelRasterIndex = 1;

bool isLocked(const ParamInfo* parameter) {
    return isLockable(parameter) && parameter->hasFlag(ParamFlag::locked);
}

std::vector<const ParamInfo*> listMenuParameters(const AM_ViewControl& control) {
    std::vector<const ParamInfo*> parameters;
    // Ports without a parameter add a null, so a position in this list is also the position of the
    // port. The functions that read the list have to expect nulls.
    for (const AM_Port& port : control.getPorts())
        parameters.push_back(port.parameter);
    parameters.resize(std::min(parameters.size(), mostMenuParameters));
    return parameters;
}

// The standard entries are worded once, for the manager's table and for a model alike.
struct StandardEntry {
    std::string text;
    uint32_t id = 0;
    AM_Menu::Flags flags = 0;
    const ParamInfo* parameter = nullptr;
    // If this isn't empty, the entry opens a sub-menu and its id, flags and parameter are not
    // used.
    std::vector<StandardEntry> subMenu = {};
};
using StandardEntries = std::vector<StandardEntry>;

StandardEntry separatorEntry() {
    return {std::string(AM_Menu::separatorText), 0, AM_Menu::Flag::separator};
}

// The entry that learns is ticked while the parameter waits; the one that unlearns names what the
// parameter has.
StandardEntry describeLearning(AM_MidiLearn& midiLearn, std::string text, uint32_t command,
                               const ParamInfo& parameter) {
    // The id and the parameter are left for learnEntry() to fill in.
    if (command == ControlCommand::midiLearn)
        return {.text = std::move(text),
                .flags = midiLearn.isLearnController(parameter.ParamID) ? AM_Menu::checkMark(true)
                                                                        : AM_Menu::Flags{0}};
    const std::string controllers = midiLearn.describeControllers(parameter.ParamID);
    // With the text "Volume" and the controllers "7" the entry reads "Volume (7)"; with no
    // controllers the text stays as it is.
    return {.text = controllers.empty() ? std::move(text) : text + " (" + controllers + ')'};
}

// One parameter is learned by a plain entry, several by a sub-menu of their names.
StandardEntry learnEntry(AM_ViewMan& viewMan, std::string_view key, uint32_t command,
                         MenuParameters parameters) {
    std::string title = viewMan.prompts().getLocale().getString(key);
    // Counts the learnable parameters, not all of them: one learnable among five still makes a
    // plain entry.
    const bool isOnly = std::ranges::count_if(parameters, isLearnable) == 1;
    StandardEntries choices;
    for (uint32_t index = 0; index < parameters.size(); ++index) {
        const ParamInfo* parameter = parameters[index];
        if (!isLearnable(parameter))
            continue;
        StandardEntry& choice = choices.emplace_back(
            describeLearning(viewMan.midiLearn(), isOnly ? title : parameter->getDisplayName(),
                             command, *parameter));
        // The index is the position in the whole list, so parameters that are skipped leave gaps
        // in the numbering.
        choice.id = AM_Menu::makeId(command, index);
        choice.parameter = parameter;
    }
    // Exactly one parameter passed the test above, so there is a front element to return.
    if (isOnly)
        return std::move(choices.front());
    return {.text = std::move(title), .subMenu = std::move(choices)};
}

StandardEntries learnEntries(AM_ViewMan& viewMan, MenuParameters parameters) {
    // learnEntry() would make a title with an empty sub-menu from a list without learnable
    // parameters, so such a list ends here.
    if (std::ranges::none_of(parameters, isLearnable))
        return {};
    return {learnEntry(viewMan, "MidiLearn", ControlCommand::midiLearn, parameters),
            learnEntry(viewMan, "MidiUnLearn", ControlCommand::midiUnlearn, parameters)};
}

StandardEntries lockAndLearnEntries(AM_ViewMan& viewMan, MenuParameters parameters) {
    AM_Locale& locale = viewMan.prompts().getLocale();
    StandardEntries entries;
    const bool hasLock = std::ranges::any_of(parameters, isLockable);
    if (hasLock) {
        // One locked parameter is enough for the tick. Choosing the ticked entry then unlocks all
        // ports of the control, because the command sets the opposite of the tick.
        const bool locked = std::ranges::any_of(parameters, isLocked);
        entries.push_back({locale.getString(locked ? "Locked" : "Lock"), ControlCommand::lock,
                           AM_Menu::checkMark(locked)});
    }
    const StandardEntries learn = learnEntries(viewMan, parameters);
    // With nothing to learn, or with a control named "MidiLearnPane" in the tree, the menu has at
    // most the lock entry, and the wheel option is left out as well.
    if (learn.empty() || viewMan.tree().findControl("MidiLearnPane"))
        return entries;
    if (hasLock)
        entries.push_back(separatorEntry());
    entries.insert(entries.end(), learn.begin(), learn.end());
    // Two plain learn entries without a lock entry are followed directly by the wheel option; in
    // the other cases a line sets it apart.
    if (hasLock || !learn.front().subMenu.empty())
        entries.push_back(separatorEntry());
    entries.push_back({locale.getString("MouseWheel is rastered"),
                       AM_Menu::makeId(ControlCommand::preference, wheelRasterIndex),
                       AM_Menu::checkMark(viewMan.options().isWheelRastered())});
    return entries;
}

// Writes the entries into the manager's table, where a menu is known by its number. addSubMenu()
// gives the number under which the recursion adds the nested entries.
void addToTable(AM_ViewMan& viewMan, int menu, const StandardEntries& entries) {
    for (const StandardEntry& entry : entries) {
        if (entry.subMenu.empty())
            viewMan.menus().addMenuItem(menu, entry.id, entry.text, entry.flags, entry.parameter);
        else
            addToTable(viewMan, viewMan.menus().addSubMenu(menu, entry.text), entry.subMenu);
    }
}

// The index packs two numbers: the low byte is the axis and the bits above it are the port, so
// 0x0203 means axis 3 and port 2. A port that is out of range or has no parameter is traced and
// gives false.
bool assignToAxis(AM_ViewControl& control, uint32_t index) {
    const int axis = static_cast<int>(index & 0xFF);
    const int port = static_cast<int>(index >> 8);
    if (port >= control.getNumPorts()) {
        AM_STD::trace("AssignMeta Parameter Port exceeded");
        return false;
    }
    const ParamInfo* parameter = control.getParamInfo(port);
    if (parameter)
        control.viewInterface().assignModulationTarget(axis, static_cast<int>(parameter->ParamID));
    else
        AM_STD::trace("AssignMeta Parameter Port empty");
    return parameter != nullptr;
}

// Carries out a chosen entry for both kinds of menu. A false result doesn't mean that nothing was
// done: setting a value and switching the preference return false as well.
bool executeContextCommand(AM_ViewControl& control, const AM_Menu::Entry& entry) {
    const ParamInfo* parameter = entry.pointer<const ParamInfo>();
    switch (entry.command()) {
        case ControlCommand::assignToAxis:
            return assignToAxis(control, entry.index());
        case ControlCommand::setValue:
            // Here the index of the entry is the value itself; 5 sets the parameter to 5.0.
            if (parameter) {
                AM_STD::trace("setting Param %d to %d", int{parameter->ParamID}, entry.index());
                control.viewInterface().view_setParameter(static_cast<int>(parameter->ParamID),
                                                          static_cast<float>(entry.index()));
            }
            return false;
        case ControlCommand::midiLearn:
            if (parameter)
                control.viewMan().midiLearn().toggleLearning(control, parameter->ParamID);
            return true;
        case ControlCommand::midiUnlearn:
            if (parameter)
                control.viewMan().midiLearn().midiUnlearnController(parameter->ParamID);
            return true;
        case ControlCommand::lock:
            // The tick shows the state from when the menu was built, so the command asks for the
            // opposite. The lock goes to all lockable ports, not just to the parameter of the
            // entry.
            control.lockParameter(!entry.has(AM_Menu::Flag::checked));
            return true;
        case ControlCommand::preference:
            if (entry.index() == wheelRasterIndex)
                control.viewMan().options().setWheelRastered(!entry.has(AM_Menu::Flag::checked));
            return false;
        default:
            return false;
    }
}

// Builds the same entries as addToTable(), but as a model whose actions carry what they need to
// run.
void addToModel(AM_ViewControl& control, AM_Menu::Menu& menu, const StandardEntries& entries) {
    for (const StandardEntry& entry : entries) {
        // The text may stay empty, because running the command reads only the id, the flags and
        // the parameter.
        const AM_Menu::Entry chosen{
            .text = {}, .flags = entry.flags, .id = entry.id, .data = entry.parameter};
        if (chosen.isSeparator()) {
            menu.addSeparator();
        } else if (!entry.subMenu.empty()) {
            addToModel(control, menu.addSubMenu(entry.text), entry.subMenu);
        } else {
            // The action keeps a reference that is tested when it runs, because the control may be
            // gone by the time an entry is chosen. The entry is captured by value, as the list it
            // came from doesn't outlive the building of the menu.
            AM_Menu::Action& action = menu.addAction(entry.text, AM_Menu::verbatim,
                                                     [owner = AM_ControlRef<>(&control), chosen] {
                                                         if (owner)
                                                             executeContextCommand(*owner, chosen);
                                                     });
            // An entry without the checkable flag gets no call to setChecked(), not even with
            // false.
            if (chosen.has(AM_Menu::Flag::checkable))
                action.setChecked(chosen.has(AM_Menu::Flag::checked));
        }
    }
}

// Searches all target places of the axis and stops at the first that holds the parameter.
bool isTargetOfAxis(const AM_View_Interface& engine, int axis, int parameter) {
    for (int place = 0; place < engine.getNumModulationTargets(); ++place) {
        if (engine.getModulationTarget(axis, place) == parameter)
            return true;
    }
    return false;
}

}  // namespace

void AM_ViewControl::collectLearnableParameters(std::vector<const ParamInfo*>& list) const {
    for (const AM_Port& port : ports_) {
        if (isLearnable(port.parameter))
            list.push_back(port.parameter);
    }
}

// Fills a menu in the manager's table; buildMidiLearnActions() puts the same entries into a model.
void AM_ViewControl::buildMidiLearnMenu(int menu) {
    addLockAndLearnItems(menu, listMenuParameters(*this));
}

void AM_ViewControl::buildMidiLearnActions(AM_Menu::Menu& menu) {
    addToModel(*this, menu, lockAndLearnEntries(viewMan_, listMenuParameters(*this)));
}

void AM_ViewControl::addLockAndLearnItems(int menu, std::span<const ParamInfo* const> parameters) {
    addToTable(viewMan_, menu, lockAndLearnEntries(viewMan_, parameters));
}

// Adds the learn entries alone, without lock or wheel option, and puts them at the root of the
// menu.
void AM_ViewControl::addLearnItems(std::span<const ParamInfo* const> parameters) {
    addToTable(viewMan_, AM_Menu::rootMenu, learnEntries(viewMan_, parameters));
}

void AM_ViewControl::addAttachPaneMenu(AM_Menu::Menu& menu, AM_ControlRef<AM_View_Pane>& attached) {
    AM_Menu::Menu& panes = menu.addSubMenu("Attach Pane", AM_Menu::translated);
    getHost()->forEach(AM_TYPE_ViewControl, [&](AM_Object& object) {
        const AM_ControlRef<AM_View_Pane> pane = dynamic_cast<AM_View_Pane*>(&object);
        // Offers panes that have more than one layer and aren't disposed, and never the control
        // itself.
        if (!pane || &object == this || pane->isDisposed() || pane->getNumLayers() <= 1)
            return;
        // The variable for the choice is captured by reference and written only after the owner
        // proves to exist. It must therefore live as long as the control does.
        const auto attach = [owner = AM_ControlRef<>(this), pane, &attached] {
            if (!owner)
                return;
            attached = pane;
            owner->invalidate();
        };
        panes.addAction(pane->getName(), AM_Menu::verbatim, attach).setChecked(pane == attached);
    });
}

void AM_ViewControl::addValueToStringMenu(AM_Menu::Menu& menu) {
    // Only the first port gets a converter here; a control without ports gets no sub-menu.
    AM_Port* port = getPort(0);
    if (!port)
        return;
    // A missing converter is set before the list is built, so that the default one can appear
    // ticked.
    if (!port->converter)
        port->converter = viewMan_.registry().findValueToString("generic");
    AM_Menu::Menu& converters = menu.addSubMenu("Value To String", AM_Menu::translated);
    for (const AM_ValueToString::Converter* converter : viewMan_.registry().getValueToStrings()) {
        // The port is captured as a plain pointer, so the test of the owner has to come before its
        // use.
        const auto use = [owner = AM_ControlRef<>(this), port, converter] {
            if (!owner)
                return;
            port->converter = converter;
            owner->invalidate();
        };
        converters.addAction(converter->key(), AM_Menu::verbatim, use)
            .setChecked(converter == port->converter);
    }
}

void AM_ViewControl::addAssignToMenu(AM_Menu::Menu& menu) {
    AM_View_Interface& engine = viewInterface();
    const int numAxes = engine.countComplexParameters();
    for (const AM_Port& port : ports_) {
        // Each continuous port with the midiLearn flag gets a sub-menu of its own. The binding is
        // tested first, since the parameter is used without a null check below.
        if (numAxes <= 0 || !port.isBoundTo(PortKind::continuous) ||
            !port.hasFlag(ParamFlag::midiLearn))
            continue;
        const auto parameter = static_cast<int>(port.parameter->ParamID);
        AM_Menu::Menu& axes = menu.addSubMenu("assign to", AM_Menu::translated);
        for (int axis = 0; axis < numAxes; ++axis) {
            // nextComplexParameterName() isn't told the axis; the names depend on the order of
            // calls. It has to be called exactly once in each pass, or names and axes would drift
            // apart.
            axes.addAction(
                    engine.nextComplexParameterName(), AM_Menu::verbatim,
                    [&engine, axis, parameter] { engine.assignModulationTarget(axis, parameter); })
                .setChecked(isTargetOfAxis(engine, axis, parameter));
        }
    }
}

void AM_ViewControl::showContextMenuAt(vec2 point, unsigned modifiers, AM_Menu::Menu menu) {
    // The shared entries are left out only if isContextMenuForSkins() holds and the editor isn't
    // ready. What the caller put into the menu is kept either way, and a menu that ends up empty
    // isn't shown.
    if (!isContextMenuForSkins() || viewMan_.editing().isEditorReady())
        addContextMenuItems(menu);
    if (!menu.isEmpty())
        viewMan_.menus().showMenuAt(point, modifiers, std::move(menu));
}

// Applies to all ports. One that is empty or can't be locked is traced and passed over, so it
// doesn't keep the others from being locked.
void AM_ViewControl::lockParameter(bool lock) {
    for (const AM_Port& port : ports_) {
        if (!port.parameter) {
            AM_STD::trace("Port %d empty", port.number);
        } else if (!isLockable(port.parameter)) {
            AM_STD::trace("CAN NOT LOCK %s", port.parameter->longName);
        } else {
            AM_STD::trace("LOCKING %s", port.parameter->longName);
            viewInterface().lockParameter(*port.parameter, lock);
        }
    }
    invalidate();
}

bool AM_ViewControl::executeMenuCommand(const AM_MenuChoice& choice) {
    // Index 0 counts as handled and runs no command, whichever menu it came from.
    if (choice.index == 0)
        return true;
    // The context tells which menu was open: the choice goes to the edit commands for the edit
    // menu and to the shared context commands for any other.
    return choice.context == editMenuContext ? executeEditCommand(choice)
                                             : executeContextCommand(*this, choice.entry);
}
