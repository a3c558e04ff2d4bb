// A knob's ports, its picture and its settings.
#include "AM_View/Controls/knobs/AM_View_Knob.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/Controls/knobs/AM_ValuePainting.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"

namespace {

constexpr AM_PortDescriptor knobPorts[] = {{"Knob Value", PortKind::continuous | PortKind::meta},
                                           {"Menu", PortKind::integer}};

vec2 pointOnArc(vec2 centre, float radius, float position) {
    return pointOnCircle(centre, radius, (position - 0.5f) * AM_View_Knob::arcDegrees);
}

// The position counts the steps that lie wholly below the value.
float positionOnGrid(const AM_ValueRange& range, float value, float step) {
    const float numSteps = std::trunc(range.span() / step);
    if (numSteps < 2.0f)
        return range.shareOf(value);
    return (std::ceil((value - range.minimum) / step) - 1.0f) / (numSteps - 1.0f);
}

// From the lowest point of the grid within the range to the highest.
float spanOfGrid(const AM_ValueRange& range, float step) {
    const auto nearestPoint = [&](float end) {
        return std::trunc((range.span() + end) / step + 0.5f) * step - std::trunc(range.span());
    };
    const float high = nearestPoint(range.maximum);
    const float low = nearestPoint(range.minimum);
    return (high > range.maximum ? high - step : high) - (low < range.minimum ? low + step : low);
}

}  // namespace

const AM_ControlType AM_View_Knob::type =
    AM_ControlType::of<AM_View_Knob>("Knob", {48, 48}, LabelPlacement::below);

AM_View_Knob::AM_View_Knob(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_View_ModClient(viewMan, bounds, type) {
    setupPortsAndResources({.ports = knobPorts, .graphics = knobGraphicNames});
    knobProperties().reset();
}

// ---- Ports ----

void AM_View_Knob::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_View_ModClient::connectParameterPort(port, parameter);
    followMenu();
}

void AM_View_Knob::setParameterValue(int port, const AM_PortValue& value) {
    value_.follow(port, value);
    AM_View_ModClient::setParameterValue(port, value);
    if (port == menuPort)
        followMenu();
}

AM_ViewControl& AM_View_Knob::addSubControl(std::unique_ptr<AM_ViewControl> child,
                                            uint32_t layerMask, bool offsetByParent) {
    AM_ViewControl& added =
        AM_View_ModClient::addSubControl(std::move(child), layerMask, offsetByParent);
    followMenu();
    return added;
}

void AM_View_Knob::followMenu() {
    menuNames_.follow(*this, menuPort);
    if (!menuNames_.isEmpty())
        showNameInLabel(*this, getMenuChoice());
}

std::optional<std::string_view> AM_View_Knob::getMenuChoice() const {
    return menuNames_.choiceOf(roundToInt(getValue(menuPort)));
}

// ---- Painting ----

float AM_View_Knob::getRestingPosition() const {
    const AM_ValueRange range = value_.range();
    const float step = getGridStep();
    const float span = step > 0.0f && range.minimum > 0.0f ? spanOfGrid(range, step) : range.span();
    return safeDivide(value_.positionOf(range.defaultValue) - range.minimum, span);
}

float AM_View_Knob::getPosition() const {
    const AM_ValueRange range = value_.range();
    const float value = value_.value();
    if (!hasMenuName())
        return unitRange.clamp(getRestingPosition());
    if (value == range.minimum || value == range.maximum)
        return value == range.minimum ? 0.0f : 1.0f;

    float position = value_.share();
    if (getModulo() > 0.0f) {
        position = range.shareOf(value * range.span() / getModulo());
        if (value_.parameter())
            position -= std::ceil(position) - 1.0f;  // by whole turns to above 0, and at most 1
    } else if (getGridStep() > 0.0f && range.minimum <= 0.0f) {
        position = positionOnGrid(range, value, getGridStep());
    }
    return unitRange.clamp(position);
}

void AM_View_Knob::draw(AM_Context& context) {
    const float position = getPosition();
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds(),
                    backgroundNeedsValue_ ? position : 1.0f);
    drawBlendedGraphic(context, getGraphic(foregroundGraphic), getBounds(), position,
                       foregroundBlend_);
    drawPointer(context, position);
    MC_drawMatrixSpot(context);
}

void AM_View_Knob::drawPointer(AM_Context& context, float position) {
    AM_Rect rect = getBounds();
    if (pointerOrbits_)
        rect = squareAround(pointOnArc(rect.centre(), percentOfWidth(pointer_.orbit) / 2, position),
                            percentOfWidth(pointer_.size) / 2);
    drawBlendedGraphic(context, getGraphic(pointerGraphic), rect, pointerOrbits_ ? 1.0f : position,
                       pointerBlend_);
}

void AM_View_Knob::MC_drawModulation(AM_Context& context, float depth,
                                     const AM_ModulationColours& colours) {
    constexpr float pointsPerUnit = 3.0f;
    constexpr int mostPoints = 200;
    const AM_ValueRange range = value_.range();
    const float reach = range.maximum == -range.minimum ? 0.5f : 1.0f;  // of a depth of 100 %
    const float start = value_.share();
    const float span = unitRange.clamp(start + depth / 100.0f * reach) - start;
    const float radius = percentOfWidth(ringDiameter_) / 2;
    const int numPoints =
        std::min(AM_PixelRect::truncate(std::abs(span) * radius * pointsPerUnit), mostPoints);
    if (numPoints < 2 || range.span() == 0.0f)
        return;

    AM_Path& ring = context.getPointBuffer();
    for (int point = 0; point < numPoints; ++point) {
        const float share = static_cast<float>(point) / static_cast<float>(numPoints - 1);
        ring.push_back(pointOnArc(getBounds().centre(), radius, start + span * share));
    }
    context.drawPolylineWithColour(ring, percentOfWidth(ringWidth_), false, colours.main);
    context.drawPolylineWithColour(ring, percentOfWidth(ringWidth_) / 2, false, colours.highlight);
}

AM_Rect AM_View_Knob::getPaintBounds() const {
    float diameter = isMatrixSpotActive() ? ringDiameter_ + ringWidth_ : 0.0f;
    if (pointerOrbits_ && getGraphic(pointerGraphic))
        diameter = std::max(diameter, std::abs(pointer_.orbit) + std::abs(pointer_.size));
    return AM_View_ModClient::getPaintBounds().united(
        squareAround(getBounds().centre(), percentOfWidth(diameter) / 2));
}

// ---- Scripts ----

AM_Properties AM_View_Knob::knobProperties() {
    return {
        {"foreGroundBlend", foregroundBlend_, blendModeNames, AM_BlendMode::selected},
        {"pointerBlend", pointerBlend_, blendModeNames, AM_BlendMode::selected},
        {"pointerNeedsRotation", pointerOrbits_, true},
        {"backgroundNeedsValue", backgroundNeedsValue_, false},
        {"customScale", customScale_, 0, 10, 0, 0.01f},
        {"customSnap", customSnap_, 0, 10, 0, 0.01f},
        {"radialExtent", radialExtent_, -0.5f, 3, 0, 0.01f},
        {"quantize step", quantiseStep_, 0, 20, 0, 0.1f},
        {"use modulo", usesModulo_, false},
        {"normedMouseTravel", mouseTravel_, 0, 100, 0},
        {"MatrixRingRadius", ringDiameter_, 1, 99, 95, 1},
        {"MatrixRingWidth", ringWidth_, 1, 99, 4, 0.2f},
        {"touchSelect", touchSelects_, noYesWords, true, switchInMenu("touchSelect")},
        {"pointerSize", pointer_.size, 0, 100, 10, 1, {.early = true}},
        {"pointerRadius", pointer_.orbit, 0, 100, 50, 1, {.early = true}},
        // The same again, as older editors spell it.
        {"mouseTravelInPercentageOfUISize", mouseTravel_, 0, 100, 0, 1, {.early = true}},
    };
}

AM_Properties AM_View_Knob::getPropertyDescriptions() {
    return AM_View_ModClient::getPropertyDescriptions() + knobProperties();
}

void AM_View_Knob::setQuantiseStep(float step, bool isModulo) {
    quantiseStep_ = step;
    usesModulo_ = isModulo;
    invalidate();
}

void AM_View_Knob::setProperty(std::string_view name, int id, std::string_view value) {
    AM_View_ModClient::setProperty(name, id, value);
    const float number = AM_STD::readFiniteNumber(value);
    if (name == "quantize") {
        setQuantiseStep(number, false);
        AM_STD::trace("%s quantise->quantise_mod %f", getName(), number);
    } else if (name == "modulo") {
        setQuantiseStep(number, number != 0.0f);
        AM_STD::trace("%s modulo->quantise_mod %f", getName(), number);
    }
}

// ---- The GUI editor ----

std::vector<AM_View_Knob::ValueCopy> AM_View_Knob::listValueCopies() {
    const auto copyTo = [this](float& setting) {
        return [this, &setting] {
            invalidate();  // the pointer may leave the bounds
            setting = value_.value();
            invalidate();
        };
    };
    return {
        {"Value To CustomScale", copyTo(customScale_)},
        {"Value To CustomSnap", copyTo(customSnap_)},
        {"Value To Quantise", [this] { setQuantiseStep(value_.value(), false); }},
        {"Value To Modulo", [this] { setQuantiseStep(value_.value(), true); }},
        {"Value To PointerRadius", copyTo(pointer_.orbit)},
        {"Value To PointerSize", copyTo(pointer_.size)},
    };
}

void AM_View_Knob::addContextMenuItems(AM_Menu::Menu& menu) {
    menu.addSeparator();
    addPropertySwitches(menu);
    for (const ValueCopy& entry : listValueCopies())
        menu.addAction(entry.label, whileAlive(*this, entry.perform));
    menu.addSeparator();
    addValueToStringMenu(menu);
}

void AM_View_Knob::buildEditMenu() {
    AM_View_ModClient::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    for (const ValueCopy& entry : listValueCopies())
        addMenuAction(*this, entry.label, entry.perform);
    viewMan().menus().addMenuSeparator();
    addConverterMenu(*this);
}
