// How a knob answers presses, drags, the wheel and right clicks.
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/Controls/knobs/AM_View_Knob.h"
#include "AM_View/Controls/modulation/AM_ModMatrixAccess.h"
#include "AM_View/Controls/modulation/AM_ModulationLink.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "Platform/AM_Input.h"

namespace {

constexpr float largestFineWheelStep = 9.0f;  // above it a fine drag goes in whole units
constexpr float smallestUnclampedGrid = 6.0f;
constexpr float shortestWholeSpan = 8.0f;  // from it on a rastered wheel goes in whole units
constexpr int snapHoldEvents = 3;
constexpr AM_ValueRange deadZoneDegrees{310.0f, 350.0f};  // around straight down

constexpr AM_RangeStep knobWheelSteps[] = {{4000, 40}, {1000, 10}, {190, 4}, {130, 2}};
constexpr AM_RangeStep ringClickGrids[] = {{25, 0.25f}, {50, 0.5f}};
constexpr AM_RangeStep customScaleGrids[] = {{11, 0.1f}, {25, 0.2f}, {50, 0.5f}};

float truncateToGrid(float value, std::span<const AM_RangeStep> grids, float span) {
    const float grid = stepOfSmallRange(span, grids);
    return std::trunc(value / grid) * grid;
}

// By whole steps, as far as the target allows.
float stepTowards(float value, float target, float step) {
    constexpr float tolerance = 1e-4f;  // 0.3 is three steps of 0.1
    const float steps = (target - value) / step;
    return value + std::trunc(steps + std::copysign(tolerance, steps)) * step;
}

float stepIntoRange(float value, const AM_ValueRange& range, float step) {
    if (value < range.minimum)
        value += std::ceil((range.minimum - value) / step) * step;
    if (value > range.maximum)
        value -= std::ceil((value - range.maximum) / step) * step;
    return value;
}

}  // namespace

// ---- Places ----

vec2 AM_View_Knob::fromCentre(vec2 point) const {
    const auto whole = [](vec2 place) { return vec2{std::trunc(place.x), std::trunc(place.y)}; };
    return whole(point - whole(getBounds().centre()));
}

// From the start of the arc, 0 to 360.
float AM_View_Knob::getArcAngle(vec2 point) const {
    const float angle = arcDegrees / 2 + degreesOfDirection(fromCentre(point));
    return angle < 0.0f ? angle + 360.0f : angle;
}

float AM_View_Knob::angleToValue(vec2 point) const {
    const float angle = getArcAngle(point);
    if (deadZoneDegrees.contains(angle))
        return value_.value();
    const float share = angle > deadZoneDegrees.maximum ? 0.0f : std::min(angle / arcDegrees, 1.0f);
    return truncateToGrid(value_.range().at(share), ringClickGrids, value_.range().span());
}

AM_ViewControl* AM_View_Knob::getControlInPoint(vec2 point) {
    AM_ViewControl* hit = AM_View_ModClient::getControlInPoint(point);
    if (isEditMode() || !isVisible() || radialExtent_ == 0.0f || isOnActiveSpot(point))
        return hit;
    const float reach = getBounds().width / 2 * (1.0f + radialExtent_);
    return fromCentre(point).lengthSquared() < std::trunc(reach * reach) ? this : nullptr;
}

// ---- Presses ----

bool AM_View_Knob::mouseDown(vec2 point, unsigned modifiers) {
    const bool isSecondary = (modifiers & AM_Modifier::secondary) != 0;
    if (!isSecondary && MC_beginMatrixDrag(point, modifiers))
        return true;
    if (isSecondary || !hasMenuName()) {
        if (getParamInfo(menuPort))
            showValueMenu(point, modifiers);
        else
            showContextMenu(point, modifiers);
        return false;
    }
    announceTouch();
    if (!press_.begin(value_, point, modifiers))
        return false;

    isRingDrag_ = false;
    if (customScale_ == fineDragStep)
        press_.isFine = true;
    const float radius = getBounds().width / 2;
    if (radialExtent_ != 0.0f && fromCentre(point).lengthSquared() > std::trunc(radius * radius))
        clickRing(point);
    value_.touch();
    return true;
}

// Shows what belongs to the knob: the layers of its choice and, for a depth of the matrix, the
// routings of that slot's source.
void AM_View_Knob::announceTouch() {
    if (touchSelects_ && getMenuChoice())
        viewMan().tree().setActiveLayerName(*getMenuChoice());

    const AM_View_Interface& engine = viewInterface();
    const ParamInfo* parameter = value_.parameter();
    const ModuleInfo* module = parameter ? engine.getModuleInfo(parameter->moduleID) : nullptr;
    if (!module || !std::string_view(module->shortName).starts_with("MM"))
        return;
    const ParamInfo* selector = engine.findParameterByName(module->shortName, "Source");
    if (const int source = selector ? readMatrixIndex(engine, *selector) : 0; source > 0)
        AM_ModulationLink::request(source).broadcast(*this);
}

void AM_View_Knob::clickRing(vec2 point) {
    isRingDrag_ = !deadZoneDegrees.contains(getArcAngle(point));
    if (isRingDrag_) {
        value_.send(angleToValue(point));
        press_.startValue = value_.value();
    } else {
        press_.isFine = true;
    }
}

void AM_View_Knob::mouseDoubleClick(vec2 point, unsigned) {
    if (MC_resetMatrixParameter(point))
        return;
    pushParameterUndo(valuePort);
    const AM_ValueRange range = value_.range();
    float target = range.defaultValue;
    if (const float modulo = getModulo(); modulo > 0.0f) {
        const float turns = std::floor((value_.value() - target) / modulo + 0.5f);
        target = stepIntoRange(target + turns * modulo, range, modulo);
    }
    value_.sendExactly(target);
}

bool AM_View_Knob::handleMouseMove(vec2, vec2) {
    return value_.show();
}

bool AM_View_Knob::handleKeyEvent(char32_t key, unsigned modifiers) {
    return hasMenuName() && AM_View_ModClient::handleKeyEvent(key, modifiers);
}

bool AM_View_Knob::isValueEditableByText() const {
    return hasMenuName() && AM_View_ModClient::isValueEditableByText();
}

// ---- Drags ----

void AM_View_Knob::mouseDrag(vec2 point) {
    if (MC_continueMatrixDrag(point))
        return;
    press_.pointer = point;
    if (isRingDrag_ && !press_.isFine)
        dragRing(point);
    else
        dragVertically(press_.distance(), customScale_);
}

void AM_View_Knob::dragRing(vec2 point) {
    float target = angleToValue(point);
    if (const float step = getGridStep(); step > 0.0f)
        target =
            value_.value() + (std::floor(target / step) - std::floor(value_.value() / step)) * step;
    value_.sendIfChanged(target);
}

float AM_View_Knob::getCoarseChange(float distance, float customScale) const {
    const float span = value_.range().span();
    if (customScale != 0.0f)
        return truncateToGrid(customScale * distance, customScaleGrids, span);
    if (mouseTravel_ == 0)
        return distance / dragUnitsPerStep * stepOfRange(span, knobWheelSteps);
    const float editorHeight = viewMan().tree().getRootControl()->getBounds().height;
    return safeDivide(distance, static_cast<float>(mouseTravel_) / 100.0f * editorHeight) * span;
}

bool AM_View_Knob::isOnSnap() const {
    const float multiple = safeDivide(value_.value(), customSnap_);
    return customSnap_ != 0.0f && multiple == std::trunc(multiple);
}

// The distance is that from the press, upwards.
void AM_View_Knob::dragVertically(float distance, float customScale) {
    if (!press_.isFine && isOnSnap() && snapHold_ > 0) {
        --snapHold_;
        return;
    }
    const AM_ValueRange range = value_.range();
    const float fineScale =
        stepOfRange(range.span(), knobWheelSteps) > largestFineWheelStep ? 1 : fineDragStep;
    float target = press_.startValue +
                   (press_.isFine ? distance * fineScale : getCoarseChange(distance, customScale));

    // A fine grid gives way at the ends of the range, so that these can be reached.
    const float step = press_.isFine ? 0.0f : getGridStep();
    if (step >= smallestUnclampedGrid || (step > 0.0f && range.contains(target)))
        target = stepIntoRange(stepTowards(value_.value(), target, step), range, step);
    value_.sendIfChanged(std::round(target * 100.0f) / 100.0f);
    if (isOnSnap())
        snapHold_ = snapHoldEvents;
}

// Whole numbers, unless the range is too short for them.
float AM_View_Knob::getRasterStep() const {
    const float span = value_.range().span();
    const float step = stepOfRange(span, knobWheelSteps);
    return span < shortestWholeSpan ? step : std::max(step, 1.0f);
}

// Before its curve a small step might be rounded away.
float AM_View_Knob::getExactValue() const {
    return value_.parameter() ? getValue(valuePort) : value_.value();
}

void AM_View_Knob::turnTo(float exactValue) {
    if (value_.range().clamp(exactValue) != getExactValue())
        value_.sendExactly(exactValue);
}

void AM_View_Knob::mouseWheel(int step, unsigned modifiers) {
    if (MC_wheelMatrixParameter(step, modifiers) || isDraggingMatrixSpot() || !hasMenuName())
        return;
    const float direction = step > 0 ? 1.0f : -1.0f;
    if (isMouseGestureActive()) {
        press_.turnWheel(step);
        mouseDrag(press_.pointer);
    } else if (modifiers & AM_Modifier::shift) {
        turnTo(std::round(getExactValue() / fineDragStep + direction) / 100.0f);
    } else if (getGridStep() == 0.0f && viewMan().options().isWheelRastered()) {
        announceTouch();
        turnTo(nextMultiple(getExactValue(), getRasterStep(), step));
    } else if (getGridStep() == 0.0f) {
        announceTouch();
        press_ = {.startValue = value_.value()};
        dragVertically(static_cast<float>(step) * dragUnitsPerStep, 0.0f);
    } else if (const float target = value_.value() + direction * getGridStep();
               value_.range().contains(target)) {
        value_.send(target);
    }
}

// ---- Menus ----

void AM_View_Knob::showValueMenu(vec2 point, unsigned modifiers) {
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    addChoiceItems(menu, *this, menuPort, menuNames_);
    buildMidiLearnActions(menu);
    addAssignToMenu(menu);
    showContextMenuAt(point, modifiers, std::move(menu));
}

void AM_View_Knob::showContextMenu(vec2 point, unsigned modifiers) {
    if (!value_.parameter())
        return;
    AM_Menu::Menu menu(&viewMan().prompts().getLocale());
    buildMidiLearnActions(menu);
    addAssignToMenu(menu);
    MC_buildRemoveModulationMenu(menu);
    showContextMenuAt(point, modifiers, std::move(menu));
}
