/*
 * Moves up to eight parameters from one handle: sideways drags shift the ports of x_ and vertical
 * ones those of y_, by one amount per axis. Values from outside enter through setParameterValue
 * into the axis's port positions, from which dragging and painting read them. A gesture begins in
 * mouseDown, which notes the start values and modifiers that mouseDrag counts from, and ends in
 * cancelTracking. The display mode decides where a press counts, whether alt mirrors a drag, what
 * a double click does to Y and what is painted over the background.
 */
#include "AM_View/ControlsForThemes/pads/AM_View_MetaXY.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/Controls/knobs/AM_ValueNameTable.h"
#include "AM_View/ControlsForThemes/pads/AM_NumberedSlots.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/graphics/AM_Graphic.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"

namespace {

// Pairs the span of a parameter's range with a step size, largest span first, for stepOfRange. The
// Y table differs from this one in its middle rows.
constexpr AM_RangeStep metaXSteps[] = {{10000, 200}, {5000, 100}, {2500, 50},
                                       {500, 10},    {190, 4},    {130, 2}};
constexpr AM_RangeStep metaYSteps[] = {{10000, 200}, {6400, 100}, {1500, 20},
                                       {640, 10},    {190, 4},    {130, 2}};
// The place in this list is the number of the DisplayMode, since buildEditMenu casts a running
// count to it. A new mode has to stand at the same place in both.
constexpr std::string_view metaDisplayModeNames[] = {"no display", "pan width", "grab feedback"};

// Stands in for half the grab graphic's width when there is no such graphic.
constexpr float plainGrabRadius = 60.0f;
// Distance from the press point at which a dragged grab graphic has vanished. getPaintBounds
// reserves the same distance, so the two have to agree.
constexpr float grabFadeDistance = 50.0f;
// The corners of the four indicators, with y upwards.
constexpr vec2 indicatorCorners[] = {{-1, 1}, {1, 1}, {-1, -1}, {1, -1}};

// Adds the slots in the order in which the header numbers them: four X ports before four Y ports,
// then background, active state, grab graphic and the indicators. Another order would compile, but
// axisOf and getGraphic would then pick the wrong slots.
AM_NumberedSlots makeMetaXYSlots() {
    AM_NumberedSlots slots;
    for (const char* pattern : {"MetaX Value%d", "MetaY Value%d"})
        slots.addPorts(pattern, AM_View_MetaXY::portsPerAxis,
                       PortKind::continuous | PortKind::meta);
    slots.addColours("DisplayInfoColour");
    for (const char* name : {"MetaXYBackground", "MetaXYActiveState", "MetaXYGrabFeedback"})
        slots.addGraphics(name);
    // The count comes from the corners, because drawGrabFeedback steps through slots and corners
    // together.
    slots.addGraphics("MetaXYIndicator%d", std::size(indicatorCorners));
    return slots;
}

// Skips a missing graphic and an opacity of 0 or less, and caps the rest at 1. drawGrabFeedback
// relies on this, as its results can lie outside 0 to 1.
void paintFaded(AM_Context& context, AM_Graphic* graphic, const AM_Rect& rect, float opacity) {
    if (graphic && opacity > 0.0f)
        graphic->paint(context, rect, {.opacity = std::min(opacity, 1.0f)});
}

}  // namespace

// ---- One axis ----

void AM_View_MetaXY::Axis::noteStart() {
    // Has to run before move, which adds to these noted values and not to the present ones.
    std::ranges::transform(ports, startValues.begin(), &AM_PortPosition::value);
}

// Since the change is added to the start values, repeated calls in a drag don't pile up: from a
// start of 10, changes of 5 and then 8 ask for 15 and then 18. Unbound ports are passed over. The
// parity is that of the index within the axis, so mirroring turns round its second and fourth
// port.
void AM_View_MetaXY::Axis::move(float change, bool isMirrored) {
    for (std::size_t port = 0; port < ports.size(); ++port) {
        if (ports[port].parameter())
            ports[port].sendIfChanged(startValues[port] +
                                      (isMirrored && port % 2 ? -change : change));
    }
}

// The step is raised to at least 1 first, so that parameters with a very small step still move by
// fineDragStep.
float AM_View_MetaXY::Axis::getFineStep() const {
    return std::max(step, 1.0f) * fineDragStep;
}

// Searches from the back, so the highest bound port speaks for the axis in drawPanWidth. Null
// means that the axis has no bound port.
const AM_PortPosition* AM_View_MetaXY::Axis::findLastBound() const {
    const auto found =
        std::find_if(ports.rbegin(), ports.rend(), std::mem_fn(&AM_PortPosition::parameter));
    return found == ports.rend() ? nullptr : &*found;
}

float AM_View_MetaXY::Axis::getDeflection() const {
    float largest = 0.0f;
    for (const AM_PortPosition& port : ports) {
        // Maps the share of the range from 0 to 1 onto -1 to 1: a share of 0.75 gives 0.5, one of
        // 0.25 gives -0.5. An unbound port counts as 0 and can't win.
        const float deflection = port.parameter() ? 2.0f * port.share() - 1.0f : 0.0f;
        // Compares sizes but keeps the sign. Of two ports equally far out, the earlier one stays.
        largest = std::abs(deflection) > std::abs(largest) ? deflection : largest;
    }
    return largest;
}

// ---- Ports ----

const AM_ControlType AM_View_MetaXY::type = AM_ControlType::of<AM_View_MetaXY>("MetaXY", {28, 28});

AM_View_MetaXY::AM_View_MetaXY(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    // Built by the first instance and shared by the later ones.
    static const AM_NumberedSlots slots = makeMetaXYSlots();
    setupPortsAndResources(slots.get(ControlFlag::timer));
    // The ports are added in rising order, so ports[i] of an axis belongs to port firstPort + i.
    // Each axis ends up with four, as many as startValues holds.
    for (int port = 0; port < getNumPorts(); ++port)
        axisOf(port).ports.emplace_back(*this, port, AM_ValueRange{-100.0f, 100.0f});
    // Mode, line width and padding have no initialisers in the header and get their first values
    // here. The class name makes this a direct call, not a virtual one.
    AM_View_MetaXY::getPropertyDescriptions().reset();
    setWantsWheelGestures(true);
}

void AM_View_MetaXY::connectParameterPort(int port, const ParamInfo* parameter) {
    // The base class has to bind first, because the test below asks whether the port now holds
    // this parameter. If it doesn't, or the port was cleared, the axis keeps its earlier step.
    AM_ViewControl::connectParameterPort(port, parameter);
    if (parameter && getPort(port) && getParamInfo(port) == parameter)
        axisOf(port).step = stepOfRange(AM_ValueRange::of(*parameter).span(),
                                        port < portsPerAxis ? metaXSteps : metaYSteps);
}

void AM_View_MetaXY::setParameterValue(int port, const AM_PortValue& value) {
    for (AM_PortPosition& position : axisOf(port).ports)
        position.follow(port, value);
    AM_ViewControl::setParameterValue(port, value);
}

void AM_View_MetaXY::showParameterValue(int port, const AM_PortValue& value) {
    // The converter of the axis's first port serves its other ports too, while the parameter is
    // that of the port that changed. Without a converter the parameter stays null and no text is
    // shown.
    const auto* converter = getPort(axisOf(port).firstPort)->converter;
    if (const ParamInfo* parameter = converter ? getParamInfo(port) : nullptr)
        showInInfoLine(
            *this, *parameter,
            formatValueString(converter->describe(viewInterface(), parameter, value.number(), 0)));
}

// ---- The mouse ----

bool AM_View_MetaXY::mouseDown(vec2 point, unsigned modifiers) {
    AM_Graphic* grab = getGraphic(grabGraphic);
    const float radius = grab ? grab->getWidth() / 2 : plainGrabRadius;
    // A press outside the circle is still taken, but isActive_ stays unset, so the drags that
    // follow do nothing.
    if (displayMode_ == DisplayMode::grabFeedback &&
        (point - getBounds().centre()).length() > radius)
        return true;
    isActive_ = true;
    // From 0 the graphic fades in again once the drag is over; see timer.
    grabOpacity_ = 0.0f;
    pressPoint_ = lastPoint_ = point;
    x_.noteStart();
    y_.noteStart();
    // The modifiers are read at the press and hold for the whole drag. Alt mirrors in the mode
    // without a display.
    isMirrored_ = displayMode_ == DisplayMode::none && (modifiers & AM_Modifier::alt);
    isFine_ = (modifiers & AM_Modifier::shift) != 0;
    invalidate();
    return true;
}

void AM_View_MetaXY::mouseDrag(vec2 point) {
    // mouseUp comes through here as well, so a press outside the circle ends without changing a
    // value.
    if (!isActive_)
        return;
    lastPoint_ = point;
    const auto move = [this](Axis& axis, float distance) {
        // A coarse drag gives one step per dragUnitsPerStep of distance. With a step of 2 and a
        // sensitivity of 1, three times that distance changes the values by 6.
        const float scale = isFine_ ? axis.getFineStep() : axis.step / dragUnitsPerStep;
        axis.move(distance * scale * axis.sensitivity, isMirrored_);
    };
    move(x_, point.x - pressPoint_.x);
    // Screen y grows downwards, so the difference is turned round and an upward drag raises the
    // values.
    move(y_, pressPoint_.y - point.y);
    invalidate();
}

// The last position is applied first, because mouseDrag ignores it once cancelTracking has cleared
// isActive_.
void AM_View_MetaXY::mouseUp(vec2 point) {
    mouseDrag(point);
    cancelTracking();
}

void AM_View_MetaXY::cancelTracking() {
    isActive_ = false;
    invalidate();
}

// Turns the Y axis alone. The sensitivity isn't applied here, and alt mirrors in each display
// mode, unlike in a drag.
void AM_View_MetaXY::mouseWheel(int step, unsigned modifiers) {
    const float size = modifiers & AM_Modifier::shift ? y_.getFineStep() : y_.step;
    y_.noteStart();
    y_.move(static_cast<float>(step) * size, (modifiers & AM_Modifier::alt) != 0);
}

void AM_View_MetaXY::mouseDoubleClick(vec2, unsigned) {
    if (displayMode_ < DisplayMode::none || displayMode_ > DisplayMode::grabFeedback)
        return;
    // Comes before the first value is sent, so that undo can lead back to the values before the
    // double click.
    pushUndoOfAllPorts(*this);
    std::ranges::for_each(x_.ports, &AM_PortPosition::sendDefault);
    if (displayMode_ == DisplayMode::panWidth)
        flipWidth();
    else
        std::ranges::for_each(y_.ports, &AM_PortPosition::sendDefault);
}

// One bound port exactly at its maximum is enough to send the axis to the minimum; otherwise it
// goes to the maximum. With ports at 100 and 40 in a range of 0 to 100, both go to 0, and the next
// call takes both to 100.
void AM_View_MetaXY::flipWidth() {
    const bool isWide = std::ranges::any_of(y_.ports, [](const AM_PortPosition& port) {
        return port.parameter() && port.value() == port.range().maximum;
    });
    for (AM_PortPosition& port : y_.ports)
        port.send(port.range().at(isWide ? 0.0f : 1.0f));
}

// ---- Painting ----

void AM_View_MetaXY::timer() {
    constexpr float firstOpacity = 0.5f;
    constexpr float gainPerTick = 0.08f;
    if (displayMode_ != DisplayMode::grabFeedback || isActive_ || grabOpacity_ >= 1.0f)
        return;
    // After a drag the first tick jumps to 0.58 and the seventh reaches 1; from then on the test
    // above ends the repainting.
    grabOpacity_ = std::min(std::max(grabOpacity_, firstOpacity) + gainPerTick, 1.0f);
    invalidate();
}

// The grab graphic follows the pointer until it has faded.
AM_Rect AM_View_MetaXY::getPaintBounds() const {
    AM_Graphic* grab =
        displayMode_ == DisplayMode::grabFeedback ? getGraphic(grabGraphic) : nullptr;
    if (!grab)
        return getBounds();
    // A press lands at most half the graphic's width from the centre, the graphic fades over the
    // next 50 units, and it reaches half its width beyond the pointer. For a width of 40 that is
    // 20 + 50 + 20 = 90, or 40 + 50.
    return getBounds().united(
        squareAround(getBounds().centre(), grab->getWidth() + grabFadeDistance));
}

void AM_View_MetaXY::draw(AM_Context& context) {
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    if (isActive_)
        drawGraphicSlot(context, getGraphic(activeGraphic), getBounds());
    if (displayMode_ == DisplayMode::panWidth)
        drawPanWidth(context);
    else if (displayMode_ == DisplayMode::grabFeedback)
        drawGrabFeedback(context);
}

// X is a pan position and Y a width: two lines show how far the sound reaches to each side.
void AM_View_MetaXY::drawPanWidth(AM_Context& context) {
    // Brings a port to a common scale. In a range of -100 to 100, a pan of 50 gives 50 / 200 * 2 =
    // 0.5 and a width of 100 gives 100 / 200 * 0.5 = 0.25. A range without negative values gives
    // its share, and an unbound axis 0.
    const auto amountOf = [](const AM_PortPosition* port, float bipolarScale) {
        if (!port)
            return 0.0f;
        const AM_ValueRange range = port->range();
        return range.minimum < 0.0f ? safeDivide(port->value(), range.span()) * bipolarScale
                                    : port->share();
    };
    const float pan = amountOf(x_.findLastBound(), 2.0f);
    // The reach ends at the nearer side: a pan of 0.5 leaves at most 0.5. A negative width passes
    // through and swaps the two lines, hence the min and abs further down.
    const float reach = std::min(1.0f - std::abs(pan), amountOf(y_.findLastBound(), 0.5f));
    const AM_Rect area = getBounds().inset(padding_.x, padding_.y);
    // Keeps the middle of a line half its width inside the area, so that the whole stroke fits.
    const AM_ValueRange places{area.x + lineWidth_ / 2, area.right() - lineWidth_ / 2};
    // In an area from 0 to 200, a pan of 0.5 and a reach of 0.25 put this line at 100 + 0.25 * 100
    // = 125 and the right one at 175.
    const float left = places.clamp(area.centre().x + (pan - reach) * area.width / 2);
    const float right = places.clamp(area.centre().x + (pan + reach) * area.width / 2);

    const AM_Colour* colour = getColour(displayColour);
    const AM_ClipScope inside(context, getBounds());
    context.setColourObject(colour);
    context.drawLine({left, area.y}, {left, area.bottom()}, lineWidth_);
    // Lines this close look like one and leave nothing to fill. A reach of 0 also ends here,
    // before usePanFill would divide by it.
    if (std::abs(right - left) <= lineWidth_)
        return;
    context.drawLine({right, area.y}, {right, area.bottom()}, lineWidth_);
    if (!colour)
        return;
    usePanFill(context, *colour, std::abs(reach));
    context.fillRect({std::min(left, right), area.y, std::abs(right - left), area.height});
}

// Of a gradient, as great a share as the lines span of the width.
void AM_View_MetaXY::usePanFill(AM_Context& context, const AM_Colour& colour, float share) {
    constexpr float plainOpacity = 0.4f;
    if (!colour.isGradient()) {
        context.setColour(colour.getRed(), colour.getGreen(), colour.getBlue(), plainOpacity);
        return;
    }
    colour.getStops(stops_);
    // With a share of 0.5, a stop at 0.25 moves to 0.5 and one at 0.5 to 1, so the fill shows the
    // first half of the gradient. The scaling changes the stops in stops_, not the colour.
    for (AM_GradientStop& stop : stops_)
        stop.location = safeDivide(stop.location, share);
    context.setGradient(stops_);
}

void AM_View_MetaXY::drawGrabFeedback(AM_Context& context) const {
    const AM_Rect& bounds = getBounds();
    // During a drag the opacity falls with the distance from the press point: 0.5 after 25 units,
    // nothing from 50 on. Between drags the graphic rests in the centre with the opacity that
    // timer has reached.
    if (AM_Graphic* grab = getGraphic(grabGraphic))
        paintFaded(context, grab,
                   squareAround(isActive_ ? lastPoint_ : bounds.centre(), grab->getWidth() / 2),
                   isActive_ ? 1.0f - (lastPoint_ - pressPoint_).length() / grabFadeDistance
                             : grabOpacity_);

    const vec2 deflection{x_.getDeflection(), y_.getDeflection()};
    const vec2 half = bounds.size() / 2;
    // The dot product lights the quarters towards which the axes lean. With 0.5 to the right and
    // 0.25 up, the upper right gets 0.75 and the lower right 0.25; the left ones come out negative
    // and aren't painted.
    for (int slot = firstIndicatorGraphic; const vec2 corner : indicatorCorners) {
        // The corners count y upwards and the bounds downwards, so a negative corner.y selects the
        // lower half.
        const AM_Rect quarter{bounds.x + (corner.x > 0.0f ? half.x : 0.0f),
                              bounds.y + (corner.y < 0.0f ? half.y : 0.0f), half.x, half.y};
        paintFaded(context, getGraphic(slot++), quarter, deflection.dot(corner));
    }
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_View_MetaXY::getPropertyDescriptions() {
    return {
        {"displayMode", displayMode_, 0, 3, 0},
        {"displayLineWidth", lineWidth_, 0.1f, 5, 1.5f, 0.01f},
        {"displayPaddingSides", padding_.x, 0, 50, 0, 0.1f},
        {"displayPaddingHigh", padding_.y, 0, 50, 0, 0.1f},
        {"sensitivityX", x_.sensitivity, 0.1f, 10, 1, 0.1f},
        {"sensitivityY", y_.sensitivity, 0.1f, 10, 1, 0.1f},
    };
}

void AM_View_MetaXY::setProperty(std::string_view name, int id, std::string_view value) {
    if (name == "controlSensitivityX")
        x_.sensitivity = AM_STD::readFiniteNumber(value);
    else if (name == "controlSensitivityY")
        y_.sensitivity = AM_STD::readFiniteNumber(value);
    AM_ViewControl::setProperty(name, id, value);
    invalidate();
}

void AM_View_MetaXY::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    const int modes = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Display Mode");
    for (int number = 0; const std::string_view name : metaDisplayModeNames) {
        const auto mode = static_cast<DisplayMode>(number++);
        // The mode is captured by value, as the loop variable is gone by the time the item is
        // chosen.
        const auto choose = [this, mode] {
            invalidate();  // with the paint bounds of both modes
            displayMode_ = mode;
            invalidate();
        };
        addMenuAction(*this, name, choose, AM_Menu::checkMark(mode == displayMode_), modes);
    }
    addMenuAction(*this, "Selection 2 X", [this] { assignSelection(x_); });
    addMenuAction(*this, "Selection 2 Y", [this] { assignSelection(y_); });
    viewMan().menus().addMenuSeparator();
    // The converter is chosen for the first port of the axis because showParameterValue looks for
    // it there.
    addConverterMenu(*this, x_.firstPort, "Value To String X");
    viewMan().menus().addMenuSeparator();
    addConverterMenu(*this, y_.firstPort, "Value To String Y");
}

// The axis gets the first parameter of each selected control, as far as it has ports.
void AM_View_MetaXY::assignSelection(Axis& axis) {
    AM_STD::trace("assign %s from selection\n", &axis == &x_ ? "X" : "Y");
    // The four ports are cleared first, so a small selection leaves the rest unbound instead of
    // keeping old parameters.
    const int end = axis.firstPort + portsPerAxis;
    for (int port = axis.firstPort; port < end; ++port)
        connectParameterPort(port, nullptr);
    int free = axis.firstPort;
    forEachViewControl(viewMan().tree().getRootControl(), [&](AM_ViewControl& control) {
        // The walk through the tree goes on after the last port is filled, and this test lets the
        // remaining controls pass. The pad leaves itself out even when it is selected.
        if (free == end || &control == this || !control.isSelected() || control.getNumPorts() == 0)
            return;
        connectParameterPort(free, control.getParamInfo());
        // Moves on only if the port has taken a parameter; otherwise the next selected control
        // gets the same port.
        free += getParamInfo(free) ? 1 : 0;
    });
}

// The learn commands come first; the base class gets the choice if they don't handle it.
bool AM_View_MetaXY::executeMenuCommand(const AM_MenuChoice& choice) {
    return executeLearnCommand(*this, choice) || AM_ViewControl::executeMenuCommand(choice);
}
