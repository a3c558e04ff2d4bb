// The segment selector's masks, meters and choice of rows, under mouse and keys.
#include "AM_View/ControlsForThemes/steps/AM_View_SegmentSelector.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_Clicks.h"
#include "AM_View/Controls/common/AM_EditedRecord.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/ScopedFlag.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortKinds rowMaskKinds = PortKind::integer | PortKind::continuous;
constexpr AM_PortKinds rowMeterKinds = PortKind::continuous | PortKind::meter;
// The four masks come first and then the four meters, each in row order. setParameterValue() uses
// the port number itself as the row, which needs the masks to begin at 0.
constexpr AM_PortDescriptor selectorPorts[] = {
    {"Select A", rowMaskKinds}, {"Select B", rowMaskKinds}, {"Select C", rowMaskKinds},
    {"Select D", rowMaskKinds}, {"Meter A", rowMeterKinds}, {"Meter B", rowMeterKinds},
    {"Meter C", rowMeterKinds}, {"Meter D", rowMeterKinds},
};
// The position of a listener is the row its button chooses, and selectedRow_ stores it unchanged.
constexpr AM_PortDescriptor selectorListeners[] = {{"Row 1", PortKind::numbers},
                                                   {"Row 2", PortKind::numbers},
                                                   {"Row 3", PortKind::numbers},
                                                   {"Row 4", PortKind::numbers}};
constexpr std::string_view selectorColours[] = {"Background", "Border", "SelectFrame", "Row1",
                                                "Row2",       "Row3",   "Row4"};
constexpr std::string_view selectorGraphics[] = {"Background", "Row1", "Row2", "Row3", "Row4"};

}  // namespace

const AM_ControlType AM_View_SegmentSelector::type =
    AM_ControlType::of<AM_View_SegmentSelector>("SegmentSelector", {400, 50});

AM_View_SegmentSelector::AM_View_SegmentSelector(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = selectorPorts,
                            .listeners = selectorListeners,
                            .colours = selectorColours,
                            .graphics = selectorGraphics,
                            .flags = ControlFlag::timer});
    // In a constructor no override of a derived class would be called, and the qualified name
    // makes that plain. The reset comes last, after ports and resources are set up.
    AM_View_SegmentSelector::getPropertyDescriptions().reset();
}

AM_Properties AM_View_SegmentSelector::getPropertyDescriptions() {
    static constexpr std::string_view layoutNames[] = {"rows", "2x2"};
    static constexpr std::string_view shapeNames[] = {"square", "circle"};
    return {
        {"layout", layout_, layoutNames, Layout::twoByTwo},
        {"handle shape", handleShape_, shapeNames, HandleShape::square},
        {"handle width", handleSize_.x, 10, 100, 100, 1},
        {"handle height", handleSize_.y, 10, 100, 100, 1},
        {"handle x off", handleOffset_.x, -50, 50, 0, 1},
        {"handle y off", handleOffset_.y, -50, 50, 0, 1},
        {"pinch X", pinch_.x, -50, 50, 0, 1},
        {"pinch Y", pinch_.y, -50, 50, 0, 1},
        {"mouse over inset", mouseOverInset_, -2, 2, 0.5f, 0.1f},
        {"value high", valueHigh_, 0, 1, 0.7f, 0.01f},
        {"value low", valueLow_, 0, 1, 0.1f, 0.01f},
        {"soft fade", softFade_, 0, 0.3f, 0.1f, 0.01f},
    };
}

// ---- Masks and meters ----

void AM_View_SegmentSelector::setParameterValue(int port, const AM_PortValue& value) {
    // Meter values that are pushed here are dropped, before the base class sees them; timer()
    // reads the meters itself.
    if (port < firstMaskPort || port >= firstMeterPort)
        return;
    // Bit n stands for column n, so the value 5 switches on columns 0 and 2.
    rows_[port].isOn = static_cast<uint32_t>(roundToInt(value.number()));
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_SegmentSelector::switchCell(Cell cell, bool on) {
    // A drag calls this for each move within a cell, and this test keeps the mask from being sent
    // again each time.
    if (isOn(cell) == on)
        return;
    // The row's own mask changes first and is then sent as a whole: switching on column 2 when
    // column 0 is on sends 5.
    const unsigned long mask = rows_[cell.row].isOn.set(cell.column, on).to_ulong();
    sendParameterValue(firstMaskPort + cell.row, static_cast<float>(mask));
}

void AM_View_SegmentSelector::timer() {
    const bool hasKeys =
        viewMan().focus().getActiveControl() == this && viewMan().options().isKeyControlEnabled();
    // Whether the control has the keys is part of what is followed here, so gaining or losing them
    // also asks for a redraw.
    bool hasMoved = std::exchange(hasKeys_, hasKeys) != hasKeys;
    for (int row = 0; row < numRows; ++row) {
        // A row whose meter gives no value keeps its last position.
        if (const AM_PortValue meter = getParameterValuePointer(firstMeterPort + row)) {
            const int position = roundToInt(meter.number());
            // The exchange has to run for each row, even after an earlier one has moved. With ||
            // in place of |= the later positions would not be stored.
            hasMoved |= std::exchange(rows_[row].meterPosition, position) != position;
        }
    }
    // updateFades() stands on the left because it has to run on each tick. After a true hasMoved,
    // || would skip it and the dimming would halt while a meter moves.
    if (updateFades() || hasMoved)
        invalidate();
}

float AM_View_SegmentSelector::getTargetBrightness(Cell cell) const {
    // The cell under the meter is fully lit, whether it is switched on or not.
    if (rows_[cell.row].meterPosition == cell.column)
        return 1.0f;
    return unitRange.clamp(isOn(cell) ? valueHigh_ : valueLow_);
}

// A cell lights at once, and dims from tick to tick.
bool AM_View_SegmentSelector::updateFades() {
    bool hasChanged = false;
    // With a fade of 0 the loop does not run, so the stored brightness stays as it is and no
    // redraw is asked for.
    for (int row = 0; softFade_ > 0.0f && row < numRows; ++row) {
        for (int column = 0; column < numColumns; ++column) {
            float& brightness = rows_[row].brightness[column];
            // From 1.0 towards a target of 0.1, a fade of 0.1 gives 0.9, 0.8 and so on and stops
            // at the target. A target above the current brightness wins at once.
            const float next = std::max(brightness - softFade_, getTargetBrightness({row, column}));
            hasChanged |= std::exchange(brightness, next) != next;
        }
    }
    return hasChanged;
}

// ---- The buttons of the rows ----

void AM_View_SegmentSelector::setListener(int listener, AM_Port* port) {
    AM_ViewControl::setListener(listener, port);
    // A button that has just been connected, or exchanged for another, is brought in line with the
    // current choice.
    validateRowSelect();
}

// Any button chooses its row; switching the chosen one off returns to all rows.
void AM_View_SegmentSelector::listenerValueChanged(int listener, const AM_PortValue& value) {
    // validateRowSelect() sets the buttons, and their changes can come back here. Without this
    // test they would be taken for clicks and choose another row.
    if (isUpdatingListeners_)
        return;
    // The value does not matter for another row's button. While all rows are shown all buttons are
    // on, so a click switches one off and still has to choose its row.
    if (listener != selectedRow_) {
        allRows_ = false;
        selectedRow_ = listener;
    } else if (value.number() == 0.0f) {
        allRows_ = true;
        selectedRow_ = -1;
    } else {
        AM_STD::trace("switching on the row that's switched on...");
    }
    validateRowSelect();
    invalidate();
}

void AM_View_SegmentSelector::validateRowSelect() {
    // The flag holds until the function returns and so covers the calls for all four buttons.
    const ScopedFlag updating(isUpdatingListeners_, true);
    for (int row = 0; row < numRows; ++row) {
        // Rows without a connected button are skipped. With all rows shown the buttons are all on,
        // otherwise just that of the chosen row.
        if (const AM_Port* button = getListenedPort(row))
            button->owner->setParameterValue(button->number,
                                             allRows_ || row == selectedRow_ ? 1.0f : 0.0f);
    }
}

// ---- Mouse and keys ----

// While one row is chosen, a cell stands for that of the row in its column.
std::optional<AM_View_SegmentSelector::Cell> AM_View_SegmentSelector::findCellAt(vec2 point) const {
    for (int row = 0; row < numRows; ++row) {
        for (int column = 0; column < numColumns; ++column) {
            // The rectangles of all rows are tried even while one row is chosen, and a hit then
            // changes the row but keeps the column. selectedRow_ is a real row in that case,
            // because allRows_ is cleared together with storing one.
            if (getCellRect({row, column}).contains(point))
                return Cell{allRows_ ? row : selectedRow_, column};
        }
    }
    return std::nullopt;
}

void AM_View_SegmentSelector::hover(std::optional<Cell> cell) {
    if (std::exchange(hoveredCell_, cell) != cell)
        invalidate();
}

bool AM_View_SegmentSelector::handleMouseMove(vec2 previous, vec2 point) {
    mouseMove(previous, point);
    return true;
}

bool AM_View_SegmentSelector::mouseDown(vec2 point, unsigned) {
    // The pressed cell decides for the whole drag: if it was off, all cells the pointer crosses
    // are switched on, and otherwise off.
    if (const std::optional<Cell> cell = findCellAt(point))
        paintValue_ = !isOn(*cell);
    // The press itself is handled as the first move, which switches the cell under it.
    mouseDrag(point);
    return true;
}

void AM_View_SegmentSelector::mouseDrag(vec2 point) {
    // hover() updates hoveredCell_, which the next line tests. Between and beside the cells it is
    // empty and nothing is switched.
    hover(findCellAt(point));
    if (hoveredCell_)
        switchCell(*hoveredCell_, paintValue_);
}

void AM_View_SegmentSelector::mouseDoubleClick(vec2 point, unsigned modifiers) {
    clickAgain(*this, point, modifiers);
}

// 'a' to 'd' choose the row whose cells '1' to '8' switch.
bool AM_View_SegmentSelector::handleKeyEvent(char32_t key, unsigned modifiers) {
    if (modifiers & AM_Modifier::control)  // the host's shortcuts
        return false;
    if (key >= 'a' && key < 'a' + numRows) {
        // The letters leave allRows_ alone, so they direct the number keys without changing which
        // rows the buttons show as chosen.
        selectedRow_ = static_cast<int>(key - 'a');
        invalidate();
    } else if (key >= '1' && key < '1' + numColumns) {
        // While no row is chosen selectedRow_ is -1, and the number keys then work on the first
        // row.
        selectedRow_ = std::max(selectedRow_, 0);
        const Cell cell{selectedRow_, static_cast<int>(key - '1')};
        // The edit is noted before switchCell() sends the new mask.
        AM_EditedRecord::noteKeyEdit(*this, numRows);
        switchCell(cell, !isOn(cell));
    } else if (key == AM_Key::backspace || key == '+' || key == '-') {
        // These keys switch no cell, but they are noted like an edit and count as handled, so the
        // base class does not get them.
        AM_EditedRecord::noteKeyEdit(*this, numRows);
    } else {
        return AM_ViewControl::handleKeyEvent(key, modifiers);
    }
    return true;
}
