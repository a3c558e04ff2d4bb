// A table of rows and columns with a header, a scroll bar, a toolbar and an extra row for new data.
#pragma once

#include "AM_View/Controls/common/View_ButtonAction.h"
#include "AM_View/Controls/tables/AbstractTableColumn.h"
#include "AM_View/Controls/tables/TableFontControl.h"
#include "AM_View/Controls/tables/TableScrollBar.h"
#include "AM_View/Controls/tables/TableToolbarButton.h"

// It holds no data: a subclass counts the rows, and its columns draw and edit them. Tables may be
// chained, each slave continuing the rows of its master. A chain is turned by pages and doesn't
// scroll; its top table keeps the page, the selection and the extra row for all.
class AM_View_AbstractTableControl : public TableFontControl,
                                     public View_AbstractButtonActionProvider {
public:
    static constexpr vec2 newTableSize{430, 12};
    static constexpr int noRow = -1;

    enum ColourSlot {
        backgroundColour,
        borderColour,
        textColour,
        inactiveBackgroundColour,
        inactiveBorderColour,
        inactiveTextColour,
        highlightedTextColour,
        scrollTrackColour,
        scrollHandleColour,
        headerTextColour,
        selectedBackgroundColour,
        selectedTextColour,
    };
    enum GraphicSlot { scrollUpGraphic, scrollDownGraphic };

    // ---- Rows; they count from the top of the data unless they are called visible ----

    virtual int getNumRows() const = 0;
    int getNumVisibleRows() const;
    int getAbsoluteRow(int visibleRow) const;
    // The extra row is the one behind the last. Showing it brings it into view.
    void setAddRowShown(bool shown);
    bool isAddRowShown() const { return getTopTable().isAddRowShown_; }
    void selectRow(int row);
    int getSelectedRow() const { return getTopTable().selectedRow_; }

    // ---- Chains ----

    AM_View_AbstractTableControl* getMasterTable() const;
    AM_View_AbstractTableControl* getSlaveTable() const;
    // A link that would close a ring is refused. The master lets go of its former slave.
    void setMasterTable(AM_View_AbstractTableControl& master);
    void setPage(int page);
    int getPage() const { return getTopTable().page_; }
    int getLastPage() const;

    // The pane that asks before all rows are deleted.
    AM_ViewControl* getDeleteAllPane() const { return deleteAllPane_; }

    // ---- Geometry ----

    float getRowHeight() const { return getFontSize() * rowHeightFactor_; }
    AM_Rect getCellBounds(int visibleRow, std::size_t column) const;
    AM_Rect getButtonBounds(std::size_t button) const;
    TableScrollBar getScrollBar() const;

    // ---- For the columns ----

    // While the table is built. The name outlives it; the answer is the slot's number.
    int addColourSlot(std::string_view name);
    int addGraphicSlot(std::string_view name);
    void drawTextCell(AM_Context& context, std::string_view text, const AM_Rect& cell,
                      const TableCellColours& colours, AM_TextAlignment alignment) const;

    // ---- As a control ----

    View_AbstractButtonActionProvider* getButtonActionProvider() override { return this; }
    void draw(AM_Context& context) override;
    bool mouseDown(vec2 point, unsigned modifiers) override;
    void mouseDrag(vec2 point) override;
    void mouseUp(vec2 point) override;
    void mouseDoubleClick(vec2 point, unsigned modifiers) override;
    void mouseWheel(int step, unsigned modifiers) override;
    void cancelTracking() override { endPress(); }

    AM_Properties getPropertyDescriptions() override;
    void setProperty(std::string_view name, int id, std::string_view value) override;
    void buildEditMenu() override;

protected:
    // The subclass adds its columns, then its buttons, and ends with finishTable().
    AM_View_AbstractTableControl(AM_ViewMan& viewMan, const AM_Rect& bounds,
                                 const AM_ControlType& type, float defaultRowGap);
    template <typename Column, typename... Arguments>
    void addColumn(AM_ViewControl_Element::Names names, Arguments&&... arguments) {
        columns_.push_back(
            std::make_unique<Column>(*this, names, std::forward<Arguments>(arguments)...));
    }
    void addButton(AM_ViewControl_Element::Names names, std::function<void()> action,
                   std::function<bool()> isEnabled = {});
    void finishTable();
    // "next Page" and "previous Page", for the buttons of a skin.
    void createButtonActions();

    // Looks at the data again, and calls rowsChanged() when they have changed.
    virtual void updateRows() = 0;
    void rowsChanged();
    void layout() override;

private:
    struct Cell {
        int row;
        AbstractTableColumnInteraction* interaction;
    };

    const AM_View_AbstractTableControl& getTopTable() const;
    AM_View_AbstractTableControl& getTopTable();
    void forEachTable(const std::function<void(AM_View_AbstractTableControl&)>& visit);
    void invalidateChain();
    bool isChained() const { return getMasterTable() || getSlaveTable(); }
    bool hasToolbar() const { return !buttons_.empty() && !getMasterTable(); }
    int getNumRowsWithAddRow() const { return getNumRows() + (isAddRowShown() ? 1 : 0); }
    void scrollTo(int firstRow);

    float getRowPitch() const { return getRowHeight() + gapYRow_; }
    float getRowBlockHeight() const;
    float getScrollBarX() const;
    AM_Properties tableProperties();

    TableCellColours getNormalColours() const;
    TableCellColours getSelectedColours() const;
    TableCellColours getInactiveColours() const;
    const AM_Colour* getHeaderColour() const;
    void drawHeader(AM_Context& context) const;
    void drawRows(AM_Context& context) const;
    void drawRow(AM_Context& context, int visibleRow, const TableCellColours& colours) const;
    void drawToolbar(AM_Context& context) const;

    std::optional<Cell> findCell(vec2 point) const;
    bool press(const Cell& cell, vec2 point, unsigned modifiers);
    bool pressScrollBar(float y);
    void endPress();

    void addDeleteAllPaneMenu();
    void addMasterTableMenu();

    std::vector<std::string_view> colourNames_;
    std::vector<std::string_view> graphicNames_;
    std::vector<std::unique_ptr<AbstractTableColumn>> columns_;
    std::vector<std::unique_ptr<TableToolbarButton>> buttons_;
    int buttonFaceSlot_ = 0;  // of a table with buttons

    const float defaultRowGap_;
    int maxDisplayedRows_;
    float headerFontSize_;  // 0: no header
    float headerOffsetY_;
    float gapYRow_;
    float gapXColumn_;
    float rowHeightFactor_;
    float offsetYToolbar_;
    float offsetXRowIndex_;
    float widthScrollbar_;
    float offsetXScrollbar_;

    AM_ControlRef<AM_View_AbstractTableControl> masterTable_;
    AM_ControlRef<AM_View_AbstractTableControl> slaveTable_;
    AM_ControlRef<> deleteAllPane_;
    int firstVisibleRow_ = 0;
    int page_ = 0;
    int selectedRow_ = noRow;
    bool isAddRowShown_ = false;

    AbstractTableColumnInteraction* pressed_ = nullptr;
    std::optional<float> scrollGrabOffset_;  // while the handle is held
};
