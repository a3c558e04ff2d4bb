// How the modulation table finds its rows, and its records in a skin.
#include "AM_View/Controls/tables/AM_View_ModulationTable.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_ViewControl_Undo.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewUndo.h"

namespace {

// Lists the parameters that one modulation source feeds and keeps the list current. Choosing a
// source, by skin record or edit menu, first collects the selectors able to take it as candidates;
// refreshRows() then compares their live values with the source and adds or drops rows. In a chain
// of tables the topmost, the keeper, holds this state, and the others reach it through
// getKeeper(). The timer, becoming visible and the table's own edits all lead to updateRows().
constexpr float modulationRowGap = 10.0f;
constexpr int ticksBetweenRefreshes = 16;
constexpr std::string_view watchedSourceRecord = "watchedModSource";

}  // namespace

const AM_ControlType AM_View_ModulationTable::type =
    AM_ControlType::of<AM_View_ModulationTable>("ModulationTable", newTableSize);

AM_View_ModulationTable::AM_View_ModulationTable(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_AbstractTableControl(viewMan, bounds, type, modulationRowGap) {
    addColumns();
    addButton({"Add"}, [this] { setAddRowShown(true); });
    finishTable();
    createButtonActions();
}

const AM_View_ModulationTable& AM_View_ModulationTable::getKeeper() const {
    const AM_View_ModulationTable* keeper = this;
    // Climbs until there is no master of this class. A table without one is its own keeper; the
    // chain must not form a ring, or the loop would not end.
    while (auto* master = dynamic_cast<AM_View_ModulationTable*>(keeper->getMasterTable()))
        keeper = master;
    return *keeper;
}

AM_View_ModulationTable& AM_View_ModulationTable::getKeeper() {
    // as_const picks the const overload; without it the function would call itself forever.
    return const_cast<AM_View_ModulationTable&>(std::as_const(*this).getKeeper());
}

const AM_View_ModulationTable::Row* AM_View_ModulationTable::findRow(int row) const {
    // The pointer leads into the keeper's vector, so it is good only until the next refreshRows(),
    // which may add or erase rows.
    return row >= 0 && row < getNumRows() ? &getKeeper().rows_[static_cast<std::size_t>(row)]
                                          : nullptr;
}

// ---- Parameters ----

std::string_view AM_View_ModulationTable::nameSource(int source) const {
    const ValueNames names = viewInterface().getModulatorList();
    return source >= 0 && source < std::ssize(names) ? names[static_cast<std::size_t>(source)].text
                                                     : "-";
}

float AM_View_ModulationTable::readValue(const ParamInfo& parameter) const {
    return viewInterface().getParameterValue(parameter.ParamID);
}

int AM_View_ModulationTable::readSource(const ParamInfo& selector) const {
    // A selector stores the position of its source as a float: 3.0 means entry 3 of the modulator
    // list.
    return AM_PixelRect::truncate(readValue(selector));
}

void AM_View_ModulationTable::writeValue(const ParamInfo& parameter, float value) {
    viewInterface().view_setParameter(parameter.ParamID, value);
    // Refreshing at once makes a row appear or vanish with the edit instead of at a later tick.
    // Undo is left to the caller.
    updateRows();
}

void AM_View_ModulationTable::noteForUndo(const ParamInfo& parameter) {
    viewMan().history().addUndoObject(std::make_unique<AM_ViewControl_ParameterUndo>(
        viewMan(), "Change Parameter", parameter, this));
}

void AM_View_ModulationTable::changeParameter(const ParamInfo& parameter, float value) {
    // Noted before the value changes and committed after it, so the edit is one undo step. A depth
    // drag calls noteForUndo() and writeValue() itself, because it writes many times.
    noteForUndo(parameter);
    writeValue(parameter, value);
    viewMan().history().commitUndoStep();
}

// ---- Rows ----

// An empty name takes the choice back.
void AM_View_ModulationTable::watchSource(std::string_view name) {
    const int source =
        name.empty() ? -1 : AM_ViewNames::positionOf(viewInterface().getModulatorList(), name);
    // An unknown name leaves the former source and its rows as they were; only an empty name sets
    // -1.
    if (source < 0 && !name.empty()) {
        AM_STD::trace("ERROR: mod source '%s' not found.. that's suboptimal..", name);
        return;
    }
    watchedModSource_ = source;
    // Must run before updateRows(), which takes new rows from the candidates only.
    parseParameterList();
    updateRows();
}

void AM_View_ModulationTable::parseParameterList() {
    const AM_View_Interface& engine = viewInterface();
    candidates_.clear();
    for (int index = 0; index < engine.getNumParameters(); ++index) {
        const ParamInfo* selector = engine.getParamInfo(index);
        const ModuleInfo* module = engine.getModuleInfo(selector->moduleID);
        // A selector whose range ends below the source can't choose it: with source 12, one with a
        // maximum of 8 is left out.
        if (!module || !selector->hasFlag(ParamFlag::sourceSelector) ||
            selector->hasFlag(ParamFlag::hidden) ||
            selector->maxValue < static_cast<float>(watchedModSource_))
            continue;
        // The depth is looked up by the selector's companion name within the same module, and is
        // null where there is none. The text reads like "Filter:Source".
        candidates_.push_back(
            {selector, engine.findParameterByName(module->shortName, selector->companionName),
             std::string(module->getDisplayName()) + ":" + selector->getDisplayName()});
    }
}

// True when a row came or went, or a depth has changed.
bool AM_View_ModulationTable::refreshRows() {
    const auto isWatched = [this](const Row& row) {
        return readSource(*row.source) == watchedModSource_;
    };
    // Dropping comes first and new rows go to the end, so rows that stay keep their order. After a
    // change of source, the rows of the old one fall out here.
    bool hasChanged = std::erase_if(rows_, std::not_fn(isWatched)) > 0;
    for (const Row& candidate : candidates_) {
        // Rows are told apart by their selector, so a candidate that is already shown isn't added
        // twice.
        if (isWatched(candidate) &&
            std::ranges::count(rows_, candidate.source, &Row::source) == 0) {
            rows_.push_back(candidate);
            hasChanged = true;
        }
    }
    for (Row& row : rows_) {
        const float depth = row.depth ? readValue(*row.depth) : 0.0f;
        // The exchange runs for each row, even when a change is already known, so no row is left
        // with an old depth. A row without a depth counts as 0.
        hasChanged |= std::exchange(row.lastDepth, depth) != depth;
    }
    return hasChanged;
}

void AM_View_ModulationTable::updateRows() {
    if (getKeeper().refreshRows())
        rowsChanged();
}

void AM_View_ModulationTable::timer() {
    // Ticks count only while the table is visible; each sixteenth one refreshes.
    if (!isVisible() || ++ticksSinceRefresh_ < ticksBetweenRefreshes)
        return;
    ticksSinceRefresh_ = 0;
    updateRows();
}

void AM_View_ModulationTable::setVisibleForLayer(bool visible, uint32_t layers, Asked asked) {
    // The base call comes first, since isVisible() is asked for the outcome.
    AM_View_AbstractTableControl::setVisibleForLayer(visible, layers, asked);
    if (isVisible())
        updateRows();
}

// ---- Records ----

void AM_View_ModulationTable::setProperty(std::string_view name, int id, std::string_view value) {
    // Only a table without a master takes the source from its record.
    if (name == watchedSourceRecord && !getMasterTable())
        watchSource(value);
    AM_View_AbstractTableControl::setProperty(name, id, value);
}

void AM_View_ModulationTable::outputProperties(std::ostream& script) {
    AM_View_AbstractTableControl::outputProperties(script);
    // Neither -1 nor 0 is written, so a table that watches nothing leaves no record.
    if (const int source = getKeeper().watchedModSource_; source > noSource)
        writeProperty(script, watchedSourceRecord, 1, nameSource(source));
}

void AM_View_ModulationTable::buildEditMenu() {
    AM_View_AbstractTableControl::buildEditMenu();
    const int menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Mod Source");
    int source = 0;
    // The counter runs in step with the list, so it matches the position that watchSource()
    // stores. The keeper is looked up again at the click.
    for (const ValueName& name : viewInterface().getModulatorList())
        addMenuAction(
            *this, name.text, [this, name] { getKeeper().watchSource(name.text); },
            AM_Menu::checkMark(source++ == getKeeper().watchedModSource_), menu);
    viewMan().menus().addMenuSeparator();
}
