// A control's ports: binding, values in both directions, listeners, dragged modulation sources.
#include "AM_STD/AM_Trace.h"
#include "AM_View/control/ControlSlotIndex.h"
#include "AM_View/core/AM_ViewControl.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/interface/AM_EditorPreferences.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/ScopedFlag.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"
#include "Platform/AM_Input.h"

#include <bit>

namespace {

// Keeps 0 and 1, and takes 0.5 to the centre.
double bendTowards(double centre, double position) {
    constexpr double margin = 1e-6;  // a centre of 0 or 1 would divide by zero
    // The curve is p / (k(p - 1) + p). For a centre of 0.25, k is -3, and a position of 0.5 gives
    // 0.5 / (1.5 + 0.5) = 0.25. A centre of 0.5 makes k -1, which leaves the position unchanged.
    const double k = 1.0 - 1.0 / std::clamp(centre, margin, 1.0 - margin);
    return position / (k * (position - 1.0) + position);
}

// The same from the middle outwards, for each half.
double bendSymmetrically(double centre, double position) {
    // For a centre of 0.25, position 0.75 lies 0.5 from the middle on a scale of -1 to 1; that
    // bends to 0.25 and gives 0.625. Position 0.25 mirrors it at 0.375.
    const double fromMiddle = 2.0 * position - 1.0;
    return 0.5 + std::copysign(0.5 * bendTowards(centre, std::abs(fromMiddle)), fromMiddle);
}

// In single precision, which takes a position that is meant to be a half as one.
float roundForParameter(const ParamInfo& parameter, float value) {
    // Integers round halves upwards, so 2.5 becomes 3 and -2.5 becomes -2; other values keep two
    // decimals.
    return parameter.isStoredAsInteger() ? std::floor(value + 0.5f)
                                         : std::round(value * 100.0f) / 100.0f;
}

bool allowsSource(const ParamInfo& parameter, int source) {
    constexpr int wordSize = 32;
    // A negative source counts as allowed, so callers that need a real source must test the index
    // themselves.
    if (!parameter.hasSourceMask || source < 0)
        return true;
    // Source 37, for example, is bit 5 of word 1.
    return (slotOrNone(parameter.sourceMask, source / wordSize) >> source % wordSize & 1) != 0;
}

std::optional<std::string> formatPortValue(const AM_View_Interface& engine, const AM_Port& port,
                                           float value, AM_ValueToString::Flags flags) {
    const ParamInfo& parameter = *port.parameter;
    // No text means that the caller leaves the info line as it is.
    if (parameter.kind == ParamKind::complex)
        return std::nullopt;
    // The generic one stands for the parameter's own text, and a saved skin has none in its place.
    if (port.converter && port.converter->key() != "generic") {
        // The converter gets an integer for a parameter stored as one, and a float otherwise.
        const AM_ParamValue typed =
            parameter.isStoredAsInteger() ? AM_ParamValue(valueAsInt(value)) : value;
        return formatValueString(port.converter->describe(engine, &parameter, typed, 0));
    }
    // This comes after the converter, so a port with a converter of its own shows its text even
    // when the parameter has these flags.
    if (parameter.hasFlag(ParamFlag::noWheel) || parameter.hostFlags & ParamHostFlag::noValueText)
        return std::nullopt;
    return formatValueString(engine.getValueStringWithUnit(parameter.ParamID, flags));
}

// The values serve as indices into the preference's choices, so their order must match the order
// there.
enum class UnitDisplay { plain, both, converted };

UnitDisplay readUnitDisplay(AM_ViewMan& viewMan) {
    const PreferenceDescriptor& preference = AM_EditorPreferences::convertUnits;
    const char* choice =
        viewMan.preferences().getPreference(preference.section, preference.key, preference.id);
    for (const UnitDisplay display : {UnitDisplay::both, UnitDisplay::converted}) {
        const std::string_view name = preference.choices[static_cast<std::size_t>(display)].text;
        if (choice && name == choice)
            return display;
    }
    // No stored choice, or one that matches neither name, counts as plain.
    return UnitDisplay::plain;
}

}  // namespace

AM_Port* AM_ViewControl::getPort(int port) {
    return findSlot(ports_, port);
}

const AM_Port* AM_ViewControl::getPort(int port) const {
    return findSlot(ports_, port);
}

AM_Port* AM_ViewControl::findPort(std::string_view name) {
    const auto found =
        std::ranges::find(ports_, name, [](const AM_Port& port) { return port.descriptor->name; });
    return found == ports_.end() ? nullptr : &*found;
}

const AM_PortDescriptor* AM_ViewControl::getPortDescriptor(int port) const {
    return findSlot(slots_.ports, port);
}

// Leaves a trace for a wrong number and returns null; the getters that use it then return a
// fallback.
const AM_Port* AM_ViewControl::checkPort(int port, const char* operation) const {
    const AM_Port* found = getPort(port);
    if (!found)
        AM_STD::trace("AM_ViewControl::%s( %d ) exceeds port in %s", operation, port, getName());
    return found;
}

// ---- Binding ----

void AM_ViewControl::connectParameterPort(int number, const ParamInfo* parameter) {
    AM_Port* port = getPort(number);
    if (!port)
        return;
    // An unsuitable parameter is turned away before anything is released, so the port keeps its
    // present binding.
    if (parameter && !port->descriptor->accepts(*parameter)) {
        AM_STD::trace("trying to connect wrong parameter type! %s %d %s", getName(), number,
                      parameter->longName);
        return;
    }
    // The old connection goes first and the fields are cleared with it, so a connection that fails
    // below leaves the port unbound.
    viewInterface().connect(*port, -1, false);
    port->parameter = nullptr;
    port->parameterOffset = 0;
    if (!parameter)
        return;

    const int index = parameter->ParamID;
    // Meters are not connected to the engine; getValue reads them there whenever it is asked.
    if (parameter->kind != ParamKind::meter && !viewInterface().connect(*port, index, true)) {
        AM_STD::trace(
            "Error: AM_ViewControl::connectParameterPort failed to connect the parameter, will "
            "simply return. param: %s",
            parameter->longName);
        return;
    }
    // The parameter must be in place before the first value arrives, because setParameterValue
    // checks what the port is bound to.
    port->parameter = parameter;
    if (!port->isBoundTo(PortKind::meter | PortKind::bytes))
        setParameterValue(number, viewInterface().getParameterValuePointer(index));
    // Only ports before this one are searched, so the label comes from the first bound port: port
    // 2 sets it only while 0 and 1 are unbound.
    if (std::none_of(ports_.data(), port, [](const AM_Port& earlier) { return earlier.parameter; }))
        setChildLabelText(parameter->getDisplayName());
}

void AM_ViewControl::reassignPort(int moduleId) {
    const ModuleInfo* module = viewInterface().getModuleInfo(moduleId);
    if (!module)
        return;
    for (const AM_Port& port : ports_) {
        // The counterpart is the parameter with the same short name in the new module. Ports
        // without one keep their binding.
        const ParamInfo* namesake =
            port.parameter
                ? viewInterface().findParameterByName(module->shortName, port.parameter->shortName)
                : nullptr;
        if (!namesake)
            continue;
        AM_STD::trace("%s port %d reassigned to %s:%s", getName(), port.number, module->shortName,
                      namesake->longName);
        // Since the port is released first, it ends up unbound if its descriptor refuses the
        // namesake.
        connectParameterPort(port.number, nullptr);
        connectParameterPort(port.number, namesake);
    }
    for (AM_ViewControl& child : subControls())
        child.reassignPort(moduleId);
}

void AM_ViewControl::switchInstance(int baseIndex, int offset) {
    const int index = baseIndex + offset;
    for (AM_Port& port : ports_) {
        // Taking off the port's own offset gives the parameter of the first instance. With base
        // 100, a port at 103 with offset 3 belongs here, and offset 1 moves it to 101. Ports
        // already at the wanted offset are skipped.
        if (!port.parameter || port.parameterOffset == offset ||
            port.parameter->ParamID - port.parameterOffset != baseIndex)
            continue;
        const ParamInfo* parameter = viewInterface().getParamInfo(index);
        // If the instance has no suitable parameter at this index, the port stays where it is.
        if (!parameter || !port.descriptor->accepts(*parameter))
            continue;
        const bool isConnected = viewInterface().connect(port, index, true);
        port.parameter = isConnected ? parameter : nullptr;
        port.parameterOffset = offset;
        setParameterValue(port.number, viewInterface().getParameterValuePointer(index));
    }
}

void AM_ViewControl::releasePorts() {
    // First the control leaves the ports it listens to, then it clears the slots of those who
    // listen to its own ports. Both directions are needed, or a pointer to a port or control would
    // outlive its target.
    for (int listener = 0; listener < getNumListeners(); ++listener)
        AM_ViewControl::setListener(listener, nullptr);
    for (AM_Port& port : ports_) {
        AM_ViewControl::connectParameterPort(port.number, nullptr);
        for (AM_ViewControl* listener : std::exchange(port.listeners, {}))
            std::ranges::replace(listener->listenedPorts_, &port, nullptr);
    }
}

// ---- Values ----

void AM_ViewControl::setParameterValue(int number, const AM_PortValue& value) {
    AM_Port* port = getPort(number);
    if (!port)
        return;
    // Only ports bound to numbers keep a copy, but listeners hear of values of other kinds too.
    // Nothing goes to the engine from here.
    if (port->isBoundTo(PortKind::numbers) && value.isNumber())
        port->value = value.number();
    tellListeners(*port, value);
    invalidate();
}

void AM_ViewControl::sendParameterValue(int number, const AM_PortValue& value) {
    // An unbound port gets no further than this, yet still shows the value and tells its
    // listeners.
    setParameterValue(number, value);
    const AM_Port* port = getPort(number);
    if (!port || !port->parameter)
        return;
    // The value comes in as a straight share of the range. With a range of 0 to 100 and a
    // curvation of 0.25, 50 is sent as 25. Complex values have no number to bend and pass
    // unchanged.
    const AM_PortValue sent = port->parameter->kind == ParamKind::complex
                                  ? value
                                  : applyValueCurve(number, Curve::toParameter, value.number());
    writeParameterValue(number, sent);
    // Sets the port again, so that it holds the bent and rounded value that the engine was given.
    setParameterValue(number, sent);
}

void AM_ViewControl::writeParameterValue(int number, const AM_PortValue& value) {
    const AM_Port* port = getPort(number);
    if (!port || !port->parameter)
        return;
    // Such a control is left out when the press begins its host gestures, so its gesture starts
    // with the first write. Later writes change nothing, as beginHostGesture skips a parameter
    // already noted.
    if (holdsWhatItEdits_ && isMouseGestureActive_ && port->hasFlag(ParamFlag::automatable))
        beginHostGesture(*port->parameter);
    // The engine must have the value before it is shown, because the text may be fetched from the
    // engine by parameter number alone.
    viewInterface().view_setParameter(port->parameter->ParamID, value);
    showParameterValue(number, value);
}

float AM_ViewControl::applyValueCurve(int number, Curve direction, float value) const {
    const AM_Port* port = getPort(number);
    if (!port || !port->parameter)
        return value;
    const ParamInfo& parameter = *port->parameter;
    const double range = static_cast<double>(parameter.maxValue) - parameter.minValue;
    // A parameter whose limits are equal has no range to divide by, and yields its minimum.
    const double share =
        range != 0.0 ? (static_cast<double>(value) - parameter.minValue) / range : 0.0;
    const double position = share > 0.0 ? std::min(share, 1.0) : 0.0;  // also for NaN

    // The sign only chooses the shape: a negative curvation bends both halves from the middle
    // outwards.
    const double ownCentre = std::abs(parameter.curvation);
    // The opposite centre undoes the curve: 0.25 bends a position of 0.5 to 0.25, and 0.75 bends
    // 0.25 back to 0.5. Rounding below limits how exactly a value returns.
    const double centre = direction == Curve::toParameter ? ownCentre : 1.0 - ownCentre;
    const double bent = parameter.curvation < 0.0f ? bendSymmetrically(centre, position)
                                                   : bendTowards(centre, position);
    return roundForParameter(parameter, static_cast<float>(parameter.minValue + range * bent));
}

float AM_ViewControl::getValue(int number) const {
    const AM_Port* port = checkPort(number, "getValue");
    if (!port)
        return 0.0f;
    return port->isBoundTo(PortKind::meter) ? getParameterValuePointer(number).number()
                                            : port->value;
}

float AM_ViewControl::getMinValue(int number) const {
    const AM_Port* port = checkPort(number, "getMinValue");
    return port && port->parameter ? port->parameter->minValue : 0.0f;
}

float AM_ViewControl::getMaxValue(int number) const {
    const AM_Port* port = checkPort(number, "getMaxValue");
    if (!port)
        return 0.0f;
    // An unbound port thus ranges from 0 to 1, while a port that doesn't exist has 0 for both
    // limits.
    return port->parameter ? port->parameter->maxValue : 1.0f;
}

const ParamInfo* AM_ViewControl::getParamInfo(int number) const {
    const AM_Port* port = checkPort(number, "getParamInfo");
    return port ? port->parameter : nullptr;
}

AM_PortValue AM_ViewControl::getParameterValuePointer(int number) const {
    const AM_Port* port = getPort(number);
    if (!port || !port->parameter)
        return {};
    return viewInterface().getParameterValuePointer(port->parameter->ParamID);
}

// Returns the port's own copy of the number, where getParameterValuePointer asks the engine.
AM_PortValue AM_ViewControl::getPortValuePointer(int number) const {
    const AM_Port* port = getPort(number);
    return port && port->isBoundTo(PortKind::numbers) ? AM_PortValue(port->value) : AM_PortValue();
}

// ---- The info line ----

void AM_ViewControl::showParameterValue(int number, const AM_PortValue& value) {
    const AM_Port* port = getPort(number);
    if (!port || !port->parameter || viewMan_.clock().isRefreshAllRequested())
        return;
    const AM_View_Interface& engine = viewInterface();
    // These are the modifiers noted at the last press, not the keys held now.
    const AM_ValueToString::Flags flags =
        mouseModifiers_ & AM_Modifier::shift ? AM_ValueToString::ShowDecimals : 0;
    const std::optional<std::string> text = formatPortValue(engine, *port, value.number(), flags);
    if (!text)
        return;

    const ParamInfo& parameter = *port->parameter;
    const ModuleInfo* module = engine.getModuleInfo(parameter.moduleID);
    AM_ViewInfoLine& line = viewMan_.infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setParameter(parameter, module);
    line.setValueText(*text);

    const UnitDisplay display =
        parameter.alternativeUnits != 0 ? readUnitDisplay(viewMan_) : UnitDisplay::plain;
    if (display != UnitDisplay::plain) {
        // Takes the lowest unit in the mask: 0b0100 gives 2. The mask can't be 0 here, since
        // display would then be plain.
        const std::string converted = formatValueString(engine.getValueStringShort(
            parameter.ParamID, std::countr_zero(parameter.alternativeUnits), flags));
        if (display == UnitDisplay::both)
            line.set(*text, converted);
        else
            line.setValueText(converted);
    }
    viewMan_.infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
}

void AM_ViewControl::showFirstPortValue() {
    const AM_Port* port = getPort(0);
    if (!port || !port->isBoundTo(PortKind::typeable) || port->hasFlag(ParamFlag::readOnly))
        return;
    if (const AM_PortValue value = getParameterValuePointer(0))
        showParameterValue(0, value);
    invalidate();  // it has got the keys, and shows that by a frame
}

// ---- Listeners ----

const AM_PortDescriptor* AM_ViewControl::getListenerDescriptor(int listener) const {
    return findSlot(slots_.listeners, listener);
}

int AM_ViewControl::findListener(std::string_view name) const {
    const auto found = std::ranges::find(slots_.listeners, name, &AM_PortDescriptor::name);
    return found == slots_.listeners.end() ? -1
                                           : static_cast<int>(found - slots_.listeners.begin());
}

AM_Port* AM_ViewControl::getListenedPort(int listener) const {
    return slotOrNone(listenedPorts_, listener);
}

void AM_ViewControl::setListener(int listener, AM_Port* port) {
    AM_Port** slot = findSlot(listenedPorts_, listener);
    if (!slot)
        return;
    // The slot is changed before the count, so the count sees only the other slots. While one of
    // them still has the former port, this control stays in that port's list; setting the same
    // port again changes nothing.
    AM_Port* former = std::exchange(*slot, port);
    if (former && std::ranges::count(listenedPorts_, former) == 0)
        std::erase(former->listeners, this);
    if (port && std::ranges::count(port->listeners, this) == 0)
        port->listeners.push_back(this);
}

void AM_ViewControl::tellListeners(AM_Port& port, const AM_PortValue& value) {
    // A listener may answer by setting this port again; the flag ends such a circle after one
    // round.
    if (port.listeners.empty() || port.isTellingListeners)
        return;
    const ScopedFlag telling(port.isTellingListeners, true);
    // Works on a copy of references, because a listener may change the list or be deleted
    // meanwhile, which leaves its reference empty.
    const std::vector<AM_ControlRef<>> listeners(port.listeners.begin(), port.listeners.end());
    for (AM_ViewControl* listener : listeners) {
        if (listener && listener != this)
            listener->receiveMessage(this, AM_Message_PortValueChanged{port.number, value});
    }
}

// ---- Dragged modulation sources ----

const AM_Port* AM_ViewControl::findModulePort(uint32_t flags, int source) const {
    const auto found = std::ranges::find_if(ports_, [&](const AM_Port& port) {
        // The flags are tested first, as an unbound port has no parameter to read.
        return port.hasFlag(flags) && allowsSource(*port.parameter, source);
    });
    return found == ports_.end() ? nullptr : &*found;
}

int AM_ViewControl::findSourceIndex(const AM_ModuleRequest& request) const {
    // A negative index in the request means that none was given, and the name alone decides.
    return viewInterface().findModulatorIndex(
        request.name, request.index >= 0 ? std::optional(request.index) : std::nullopt);
}

bool AM_ViewControl::acceptsModule(const AM_ModuleRequest& request) {
    if (request.kind != AM_ModuleRequest::Kind::source)
        return false;
    const int source = findSourceIndex(request);
    // The index is checked here because allowsSource would let a negative one through.
    return source >= 0 && findModulePort(ParamFlag::sourceSelector, source);
}

bool AM_ViewControl::hasModuleTarget(const AM_ModuleRequest& request) {
    return AM_ViewControl::findPortParamForModule(request) != nullptr;
}

void AM_ViewControl::selectModule(const AM_ModuleRequest& request) {
    const int source = findSourceIndex(request);
    if (request.kind != AM_ModuleRequest::Kind::source || source < 0)
        return;
    const AM_Port* port = findModulePort(ParamFlag::sourceSelector | ParamFlag::midiLearn, source);
    // The index of the modulator is itself the value of a selector parameter.
    if (port && port->hasFlag(ParamFlag::sourceSelector))
        viewInterface().view_setParameter(port->parameter->ParamID, static_cast<float>(source));
    else if (port)
        AM_STD::trace("%s doesn't know how to actually handle %s", getName(), request.name);
}

const ParamInfo* AM_ViewControl::findPortParamForModule(const AM_ModuleRequest& request) {
    if (request.kind != AM_ModuleRequest::Kind::target)
        return nullptr;
    // If no modulator is found, the index is negative and the source mask excludes no port.
    const AM_Port* port = findModulePort(ParamFlag::midiLearn, findSourceIndex(request));
    return port ? port->parameter : nullptr;
}
