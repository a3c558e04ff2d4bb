#include "AM_View/Controls/knobs/AM_ChoiceControl.h"

#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/Controls/captions/AM_CaptionControl.h"
#include "AM_View/Controls/common/AM_ControlEdits.h"
#include "AM_View/Controls/knobs/AM_ValueEditing.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/dialogs/AM_Menu.h"
#include "AM_View/manager/AM_ViewMan.h"
#include "AM_View/manager/AM_ViewRegistry.h"

namespace {

constexpr std::string_view anyIsYes[] = {"", "yes"};
constexpr AM_ValueRange plainChoiceRange{0.0f, 16.0f};
constexpr int mostFollowingParameters = 7;
constexpr uint32_t chooseValueCommand = 27;  // index: that of selectMenuValue; data: its parameter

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

AM_ChoiceControl::AM_ChoiceControl(AM_ViewMan& viewMan, const AM_Rect& bounds,
                                   const AM_ControlType& type)
    : AM_FontControl(viewMan, bounds, type) {
    setWantsWheelGestures(true);
}

// ---- The port ----

void AM_ChoiceControl::connectParameterPort(int port, const ParamInfo* parameter) {
    AM_FontControl::connectParameterPort(port, parameter);
    if (port == valuePort)
        followNames();
}

void AM_ChoiceControl::setParameterValue(int port, const AM_PortValue& value) {
    AM_FontControl::setParameterValue(port, value);
    if (port != valuePort)
        return;
    value_ = roundToInt(value.number());
    choiceChanged();
}

AM_ValueRange AM_ChoiceControl::getRange() const {
    return hasKind(ParamKind::integer) ? AM_ValueRange::of(*getParamInfo()) : plainChoiceRange;
}

bool AM_ChoiceControl::isAllowed(int value) const {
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

void AM_ChoiceControl::followNames() {
    nameList_ = nullptr;
    for (const std::string_view key : listKeysOf(getParamInfo()))
        nameList_ = nameList_ ? nameList_ : viewMan().registry().findNameList(key);
    if (nameList_)
        valueNames_.clear();
    else
        valueNames_.follow(*this, valuePort);
    choiceChanged();
    invalidate();
}

bool AM_ChoiceControl::wantsNameList() const {
    return !listKeysOf(getParamInfo()).empty();
}

std::string_view AM_ChoiceControl::getModuleName(const ParamInfo& parameter) const {
    const ModuleInfo* module = viewInterface().getModuleInfo(parameter.moduleID);
    return module ? module->longName : "";
}

std::string AM_ChoiceControl::describeTarget(const ParamInfo& target) const {
    const ModuleInfo* module = viewInterface().getModuleInfo(target.moduleID);
    return AM_STD::toText("%s: %s", module ? module->getDisplayName() : "",
                          target.getDisplayName());
}

const ValueNameList* AM_ChoiceControl::getValueNameList(int port) const {
    return port == valuePort ? nameList_ : nullptr;
}

std::optional<std::string_view> AM_ChoiceControl::findName(int value) const {
    if (const AM_MenuRegistry::Item* item = nameList_ ? nameList_->findByValue(value) : nullptr)
        return item->name;
    return valueNames_.nameOf(value);
}

void AM_ChoiceControl::showParameterValue(int port, const AM_PortValue& value) {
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

bool AM_ChoiceControl::handleMouseMove(vec2, vec2) {
    if (getPort(valuePort)->hasFlag(ParamFlag::hidden))
        return false;
    showParameterValue(valuePort, static_cast<float>(value_));
    return true;
}

// ---- What is dragged onto the control ----

std::optional<int> AM_ChoiceControl::findValueForName(const AM_ModuleRequest& request) const {
    AM_ValueNameTable ownNames;
    ownNames.follow(*this, valuePort, AM_ValueToString::OwnNames);
    const auto find = [&](std::string_view name) -> std::optional<int> {
        if (!nameList_)
            return ownNames.valueOf(name);
        const AM_MenuRegistry::Item* item = nameList_->findByName(name);
        return item ? std::optional(item->value) : std::nullopt;
    };
    if (request.kind == AM_ModuleRequest::Kind::matrixSlot && request.parameter)
        return find(AM_STD::toText("%s:%s", getModuleName(*request.parameter),
                                   request.parameter->shortName));
    if (request.kind != AM_ModuleRequest::Kind::source || request.name.empty() || !getParamInfo() ||
        getParamInfo()->hasFlag(ParamFlag::sourceSelector))
        return std::nullopt;
    if (const std::optional<int> value = find(request.name); value || !nameList_)
        return value;

    // A listed value may have another name in the engine.
    const std::optional<int> value = ownNames.valueOf(request.name);
    return value && nameList_->findByValue(*value) ? value : std::nullopt;
}

bool AM_ChoiceControl::acceptsModule(const AM_ModuleRequest& request) {
    return AM_FontControl::acceptsModule(request) || findValueForName(request);
}

void AM_ChoiceControl::selectModule(const AM_ModuleRequest& request) {
    if (const std::optional<int> value = findValueForName(request))
        send(*value);
    else
        AM_FontControl::selectModule(request);
}

const ParamInfo* AM_ChoiceControl::findPortParamForModule(const AM_ModuleRequest& request) {
    const ParamInfo* standIn = findStandInTarget(*this, standInPort, request);
    return standIn ? standIn : AM_FontControl::findPortParamForModule(request);
}

// ---- The wheel ----

void AM_ChoiceControl::mouseWheel(int step, unsigned) {
    if (step == 0 || !hasKind(ParamKind::integer) || isCommandParameter(*getParamInfo()))
        return;
    const int direction = step > 0 ? 1 : -1;
    if (const auto next = nameList_ ? findNextListedValue(direction) : findNextValue(direction))
        send(*next);
}

std::optional<int> AM_ChoiceControl::findNextValue(int direction) const {
    for (int value = getWholeValue() + direction; getRange().contains(static_cast<float>(value));
         value += direction) {
        if (isAllowed(value))
            return value;
    }
    return std::nullopt;
}

// In the order of the menu, whose separators have negative values.
std::optional<int> AM_ChoiceControl::findNextListedValue(int direction) const {
    const std::vector<AM_MenuRegistry::Item>& items = nameList_->items;
    const AM_MenuRegistry::Item* present = nameList_->findByValue(getWholeValue());
    if (!present)
        return std::nullopt;
    for (auto place = present - items.data() + direction; place >= 0 && place < std::ssize(items);
         place += direction) {
        const int value = items[static_cast<std::size_t>(place)].value;
        if (value >= 0 && isAllowed(value))
            return value;
    }
    return std::nullopt;
}

// ---- Choices from menus ----

void AM_ChoiceControl::selectMenuValue(int index, const ParamInfo* parameter) {
    const ParamInfo* own = getParamInfo();
    if (!own)
        return;
    if (parameter && parameter != own) {
        setAlienParameter(*parameter, index);
        return;
    }
    int value = index + roundToInt(getRange().minimum);
    if (hasKind(ParamKind::target)) {
        value = index == unassignedIndex ? -1 : index;
        if (value <= 0)
            resetAlienParameters();
    }
    if (value != getWholeValue() || isCommandParameter(*own))
        send(value);
}

void AM_ChoiceControl::setAlienParameter(const ParamInfo& parameter, int index) {
    AM_STD::trace("Display sets alien parameter!");
    if (parameter.kind == ParamKind::complex) {
        AM_STD::trace("ALERT! InfoDisplay sets value for unknown parameter (nullptr or complex)");
        return;
    }
    const float value = static_cast<float>(index) + parameter.minValue;
    AM_STD::trace("InfoDisplay sets alien parameter value %d for %s", roundToInt(value),
                  parameter.longName);
    writeParameterWithUndo(viewMan(), parameter, value);
    invalidate();
}

// The integers behind a destination, up to the next one: its curve, quantization and so on.
std::vector<const ParamInfo*> AM_ChoiceControl::listFollowingParameters() const {
    const ParamInfo* own = getParamInfo();
    if (!own)
        return {};
    const std::string_view module = getModuleName(*own);
    if (!own->hasFlag(destinationFlags) || !(module.starts_with('M') || module.starts_with('X'))) {
        AM_STD::trace("Not a Modmatrix target %s", own->longName);
        return {};
    }
    std::vector<const ParamInfo*> following;
    for (int distance = 1; distance <= mostFollowingParameters; ++distance) {
        const ParamInfo* next = viewInterface().getParamInfo(own->ParamID + distance);
        if (!next || next->kind == ParamKind::target || next->moduleID != own->moduleID)
            break;
        if (next->kind == ParamKind::integer)
            following.push_back(next);
    }
    return following;
}

void AM_ChoiceControl::resetAlienParameters() {
    for (const ParamInfo* parameter : listFollowingParameters()) {
        AM_STD::trace("InfoDisplay defaults alien parameter value %d for %s",
                      roundToInt(parameter->defaultValue), parameter->longName);
        writeParameterWithUndo(viewMan(), *parameter, parameter->defaultValue);
        invalidate();
    }
}

// ---- Scripts and the GUI editor ----

AM_Properties AM_ChoiceControl::getPropertyDescriptions() {
    const AM_Properties switches{
        {"iterate", iterates_, anyIsYes, false, lateSwitchInMenu("iterate")},
        {"invisibleDefault", hidesDefault_, anyIsYes, false, lateSwitchInMenu("invisible Default")},
    };
    return AM_FontControl::getPropertyDescriptions() + switches;
}

void AM_ChoiceControl::setProperty(std::string_view name, int id, std::string_view value) {
    AM_FontControl::setProperty(name, id, value);
    readOldFontRecord(*this, "displayText", name, value);
}

void AM_ChoiceControl::addContextMenuItems(AM_Menu::Menu& menu) {
    menu.addSeparator();
    addPropertySwitches(menu);
}

bool AM_ChoiceControl::executeMenuCommand(const AM_MenuChoice& choice) {
    if (choice.context == editMenuContext || choice.entry.command() != chooseValueCommand)
        return executeLearnCommand(*this, choice) || AM_FontControl::executeMenuCommand(choice);
    selectMenuValue(static_cast<int>(choice.entry.index()),
                    choice.entry.pointer<const ParamInfo>());
    return true;
}
