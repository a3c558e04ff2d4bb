// The columns of the modulation table: adding, dragging and deleting.
#include "AM_View/Controls/modulation/AM_ModMatrixAccess.h"
#include "AM_View/Controls/tables/AM_View_ModulationTable.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Context.h"

#include <map>

// Gives the modulation table its columns and the edits behind them: assigning the source to a
// selector, dragging a depth, and deleting. No edit here touches the rows directly; each writes a
// parameter, and the refresh in writeValue() then finds which selectors still point to the watched
// source. The extra row, for which findRow() returns null, offers the menu of candidates. These
// and the watched source come from the keeper, so the tables of a chain edit one list.
class AM_View_ModulationTable::ParameterColumn : public AbstractTableColumn {
public:
    ParameterColumn(AM_View_AbstractTableControl& table, Names names, Interaction interaction)
        : AbstractTableColumn(table, names, AM_TextAlignment::left, std::move(interaction)) {}

    void drawCell(AM_Context& context, int row, const AM_Rect& cell,
                  const TableCellColours& colours) override {
        const Row* shown = static_cast<const AM_View_ModulationTable&>(table_).findRow(row);
        table_.drawTextCell(context, shown ? std::string_view(shown->text) : "-click to assign-",
                            cell, colours, getHeaderAlignment());
    }
};

// A drag is one gesture for the host and one step for undo. It holds on to its parameter, wherever
// the row goes meanwhile.
class AM_View_ModulationTable::DepthInteraction : public DragFloatValueInteraction {
public:
    DepthInteraction(AM_View_ModulationTable& table, Direction direction)
        : DragFloatValueInteraction(direction), table_(table), engine_(table.viewInterface()) {}
    // Closes a gesture that is still open, so the host isn't left waiting for its end. Without a
    // held parameter it does nothing.
    ~DepthInteraction() override { DepthInteraction::mouseUp(); }

    Value getValue(int row) const override {
        const ParamInfo* depth = findDepth(row);
        // A real row without a depth counts as empty; the extra row does not.
        if (!depth)
            return {.isEmpty = table_.findRow(row) != nullptr};
        return {table_.readValue(*depth), depth->minValue, depth->maxValue, depth->defaultValue};
    }

    bool mouseDown(vec2 point, unsigned modifiers, int row) override {
        held_ = findDepth(row);
        // Refused before undo and host hear of it, so no gesture is opened that mouseUp() would
        // not close.
        if (!held_)
            return false;
        // Undo and the host are told before the base class takes the press, and so before the drag
        // can write a value.
        table_.noteForUndo(*held_);
        engine_.notifyHostParameterChange(held_->ParamID, true);
        return DragFloatValueInteraction::mouseDown(point, modifiers, row);
    }

    void mouseUp() override {
        // Clearing held_ in the same step means that a second call, such as the destructor's,
        // sends no second end.
        if (const ParamInfo* depth = std::exchange(held_, nullptr))
            engine_.notifyHostParameterChange(depth->ParamID, false);
    }

    void doubleClick(int row) override {
        // Resets the depth as an undo step of its own; a row without a depth is passed over.
        if (const ParamInfo* depth = findDepth(row))
            table_.changeParameter(*depth, depth->defaultValue);
    }

private:
    const ParamInfo* findDepth(int row) const {
        const Row* found = table_.findRow(row);
        return found ? found->depth : nullptr;
    }
    // Relies on held_, which is set only between an accepted press and its release.
    void setDraggedValue(float value) override { table_.writeValue(*held_, value); }

    AM_View_ModulationTable& table_;
    AM_View_Interface& engine_;
    const ParamInfo* held_ = nullptr;
};

void AM_View_ModulationTable::addColumns() {
    using enum DragFloatValueInteraction::Direction;
    // The menu is filled for the extra row only; a row that exists keeps its selector.
    const auto buildMenu = [this](AM_Menu::Menu& menu, int row) {
        if (row == getNumRows())
            buildAssignMenu(menu);
    };
    addColumn<ParameterColumn>({"Parameter"},
                               std::make_unique<ValueChooserMenuInteraction>(viewMan(), buildMenu));
    addColumn<GenericTableColumn_FloatValueSlider>(
        {"Mod Depth"}, std::make_unique<DepthInteraction>(*this, horizontal));
    addColumn<GenericTableColumn_FloatValueDisplay>(
        {"Mod Depth 2"}, std::make_unique<DepthInteraction>(*this, vertical));
    addColumn<GenericTableColumn_Trigger>({"", "Delete"}, "deleteRow",
                                          [this](int row) { deleteRow(row); });
}

void AM_View_ModulationTable::buildAssignMenu(AM_Menu::Menu& menu) {
    std::map<int, AM_Menu::Menu*> moduleMenus;
    for (const Row& candidate : getKeeper().candidates_) {
        // Never null here, because parseParameterList() takes only selectors whose module was
        // found.
        const ModuleInfo& module = *viewInterface().getModuleInfo(candidate.source->moduleID);
        if (!viewInterface().isModuleInUse(module.shortName))
            continue;
        // A reference into the map: a new module starts as null, and the submenu made for its
        // first selector is stored for the next ones. Modules without a candidate get no submenu.
        AM_Menu::Menu*& selectors = moduleMenus[candidate.source->moduleID];
        if (!selectors)
            selectors = &menu.addSubMenu(module.getDisplayName());
        addAssignChoice(*selectors, *candidate.source);
    }
}

// A selector that is in use shows its source, and can't be chosen.
void AM_View_ModulationTable::addAssignChoice(AM_Menu::Menu& menu, const ParamInfo& selector) {
    const int source = readSource(selector);
    std::string text = selector.getDisplayName();
    if (source != noSource)
        text += " (" + getModSourceName(viewInterface(), source) + ")";
    // The reference is to the parameter's own description, not to the candidate row, so it doesn't
    // depend on candidates_ staying as it is. The watched source is read at the click.
    const auto assign = [this, &selector] {
        changeParameter(selector, static_cast<float>(getKeeper().watchedModSource_));
        setAddRowShown(false);
    };
    addChoice(menu, text, assign).setEnabled(source == noSource);
}

void AM_View_ModulationTable::deleteRow(int row) {
    // Deselected first, since the row goes away and those below it move up.
    selectRow(noRow);
    if (const Row* found = findRow(row))
        changeParameter(*found->source, noSource);
    else
        setAddRowShown(false);
}
