/*
 * Shows pairs of ports as handles on a pad and turns mouse movement back into port values.
 * Incoming values reach the positions in xys_ through setParameterValue(), while the state of a
 * handle is worked out afresh from the ports on every request; painting, hit testing and the wheel
 * all go by that state. A press records the handle, the point and the values in drag_, each move
 * computes new values from that record, and the release drops it. Port, colour and graphic numbers
 * are computed from a handle's index, so the slot table and the enums in the header must agree.
 */
#include "AM_View/ControlsForThemes/pads/AM_View_MultiXY.h"

#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/ControlsForThemes/pads/AM_Commands.h"
#include "AM_View/ControlsForThemes/pads/AM_NumberedSlots.h"
#include "AM_View/dialogs/AM_Locale.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

#include <numeric>
#include <ranges>

namespace {

constexpr uint32_t plainHandleColour = 0xFE7F9CFF;
// With a radius of 10, a press less than 14 units from the centre can still catch the handle.
constexpr float handleReachInRadii = 1.4f;

// The order of these calls numbers the slots and must match the header's enums: port 0 is the
// focus, 1 to 8 the states, 9 to 24 the values, 25 the menu and 26 the command.
AM_NumberedSlots makeMultiXYSlots() {
    constexpr int count = AM_View_MultiXY::numXYs;
    AM_NumberedSlots slots;
    slots.addPort("FocusedXY", PortKind::integer);
    slots.addPorts("XY %d State", count, PortKind::integer);
    // X and Y alternate, so the first handle has ports 9 and 10 and the second 11 and 12.
    for (int number = 1; number <= count; ++number) {
        for (const char* pattern : {"XY %d X", "XY %d Y"})
            slots.addPort(AM_STD::toText(pattern, number), PortKind::continuous);
    }
    for (const char* name : {"Context Menu", "Command"})
        slots.addPort(name, recordPortKinds | PortKind::bytes);
    slots.addColours("XY %d Colour", count);
    slots.addGraphics("Background");
    slots.addGraphics("Background Focused");
    slots.addGraphics("XY %d Handle", count);
    return slots;
}

// "+05.0"
std::string formatCoordinate(float value) {
    // Rounding comes before the split, so that a carry reaches the whole part: 9.96 becomes 100
    // tenths and then "+10.0".
    const int tenths = roundToInt(std::abs(value) * 10.0f);
    return AM_STD::toText("%s%s%d.%d", value < 0.0f ? "-" : "+", tenths < 100 ? "0" : "",
                          tenths / 10, tenths % 10);
}

}  // namespace

const AM_ControlType AM_View_MultiXY::type =
    AM_ControlType::of<AM_View_MultiXY>("MultiXY", {167, 167});

AM_View_MultiXY::AM_View_MultiXY(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    static const AM_NumberedSlots slots = makeMultiXYSlots();
    setupPortsAndResources(slots.get());
    // Goes from port 9 to 23 in steps of two, which makes eight entries; an index into xys_ is
    // thus also the handle's index.
    for (int port = firstValuePort; port < menuPort; port += 2)
        xys_.push_back({{*this, port, unitRange}, {*this, port + 1, unitRange}});
    // The three property members have no initial value in the header and get their defaults here.
    AM_View_MultiXY::getPropertyDescriptions().reset();
    setWantsWheelGestures(true);
}

AM_Properties AM_View_MultiXY::getPropertyDescriptions() {
    return {
        {"Handle Radius", handleRadius_, 2, 100, 10, 1},
        {"Border Offset", borderOffset_, 0, 100, 0, 1},
        {"Allow Disable", allowsDisabling_, false},
    };
}

void AM_View_MultiXY::setParameterValue(int port, const AM_PortValue& value) {
    for (XY& xy : xys_) {
        xy.x.follow(port, value);
        xy.y.follow(port, value);
    }
    AM_ViewControl::setParameterValue(port, value);
}

// ---- States and places ----

AM_View_MultiXY::State AM_View_MultiXY::getXYState(int index) const {
    const int xPort = firstValuePort + 2 * index;
    const int statePort = firstStatePort + index;
    // Both ports must be bound; a handle with just one of them counts as absent.
    if (index < 0 || index >= numXYs || !getParamInfo(xPort) || !getParamInfo(xPort + 1))
        return State::absent;
    // Tested before the focus, so a handle that is switched off is never reported as focused. The
    // state port counts only while the property allows disabling.
    if (allowsDisabling_ && getParamInfo(statePort) && roundToInt(getValue(statePort)) == 0)
        return State::disabled;
    return getParamInfo(focusPort) && getFocusedXY() == index ? State::focused : State::enabled;
}

// The port's value isn't limited to valid indices here. getXYState() answers absent for a bad one,
// and mouseWheel() clamps it.
int AM_View_MultiXY::getFocusedXY() const {
    return getParamInfo(focusPort) ? roundToInt(getValue(focusPort)) : focused_;
}

void AM_View_MultiXY::focus(int index) {
    focused_ = index;
    sendParameterValue(focusPort, static_cast<float>(index));
}

// When exactly one handle is present, a press beside it gives it the focus too. A disabled handle
// counts as present here.
void AM_View_MultiXY::focusSoleXY() {
    const std::array<int, numXYs> order = getDrawOrder();  // the absent ones come last
    if (getXYState(order[0]) != State::absent && getXYState(order[1]) == State::absent)
        focus(order[0]);
}

// The area is inset by the radius and the border offset, which keeps the whole handle inside. In a
// width of 167 with radius 10 and no offset, a share of 0.5 lies at 10 + 0.5 * 147 = 83.5. Y is
// measured from the bottom, as larger values lie higher.
vec2 AM_View_MultiXY::getHandlePosition(int index) const {
    const XY& xy = xys_[static_cast<std::size_t>(index)];
    const AM_Rect area = getArea();
    return {area.x + xy.x.share() * area.width, area.bottom() - xy.y.share() * area.height};
}

// Among those of one state the first lies on top.
std::array<int, AM_View_MultiXY::numXYs> AM_View_MultiXY::getDrawOrder() const {
    std::array<int, numXYs> order;
    std::iota(order.begin(), order.end(), 0);
    // Sorts by state, then by falling index. If handles 0 and 1 are enabled and 2 is focused, the
    // order is 1, 0, 2, and the last is painted on top.
    std::ranges::sort(order, {},
                      [this](int index) { return std::pair(getXYState(index), -index); });
    return order;
}

// Searches from the topmost handle down. The first whose circle holds the point wins at once;
// otherwise it is the nearest within the wider reach. With radius 10, a lower handle at distance 9
// beats an upper one at 12, but an upper one at 6 beats a lower one at 2.
std::optional<int> AM_View_MultiXY::findXYAtPoint(vec2 point) const {
    std::optional<int> nearest;
    float reach = handleRadius_ * handleReachInRadii;
    const std::array<int, numXYs> order = getDrawOrder();
    for (const int index : std::views::reverse(order)) {
        const float distance = (point - getHandlePosition(index)).length();
        if (getXYState(index) == State::absent || distance >= reach)
            continue;
        if (distance <= handleRadius_)
            return index;
        nearest = index;
        reach = distance;
    }
    return nearest;
}

// ---- The mouse ----

bool AM_View_MultiXY::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        focusSoleXY();
        showContextMenu(point, modifiers);
        return false;
    }
    const std::optional<int> hit = findXYAtPoint(point);
    if (!hit) {
        focusSoleXY();
    } else if (getXYState(*hit) != State::disabled) {
        focus(*hit);
        // Keeps the values at the press, so that a drag neither adds up rounding errors nor makes
        // the handle jump to the pointer. Shift is read here once and holds for the whole drag.
        drag_ = Drag{*hit,
                     point,
                     {getXY(*hit).x.value(), getXY(*hit).y.value()},
                     (modifiers & AM_Modifier::shift) != 0};
    }
    return true;
}

// Values land on whole units, and with Shift on hundredths.
void AM_View_MultiXY::mouseDrag(vec2 point) {
    // mouseUp() also comes through here, and without this test a plain click would round 3.4 to 3.
    // Once the pointer has moved, a return to the press point counts as a move.
    if (!drag_ || (!drag_->hasMoved && point == drag_->pressPoint))
        return;
    drag_->hasMoved = true;
    // A normal drag over the whole area covers the port's whole range: for -50 to 50 and a length
    // of 147, 14.7 units add 10. A fine drag adds a fixed amount per unit, whatever the size of
    // the pad.
    const auto move = [this](AM_PortPosition& port, float start, float distance, float length) {
        const float value = port.range().clamp(
            start + (drag_->isFine ? distance * fineDragStep
                                   : safeDivide(distance, length) * port.range().span()));
        port.sendIfChanged(drag_->isFine ? value : std::round(value));
    };
    XY& xy = getXY(drag_->index);
    move(xy.x, drag_->valueAtPress.x, point.x - drag_->pressPoint.x, getArea().width);
    // The operands are swapped against those for X because screen coordinates grow downwards.
    move(xy.y, drag_->valueAtPress.y, drag_->pressPoint.y - point.y, getArea().height);
    showXYValue(drag_->index);
}

void AM_View_MultiXY::mouseUp(vec2 point) {
    mouseDrag(point);
    cancelTracking();
}

void AM_View_MultiXY::showXYValue(int index) {
    const int xPort = firstValuePort + 2 * index;
    AM_ViewInfoLine& line = viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setLabel(AM_STD::toText("X/Y%d", index + 1));
    line.setValueText(formatCoordinate(getValue(xPort)) + "/" +
                      formatCoordinate(getValue(xPort + 1)));
    viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}

void AM_View_MultiXY::mouseDoubleClick(vec2 point, unsigned) {
    const std::optional<int> hit = findXYAtPoint(point);
    if (!hit || getXYState(*hit) == State::disabled)
        return;
    // Must come before the defaults are sent, or the undo step would hold the new values.
    pushUndoOfAllPorts(*this);
    focus(*hit);
    getXY(*hit).x.sendDefault();
    getXY(*hit).y.sendDefault();
    showXYValue(*hit);
}

// The wheel moves the focus and leaves the values alone. It takes the next enabled handle in its
// direction, wraps at the ends and skips disabled and absent ones.
void AM_View_MultiXY::mouseWheel(int step, unsigned) {
    const int start = std::clamp(getFocusedXY(), 0, numXYs - 1);
    for (int distance = 1; distance < numXYs; ++distance) {
        // Adding numXYs keeps the dividend positive: from 0, one step back gives (0 + 8 - 1) % 8 =
        // 7.
        const int index = (start + numXYs + (step > 0 ? distance : -distance)) % numXYs;
        if (getXYState(index) == State::enabled) {
            focus(index);
            return;
        }
    }
}

void AM_View_MultiXY::showContextMenu(vec2 point, unsigned modifiers) {
    AM_Locale& locale = viewMan().prompts().getLocale();
    AM_Menu::Menu menu(&locale);
    for (int index = 0; allowsDisabling_ && index < numXYs; ++index) {
        const int port = firstStatePort + index;
        if (!getParamInfo(port) || getXYState(index) == State::absent)
            continue;
        const bool isOn = getXYState(index) != State::disabled;
        // Sends the opposite of the state at the time the menu was built.
        const auto toggle = [this, port, isOn] { sendParameterValue(port, isOn ? 0.0f : 1.0f); };
        menu.addAction(
                locale.getString("Enable XY{number}", {{"number", std::to_string(index + 1)}}),
                AM_Menu::verbatim, whileAlive(*this, toggle))
            .setChecked(isOn);
    }
    // The engine's entries follow the toggles. They are read from the menu port, and a choice goes
    // out through the command port. The control may be gone by then, hence the reference that is
    // tested first.
    AM_Commands::buildCommandMenu(
        menu, getParameterValuePointer(menuPort),
        [self = AM_ControlRef<>(this)](AM_Commands::Command command, const std::string& label) {
            if (self)
                AM_Commands::callCommand(*self, commandPort, command, label);
        });
    viewMan().menus().showMenuAt(point, modifiers, std::move(menu));
}

// ---- Painting ----

void AM_View_MultiXY::draw(AM_Context& context) {
    const AM_ClipScope inside(context, getBounds());
    // The focused background needs a graphic and a handle that really is in the focused state; a
    // disabled one or a bad index in the focus port leaves the normal background.
    const bool showsFocus =
        getXYState(getFocusedXY()) == State::focused && getGraphic(focusedBackgroundGraphic);
    drawGraphicSlot(context, getGraphic(showsFocus ? focusedBackgroundGraphic : backgroundGraphic),
                    getBounds());
    for (const int index : getDrawOrder()) {
        if (getXYState(index) != State::absent)
            drawHandle(context, index);
    }
}

void AM_View_MultiXY::drawHandle(AM_Context& context, int index) const {
    // Indexed by State, so its order matters. There is no entry for absent, which draw() must
    // filter out before the call.
    constexpr float opacityOfState[] = {0.0f, 0.5f, 1.0f};
    const vec2 centre = getHandlePosition(index);
    AM_Graphic* graphic = getGraphic(firstHandleGraphic + index);
    if (!graphic) {
        if (!useColour(context, index))
            context.setColourRGBA(plainHandleColour);
        context.fillCircle(centre, handleRadius_);
        return;
    }
    // A "circ" graphic is painted in full in every state, while others vanish when disabled and
    // are half opaque without the focus.
    const float opacity = graphic->getTypeName() == "circ"
                              ? 1.0f
                              : opacityOfState[static_cast<std::size_t>(getXYState(index))];
    if (opacity > 0.0f)  // a strip picks its frame by the value
        graphic->paint(context, squareAround(centre, handleRadius_),
                       {.value = opacity, .opacity = opacity});
}
