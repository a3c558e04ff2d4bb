/*
 * Fills menus with the parameters, colours and graphics that can be assigned to a control.
 * Parameter entries are filtered by what a port accepts and bind through editSettings(), which
 * makes each choice undoable. Colour and graphic entries carry a command id that holds the slot,
 * with the resource as the item's data. The chosen module lives in the root view's tools, so it is
 * shared by the menus of different controls. buildGraphicMenu() differs from the rest: it fills a
 * menu passed in and reports through a callback.
 */
#include "AM_View/core/AM_ResourceMenus.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_RootView.h"
#include "AM_View/core/AM_SkinEdits.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewTree.h"

namespace {

constexpr std::string_view toolNamePrefix = "*i*";
constexpr int mostParameterSubMenus = 100;

int chosenModuleOf(const AM_ViewControl& control) {
    AM_RootView* root = control.viewMan().tree().getRootView();
    // Without a root view, or when the stored number has no module, module 0 stands in. Even that
    // one may be missing, which is why chosenModuleTitle() tests its pointer.
    const int module = root ? root->tools().chosenModule : 0;
    return control.viewInterface().getModuleInfo(module) ? module : 0;
}

// Of one module; those that the port accepts, or all.
std::vector<const ParamInfo*> listParameters(const AM_View_Interface& engine, int module,
                                             const AM_PortDescriptor* port) {
    std::vector<const ParamInfo*> parameters;
    for (int index = 0; index < engine.getNumParameters(); ++index) {
        // A null port drops the port's test alone; parameters meant for presets stay out in either
        // case.
        const ParamInfo* parameter = engine.getParamInfo(index);
        if (parameter->moduleID == module && !parameter->hasFlag(ParamFlag::presetOnly) &&
            (!port || port->accepts(*parameter)))
            parameters.push_back(parameter);
    }
    return parameters;
}

// Under the title, if there is one. False when the module has nothing for the port.
bool addModuleParameters(AM_ViewControl& control, int port, int module, int menu,
                         std::string_view title = {}) {
    const auto parameters =
        listParameters(control.viewInterface(), module, control.getPortDescriptor(port));
    // The sub menu is made after the list is known to have entries, so a module without a match
    // leaves no empty sub menu behind. Without a title the entries go straight into the given
    // menu.
    if (!parameters.empty() && !title.empty())
        menu = control.viewMan().menus().addSubMenu(menu, title);
    for (const ParamInfo* parameter : parameters) {
        // The port and the parameter are captured by value, but the control by reference, so the
        // control must exist for as long as the menu does.
        const auto bind = [&control, port, parameter] {
            editSettings(control, [&] { control.connectParameterPort(port, parameter); });
        };
        addMenuAction(control, parameter->longName, bind,
                      AM_Menu::checkMark(parameter == control.getParamInfo(port)), menu);
    }
    return !parameters.empty();
}

void addUnusablePort(AM_ViewControl& control, int port, int menu) {
    // Command 0 and the disabled flag keep the port's name visible while it can't be chosen.
    control.viewMan().menus().addMenuItem(menu, 0, control.getPortDescriptor(port)->name,
                                          AM_Menu::Flag::disabled);
}

void addPortByModules(AM_ViewControl& control, int port, int menu) {
    const AM_View_Interface& engine = control.viewInterface();
    // Set at the first module that has something for this port. If it is still empty after the
    // loop, the port appears as a disabled entry instead of an empty sub menu.
    std::optional<int> portMenu;
    for (int module = 0; module < engine.getNumModules(); ++module) {
        if (listParameters(engine, module, control.getPortDescriptor(port)).empty())
            continue;
        if (!portMenu)
            portMenu =
                control.viewMan().menus().addSubMenu(menu, control.getPortDescriptor(port)->name);
        addModuleParameters(control, port, module, *portMenu,
                            engine.getModuleInfo(module)->longName);
    }
    if (!portMenu)
        addUnusablePort(control, port, menu);
}

std::string chosenModuleTitle(const AM_ViewControl& control) {
    const ModuleInfo* module = control.viewInterface().getModuleInfo(chosenModuleOf(control));
    return AM_STD::toText("Module: %s", module ? module->longName : "");
}

void addModuleChoices(AM_ViewControl& control, int menu) {
    const AM_View_Interface& engine = control.viewInterface();
    for (int module = 0; module < engine.getNumModules(); ++module) {
        // Choosing a module changes just the number in the root view's tools. The parameter lists
        // that depend on it are built from that number the next time a menu opens.
        const auto choose = [&control, module] {
            if (AM_RootView* root = control.viewMan().tree().getRootView())
                root->tools().chosenModule = module;
        };
        // No port is given here, so a module is offered if it has any parameter to list, even when
        // none of its parameters suits a port of this control.
        if (!listParameters(engine, module, nullptr).empty())
            addMenuAction(control, engine.getModuleInfo(module)->longName, choose,
                          AM_Menu::checkMark(module == chosenModuleOf(control)), menu);
    }
}

}  // namespace

// ---- Parameters ----

void addModuleChooser(AM_ViewControl& control, int menu) {
    addModuleChoices(control,
                     control.viewMan().menus().addSubMenu(menu, chosenModuleTitle(control)));
}

// With no title passed on, the parameters land directly in the given menu; a port without a match
// still leaves its disabled name.
void addChosenModuleParameters(AM_ViewControl& control, int port, int menu) {
    if (!addModuleParameters(control, port, chosenModuleOf(control), menu))
        addUnusablePort(control, port, menu);
}

void addParametersMenu(AM_ViewControl& control) {
    AM_ViewMan& viewMan = control.viewMan();
    const int menu = viewMan.menus().addSubMenu(AM_Menu::rootMenu, "Parameters");
    // The product bounds the number of sub menus in the full form. With 5 ports and 20 modules it
    // is 100 and each port lists its modules; with 6 ports it is 120, and just the chosen module's
    // parameters are shown, with a sub menu to select another.
    if (control.getNumPorts() * control.viewInterface().getNumModules() <= mostParameterSubMenus) {
        for (const AM_Port& port : control.getPorts())
            addPortByModules(control, port.number, menu);
        return;
    }
    // This entry is a heading: its command is 0, and the choice itself sits in the sub menu at the
    // end.
    viewMan.menus().addMenuItem(menu, 0, chosenModuleTitle(control));
    for (const AM_Port& port : control.getPorts()) {
        if (!addModuleParameters(control, port.number, chosenModuleOf(control), menu,
                                 port.descriptor->name))
            addUnusablePort(control, port.number, menu);
    }
    viewMan.menus().addMenuSeparator(menu);
    addModuleChoices(control, viewMan.menus().addSubMenu(menu, "Select Module"));
}

// ---- Colours ----

std::vector<AM_Colour*> listColours(AM_ViewMan& viewMan) {
    std::vector<AM_Colour*> colours;
    for (AM_Colour& colour : AM_Siblings<AM_Colour>(viewMan.resources().getColourRoot())) {
        if (colour.isFlag20Set() && !std::string_view(colour.getName()).starts_with(toolNamePrefix))
            colours.push_back(&colour);
    }
    // Sorted by name with the same comparison that menus use; colours that compare equal keep
    // their order from the resource list.
    std::ranges::stable_sort(colours, AM_Menu::comesBefore, &AM_Colour::getName);
    return colours;
}

bool isDefaultColour(const AM_Colour& colour) {
    const std::string_view name = colour.getName();
    return name.starts_with("default") || name.starts_with("WireC");
}

void addColourChoices(AM_ViewControl& control, int slot, int menu) {
    AM_ViewMan& viewMan = control.viewMan();
    // The slot is packed into the id, so all entries share one id and the colour passed with an
    // item tells them apart. "None" passes no colour.
    const uint32_t id = AM_Menu::makeId(ControlCommand::setColour, static_cast<uint32_t>(slot));
    viewMan.menus().addMenuItem(menu, id, "None");
    viewMan.menus().addMenuSeparator(menu);
    // The colour last used is repeated near the top for quick reuse, without a check mark. It must
    // pass the same flag test as the listed ones, but its name isn't tested for the tool prefix.
    if (AM_Colour* last = viewMan.editing().getCurrentColour(); last && last->isFlag20Set()) {
        viewMan.menus().addMenuItem(menu, id, last->getName(), 0, last);
        viewMan.menus().addMenuSeparator(menu);
    }
    const int standard = viewMan.menus().addSubMenu(menu, "Standard");
    const int defaults = viewMan.menus().addSubMenu(menu, "Default");
    for (AM_Colour* colour : listColours(viewMan))
        viewMan.menus().addMenuItem(isDefaultColour(*colour) ? defaults
                                    : colour->isShown()      ? menu
                                                             : standard,
                                    id, colour->getName(),
                                    AM_Menu::checkMark(colour == control.getColour(slot)), colour);
}

// ---- Graphics ----

void addGraphicChoices(AM_ViewControl& control, int slot, int menu) {
    AM_ViewMan& viewMan = control.viewMan();
    // As with colours, one id serves the whole menu, including the sub menus that
    // addGraphicsMenu() adds, and the slot travels inside it.
    const uint32_t id = AM_Menu::makeId(ControlCommand::setGraphic, static_cast<uint32_t>(slot));
    viewMan.menus().addMenuItem(menu, id, "None");
    viewMan.menus().addMenuSeparator(menu);
    if (AM_Graphic* last = viewMan.editing().getCurrentGraphic()) {
        viewMan.menus().addMenuItem(menu, id, last->getName(), 0, last);
        viewMan.menus().addMenuSeparator(menu);
    }
    viewMan.menus().addGraphicsMenu(menu, id);
}

void buildGraphicMenu(AM_Menu::Menu& menu, AM_ViewMan& viewMan,
                      const std::function<void(AM_Graphic*)>& choose, const AM_Graphic* current,
                      bool enabled) {
    // bind_front() copies choose into each action, so the caller's function object may go away
    // before the menu does. A null graphic makes the "none" entry, which is checked when current
    // is null too.
    const auto offer = [&](AM_Menu::Menu& place, AM_Graphic* graphic) {
        place
            .addAction(graphic ? graphic->getName() : "none", AM_Menu::verbatim,
                       std::bind_front(choose, graphic))
            .setChecked(graphic == current)
            .setEnabled(enabled);
    };
    offer(menu, nullptr);
    // Counting starts at 1, so graphics with path 0 get no group and are not offered.
    for (int path = 1; path < AM_ViewResources::getNumGraphicPaths(); ++path) {
        AM_Menu::Menu group(nullptr, std::string(AM_ViewResources::getGraphicPathName(path)));
        for (AM_Graphic& graphic : AM_Siblings<AM_Graphic>(viewMan.resources().getGraphicsRoot())) {
            // A graphic has to be shown, belong to this path and have been found by the resources.
            if (graphic.isShown() && static_cast<int>(graphic.getPath()) == path &&
                viewMan.resources().isFound(graphic))
                offer(group, &graphic);
        }
        group.sort(false);
        if (!group.isEmpty())
            menu.appendSubMenu(std::move(group));
    }
}
