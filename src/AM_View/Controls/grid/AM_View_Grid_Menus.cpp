// The menus of the grid's cells.
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/grid/AM_View_Grid.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"

#include <map>

namespace {

// In the order of their enumerations.
constexpr std::string_view viewModeEntries[] = {"Show all Modules", "Show Modules in Lane",
                                                "Show Modules of Selection"};
constexpr std::string_view modulatorOrderEntries[] = {
    "Modulators unsorted", "Modulators Alpha. order", "Modulators View order"};

}  // namespace

// A preset may move the module while the menu is open, so it is looked up again.
std::function<void()> AM_View_Grid::makeEdit(Position position,
                                             std::function<void(Position)> edit) {
    // Copies the name while the menu is being built; the position serves only for that and is not
    // kept.
    return [this, name = nameAt(position), edit = std::move(edit)] {
        // If the module is no longer in the structure, the choice does nothing and nothing is
        // sent.
        if (const std::optional<Position> now = AM_Grid::findCell(structure_, name)) {
            // The edit receives the present cell, and must be finished before the structure is
            // sent, since all of it goes out at once.
            edit(*now);
            sendStructure();
        }
    };
}

void AM_View_Grid::showCellMenu(Position position, vec2 point, unsigned modifiers) {
    const GridCell cell = cellAt(position);
    const int numInputs = AM_Grid::getNumInputs(cell);
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    // Modules with no input or more than two get no routing entries.
    if (numInputs == 1 || numInputs == 2)
        addLaneEntries(menu, numInputs == 1 ? "Input " : "InputA ", position, AM_Grid::firstInput);
    // The side chain of a module with one input uses the same routing slot as the second input of
    // a module with two, so only the label differs. With two inputs "InputB" is shown even if the
    // cell has a side chain.
    if (numInputs == 2 || (numInputs == 1 && cell.has(AM_Grid_SideChain)))
        addLaneEntries(menu, numInputs == 1 ? "SideChain " : "InputB ", position,
                       AM_Grid::secondInput);

    const auto toggle = [this](Position now) { toggleModule(now, Selecting::alone); };
    // The name is read after takeOffGrid, so this relies on the cell still holding it at that
    // point.
    const auto remove = [this](Position now) {
        takeOffGrid(now);
        if (groups_)
            groups_->removeFromGroups(nameAt(now));
    };
    menu.addAction("active", makeEdit(position, toggle)).setChecked(AM_Grid::isActive(cell));
    menu.addSeparator();
    menu.addAction("remove", makeEdit(position, remove));
    if (stackedRack_)
        addViewEntries(menu);
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

void AM_View_Grid::addLaneEntries(AM_Menu::Menu& menu, const std::string& label, Position position,
                                  int input) {
    // Without a lane the input follows the module.
    const auto route = [&](std::optional<int> lane) {
        // Captures input and lane by value, since the action runs after this method has returned.
        return makeEdit(position, [this, input, lane](Position now) {
            // "Input 2" stores lane 1 with the flag false; "same" stores the column in which the
            // module now stands, with the flag true.
            AM_Grid::setInputSource(cellAt(now), input, lane.value_or(now.column), !lane);
            AM_STD::traceText(AM_Grid::dumpRouting(cellAt(now)));
        });
    };
    const GridCell& cell = cellAt(position);
    const bool follows = AM_Grid::isInputSame(cell, input);
    // Labels count from 1, lanes from 0. An input that follows its module also has a source lane,
    // so follows is tested too; otherwise that lane would be ticked along with "same".
    for (int lane = 0; lane < AM_Grid::countColumns(structure_); ++lane)
        menu.addAction(label + std::to_string(lane + 1), AM_Menu::verbatim, route(lane))
            .setChecked(!follows && AM_Grid::getInputSource(cell, input) == lane);
    menu.addAction("same", route({})).setChecked(follows);
    menu.addSeparator();
}

void AM_View_Grid::addViewEntries(AM_Menu::Menu& menu) {
    // setting refers to a member of the grid, so the action may keep the reference after this
    // method has ended. A local variable passed here would dangle.
    const auto addChoices = [&]<typename Setting>(const auto& labels, Setting& setting) {
        menu.addSeparator();
        for (std::size_t index = 0; index < std::size(labels); ++index) {
            const auto value = static_cast<Setting>(index);
            const auto choose = [this, &setting, value] {
                setting = value;
                // Only the lists shown change, not the structure, so makeEdit is not needed.
                updateModuleLists(currentLane_);
            };
            menu.addAction(labels[index], AM_Menu::verbatim, choose).setChecked(setting == value);
        }
    };
    addChoices(viewModeEntries, viewMode_);
    addChoices(modulatorOrderEntries, modulatorOrder_);

    using OpenMode = AM_View_ModuleSelector::OpenMode;
    menu.addSeparator();
    // While the selector is open for picking, the menu offers no entry to show or hide it.
    if (moduleSelector_ && moduleSelector_->getOpenMode() != OpenMode::pick) {
        const bool isOpen = moduleSelector_->getOpenMode() == OpenMode::drag;
        // Holds its own reference and tests it again when chosen, as the selector may be gone by
        // then; isOpen keeps the state that the label showed.
        const auto toggle = [selector = moduleSelector_, isOpen] {
            if (selector)
                isOpen ? selector->close() : selector->open(OpenMode::drag);
        };
        menu.addAction(isOpen ? "Hide Module Selector" : "Show Module Selector", AM_Menu::verbatim,
                       toggle);
    }
    menu.addSeparator();
    menu.addAction("Dump DSP Modules", AM_Menu::verbatim, [this] { dumpModules(); });
}

void AM_View_Grid::showInstallMenu(Position target, vec2 point, unsigned modifiers) {
    // A multimap, because several removed modules may have the same id; each keeps its entry, and
    // the menu is sorted by id.
    std::multimap<uint32_t, std::string> removed;  // by the module's id
    AM_Grid::forEachModule(structure_, [&](const GridCell& cell, Position) {
        const ModuleInfo* module = findModule(cell.getName());
        // A removed module stays in the structure as a hidden cell. Those without a module
        // description are left out, as there is no id to sort them by.
        if (module && cell.has(AM_Grid_Hidden))
            removed.emplace(module->moduleID, cell.getName());
    });
    AM_Menu::Menu menu;
    for (const auto& entry : removed) {
        menu.addAction(entry.second, [this, name = entry.second, target] {
            // Installing is a move from the hidden cell to the target. The cell is found by name
            // when the entry is chosen, as it may have changed since the menu opened.
            if (const std::optional<Position> from = AM_Grid::findCell(structure_, name))
                moveCell(*from, target);
        });
    }
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}
