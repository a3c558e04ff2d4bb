#include "AM_View/control/AM_ValueEntry.h"

#include "AM_Files/AM_String.h"
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Text.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/core/AM_ViewInfoLines.h"
#include "AM_View/core/AM_ViewMan.h"
#include "AM_View/core/AM_ViewTransfers.h"
#include "AM_View/core/AM_ViewUndo.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/transfer/AM_ClipboardSessions.h"
#include "AudioModulesFrame/values/AM_ValueToString.h"
#include "Platform/AM_Input.h"

namespace {

constexpr std::size_t longestEntry = 10;
constexpr float fineKeyStep = 0.01f;
constexpr float coarseKeyStep = 10.0f;
constexpr float evenCurve = 0.5f;

struct TypedText {
    AM_ControlRef<> control;
    std::string text;
};
TypedText typedSoFar;

bool isEnterKey(char32_t key, unsigned modifiers) {
    constexpr char32_t keypadEnter = 3;  // Ctrl-C has the same code
    return key == AM_Key::enter || (key == keypadEnter && !(modifiers & AM_Modifier::control));
}

bool isCopyKey(char32_t key, unsigned modifiers) {
    return modifiers == AM_Modifier::alt && (key == 'c' || key == 'C');
}

bool isPasteKey(char32_t key, unsigned modifiers) {
    return modifiers == AM_Modifier::alt && (key == 'v' || key == 'V');
}

bool isSignKey(char32_t key) {
    return key == '+' || key == '-';
}

std::optional<float> readTypedNumber(std::string_view text) {
    const std::string_view trimmed = AM_STD::trim(text);
    float number = 0.0f;
    const auto length = static_cast<std::size_t>(AM_STD::scanFloat(trimmed, number));
    const bool hasDigit = trimmed.find_first_of("0123456789") < length;
    return hasDigit && std::isfinite(number) ? std::optional(number) : std::nullopt;
}

}  // namespace

void AM_ValueEntry::forget() {
    typedSoFar = {};
}

bool AM_ValueEntry::handleKey(AM_ViewControl& control, char32_t key, unsigned modifiers) {
    TypedText earlier = std::exchange(typedSoFar, {});
    const AM_Port* port = control.getPort(control.getFocusedPort());
    if (key == ' ' || !port || !port->isBoundTo(PortKind::typeable) ||
        port->hasFlag(ParamFlag::readOnly))
        return false;

    AM_ValueEntry entry(control, *port, earlier.control == &control ? earlier.text : "");
    if (key == AM_Key::escape && !entry.typed_.empty())
        return entry.callOff();
    if (port->isBoundTo(PortKind::target))
        return entry.handleTargetKey(key, modifiers);
    const ValueNameList* names = control.getValueNameList(port->number);
    if (names && port->isBoundTo(PortKind::integer))
        return entry.handleNameKey(*names, key, modifiers);
    return entry.handleNumberKey(key, modifiers);
}

// ---- Numbers ----

bool AM_ValueEntry::handleNumberKey(char32_t key, unsigned modifiers) {
    if (isCopyKey(key, modifiers)) {
        const AM_PortValue value = control_.getParameterValuePointer(port_);
        return value && copy(AM_STD::toText("%f", value.number()));
    }
    if (isPasteKey(key, modifiers)) {
        const std::optional<float> number = readTypedNumber(paste());
        return number && send(*number);
    }
    if (isEnterKey(key, modifiers) && !typed_.empty())
        return commitNumber();
    if (isEnterKey(key, modifiers) || key == AM_Key::backspace)
        return send(parameter_.defaultValue);
    if ((key == '-' && !typed_.empty()) || (key == '+' && typed_.starts_with('-')))
        return toggleSign();
    if (isSignKey(key))
        return step(key, modifiers);
    if (key != '.' && key != ',' && !AM_STD::isDigit(key))
        return false;
    append(key == ',' ? '.' : static_cast<char>(key));
    return keepTyping("Number", typed_);
}

bool AM_ValueEntry::commitNumber() {
    if (const std::optional<float> number = readTypedNumber(typed_))
        send(parameter_.isStoredAsInteger() ? std::trunc(*number) : *number);
    return true;
}

bool AM_ValueEntry::toggleSign() {
    typed_ = typed_.starts_with('-') ? typed_.substr(1) : '-' + typed_;
    return keepTyping("Number", typed_);
}

bool AM_ValueEntry::step(char32_t sign, unsigned modifiers) {
    const AM_PortValue value = control_.getParameterValuePointer(port_);
    float size = modifiers & AM_Modifier::control ? coarseKeyStep : 1.0f;
    if (modifiers & AM_Modifier::shift && !parameter_.isStoredAsInteger())
        size = fineKeyStep;
    return value && send(value.number() + (sign == '+' ? size : -size));
}

// ---- Values that have names ----

bool AM_ValueEntry::handleNameKey(const ValueNameList& names, char32_t key, unsigned modifiers) {
    const auto sendNamed = [&](std::string_view name) {
        const AM_MenuRegistry::Item* item = AM_MenuRegistry::findItem(names, name);
        return item && send(static_cast<float>(item->value));
    };
    if (isCopyKey(key, modifiers)) {
        const auto* item =
            names.findByValue(valueAsInt(control_.getParameterValuePointer(port_).number()));
        return item && copy(item->name);
    }
    if (isPasteKey(key, modifiers)) {
        const std::string name = paste();
        return !name.empty() && sendNamed(name);
    }
    if (isEnterKey(key, modifiers) && !typed_.empty()) {
        sendNamed(typed_);
        return true;
    }
    if (isSignKey(key) && typed_.empty())
        return step(key, modifiers);
    return key > ' ' && key <= '~' && typeName(names, static_cast<char>(key));
}

// A character that no name continues with starts a new one.
bool AM_ValueEntry::typeName(const ValueNameList& names, char character) {
    if (!isSignKey(static_cast<char32_t>(character)))
        append(character);
    const AM_MenuRegistry::Item* item = AM_MenuRegistry::findItem(names, typed_);
    if (!item && typed_.size() > 1) {
        typed_ = character;
        item = AM_MenuRegistry::findItem(names, typed_);
    }
    if (item)
        return keepTyping("Value", item->name);
    show("Value", "?!?");
    return true;
}

// ---- Values that stand for another parameter, spelt "Module:Parameter" ----

bool AM_ValueEntry::handleTargetKey(char32_t key, unsigned modifiers) {
    if (key == AM_Key::backspace)
        return send(-1.0f);
    if (isCopyKey(key, modifiers))
        return copyTarget();
    return isPasteKey(key, modifiers) && pasteTarget();
}

bool AM_ValueEntry::copyTarget() {
    const int index = valueAsInt(control_.getParameterValuePointer(port_).number());
    if (index < 1)
        return copy("none");
    const AM_View_Interface& engine = control_.viewInterface();
    const ParamInfo* target = engine.getParamInfo(index);
    const ModuleInfo* module = target ? engine.getModuleInfo(target->moduleID) : nullptr;
    return module && copy(std::string(module->shortName) + ':' + target->shortName);
}

bool AM_ValueEntry::pasteTarget() {
    const std::string text = paste();
    const std::size_t colon = text.find(':', 1);
    if (colon == std::string::npos)
        return false;
    const ParamInfo* target =
        control_.viewInterface().findParameterByName(text.substr(0, colon), text.substr(colon + 1));
    return target && send(static_cast<float>(target->ParamID));
}

// ---- What all three share; true stands for a key that was handled ----

void AM_ValueEntry::append(char character) {
    if (typed_.size() < longestEntry)
        typed_ += character;
}

bool AM_ValueEntry::keepTyping(std::string_view label, std::string_view shown) {
    typedSoFar = {&control_, typed_};
    show(label, shown);
    return true;
}

void AM_ValueEntry::show(std::string_view label, std::string_view text) {
    AM_ViewInfoLine& line =
        control_.viewMan().infoLines().getInfoLine(AM_ViewInfoLine::parameterLine);
    line.setSource({});
    line.setLabel(label);
    line.setValueText(text);
    control_.viewMan().infoLines().setInfoLineShown(AM_ViewInfoLine::parameterLine, true);
    control_.invalidate();
}

bool AM_ValueEntry::callOff() {
    control_.showParameterValue(port_, control_.getParameterValuePointer(port_));
    return true;
}

bool AM_ValueEntry::send(float value) {
    AM_ViewUndo& history = control_.viewMan().history();
    if (!history.getUndoHistory().isKeyGroupOpen()) {
        control_.pushParameterUndo(port_);
        history.openKeyGroup();
    }
    const float limited = std::max(parameter_.minValue, std::min(value, parameter_.maxValue));
    if (std::abs(parameter_.curvation) == evenCurve) {
        control_.sendParameterValue(port_, limited);
    } else {  // it is the parameter's value already, and no position on its curve
        control_.writeParameterValue(port_, limited);
    }
    return true;
}

bool AM_ValueEntry::copy(std::string text) {
    AM_Clipboard::copyTextToClipboard(control_.viewMan().transfers().startCopySession()->content(),
                                      std::move(text));
    return true;
}

std::string AM_ValueEntry::paste() {
    return control_.viewMan().transfers().startPasteSession()->content().getText().value_or("");
}
