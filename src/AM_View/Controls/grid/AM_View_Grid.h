// The effect section as boxes and lines: modules are switched, moved, removed and routed here.
#pragma once

#include "AM_View/Controls/containers/AM_View_Rack.h"
#include "AM_View/Controls/grid/AM_GridGeometry.h"
#include "AM_View/Controls/grid/AM_View_Groups.h"
#include "AM_View/Controls/grid/AM_View_ModuleSelector.h"
#include "AM_View/transfer/AM_DragDrop.h"

// Shows the effect structure as a grid of module boxes joined by patch lines, and turns presses,
// menu choices and drops into edits of it. structure_ sits at the centre: the drawing reads it,
// and a routing edit from the cell menu writes into it and then calls sendStructure. press_
// describes a drag in progress, from which the drawing derives the lifted box, the framed cell
// and, in a single lane, the order after the drop. selection_ and highlightedGroup_ change how
// boxes look, not how modules are routed.
class AM_View_StackedRack;

// Every edit changes its copy of the structure and sends all of it. It keeps a selection of
// modules, and tells the clients that the skin names: racks, a module selector and a group bar.
class AM_View_Grid : public AM_FontControl,
                     public AM_View_ModuleSelector::Delegate,
                     public AM_DragDrop::Receiver,
                     public AM_View_Groups::Delegate {
public:
    static const AM_ControlType type;
    enum ColourSlot {
        backgroundColour,
        borderColour,
        dotColour,
        lineColour,
        textColour,
        moduleColour,
        moduleBorderColour,
        shadeColour,
        selectedColour,
        selectedTextColour,
        offTextColour,
        offModuleColour,
        sideChainColour,
        offLineColour,
        numberColour,
        selectedNumberColour,
        offNumberColour,
        // Must stay the last name, because the drawing adds a column or a group id to it: column 2
        // reads slot 17 + 2 = 19. A name put after it would share its slot with column 1.
        laneColours,  // one for each lane, and for each group
    };
    enum GraphicSlot {
        backgroundGraphic,
        moduleGraphic,
        selectedGraphic,
        offGraphic,
        offSelectedGraphic,
        emptyGraphic,
        emptySelectedGraphic,
        inputPinGraphic,
        outputPinGraphic,
        // Must stay last as well: the mark of group 3 is looked up in slot 9 + 3 = 12.
        groupGraphics,
    };

    AM_View_Grid(AM_ViewMan& viewMan, const AM_Rect& bounds);

    AM_Grid::Geometry getGeometry() const;

    // ---- AM_View_Grid.cpp: the structure, the selection and the clients ----

    void setParameterValue(int port, const AM_PortValue& value) override;
    void receiveMessage(AM_Object* sender, AM_Message message) override;
    void moduleChosen(int moduleId) override;
    void groupsChanged() override { invalidate(); }
    // Returns a copy, so a caller can go through the names while the selection changes.
    std::vector<std::string> getSelectedModules() const override { return selection_; }
    void selectGroup(int id) override;
    void deselectGroup() override;
    std::optional<int> getSelectedGroup() const override { return highlightedGroup_; }

    // ---- _Records ----

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void propertyChanged(std::string_view name) override;
    void buildEditMenu() override;
    bool executeMenuCommand(const AM_MenuChoice& choice) override;

    // ---- _Drawing ----

    void draw(AM_Context& context) override;

    // ---- _Mouse ----

    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void cancelTracking() override;
    void dragOver(AM_DragDrop::Session&) override {}
    AM_DragDrop::DropDescription getDropDescription(AM_DragDrop::Session& session) override;
    void dragLeave(AM_DragDrop::Session&) override { setInstallTarget({}); }
    bool performDrop(AM_DragDrop::Session& session) override;

private:
    using Position = AM_Grid::Position;
    using Side = AM_Grid::Side;
    using Names = std::vector<std::string>;
    using UnitRequest = AM_View_Rack::UnitRequest;
    // The cell menu casts the index of a label to this type, so the names must keep the order of
    // viewModeEntries: index 1, "Show Modules in Lane", becomes lane.
    enum class ViewMode { all, lane, selection };
    // Tied in the same way to the order of modulatorOrderEntries.
    enum class ModulatorOrder { unsorted, alphabetical, view };
    enum class Selecting { alone, adding };
    // normal lets the cell decide the look, vacant is the hole that a dragged module leaves, and
    // lifted is the box under the pointer.
    enum class BoxMode { normal, vacant, lifted };
    static constexpr int structurePort = 0;
    static constexpr int bypassPort = 1;
    static constexpr int noLane = -1;

    // While hover is empty, no cell is framed and the boxes of a single lane keep their order.
    struct Press {
        Position cell;
        vec2 grabOffset;  // from the corner of its box
        vec2 pointer;
        std::optional<Position> hover = {};
        bool hasLeftCell = false;
    };
    // Only declared here: getBoxLook returns a reference, for which an incomplete type is enough.
    struct BoxLook;

    // Gives a reference into structure_, so a write through it changes the grid's copy at once and
    // still has to be followed by sendStructure. The const drawing methods use AM_Grid::getCell
    // instead.
    GridCell& cellAt(Position position) { return AM_Grid::cellAt(structure_, position); }
    // Makes its own string, which stays valid when the cell is changed or moved; the menu actions
    // keep it to find their module again.
    std::string nameAt(Position position) { return std::string(cellAt(position).getName()); }
    // May return null, so test the result before use, as showInstallMenu does.
    const ModuleInfo* findModule(std::string_view name) const;
    // While this is true, active modules are drawn like those that are switched off.
    bool isBypassed() const;
    void endBypass();
    void sendStructure();
    void tellClients();
    void toggleModule(Position position, Selecting selecting);
    void takeOffGrid(Position position);
    void moveCell(Position from, Position to);
    void setInstallTarget(std::optional<Position> target);

    bool isSelected(std::string_view name) const;
    void announce(std::string name, bool isShown);
    void withdrawSelection();
    using AM_FontControl::selectModule;
    // Overloads the inherited selectModule. The using declaration above keeps that one visible,
    // which this name would otherwise hide.
    void selectModule(const std::string& name, Selecting selecting);
    void deselectModule(const std::string& name);
    void clearSelection();

    void showInRack(std::string_view name, UnitRequest request);
    void updateModuleLists(int lane);
    Names listModules(int lane) const;
    void collectModulators(std::string_view name, int lane, Names& modulators) const;
    Names sortModulators(Names modulators) const;
    void dumpModules() const;

    void linkRack(AM_ViewControl* rack);

    Position getShownPlace(Position position) const;
    void drawCell(AM_Context& context, Position position) const;
    void drawLiftedModule(AM_Context& context, const Press& press) const;
    void drawBox(AM_Context& context, const GridCell& cell, const AM_Rect& box, BoxMode mode) const;
    const BoxLook& getBoxLook(const GridCell& cell, BoxMode mode) const;
    void drawName(AM_Context& context, const GridCell& cell, const AM_Rect& box) const;
    void drawGroupMark(AM_Context& context, std::string_view name, const AM_Rect& box) const;
    void drawPins(AM_Context& context, Position position) const;
    void drawLinesInto(AM_Context& context, Position target) const;
    void drawCurve(AM_Context& context, vec2 from, AM_Grid::Source source, float swing) const;
    std::optional<AM_Grid::Source> findSource(Position target, int input) const;

    void pressVacantCell(Position position, vec2 point, unsigned modifiers);
    void selectByPress(Position position, unsigned modifiers);
    void selectRange(Position first, Position second);
    ModulePresetList* findListFor(const std::filesystem::path& file, Position position);

    std::function<void()> makeEdit(Position position, std::function<void(Position)> edit);
    void showCellMenu(Position position, vec2 point, unsigned modifiers);
    void addLaneEntries(AM_Menu::Menu& menu, const std::string& label, Position position,
                        int input);
    void addViewEntries(AM_Menu::Menu& menu);
    void showInstallMenu(Position target, vec2 point, unsigned modifiers);

    GridStructure structure_{.GridChannels = GridStructure::maxColumns,
                             .GridRows = GridStructure::maxRows};
    Names selection_;  // in the order of selecting
    // Counts from 0, since it serves as an index into the list of groups and as an offset from
    // groupGraphics and laneColours.
    std::optional<int> highlightedGroup_;
    std::optional<Press> press_;
    std::optional<Position> anchor_;  // from which Shift selects
    // Framed only while there is no press; during one, the hovered cell takes its place, even if
    // there is none.
    std::optional<Position> installTarget_;
    // The cell menu writes this and modulatorOrder_ directly and then calls updateModuleLists,
    // without sending the structure.
    ViewMode viewMode_ = ViewMode::all;
    ModulatorOrder modulatorOrder_ = ModulatorOrder::view;
    int currentLane_ = noLane;

    AM_ControlRef<AM_View_Rack> rack_;
    AM_ControlRef<AM_View_StackedRack> stackedRack_;
    AM_ControlRef<AM_View_StackedRack> modRack_;
    AM_ControlRef<> pane_;
    AM_ControlRef<AM_View_ModuleSelector> moduleSelector_;
    AM_ControlRef<AM_View_Groups::Control> groups_;

    AM_Grid::Measures measures_;
    bool allowsMultiselection_ = false;
    // Decides whether input pins of the grid are drawn above the first row, and is passed on when
    // the source of a line is sought.
    bool isEffect_ = false;  // the grid has audio inputs
    AM_TextAlignment textAlignment_{};
    // At 1 or below, the control's own font size is used for names.
    float textFontSize_ = 0.0f;
    // Taken off the room for the name even when no number is drawn.
    float numberWidth_ = 0.0f;
    // Must be above 1 for numbers to appear, so the default leaves them out.
    float numberFontSize_ = 0.0f;
    float targetFrameSize_ = 0.0f;
};
