// The grid's copy of the structure, its edits, and the selection of modules.
#include "AM_View/Controls/grid/AM_View_Grid.h"

#include "AM_View/Controls/containers/AM_View_StackedRack.h"
#include "AM_View/core/AM_View_Interface.h"

namespace {

constexpr AM_PortDescriptor gridPorts[] = {{"Grid Structure", PortKind::structure},
                                           {"Bypass", PortKind::integer}};
constexpr std::string_view gridColours[] = {
    "Background",    "Border",      "Dot",          "Line",           "Text",      "Moduleback",
    "Moduleborder",  "Moduleshade", "ModuleSelect", "TextSelect",     "TextOff",   "ModulebackOff",
    "SideChainLine", "LineOff",     "Number",       "NumberSelected", "NumberOff", "Line Ch 1",
    "Line Ch 2",     "Line Ch 3",   "Line Ch 4"};
constexpr std::string_view gridGraphics[] = {
    "Background",          "Module",         "Module Selected",       "Module Off",
    "Module Off Selected", "Module Empty",   "Module Empty Selected", "Pin Input",
    "Pin Output",          "Module Group 1", "Module Group 2",        "Module Group 3",
    "Module Group 4"};

}  // namespace

const AM_ControlType AM_View_Grid::type = AM_ControlType::of<AM_View_Grid>("Grid", {200, 100});

AM_View_Grid::AM_View_Grid(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = gridPorts, .colours = gridColours, .graphics = gridGraphics});
    // Called by its qualified name, because a derived override is not reached during construction.
    AM_View_Grid::getPropertyDescriptions().reset();
}

AM_Grid::Geometry AM_View_Grid::getGeometry() const {
    const AM_Grid::Geometry geometry{measures_, getBounds(), AM_Grid::countRows(structure_),
                                     AM_Grid::countColumns(structure_)};
    // A negative box width marks measures that fitted() has yet to work out, so there are no rows
    // to squeeze in.
    return measures_.box.x < 0.0f ? geometry : geometry.withAllRows();
}

const ModuleInfo* AM_View_Grid::findModule(std::string_view name) const {
    // The copy ends with a null character, which a string view does not promise.
    return viewInterface().findModuleIndex(std::string(name).c_str());
}

void AM_View_Grid::receiveMessage(AM_Object* sender, AM_Message message) {
    if (message.is<AM_Message_PresetChanged>()) {
        clearSelection();
    } else if (message.is<AM_Message_ViewInitialized>()) {
        // The boxes are sized for the rows and columns that the structure has at this moment. If a
        // later one has more rows, getGeometry() squeezes them in.
        if (measures_.box.x < 0.0f)
            measures_ = getGeometry().fitted();
        updateModuleLists(currentLane_);
    } else if (message.is<AM_Message_LayerChanged>() && modRack_) {
        modRack_->restack();
    } else if (message.is<AM_Message_ModulesInUse>()) {
        updateModuleLists(currentLane_);
    }
    AM_FontControl::receiveMessage(sender, message);
}

// ---- The structure ----

void AM_View_Grid::setParameterValue(int port, const AM_PortValue& value) {
    AM_FontControl::setParameterValue(port, value);
    if (port != structurePort || !getParamInfo(structurePort))
        return;
    // A refused value leaves the copy, the press and the clients as they were.
    if (const std::optional<GridStructure> structure = AM_Grid::readStructure(value)) {
        // Compares the bytes, so a value equal to the copy does not break off a press. The clients
        // are told in either case.
        if (std::memcmp(&structure_, &*structure, sizeof structure_) != 0)
            press_.reset();  // its cell may hold another module now
        structure_ = *structure;
        tellClients();
    }
}

void AM_View_Grid::tellClients() {
    AM_Grid::forEachModule(structure_, [this](const GridCell& cell, Position position) {
        const std::string name(cell.getName());
        // The visit also reaches cells beyond the rows and columns in use. A module there may
        // still be flagged active, but its unit is hidden and it is reported as not in use.
        const bool runs = AM_Grid::isActive(cell) && AM_Grid::isInUse(structure_, position);
        showInRack(name, runs ? UnitRequest::show : UnitRequest::hide);
        viewInterface().setModuleInUse(name, runs);
        if (cell.has(AM_Grid_Hidden))
            deselectModule(name);
    });
    updateModuleLists(currentLane_);
}

bool AM_View_Grid::isBypassed() const {
    return getPortValuePointer(bypassPort).number() != 0.0f;
}

void AM_View_Grid::endBypass() {
    if (!isBypassed())
        return;
    // The undo step is pushed before the new value is sent, while the port still has the old one.
    pushParameterUndo(bypassPort);
    sendParameterValue(bypassPort, 0.0f);
}

void AM_View_Grid::sendStructure() {
    pushParameterUndo(structurePort);
    // A separate copy is sent, so the value stays the same even if sending leads back to
    // setParameterValue(), which overwrites structure_.
    const GridStructure sent = structure_;
    sendParameterValue(structurePort, AM_PortValue::record(sent));
}

// While all are bypassed none is lit, so a click means "on".
void AM_View_Grid::toggleModule(Position position, Selecting selecting) {
    GridCell& cell = cellAt(position);
    // The bypass must be read before endBypass() clears it: an active module that is clicked while
    // bypassed stays active. This changes only the grid's copy; sendStructure() is not called
    // here.
    cell.setActive(isBypassed() || !AM_Grid::isActive(cell));
    endBypass();
    if (AM_Grid::isActive(cell))
        selectModule(nameAt(position), selecting);
    else
        deselectModule(nameAt(position));
}

void AM_View_Grid::takeOffGrid(Position position) {
    GridCell& cell = cellAt(position);
    // The cell keeps its name and its routing, so findCell() still finds the module and
    // moduleChosen() can move it back.
    cell.flags = (cell.flags & ~AM_Grid_Active) | AM_Grid_Hidden;
}

void AM_View_Grid::moveCell(Position from, Position to) {
    // A target behind the last row or column becomes the last one: with 8 rows, row 8 becomes 7.
    const Position target{std::min(to.row, AM_Grid::countRows(structure_) - 1),
                          std::min(to.column, AM_Grid::countColumns(structure_) - 1)};
    GridCell& cell = cellAt(from);
    cell.setActive(true);
    endBypass();
    // The source must be set before the swap, since afterwards this reference holds the module
    // that was displaced. The lane is that of the new column, and whether the input follows is
    // kept.
    AM_Grid::setInputSource(cell, AM_Grid::firstInput, target.column,
                            cell.has(AM_Grid_FirstInputFollows));
    std::swap(cell, cellAt(target));
    selectModule(nameAt(target), Selecting::alone);
    sendStructure();
}

void AM_View_Grid::setInstallTarget(std::optional<Position> target) {
    if (std::exchange(installTarget_, target) != target)
        invalidate();
}

void AM_View_Grid::moduleChosen(int moduleId) {
    if (moduleSelector_ && moduleSelector_->getOpenMode() == AM_View_ModuleSelector::OpenMode::pick)
        moduleSelector_->close();
    const ModuleInfo* module = viewInterface().getModuleInfo(moduleId);
    // An unknown module, or one that the structure doesn't hold, moves nothing. Without an install
    // target the module goes to row 0, column 0. The target is cleared in each case.
    if (const auto from = module ? AM_Grid::findCell(structure_, module->shortName) : std::nullopt)
        moveCell(*from, installTarget_.value_or(Position()));
    setInstallTarget({});
}

// ---- The selection ----

bool AM_View_Grid::isSelected(std::string_view name) const {
    return std::ranges::count(selection_, name) > 0;
}

// Panes show the page that is called like the module.
void AM_View_Grid::announce(std::string name, bool isShown) {
    sendMessage(AM_TYPE_ViewControl, AM_Message_ShowLayerByName{name, isShown});
    invalidate();
}

void AM_View_Grid::withdrawSelection() {
    // selection_ is emptied before the first message goes out, so receivers already see it without
    // these names, and the loop runs over the old list even if one of them selects something.
    for (const std::string& name : std::exchange(selection_, {}))
        announce(name, false);
}

void AM_View_Grid::selectModule(const std::string& name, Selecting selecting) {
    // Without multiselection each choice replaces the one before, whatever the caller asks for.
    if (selecting == Selecting::alone || !allowsMultiselection_)
        withdrawSelection();
    if (!isSelected(name))
        selection_.push_back(name);
    // Sent even if the module was selected already, so that choosing it again brings its page
    // back.
    announce(name, true);
}

void AM_View_Grid::deselectModule(const std::string& name) {
    // Silent for a name that wasn't selected, so tellClients() can call this for each hidden
    // module.
    if (std::erase(selection_, name) > 0)
        announce(name, false);
}

void AM_View_Grid::clearSelection() {
    withdrawSelection();
    // Withdrawing redraws only if names were selected, so a highlighted group without any needs
    // its own redraw.
    if (std::exchange(highlightedGroup_, {}))
        invalidate();
}

void AM_View_Grid::selectGroup(int id) {
    // Comes before the check, so an id out of range, such as -1, just clears the selection.
    clearSelection();
    if (!groups_ || id < 0 || id >= AM_View_Groups::numGroups)
        return;
    highlightedGroup_ = id;
    const Names members = groups_->getGroups()[static_cast<std::size_t>(id)].elements;
    // The whole group is selected even where allowsMultiselection_ is off. The loop below runs
    // over members and not over selection_, which a receiver may change meanwhile.
    selection_ = members;
    for (const std::string& name : members)
        announce(name, true);
    updateModuleLists(currentLane_);
}

void AM_View_Grid::deselectGroup() {
    clearSelection();
    // clearSelection() leaves the module lists alone, so they are updated here.
    updateModuleLists(currentLane_);
}
