#include "AM_View/Controls/knobs/AM_View_KnobInt.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/common/AM_Linkable.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/Controls/knobs/AM_ValuePainting.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPrompts.h"
#include "Platform/AM_Input.h"

namespace {

constexpr AM_PortDescriptor rotarySwitchPorts[] = {{"Knob Value", PortKind::integer},
                                                   {"Mod Target", editedPortKinds}};

}  // namespace

const AM_ControlType AM_View_KnobInt::type =
    AM_ControlType::of<AM_View_KnobInt>("Rotary Switch", {48, 48}, LabelPlacement::below);

AM_View_KnobInt::AM_View_KnobInt(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_ViewControl(viewMan, bounds, type) {
    setupPortsAndResources({.ports = rotarySwitchPorts, .graphics = knobGraphicNames});
    AM_View_KnobInt::getPropertyDescriptions().reset();
    setWantsWheelGestures(true);
    value_.follow(valuePort, 0.0f);
}

AM_Properties AM_View_KnobInt::getPropertyDescriptions() {
    return {
        {"foreGroundBlend", foregroundBlend_, blendModeNames, AM_BlendMode::selected},
        {"pointerBlend", pointerBlend_, blendModeNames, AM_BlendMode::selected},
        {"constSteps", hasConstantSteps_, 0, 1, 1},
        {"stepSize", stepDistance_, 1, 400, 40},
        {"angleValue1", firstPosition_, 0, 100, 0, 0.5f},
        {"angleValueN", lastPosition_, 0, 100, 100, 0.5f},
    };
}

void AM_View_KnobInt::receiveMessage(AM_Object* sender, AM_Message message) {
    if (const auto* request = message.as<AM_Message_CollectLinkable>())
        offerAsLinkable(*this, *request);
    else
        AM_ViewControl::receiveMessage(sender, message);
}

// ---- Ports ----

void AM_View_KnobInt::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_ViewControl::connectParameterPort(port, parameter);
    followNames();
}

void AM_View_KnobInt::setParameterValue(int port, const AM_PortValue& value) {
    value_.follow(port, value);
    AM_ViewControl::setParameterValue(port, value);
    followNames();
}

AM_ViewControl& AM_View_KnobInt::addSubControl(std::unique_ptr<AM_ViewControl> child,
                                               uint32_t layerMask, bool offsetByParent) {
    AM_ViewControl& added =
        AM_ViewControl::addSubControl(std::move(child), layerMask, offsetByParent);
    followNames();
    return added;
}

void AM_View_KnobInt::followNames() {
    names_.follow(*this, valuePort);
    if (!names_.isEmpty())
        showNameInLabel(*this, names_.nameOf(getStep()));
}

void AM_View_KnobInt::showParameterValue(int port, const AM_PortValue& value) {
    if (const auto name = names_.nameOf(roundToInt(value.number())); name && port == valuePort)
        showInInfoLine(*this, *value_.parameter(), *name);
    else
        AM_ViewControl::showParameterValue(port, value);
}

const ParamInfo* AM_View_KnobInt::findPortParamForModule(const AM_ModuleRequest& request) {
    const ParamInfo* standIn = findStandInTarget(*this, targetPort, request);
    return standIn ? standIn : AM_ViewControl::findPortParamForModule(request);
}

// ---- The mouse ----

bool AM_View_KnobInt::mouseDown(vec2 point, unsigned modifiers) {
    if (modifiers & AM_Modifier::secondary) {
        AM_Menu::Menu menu(&viewMan().prompts().getLocale());
        if (value_.range().span() < listedSpanLimit)
            addStepItems(menu);
        buildMidiLearnActions(menu);
        showContextMenuAt(point, modifiers, std::move(menu));
        return false;
    }
    if (!press_.begin(value_, point, modifiers))
        return false;
    press_.startValue = static_cast<float>(getStep());
    value_.touch();
    return true;
}

void AM_View_KnobInt::addStepItems(AM_Menu::Menu& menu) {
    for (int step = names_.first(); step <= names_.last(); ++step) {
        if (names_.nameOf(step) == hiddenValueName)
            continue;
        const bool isCommand = isCommandParameter(*value_.parameter());
        const auto choose = [this, step, isCommand] {
            if (step == getStep() && !isCommand)
                return;
            const auto value = static_cast<float>(step);
            AM_STD::trace("AM_View_KnobInt::ParameterValueSet ( 0, &inValue ); %f", value);
            value_.sendExactly(value);
        };
        menu.addAction(*names_.nameOf(step), AM_Menu::verbatim, whileAlive(*this, choose))
            .setChecked(step == getStep() && !isCommand);
    }
    menu.addSeparator();
}

void AM_View_KnobInt::mouseDrag(vec2 point) {
    press_.pointer = point;
    const float stepsPerDistance = hasConstantSteps_ ? 1.0f : std::max(value_.range().span(), 1.0f);
    const float steps =
        safeDivide(press_.distance() * stepsPerDistance, static_cast<float>(stepDistance_));
    value_.sendIfChanged(static_cast<float>(roundToInt(press_.startValue + steps)));
}

void AM_View_KnobInt::mouseWheel(int step, unsigned) {
    const float direction = step > 0 ? 1.0f : -1.0f;
    if (isMouseGestureActive()) {
        press_.startValue = value_.range().clamp(press_.startValue + direction);
        mouseDrag(press_.pointer);
    } else {
        value_.sendIfChanged(static_cast<float>(getStep()) + direction);
    }
}

void AM_View_KnobInt::mouseDoubleClick(vec2, unsigned) {
    pushParameterUndo(valuePort);
    value_.sendDefault();
}

bool AM_View_KnobInt::handleMouseMove(vec2, vec2) {
    return value_.parameter() && value_.show();
}

// ---- Painting ----

float AM_View_KnobInt::getPosition() const {
    const AM_ValueRange percent{firstPosition_, lastPosition_};
    return unitRange.clamp(percent.at(value_.range().shareOf(static_cast<float>(getStep()))) / 100);
}

void AM_View_KnobInt::draw(AM_Context& context) {
    const AM_Rect& bounds = getBounds();
    drawGraphicSlot(context, getGraphic(backgroundGraphic), bounds);
    drawBlendedGraphic(context, getGraphic(foregroundGraphic), bounds, getPosition(),
                       foregroundBlend_);
    drawBlendedGraphic(context, getGraphic(pointerGraphic), bounds, getPosition(), pointerBlend_);
}
