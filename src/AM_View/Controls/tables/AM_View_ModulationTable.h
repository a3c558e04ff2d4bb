// The table of everything that one modulation source modulates, with the depths.
#pragma once

#include "AM_View/Controls/tables/AM_View_AbstractTableControl.h"

// A row is a source selector that has chosen the watched source. The slaves of a chain show the
// rows of its top table.
class AM_View_ModulationTable : public AM_View_AbstractTableControl {
public:
    static const AM_ControlType type;  // "ModulationTable"
    enum Column { parameterColumn, sliderColumn, numberColumn, deleteColumn };

    struct Row {
        const ParamInfo* source = nullptr;
        const ParamInfo* depth = nullptr;  // may be null
        std::string text;
        float lastDepth = 0.0f;
    };

    AM_View_ModulationTable(AM_ViewMan& viewMan, const AM_Rect& bounds);

    int getNumRows() const override { return static_cast<int>(getKeeper().rows_.size()); }
    // Null for the extra row.
    const Row* findRow(int row) const;

    void timer() override;
    void setVisibleForLayer(bool visible, uint32_t layers = allLayers,
                            Asked asked = Asked::directly) override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void outputProperties(std::ostream& script) override;
    void buildEditMenu() override;

protected:
    void updateRows() override;

private:
    class ParameterColumn;
    class DepthInteraction;

    static constexpr int noSource = 0;

    // The table of the chain that watches the source and keeps the rows.
    const AM_View_ModulationTable& getKeeper() const;
    AM_View_ModulationTable& getKeeper();
    void watchSource(std::string_view name);
    void parseParameterList();
    bool refreshRows();
    std::string_view nameSource(int source) const;
    float readValue(const ParamInfo& parameter) const;
    int readSource(const ParamInfo& selector) const;
    void writeValue(const ParamInfo& parameter, float value);
    void noteForUndo(const ParamInfo& parameter);
    void changeParameter(const ParamInfo& parameter, float value);

    void addColumns();
    void buildAssignMenu(AM_Menu::Menu& menu);
    void addAssignChoice(AM_Menu::Menu& menu, const ParamInfo& selector);
    void deleteRow(int row);

    int watchedModSource_ = -1;
    std::vector<Row> candidates_;  // the selectors that can choose it
    std::vector<Row> rows_;        // in the order in which they were found
    int ticksSinceRefresh_ = 0;
};
