// A slider's ports, its geometry, its picture and its settings.
#include "AM_View/Controls/knobs/AM_View_Slider.h"

#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/Controls/knobs/AM_ValuePainting.h"
#include "AM_View/core/AM_ViewNames.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "AudioModulesFrame/preferences/PreferenceDescriptor.h"

namespace {

constexpr AM_PortDescriptor sliderPorts[] = {
    {"Slider Value", editedPortKinds},
    {"Feedback", polledPortKinds},
    {"Snapping", PortKind::complex | PortKind::bytes | PortKind::structure}};
constexpr std::string_view sliderColours[] = {"Background", "Border", "Value"};
constexpr std::string_view orderNames[] = {"normal", "upsideDown"};

// preferenceChanged casts a position in this list to IterativeMode, so both have to keep the same
// order.
constexpr ValueName iterativeModeNames[] = {"Off", "Only Buttons", "All"};
constexpr PreferenceDescriptor iterativeModePreference{"Slider", "Iterative Mode", "Off",
                                                       iterativeModeNames};
constexpr uint32_t editedTrackColour = 0xFF880044;

// Of 1, 2, 2.5, 5, 10, 20, 25 and so on.
float firstNiceNumberFrom(float limit) {
    // The result is never below 1: 0.3 gives 1, 2.2 gives 2.5 and 7 gives 10.
    for (float power = 1.0f; std::isfinite(power); power *= 10.0f) {
        for (const float digits : {1.0f, 2.0f, 2.5f, 5.0f}) {
            if (digits * power >= limit)
                return digits * power;
        }
    }
    // Reached when nothing compares as large enough before the power overflows, as with NaN, which
    // is handed back.
    return limit;
}

}  // namespace

const AM_ControlType AM_View_Slider::type =
    AM_ControlType::of<AM_View_Slider>("Slider", {100, 16}, LabelPlacement::below);

AM_View_Slider::AM_View_Slider(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_ModClient(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = sliderPorts, .colours = sliderColours, .graphics = faderGraphicNames});
    // Takes just the slider's own settings; getPropertyDescriptions would add those of the base
    // class and the client panes.
    sliderProperties().reset();
}

// ---- Ports ----

void AM_View_Slider::setRange(float minimum, float maximum, float defaultValue) {
    value_.setUnboundRange({minimum, maximum, defaultValue});
    invalidate();
}

void AM_View_Slider::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_View_ModClient::connectParameterPort(port, parameter);
    valueNames_.follow(*this, valuePort);
    // The timer serves the feedback alone, so it runs only while that port is connected.
    setTimerEnabled(getParamInfo(feedbackPort) != nullptr);
}

void AM_View_Slider::setParameterValue(int port, const AM_PortValue& value) {
    value_.follow(port, value);
    AM_View_ModClient::setParameterValue(port, value);
}

void AM_View_Slider::sendParameterValue(int port, const AM_PortValue& value) {
    if (port != valuePort) {
        AM_View_ModClient::sendParameterValue(port, value);
        return;
    }
    const AM_ValueRange range = value_.range();
    // Clamping comes first, since the share also picks the layer and must stay within 0 and 1.
    // With a highest layer of 4 and a range of 0 to 100, 60 gives 2.4 and so layer 2, while 70
    // gives layer 3.
    const float clamped = range.clamp(value.number());
    layers_.applyLayerLimits();  // the panes may have got further layers
    layers_.currentLayer =
        roundToInt(static_cast<float>(layers_.highestLayer) * range.shareOf(clamped));
    layers_.applyLayer();
    AM_View_ModClient::sendParameterValue(port, clamped);
}

void AM_View_Slider::showParameterValue(int port, const AM_PortValue& value) {
    const auto name = valueNames_.nameOf(roundToInt(value.number()));
    // A converter on the port takes precedence over the value names, and values without a name are
    // left to the base class.
    if (port == valuePort && name && !getPort(valuePort)->converter)
        showInInfoLine(*this, *value_.parameter(), *name);
    else
        AM_View_ModClient::showParameterValue(port, value);
}

void AM_View_Slider::timer() {
    if (!isVisible())
        return;
    if (std::exchange(feedback_, getParameterValuePointer(feedbackPort).number()) != feedback_)
        invalidate();
}

// ---- Geometry ----

AM_Rect AM_View_Slider::getTrack() const {
    // The handle and the pointer use this inset area, while the background, border and value bar
    // keep to the full bounds.
    const AM_Rect& bounds = getBounds();
    return AM_Rect::fromEdges(bounds.x + insets_.left, bounds.y + insets_.top,
                              bounds.right() - insets_.right, bounds.bottom() - insets_.bottom);
}

// The place along the track, not the share of the range: 30 of 0 to 100 gives 0.3, or 0.7 when
// upside down. Clamping precedes the flip, so the result stays within 0 and 1.
float AM_View_Slider::getNormalizedValue() const {
    const float share = unitRange.clamp(value_.range().shareOf(getShownValue()));
    return isUpsideDown_ ? 1.0f - share : share;
}

AM_Rect AM_View_Slider::layoutHandle() const {
    AM_Graphic* handle = getGraphic(handleGraphic);
    return handle ? placeHandle(getTrack(), isVertical_, *handle, getNormalizedValue())
                  : getTrack();
}

// Without a graphic this is 0, although layoutHandle then returns the whole track; valueFromPoint
// can thus use the full length.
float AM_View_Slider::getHandleLength() const {
    return getGraphic(handleGraphic) ? alongAxis(layoutHandle().size()) : 0.0f;
}

// The graphic is checked first, as otherwise the track that stands in for the handle would count
// as a hit anywhere.
bool AM_View_Slider::hitsHandle(vec2 point) const {
    return getGraphic(handleGraphic) && layoutHandle().contains(point);
}

float AM_View_Slider::valueFromPoint(vec2 point) const {
    const AM_ValueRange range = value_.range();
    const float length = alongAxis(getTrack().size());
    const float distance = alongAxis(point - getTrack().position());
    if (hasValueNames()) {  // each has a cell of the same size
        const float share = orient(unitRange.clamp(safeDivide(distance, length)));
        // Named values 0 to 3 on 100 pixels get cells of 25: pixel 60 gives 4 * 0.6 = 2.4 and so
        // 2. The far end gives 4, which the clamp brings back to 3.
        return range.clamp(std::floor(range.minimum + (range.span() + 1.0f) * share));
    }
    // A handle as long as the track would leave no way to divide by, so it counts as one pixel
    // shorter.
    const float handle = getHandleLength() == length ? length - 1.0f : getHandleLength();
    // The value belongs to the handle's centre, so half a handle at either end is dead: with a
    // track of 100 and a handle of 20, pixel 10 gives share 0, 50 gives 0.5 and 90 gives 1.
    return range.at(orient(unitRange.clamp(safeDivide(distance - handle / 2, length - handle))));
}

float AM_View_Slider::getValuePerPixel() const {
    constexpr float longestWay = 1.5f;  // of the pointer, in ways of the handle
    const float span = value_.range().span();
    // At least one pixel, so that a handle filling the track causes no division by zero.
    const float way = std::max(alongAxis(getTrack().size()) - getHandleLength(), 1.0f);
    // A span of 1000 over a way of 80 pixels gives 1000 / 120 = 8.33, rounded up to 10 for each
    // pixel.
    if (span >= way)
        return firstNiceNumberFrom(span / (longestWay * way));
    // For small spans the rounded number counts pixels for each unit instead: a span of 10 over 80
    // pixels gives 120 / 10 = 12, rounded up to 20, and so 0.05 for each pixel.
    return 1.0f / firstNiceNumberFrom(safeDivide(longestWay * way, span));
}

// ---- Painting ----

void AM_View_Slider::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    drawGraphicSlot(context, getGraphic(backgroundGraphic), bounds);
    drawGraphicSlot(context, getGraphic(handleGraphic), layoutHandle());
    fillWithColour(context, getColour(backgroundColour), bounds);
    frameWithColour(context, getColour(borderColour), bounds.inset(0.5f));
    // This graphic gets the plain share of the range; unlike the handle, it isn't flipped by
    // upside down.
    drawGraphicSlot(context, getGraphic(valueGraphic), bounds,
                    unitRange.clamp(value_.range().shareOf(getShownValue())));
    drawValueBar(context);
    if (isEditMode() && getTrack() != bounds) {
        context.setColourRGBA(editedTrackColour);
        context.frameRect(getTrack().inset(0.5f), 1.0f);
    }
    MC_drawMatrixSpot(context);
}

void AM_View_Slider::drawValueBar(AM_Context& context) const {
    const ParamInfo* feedback = getParamInfo(feedbackPort);
    // A connected feedback port replaces both the value and the range of the bar, while the handle
    // goes on showing the slider's own value.
    const AM_ValueRange range = feedback ? AM_ValueRange::of(*feedback) : value_.range();
    fillWithColour(context, getColour(valueColour),
                   makeValueBar(getBounds().inset(1.0f), isVertical_, range,
                                feedback ? feedback_ : getShownValue()));
}

// A line from the handle to where the modulation takes it.
void AM_View_Slider::MC_drawModulation(AM_Context& context, float depth,
                                       const AM_ModulationColours& colours) {
    constexpr float lineWidth = 3.0f;
    AM_Graphic* handle = getGraphic(handleGraphic);
    if (depth == 0.0f || !handle)
        return;
    // The depth is in percent of the track: from 0.5, a depth of 25 reaches 0.75, or 0.25 when
    // upside down. The clamp below ends the line at the edge of the track.
    const float reached = getNormalizedValue() + (isUpsideDown_ ? -depth : depth) / 100.0f;
    const vec2 line[] = {
        layoutHandle().centre(),
        placeHandle(getTrack(), isVertical_, *handle, unitRange.clamp(reached)).centre()};
    context.drawPolylineWithColour(line, lineWidth, false, colours.main);
    // Drawn second and at half the width, so that the main colour remains visible on both sides.
    context.drawPolylineWithColour(line, lineWidth / 2, false, colours.highlight);
}

// ---- Scripts ----

AM_Properties AM_View_Slider::sliderProperties() {
    return {
        {"leftInset", insets_.left, 0, 16, 0, 1},
        {"rightInset", insets_.right, 0, 16, 0, 1},
        {"topInset", insets_.top, 0, 16, 0, 1},
        {"bottomInset", insets_.bottom, 0, 16, 0, 1},
        {"feedbackIsValue", feedbackIsValue_, false},
        {"wantRTZ", returnsToDefault_, false},
        {"enableRelative", enablesRelative_, true},
        {"direction", isVertical_, directionNames, false, directionUse},
        {"order", isUpsideDown_, orderNames, false, switchInMenu("upsideDown")},
    };
}

AM_Properties AM_View_Slider::getPropertyDescriptions() {
    return AM_View_ModClient::getPropertyDescriptions() + sliderProperties() +
           AM_Properties::ofEach("clientpane", layers_.clients);
}

void AM_View_Slider::buildEditMenu() {
    AM_View_ModClient::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    addConverterMenu(*this);
    viewMan().menus().addMenuSeparator();
    addAttachPaneEntries(*this, layers_.clients.front());
}

bool AM_View_Slider::executeMenuCommand(const AM_MenuChoice& choice) {
    // The learn commands are tried first, and the base class gets the choice only if they decline
    // it. Attaching a pane counts only from the edit menu.
    if (choice.context != editMenuContext || choice.entry.command() != ControlCommand::attachPane)
        return executeLearnCommand(*this, choice) || AM_View_ModClient::executeMenuCommand(choice);
    layers_.toggleClient(choice.entry.pointer<AM_ViewControl>());
    invalidate();
    return true;
}

// ---- The preference ----

void AM_View_Slider::collectPreferences(std::vector<const PreferenceDescriptor*>& list) {
    list.push_back(&iterativeModePreference);
}

bool AM_View_Slider::wantsPreference(std::string_view key) const {
    return key == iterativeModePreference.key;
}

void AM_View_Slider::preferenceChanged(std::string_view key, std::string_view value) {
    // A name that isn't in the list gives a negative position, which is raised to 0 and so means
    // "Off".
    if (wantsPreference(key))
        iterativeMode_ = static_cast<IterativeMode>(
            std::max(AM_ViewNames::positionOf(iterativeModeNames, value), 0));
}
