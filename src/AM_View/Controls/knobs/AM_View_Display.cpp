// A display's ports, its texts, its picture and its settings.
#include "AM_View/Controls/knobs/AM_View_Display.h"

#include "AM_STD/AM_Text.h"
#include "AM_View/Controls/common/AM_SlotPainting.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_Context.h"
#include "AM_View/manager/ScopedFlag.h"

namespace {

constexpr AM_PortDescriptor displayPorts[] = {
    {"integer", PortKind::integer | PortKind::target},
    {"meter", PortKind::meter},
    {"target", PortKind::continuous | PortKind::structure}};
constexpr std::string_view displayColours[] = {"Background", "Border", "Text", "TextInactive"};
constexpr std::string_view displayGraphics[] = {"DisplayBackground", "DisplayValue"};
constexpr std::string_view dragModeNames[] = {"auto", "force drag", "force menu"};

constexpr AM_ValueRange plainDisplayRange{0.0f, 16.0f};
constexpr AM_RGBA plainBeamColour = AM_RGBA::fromPacked(0x00CCFFDD);
constexpr AM_RGBA beamCoreColour = AM_RGBA::fromPacked(0xFFFFFFBB);

// Of the registered lists that may name the parameter's values, the better one first.
std::vector<std::string_view> listKeysOf(const ParamInfo* parameter) {
    constexpr float fewSources = 5.0f;
    std::vector<std::string_view> keys;
    if (!parameter || parameter->kind != ParamKind::integer)
        return keys;
    if (parameter->hasFlag(ParamFlag::sourceSelector) && parameter->maxValue > fewSources)
        keys.push_back("ModulationMenu");
    if (parameter->hostFlags & ParamHostFlag::namedList)
        keys.push_back(parameter->listKey);
    return keys;
}

}  // namespace

const AM_ControlType AM_View_Display::type =
    AM_ControlType::of<AM_View_Display>("Display", {64, 12}, LabelPlacement::leftAlignedBelow);

AM_View_Display::AM_View_Display(AM_ViewMan& viewMan, const AM_Rect& bounds)
    : AM_FontControl(viewMan, bounds, type) {
    setupPortsAndResources(
        {.ports = displayPorts, .colours = displayColours, .graphics = displayGraphics});
    displayProperties().reset();
    setWantsWheelGestures(true);
}

// ---- Ports ----

void AM_View_Display::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_FontControl::connectParameterPort(port, parameter);
    if (port == valuePort) {
        followNames();
    } else if (port == meterPort) {
        meterValue_ = 0.0f;
        setTimerEnabled(getParamInfo(meterPort) != nullptr);
    }
}

void AM_View_Display::followNames() {
    nameList_ = nullptr;
    for (const std::string_view key : listKeysOf(getParamInfo())) {
        dragMode_ = DragMode::forceMenu;
        nameList_ = nameList_ ? nameList_ : viewMan().findNameList(key);
    }
    if (nameList_)
        valueNames_.clear();
    else
        valueNames_.follow(*this, valuePort);
    text_ = makeText();
    invalidate();
}

void AM_View_Display::setParameterValue(int port, const AM_PortValue& value) {
    AM_FontControl::setParameterValue(port, value);
    if (port != valuePort)
        return;
    value_ = value.number();
    text_ = makeText();
    showLayer(roundToInt(value_ - getRange().minimum));
}

void AM_View_Display::showLayer(int layer) {
    // A pane that keeps its layer in the same parameter sets it again.
    if (!clientPane_ || isShowingLayer_ || layer < 0 || layer >= clientPane_->getNumLayers() ||
        layer == clientPane_->getCurrentLayer())
        return;
    const ScopedFlag showing(isShowingLayer_, true);
    clientPane_->setCurrentLayer(layer);
    sendMessage(0, AM_Message_MidiAssignChanged, 0, nullptr);  // other controls are in view
}

void AM_View_Display::timer() {
    if (isVisible() && std::exchange(meterValue_, getValue(meterPort)) != meterValue_)
        invalidate();
}

AM_ValueRange AM_View_Display::getRange() const {
    return hasKind(ParamKind::integer) ? AM_ValueRange::of(*getParamInfo()) : plainDisplayRange;
}

bool AM_View_Display::isAllowed(int value) const {
    constexpr std::size_t wordSize = 32;
    const ParamInfo& parameter = *getParamInfo();
    if (!getRange().contains(static_cast<float>(value)))
        return false;
    if (!parameter.hasSourceMask || value < 0)
        return true;
    const auto bit = static_cast<std::size_t>(value);
    return bit / wordSize < parameter.sourceMask.size() &&
           (parameter.sourceMask[bit / wordSize] >> bit % wordSize & 1) != 0;
}

// ---- Names ----

const ValueNameList* AM_View_Display::getValueNameList(int port) const {
    return port == valuePort ? nameList_ : nullptr;
}

std::optional<std::string_view> AM_View_Display::findName(int value) const {
    if (const AM_MenuRegistry::Item* item = nameList_ ? nameList_->findByValue(value) : nullptr)
        return item->name;
    return valueNames_.nameOf(value);
}

std::string AM_View_Display::makeText() const {
    if (!hasKind(ParamKind::target))
        return std::string(findName(getWholeValue()).value_or(""));
    if (getWholeValue() == -1)
        return "none";
    const ParamInfo* target = viewInterface().getParamInfo(getWholeValue());
    const ModuleInfo* module = target ? viewInterface().getModuleInfo(target->moduleID) : nullptr;
    return module ? AM_STD::toText("%s: %s", module->longName, target->longName) : "";
}

void AM_View_Display::showParameterValue(int port, const AM_PortValue& value) {
    const ParamInfo* parameter = getParamInfo();
    const int whole = roundToInt(value.number());
    if (port != valuePort || !parameter)
        AM_FontControl::showParameterValue(port, value);
    else if (hasKind(ParamKind::target))
        showInInfoLine(*this, *parameter,
                       formatValueString(AM_ValueToString::Converter().describe(
                           viewInterface(), parameter, whole, 0)));
    else
        showInInfoLine(*this, *parameter, findName(whole).value_or(""));
}

// ---- What is dragged onto the display ----

std::optional<int> AM_View_Display::findValueForName(const AM_ModuleRequest& request) const {
    const AM_View_Interface& engine = viewInterface();
    const auto find = [this](std::string_view name) {
        const AM_MenuRegistry::Item* item = nameList_ ? nameList_->findByName(name) : nullptr;
        return item ? item->value : valueNames_.valueOf(name);
    };
    if (request.kind == AM_ModuleRequest::Kind::matrixSlot && request.parameter) {
        const ModuleInfo* module = engine.getModuleInfo(request.parameter->moduleID);
        return module
                   ? find(AM_STD::toText("%s:%s", module->longName, request.parameter->shortName))
                   : std::nullopt;
    }
    if (request.kind != AM_ModuleRequest::Kind::source || request.name.empty() || !getParamInfo() ||
        getParamInfo()->hasFlag(ParamFlag::sourceSelector))
        return std::nullopt;
    if (const std::optional<int> value = find(request.name); value || !nameList_)
        return value;

    // A listed value may have another name in the engine.
    AM_ValueNameTable ownNames;
    ownNames.follow(*this, valuePort);
    const std::optional<int> value = ownNames.valueOf(request.name);
    return value && nameList_->findByValue(*value) ? value : std::nullopt;
}

bool AM_View_Display::acceptsModule(const AM_ModuleRequest& request) {
    return AM_FontControl::acceptsModule(request) || findValueForName(request);
}

void AM_View_Display::selectModule(const AM_ModuleRequest& request) {
    if (const std::optional<int> value = findValueForName(request))
        send(*value);
    else
        AM_FontControl::selectModule(request);
}

const ParamInfo* AM_View_Display::findPortParamForModule(const AM_ModuleRequest& request) {
    const ParamInfo* standIn = findStandInTarget(*this, targetPort, request);
    return standIn ? standIn : AM_FontControl::findPortParamForModule(request);
}

// ---- Painting ----

float AM_View_Display::getGraphicPosition() const {
    if (showsOnlyOnOff_)
        return isAtDefault() ? 0.0f : 1.0f;
    const ParamInfo* meter = getParamInfo(meterPort);
    return unitRange.clamp(meter ? AM_ValueRange::of(*meter).shareOf(meterValue_)
                                 : getRange().shareOf(value_));
}

void AM_View_Display::draw(AM_Context& context) {
    if (hidesDefault_ && isAtDefault())
        return;
    drawPlainFace(context, *this);
    drawGraphicSlot(context, getGraphic(valueGraphic), getBounds(), getGraphicPosition());
    if (getGraphic(valueGraphic) || showsOnlyOnOff_)
        return;
    context.setColourObject(getWholeValue() == inactiveValue_
                                ? firstColourOf(*this, {inactiveTextColour, textColour})
                                : getColour(textColour));
    const AM_ClipScope inside(context, getBounds());  // a text may be a little too wide
    drawText(context, text_, getBounds());
}

void AM_View_Display::drawOverlay(AM_Context& context, const AM_Rect&) {
    const AM_Colour* line = viewMan().findColour("ModMatrixBeamOut");
    const AM_Colour* frame = viewMan().findColour("ModMatrixBeamOver");
    if (!frame)
        frame = line ? line : getColour(textColour);
    beam_.draw(context, {.outer = line ? line->getRGBA() : plainBeamColour,
                         .inner = beamCoreColour,
                         .targetFrame = frame ? frame->getRGBA() : plainBeamColour,
                         .innerShare = 1.0f / 3.0f});
}

// ---- Scripts ----

AM_Properties AM_View_Display::displayProperties() {
    return {
        {"Value Menu upside down", isMenuUpsideDown_, false},
        {"Sort Menu alphabetically", sortsMenu_, false},
        {"normedMouseTravel", mouseTravel_, 0, 100, 0},
        {"inactiveValue", inactiveValue_, -100, 100, 0},
        {"only On-Off Feedback", showsOnlyOnOff_, false},
        {"Drag Mode", dragMode_, dragModeNames, DragMode::automatic},
    };
}

AM_Properties AM_View_Display::getPropertyDescriptions() {
    return AM_FontControl::getPropertyDescriptions() + displayProperties();
}

AM_SwitchRecords AM_View_Display::switchRecords() {
    using enum AM_SwitchRecord::OtherWords;
    return {{"iterate", iterates_, "yes", 1, count},
            {"invisibleDefault", hidesDefault_, "yes", 1, count}};
}

void AM_View_Display::setProperty(std::string_view name, int id, std::string_view value) {
    AM_FontControl::setProperty(name, id, value);
    if (name == "clientpane") {
        clientPane_ = dynamic_cast<AM_View_Pane*>(findWantedControl(*this, name, value));
        if (getParamInfo())
            showLayer(roundToInt(value_ - getRange().minimum));
    } else if (name == "forceDrag") {
        dragMode_ = DragMode::forceDrag;
    } else if (!readSwitchRecord(switchRecords(), name, value)) {
        readTextLayout(name, readRecordNumber(value));
    }
}

// The older names of the font control's properties.
void AM_View_Display::readTextLayout(std::string_view name, float number) {
    const int alignment = std::clamp(AM_PixelRect::truncate(number), 0, 2);
    if (name == "displayTextAlignment")
        setFontAlignment(static_cast<AM_TextAlignment>(alignment));
    else if (name == "displayTextVAlignment")
        setFontVAlignment(static_cast<AM_TextVAlignment>(alignment));
    else if (name == "displayTextSize")
        setFontSize(number);
    else if (name == "displayTextVOffset")
        setFontVOffset(number);
}

void AM_View_Display::outputProperties(std::ostream& script) {
    AM_FontControl::outputProperties(script);
    if (clientPane_)
        writeProperty(script, "clientpane", 1, clientPane_->getName());
    writeSwitchRecords(script, *this, switchRecords());
}

void AM_View_Display::copySettingsTo(AM_ViewControl& clone) {
    AM_FontControl::copySettingsTo(clone);
    auto& copy = static_cast<AM_View_Display&>(clone);
    copy.iterates_ = iterates_;
    copy.hidesDefault_ = hidesDefault_;
    copy.dragMode_ = dragMode_;  // binding its port may have changed it
}
