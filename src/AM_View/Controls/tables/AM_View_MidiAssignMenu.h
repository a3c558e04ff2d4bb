// The table of MIDI assignments: which controller moves which parameter, and how.
#pragma once

#include "AM_View/Controls/common/AM_SuspendedOverlays.h"
#include "AM_View/Controls/tables/AM_View_AbstractTableControl.h"
#include "AM_View/Controls/tables/AssignableParameters.h"
#include "AM_View/core/AM_ControlRoles.h"

// It shows the editors' copy of the map and sends every edit to the engine, which writes the file.
// MIDI learn and other instances change the map at any time, so an edit looks its record up anew.
class AM_View_MidiAssignMenu : public AM_View_AbstractTableControl, public iKeyList {
public:
    static const AM_ControlType type;  // "MidiAssignMenu"
    enum Column {
        parameterColumn,
        channelColumn,
        controllerColumn,
        modeColumn,
        typeColumn,
        deleteColumn
    };
    enum Button { addRowButton, deleteAllButton };

    AM_View_MidiAssignMenu(AM_ViewMan& viewMan, const AM_Rect& bounds);

    int getNumRows() const override { return static_cast<int>(rows_.size()); }
    // Behind the last row, that of the extra row.
    const MidiAssign& getAssign(int row) const { return getRow(row).assign; }
    std::string_view getParameterText(int row) const { return getRow(row).parameterText; }

    void timer() override;
    void receiveCom(std::string_view subject, std::string_view body) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    // Digits, typed into the number that was pressed last.
    bool handleListKey(char32_t key, unsigned modifiers) override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;

protected:
    void updateRows() override;

private:
    class ParameterColumn;
    class NumberInteraction;

    struct Row {
        MidiAssign assign;
        std::string parameterText;
    };
    using Edit = std::function<void(MidiAssign&)>;

    const Row& getRow(int row) const;
    Row& getRow(int row);
    MidiAssignMap* getMap() const;
    void loadFileIfChanged();
    std::optional<int> findInMap(const MidiAssign& assign, int row);
    void send(std::string_view subject, std::string_view body);

    void changeAssign(int row, const MidiAssign& before, const MidiAssign& after);
    void addAssign(const MidiAssign& assign);
    void deleteRow(int row);
    bool canDeleteAll() const;
    void deleteAllMidiAssigns();
    void saveCurrentControlAB_asDefault();

    void addColumns();
    enum class Completes { no, yes };  // whether the choice turns the extra row into an assignment
    void addEdit(AM_Menu::Menu& menu, int row, std::string_view text, bool isCurrent,
                 Completes completes, const Edit& edit);
    void buildParameterMenu(AM_Menu::Menu& menu, int row);
    void buildModeMenu(AM_Menu::Menu& menu, int row);
    void buildTypeMenu(AM_Menu::Menu& menu, int row);

    const AssignableParameters parameters_;
    std::vector<Row> rows_;
    Row extraRow_;
    std::optional<uint32_t> loadedFileVersion_;
    std::optional<uint32_t> shownRevision_;
    int ticksSincePoll_ = 0;
    bool isDraggingNumber_ = false;
    NumberInteraction* pressedNumber_ = nullptr;
    bool couldDeleteAll_ = false;
    AM_SuspendedOverlays suspendedOverlays_;
};

// "74"; a controller of 14 bits with the one that carries its lower half: "01+33".
ValueName nameController(const MidiAssign& assign);
// What stands in place of the parameter in the two modes that have none; else nothing.
std::string_view nameLastClicked(MidiAssignMode mode);
