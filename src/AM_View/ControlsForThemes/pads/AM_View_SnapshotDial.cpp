// A snapshot dial's ports, its mouse and its picture.
#include "AM_View/ControlsForThemes/pads/AM_View_SnapshotDial.h"

#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/common/AM_ValueMapping.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace {

// In the order of the Port enum, whose values index this list.
constexpr AM_PortDescriptor snapshotDialPorts[] = {{"SnapshotDial Value", editedPortKinds},
                                                   {"Snapshot Meter", polledPortKinds},
                                                   {"Edit Snapshot", editedPortKinds}};
constexpr std::string_view snapshotDialColours[] = {"Background", "Border", "Value"};
// GraphicSlot gives the indices. It has no name for index 1, but the entry must stay, or each
// later graphic would move to the wrong slot.
constexpr std::string_view snapshotDialGraphics[] = {
    "SnapshotDialBackground", "SnapshotDialValue", "SelectCirc", "DialCirc",
    "DialHighlite",           "DialDownlite",      "DialMeter"};

constexpr int usualNumSnapshots = 8;
constexpr int mostSnapshots = 256;
constexpr float innerDiscShare = 0.54f;  // of the radius
// Vertical movement that turns through all snapshots once; with 8 of them, 42 units per snapshot.
constexpr float dragUnitsPerTurn = 336.0f;
constexpr float snapshotMeterThreshold = 0.01f;

}  // namespace

const AM_ControlType AM_View_SnapshotDial::type =
    AM_ControlType::of<AM_View_SnapshotDial>("SnapshotDial", {96, 96}, LabelPlacement::below);

AM_View_SnapshotDial::AM_View_SnapshotDial(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = snapshotDialPorts,
                            .colours = snapshotDialColours,
                            .graphics = snapshotDialGraphics,
                            .flags = ControlFlag::timer});
    setWantsWheelGestures(true);
}

// ---- Ports ----

int AM_View_SnapshotDial::countSnapshots() const {
    const int count = getParamInfo(valuePort) ? roundToInt(getMaxValue(valuePort)) : 0;
    // The result lies between 1 and 256, so the callers can divide by it and take remainders.
    // Without a parameter, or with a maximum that rounds to 0 or less, it is 8.
    return count > 0 ? std::min(count, mostSnapshots) : usualNumSnapshots;
}

void AM_View_SnapshotDial::setParameterValue(int port, const AM_PortValue& value) {
    if (port == valuePort)
        value_ = value.number();
    else if (port == meterPort)
        meter_ = value.number();
    else if (port == editPort && value.number() >= 0.0f)
        pendingSelection_ = AM_PixelRect::truncate(value.number());
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_SnapshotDial::timer() {
    const AM_PortValue meter = getParameterValuePointer(meterPort);
    // Compared with the value last taken over, not with the last tick, so a slow drift still shows
    // once it adds up to more than the threshold.
    if (meter && std::abs(meter.number() - meter_) > snapshotMeterThreshold)
        setParameterValue(meterPort, meter);
    // Emptied before the selection is made, so each request is carried out once. The remainder
    // folds numbers past the end: 9 of 8 snapshots selects 1.
    if (pendingSelection_)
        selectSnapshot(*std::exchange(pendingSelection_, std::nullopt) % countSnapshots());
}

void AM_View_SnapshotDial::editSnapshot(int snapshot) {
    selectSnapshot(snapshot);
    sendParameterValue(editPort, static_cast<float>(snapshot));
}

// ---- The mouse ----

std::optional<int> AM_View_SnapshotDial::snapshotAt(vec2 point) const {
    const vec2 direction = point - getBounds().centre();
    // On a dial 96 wide the inner disc reaches 0.54 * 48 = 25.92 from the centre.
    if (direction.length() <= innerDiscShare * getBounds().width / 2)
        return std::nullopt;
    const int count = countSnapshots();
    // Rounding centres each sector on its snapshot. With 8 of them, 350 degrees give 7.8, rounded
    // to 8, which the remainder turns into 0. Adding count first keeps a negative angle from
    // giving a negative index: -45 degrees become 7.
    return (roundToInt(degreesOfDirection(direction) / 360.0f * static_cast<float>(count)) +
            count) %
           count;
}

bool AM_View_SnapshotDial::mouseDown(vec2 point, unsigned modifiers) {
    const std::optional<int> snapshot = snapshotAt(point);
    if (modifiers & AM_Modifier::secondary) {
        if (snapshot)
            showRingMenu(*snapshot, point, modifiers);
        else
            showDialMenu(point, modifiers);
        // The menu takes the press, and the values for a drag stay untouched.
        return false;
    }
    lastDragY_ = point.y;
    // The drag adds to its own copy, so fractions of a step are not lost between two moves.
    draggedValue_ = value_;
    if (snapshot)
        editSnapshot(*snapshot);
    else
        writeParameterValue(valuePort, getParameterValuePointer(valuePort));
    return true;
}

// Without a movement a click on the ring keeps its selection.
void AM_View_SnapshotDial::mouseDrag(vec2 point) {
    // Upwards is positive, as y grows downwards. With 8 snapshots, 84 units up add 84 / 336 * 8 =
    // 2.
    const float distance = std::exchange(lastDragY_, point.y) - point.y;
    if (distance != 0.0f)
        turnTo(draggedValue_ + distance / dragUnitsPerTurn * static_cast<float>(countSnapshots()));
}

void AM_View_SnapshotDial::mouseWheel(int step, unsigned modifiers) {
    // With shift a wheel step equals one unit of dragging, about 0.024 with 8 snapshots; without
    // it, one whole snapshot.
    const float fineStep = static_cast<float>(countSnapshots()) / dragUnitsPerTurn;
    turnTo(value_ + static_cast<float>(step) * (modifiers & AM_Modifier::shift ? fineStep : 1.0f));
}

void AM_View_SnapshotDial::turnTo(float value) {
    const auto count = static_cast<float>(countSnapshots());
    // Wraps at both ends through floor: with 8 snapshots, 9.5 becomes 1.5 and -1 becomes 7.
    draggedValue_ = value - std::floor(value / count) * count;
    // Rounding can reach the count itself, and the remainder leads that back to the first: 7.6 of
    // 8 rounds to 8 and selects 0.
    if (selectsByTurning_)
        editSnapshot(roundToInt(draggedValue_) % countSnapshots());
    sendParameterValue(valuePort, draggedValue_);
}

void AM_View_SnapshotDial::mouseDoubleClick(vec2 point, unsigned) {
    const std::optional<int> snapshot = snapshotAt(point);
    pushUndoOfAllPorts(*this);
    // The inner disc resets the value to 0. It selects snapshot 0 as well only while turning
    // selects; on the ring the selection always follows.
    sendParameterValue(valuePort, static_cast<float>(snapshot.value_or(0)));
    if (snapshot || selectsByTurning_)
        editSnapshot(snapshot.value_or(0));
}

void AM_View_SnapshotDial::showDialMenu(vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    menu.addAction("AutoSelect",
                   whileAlive(*this, [this] { selectsByTurning_ = !selectsByTurning_; }))
        .setChecked(selectsByTurning_);
    buildMidiLearnActions(menu);
    addAssignToMenu(menu);
    showContextMenuAt(point, modifiers, std::move(menu));
}

void AM_View_SnapshotDial::showRingMenu(int snapshot, vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    const auto add = [&](std::string_view key, bool isEnabled, AM_Menu::Callback action) {
        menu.addAction(key, whileAlive(*this, std::move(action))).setEnabled(isEnabled);
    };
    // Interpolation needs two different ends, so both entries are disabled on the selected
    // snapshot. They differ in which end comes first, and so in which arc between the two is
    // filled.
    const bool isOther = snapshot != selected_;
    add("Copy", true, [this, snapshot] { copySnapshot(snapshot); });
    add("Paste", hasCopy_, [this, snapshot] { pasteSnapshot(snapshot); });
    add("Interpolate <-", isOther, [this, snapshot] { interpolateSnapshots(selected_, snapshot); });
    add("Interpolate ->", isOther, [this, snapshot] { interpolateSnapshots(snapshot, selected_); });
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

// ---- Painting ----

void AM_View_SnapshotDial::draw(AM_Context& context) {
    const int count = countSnapshots();
    const auto drawAt = [&](int slot, float place, int numPlaces) {
        // A place becomes a share from 0 to 1 for the graphic. The clamp holds values beyond the
        // ring, and safeDivide takes the case of a single snapshot, where count - 1 below is 0.
        drawGraphicSlot(context, getGraphic(slot), getBounds(),
                        unitRange.clamp(safeDivide(place, static_cast<float>(numPlaces))));
    };
    drawPlainFace(context, *this);
    // The order is the layering: all places at the bottom, then the unselected marks, the meter,
    // the selected mark and the value on top.
    for (int snapshot = 0; snapshot < count; ++snapshot)
        drawAt(placeGraphic, static_cast<float>(snapshot), count);
    for (int snapshot = 0; snapshot < count; ++snapshot) {
        if (snapshot != selected_)
            drawAt(unselectedGraphic, static_cast<float>(snapshot), count);
    }
    drawAt(meterGraphic, meter_, count);
    // Here the last snapshot has the share 1: snapshot 7 of 8 gives 7 / 7, where the loops above
    // give it 7 / 8.
    drawAt(selectedGraphic, static_cast<float>(selected_), count - 1);
    drawAt(valueGraphic, value_, count);
}
