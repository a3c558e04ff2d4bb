/*
 * Turns a drag either into the knob's own value or, while take_ is set, into values for a row of
 * engine parameters, one for each step. A press with Alt opens the take, the timer finds the step,
 * and mouseDrag sets the value. Both end in writeRecValue, so a resting pointer still fills each
 * new step and a moving one rewrites the current step. Releasing or cancelling closes the take.
 */
#include "AM_View/Controls/knobs/AM_View_Rec_Knob.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/core/AM_MenuActions.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortDescriptor recKnobPorts[] = {{"Value", editedPortKinds},
                                              {"Menu", PortKind::integer},
                                              {"RecParam", editedPortKinds},
                                              {"RecStep", polledPortKinds}};
constexpr std::string_view recKnobGraphics[] = {"Rec_KnobBackground", "Rec_KnobForeGround"};

constexpr AM_RangeStep recKnobSteps[] = {{190, 4}, {130, 2}};
constexpr int largestOfferedDistance = 16;

}  // namespace

const AM_ControlType AM_View_Rec_Knob::type =
    AM_ControlType::of<AM_View_Rec_Knob>("Rec_Knob", {48, 48}, LabelPlacement::below);

AM_View_Rec_Knob::AM_View_Rec_Knob(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = recKnobPorts, .graphics = recKnobGraphics, .flags = ControlFlag::timer});
    // stepDistance_ has no initialiser in the class and depends on this reset. The class is named
    // because virtual dispatch doesn't reach derived classes from a constructor.
    AM_View_Rec_Knob::getPropertyDescriptions().reset();
}

// ---- Ports ----

void AM_View_Rec_Knob::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_ViewControl::connectParameterPort(port, parameter);
    followMenu();
}

void AM_View_Rec_Knob::setParameterValue(int port, const AM_PortValue& value) {
    // Relies on the order of the enum: the ports after menuPort are read directly during a take,
    // and a new port placed there would be ignored here too.
    if (port > menuPort)
        return;
    value_.follow(port, value);
    AM_ViewControl::setParameterValue(port, value);
    followMenu();
}

AM_ViewControl& AM_View_Rec_Knob::addSubControl(std::unique_ptr<AM_ViewControl> child,
                                                uint32_t layerMask, bool offsetByParent) {
    AM_ViewControl& added =
        AM_ViewControl::addSubControl(std::move(child), layerMask, offsetByParent);
    // The names may have been shown before this child existed, so the label is brought up to date
    // again.
    followMenu();
    return added;
}

void AM_View_Rec_Knob::followMenu() {
    menuNames_.follow(*this, menuPort);
    if (!menuNames_.isEmpty())
        showNameInLabel(*this, menuNames_.choiceOf(roundToInt(getValue(menuPort))));
}

// ---- The mouse ----

bool AM_View_Rec_Knob::mouseDown(vec2 point, unsigned modifiers) {
    if ((modifiers & AM_Modifier::secondary) && !getParamInfo(menuPort))
        return false;
    if (modifiers & AM_Modifier::alt) {
        // A fresh take has no step yet, so dragging writes nothing until the first timer tick.
        take_ = Take();
        press_ = {.start = point};
        invalidate();
        return true;
    }
    if (!press_.begin(value_, point, modifiers))
        return false;
    value_.touch();
    return true;
}

float AM_View_Rec_Knob::getDragStep() const {
    const float step = stepOfRange(value_.range().span(), recKnobSteps);
    // A parameter without fractions moves by at least 1, so a step of 0.5 becomes 1.
    return getPort(valuePort)->hasFlag(ParamFlag::fractional) ? step : std::max(step, 1.0f);
}

void AM_View_Rec_Knob::mouseDrag(vec2 point) {
    press_.pointer = point;
    const float target = press_.turnedValue(getDragStep());
    if (!take_) {
        value_.sendIfChanged(target);
    } else if (const ParamInfo* recorded = getParamInfo(recordedPort)) {
        // The limits are those of the recorded parameter, not of the knob's own value.
        take_->value = AM_ValueRange::of(*recorded).clamp(target);
        writeRecValue();
    }
}

void AM_View_Rec_Knob::mouseUp(vec2 point) {
    // The last movement has to be handled while the take is still open; after cancelTracking it
    // would be sent to the knob's own value.
    mouseDrag(point);
    cancelTracking();
}

void AM_View_Rec_Knob::cancelTracking() {
    take_.reset();
    invalidate();
}

void AM_View_Rec_Knob::mouseDoubleClick(vec2, unsigned) {
    pushParameterUndo(valuePort);
    value_.sendDefault();
}

// ---- Recording ----

void AM_View_Rec_Knob::timer() {
    if (!take_ || !isVisible())
        return;
    const ParamInfo* steps = getParamInfo(stepPort);
    // One step ahead of the reported one is written, wrapping at the end: with steps 0 to 15, a
    // report of 4 gives 5, and 15 gives 0.
    const float next = getParameterValuePointer(stepPort).number() + 1.0f;
    take_->step =
        steps ? AM_PixelRect::truncate(next > steps->maxValue ? steps->minValue : next) : 0;
    // Without a step port the step stays 0, and only dragging writes.
    if (steps)
        writeRecValue();
}

// Needs an open take; both callers check for it.
void AM_View_Rec_Knob::writeRecValue() {
    const ParamInfo* first = getParamInfo(recordedPort);
    // The test is for a missing step, so step 0 passes. A pair of step and value equal to the last
    // one is not written again.
    if (!first || !take_->step || take_->written == std::pair(*take_->step, take_->value))
        return;
    take_->written = {*take_->step, take_->value};
    invalidate();

    AM_View_Interface& engine = viewInterface();
    // Parameter 200 with distance 4 puts step 5 at 220. The wide type keeps the product from
    // overflowing before the check against the table.
    const int64_t index = first->ParamID + int64_t{*take_->step} * stepDistance_;
    if (index < 0 || index >= engine.getNumParameters())
        return;
    const ParamInfo* parameter = engine.getParamInfo(static_cast<int>(index));
    // Only the first write to a parameter within a take goes through undo, so that a long drag
    // doesn't add an undo entry for each movement.
    if (take_->notedForUndo.insert(parameter).second)
        writeParameterWithUndo(viewMan(), *parameter, take_->value);
    else
        engine.view_setParameter(static_cast<int>(index), take_->value);
}

void AM_View_Rec_Knob::draw(AM_Context& context) {
    const ParamInfo* recorded = take_ ? getParamInfo(recordedPort) : nullptr;
    const float position =
        recorded ? AM_ValueRange::of(*recorded).shareOf(take_->value) : value_.share();
    drawGraphicSlot(context, getGraphic(backgroundGraphic), getBounds());
    drawGraphicSlot(context, getGraphic(foregroundGraphic), getBounds(), unitRange.clamp(position));
}

// ---- Scripts and menus ----

AM_Properties AM_View_Rec_Knob::getPropertyDescriptions() {
    return {{"recParamOffset", stepDistance_, 0, largestOfferedDistance, 0, 1, fixedUse}};
}

void AM_View_Rec_Knob::buildEditMenu() {
    AM_ViewControl::buildEditMenu();
    viewMan().menus().addMenuSeparator();
    const int menu = viewMan().menus().addSubMenu(AM_Menu::rootMenu, "Rec Param Offset");
    // Each entry captures its own distance by value, since it is chosen long after the loop has
    // ended.
    for (int distance = 1; distance <= largestOfferedDistance; ++distance)
        addMenuAction(
            *this, AM_STD::toText("Param +%d", distance),
            [this, distance] { stepDistance_ = distance; },
            AM_Menu::checkMark(distance == stepDistance_), menu);
}

// In a context menu the index of an entry of its own is a choice of the port "Menu".
bool AM_View_Rec_Knob::executeMenuCommand(const AM_MenuChoice& choice) {
    if (choice.context == editMenuContext || choice.entry.command() != ControlCommand::own)
        return AM_ViewControl::executeMenuCommand(choice);
    // Entries count from the port's minimum: index 2 with a minimum of 1 sends 3.
    if (choice.entry.index() != startLearnIndex)
        sendParameterValue(menuPort,
                           getMinValue(menuPort) + static_cast<float>(choice.entry.index()));
    return true;
}
