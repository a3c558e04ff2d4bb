// A table's rows, its chain and its layout.
#include "AM_View/Controls/tables/AM_View_AbstractTableControl.h"

#include "AM_STD/AM_Trace.h"

namespace {

// A name's position is its slot number. Slots added by addColourSlot follow these 13, so the first
// one gets 13.
constexpr std::string_view tableColourNames[] = {
    "Background",       "Border",           "Text",          "BackgroundInactive",
    "BorderInactive",   "TextInactive",     "TextHighLight", "ScrollbarBG",
    "ScrollbarHandle",  "HeaderTextColour", "currentRowBG",  "currentRowText",
    "toolbarInactiveBG"};
constexpr std::string_view tableGraphicNames[] = {"ScrollUp", "ScrollDown"};

constexpr int mostDisplayedRows = 1024;
constexpr float tableMargin = 5.0f;

// The list keeps a view, so the text behind `name` must outlive the table; a literal does.
int appendSlotName(std::vector<std::string_view>& names, std::string_view name) {
    names.push_back(name);
    return static_cast<int>(names.size()) - 1;
}

// A table that was deleted in the GUI editor keeps its links for undo.
AM_View_AbstractTableControl* unlessDisposed(AM_View_AbstractTableControl* table) {
    return table && !table->isDisposed() ? table : nullptr;
}

}  // namespace

AM_View_AbstractTableControl::AM_View_AbstractTableControl(AM_ViewMan& viewMan,
                                                           const AM_Rect& bounds,
                                                           const AM_ControlType& type,
                                                           float defaultRowGap)
    : TableFontControl(viewMan, bounds, type),
      View_AbstractButtonActionProvider(static_cast<const AM_ViewControl&>(*this)),
      colourNames_(std::begin(tableColourNames), std::end(tableColourNames)),
      graphicNames_(std::begin(tableGraphicNames), std::end(tableGraphicNames)),
      defaultRowGap_(defaultRowGap) {
    tableProperties().reset();
}

int AM_View_AbstractTableControl::addColourSlot(std::string_view name) {
    return appendSlotName(colourNames_, name);
}

int AM_View_AbstractTableControl::addGraphicSlot(std::string_view name) {
    return appendSlotName(graphicNames_, name);
}

void AM_View_AbstractTableControl::addButton(AM_ViewControl_Element::Names names,
                                             std::function<void()> action,
                                             std::function<bool()> isEnabled) {
    buttons_.push_back(std::make_unique<TableToolbarButton>(
        *this, names, buttons_.empty(), std::move(action), std::move(isEnabled)));
}

// Call it once the columns, buttons and extra slots have been added: the lists of names are handed
// over here, and layout needs at least one column.
void AM_View_AbstractTableControl::finishTable() {
    if (!buttons_.empty())
        buttonFaceSlot_ = addGraphicSlot("ToolbarButton");
    setupPortsAndResources(
        {.colours = colourNames_, .graphics = graphicNames_, .flags = ControlFlag::timer});
    layout();
}

void AM_View_AbstractTableControl::createButtonActions() {
    // Neither action checks the range, because setPage limits the page to the existing ones.
    offerButtonAction("next Page", View_ButtonAction::Scope::control,
                      [this] { setPage(getPage() + 1); });
    offerButtonAction("previous Page", View_ButtonAction::Scope::control,
                      [this] { setPage(getPage() - 1); });
}

// ---- Rows ----

int AM_View_AbstractTableControl::getAbsoluteRow(int visibleRow) const {
    // Only the top table's scroll position counts; each table above adds its own rows. If the top
    // one starts at row 4 and shows 10, visible row 2 of the second table is row 16.
    int row = getTopTable().firstVisibleRow_ + visibleRow;
    for (const auto* master = getMasterTable(); master; master = master->getMasterTable())
        row += master->maxDisplayedRows_;
    return row;
}

int AM_View_AbstractTableControl::getNumVisibleRows() const {
    // With 13 rows and three chained tables of 10, the second table has 3 left and the third gets
    // -7, limited to 0.
    return std::clamp(getNumRowsWithAddRow() - getAbsoluteRow(0), 0, maxDisplayedRows_);
}

void AM_View_AbstractTableControl::setAddRowShown(bool shown) {
    // Set first, because getLastPage counts the rows with the add row included.
    getTopTable().isAddRowShown_ = shown;
    if (shown)
        setPage(getLastPage());
    rowsChanged();
}

void AM_View_AbstractTableControl::selectRow(int row) {
    // The selection is kept once for the whole chain, in its top table, so every table is redrawn.
    getTopTable().selectedRow_ = row;
    invalidateChain();
}

void AM_View_AbstractTableControl::scrollTo(int firstRow) {
    // With 25 rows and 10 displayed, the first row goes up to 15. If all rows fit, it stays at 0.
    const int hiddenRows = std::max(getNumRowsWithAddRow() - maxDisplayedRows_, 0);
    const int row = std::clamp(firstRow, 0, hiddenRows);
    if (std::exchange(firstVisibleRow_, row) != row)
        invalidate();
}

// What was scrolled or turned to may be gone.
void AM_View_AbstractTableControl::rowsChanged() {
    AM_View_AbstractTableControl& top = getTopTable();
    // A chain's position follows from its page, while a single table keeps its own first row. Both
    // are limited again, as the number of rows may have shrunk.
    top.page_ = std::min(top.page_, getLastPage());
    top.scrollTo(isChained() ? top.page_ * top.maxDisplayedRows_ : top.firstVisibleRow_);
    invalidateChain();
}

// ---- Chains ----

AM_View_AbstractTableControl* AM_View_AbstractTableControl::getMasterTable() const {
    return unlessDisposed(masterTable_);
}

AM_View_AbstractTableControl* AM_View_AbstractTableControl::getSlaveTable() const {
    return unlessDisposed(slaveTable_);
}

const AM_View_AbstractTableControl& AM_View_AbstractTableControl::getTopTable() const {
    // A disposed master ends the climb, so the table below it acts as top until the master is
    // restored.
    const AM_View_AbstractTableControl* top = this;
    while (top->getMasterTable())
        top = top->getMasterTable();
    return *top;
}

AM_View_AbstractTableControl& AM_View_AbstractTableControl::getTopTable() {
    return const_cast<AM_View_AbstractTableControl&>(std::as_const(*this).getTopTable());
}

void AM_View_AbstractTableControl::forEachTable(
    const std::function<void(AM_View_AbstractTableControl&)>& visit) {
    // Runs from the top down, whichever table of the chain it is called on.
    for (auto* table = &getTopTable(); table; table = table->getSlaveTable())
        visit(*table);
}

void AM_View_AbstractTableControl::invalidateChain() {
    forEachTable([](AM_ViewControl& table) { table.invalidate(); });
}

void AM_View_AbstractTableControl::setMasterTable(AM_View_AbstractTableControl& master) {
    // Follows the raw links instead of getMasterTable, so that disposed tables count too: they may
    // come back and would then close a ring. The walk starts at `master` itself, which also rules
    // out a table as its own master.
    for (const auto* above = &master; above; above = above->masterTable_) {
        if (above == this) {
            AM_STD::trace("ERROR: %s can't be the master table of %s", master.getName(), getName());
            return;
        }
    }
    // Both old partners are read before any link is cut. If A had B as slave and C now takes A as
    // master, B loses its master and starts a chain of its own. If the link exists already, it is
    // cut and made again.
    AM_View_AbstractTableControl* formerMaster = masterTable_;
    AM_View_AbstractTableControl* formerSlave = master.slaveTable_;
    if (formerMaster)
        formerMaster->slaveTable_.reset();
    if (formerSlave)
        formerSlave->masterTable_.reset();
    masterTable_ = &master;
    master.slaveTable_ = this;
    // The width and the last page depend on the chain, so the tables that lost a partner are laid
    // out as well as the new pair. One that fills two of the roles is laid out twice.
    for (AM_View_AbstractTableControl* table : {formerMaster, formerSlave, &master, this}) {
        if (table)
            table->layout();
    }
}

// A page moves the chain on by the rows of its top table.
int AM_View_AbstractTableControl::getLastPage() const {
    const AM_View_AbstractTableControl& top = getTopTable();
    int hiddenRows = top.getNumRowsWithAddRow();
    for (const auto* table = &top; table; table = table->getSlaveTable())
        hiddenRows -= table->maxDisplayedRows_;
    // Rounds up, so a partly filled page counts. With 45 rows and two tables of 10, 25 rows are
    // hidden: 24 / 10 + 1 gives page 3. The division relies on layout keeping at least one
    // displayed row.
    return hiddenRows > 0 ? (hiddenRows - 1) / top.maxDisplayedRows_ + 1 : 0;
}

void AM_View_AbstractTableControl::setPage(int page) {
    // The rows are brought up to date first, since the limit below depends on their number.
    forEachTable([](AM_View_AbstractTableControl& table) { table.updateRows(); });
    AM_View_AbstractTableControl& top = getTopTable();
    top.page_ = std::clamp(page, 0, getLastPage());
    top.scrollTo(top.page_ * top.maxDisplayedRows_);
    // scrollTo redraws at most the top table, but the slaves' rows move with it.
    invalidateChain();
}

// ---- Geometry ----

float AM_View_AbstractTableControl::getRowBlockHeight() const {
    // The last row has no gap below it: 10 rows at a pitch of 22 with a gap of 2 take 218.
    return static_cast<float>(maxDisplayedRows_) * getRowPitch() - gapYRow_;
}

float AM_View_AbstractTableControl::getScrollBarX() const {
    // Needs at least one column.
    return columns_.back()->getRight() + gapXColumn_ + offsetXScrollbar_;
}

AM_Rect AM_View_AbstractTableControl::getCellBounds(int visibleRow, std::size_t column) const {
    const float y = headerOffsetY_ + static_cast<float>(visibleRow) * getRowPitch();
    return AM_Rect{columns_[column]->getX(), y, columns_[column]->getWidth(), getRowHeight()}
        .translated(getBounds().position());
}

AM_Rect AM_View_AbstractTableControl::getButtonBounds(std::size_t button) const {
    const float y = headerOffsetY_ + getRowBlockHeight() + offsetYToolbar_;
    return AM_Rect{buttons_[button]->getX(), y, buttons_[button]->getWidth(), getRowHeight()}
        .translated(getBounds().position());
}

TableScrollBar AM_View_AbstractTableControl::getScrollBar() const {
    const AM_Rect bar{getScrollBarX(), headerOffsetY_, widthScrollbar_, getRowBlockHeight()};
    return {bar.translated(getBounds().position()), static_cast<float>(maxDisplayedRows_),
            static_cast<float>(getNumRowsWithAddRow()), static_cast<float>(firstVisibleRow_)};
}

void AM_View_AbstractTableControl::layout() {
    // Comes first, because the heights below and the page count rely on at least one row.
    maxDisplayedRows_ = std::clamp(maxDisplayedRows_, 1, mostDisplayedRows);
    float x = offsetXRowIndex_;
    for (const auto& column : columns_) {
        // A column must have its place before getRight is asked, as the next one starts there plus
        // the gap. From 20, with a width of 100 and a gap of 2, the next column starts at 122.
        column->setX(x);
        x = column->getRight() + gapXColumn_;
    }
    x = offsetXRowIndex_;
    for (const auto& button : buttons_) {
        // Buttons have no common gap; each brings its own offset from the button before it.
        button->setX(x + button->getOffsetX());
        x = button->getRight();
    }

    // A chained table without a toolbar leaves no room for a scroll bar and ends a margin after
    // its last column. The outer margin is added to either width below.
    const float width = isChained() && !hasToolbar() ? columns_.back()->getRight() + tableMargin
                                                     : getScrollBarX() + widthScrollbar_;
    const float toolbarHeight = hasToolbar() ? offsetYToolbar_ + getRowHeight() : 0.0f;
    const float height = headerOffsetY_ + getRowBlockHeight() + toolbarHeight;
    takeSize({std::trunc(width + tableMargin), std::trunc(height + tableMargin)});
    // Comes last, since the page and the first row must be limited by the new number of displayed
    // rows.
    rowsChanged();
}
