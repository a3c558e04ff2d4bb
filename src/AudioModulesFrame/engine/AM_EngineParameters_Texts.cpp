// The texts of parameter values, in both directions.
#include "AM_STD/AM_Characters.h"
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"
#include "AudioModulesFrame/preferences/AM_PreferencesAudio.h"
#include "AudioModulesFrame/values/AM_ValueFromText.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

using AM_ValueToString::Flags;
using AM_ValueToString::ValueString;

namespace {

// A text parameter shows its text.
ValueString toValueString(std::span<const std::byte> text) {
    const char* characters = reinterpret_cast<const char*>(text.data());
    return ValueString(std::string_view(characters, strnlen(characters, text.size())));
}

// The unit that the user wants to read instead of the parameter's own; -1 for none.
int findDisplayUnit(const AM_AudioMan& manager, const ParamInfo& info) {
    const AudioPrefEnum* choice = manager.preferences().getPreference("Convert Units");
    const bool converts = choice && choice->getIndex() != 0 && info.alternativeUnits != 0;
    return converts ? std::countr_zero(info.alternativeUnits) : -1;
}

std::optional<double> findNamedValue(ValueNames names, const ParamInfo& info,
                                     std::string_view text) {
    for (size_t i = 0; i < names.size(); ++i) {
        if (AM_STD::equalsIgnoringCase(text, names[i].text))
            return std::trunc(info.minValue) + static_cast<double>(i);
    }
    return {};
}

// "+", "-", the name of a value, or a number; 1.23kHz is 1230Hz, whatever the last bit says.
std::optional<double> parseWholeNumber(const AM_AudioMan& manager, const ParamInfo& info,
                                       std::string_view text) {
    const AM_ParamIndex index = info.ParamID;
    if (text == "+" || text == "-")
        return manager.parameters().getParameterValue(index) + (text == "+" ? 1.0 : -1.0);
    // Hosts may have kept a text from the time when they were shown a value's own name.
    for (const ValueNames names : {manager.parameters().getValueNames(index),
                                   manager.getParaMan()->getTableValueNames(index)}) {
        if (const std::optional<double> value = findNamedValue(names, info, text))
            return value;
    }
    const std::optional<double> number = AM_parseValue(text, info.unitType);
    return number ? std::optional(std::trunc(*number + std::copysign(1e-6, *number)))
                  : std::nullopt;
}

}  // namespace

ValueNames AM_EngineParameters::getValueNames(AM_ParamIndex index) const {
    const ParamInfo* info = manager_.getParaMan() ? getParamInfo(index) : nullptr;
    return info ? manager_.getParaMan()->getDisplayValueNames(info->ParamID) : ValueNames();
}

const char* AM_EngineParameters::getValueName(AM_ParamIndex index) const {
    const ParamInfo* info = manager_.getParaMan() ? getParamInfo(index) : nullptr;
    if (!info)
        return "n/a";
    const ValueNames names = getValueNames(index);
    const float place = getParameterValue(index) - info->minValue;
    return place >= 0.0f && place < static_cast<float>(names.size())
               ? names[static_cast<size_t>(place)].text
               : "n/a";
}

int AM_EngineParameters::getValueForValueString(AM_ParamIndex index, const char* text) const {
    const ParamInfo* info = manager_.getParaMan() ? getParamInfo(index) : nullptr;
    if (!info)
        return 0;
    const ValueNames names = manager_.getParaMan()->getTableValueNames(info->ParamID);
    if (names.empty()) {
        AM_STD::trace("ALERT: AM_AudioMan::getValueForValueString Param %d has no value strings",
                      int{index});
        return 0;
    }
    const auto found = std::find_if(names.begin(), names.end(), [=](const ValueName& name) {
        return std::strcmp(name.text, text) == 0;
    });
    if (found == names.end()) {
        AM_STD::trace("ALERT: AM_AudioMan::getValueForValueString Param %d has no value %s",
                      int{index}, text);
        return 0;
    }
    return static_cast<int>(info->minValue) + static_cast<int>(found - names.begin());
}

ValueString AM_EngineParameters::getValueString(AM_ParamIndex index, AM_ParamValue value,
                                                Flags flags) const {
    const ParamInfo* info = getParamInfo(index);
    if (!info)
        return {};
    if (info->unitType == UnitType::custom) {
        const ValueNames names = (flags & AM_ValueToString::OwnNames) != 0
                                     ? manager_.getParaMan()->getTableValueNames(index)
                                     : getValueNames(index);
        const float place = AM_ValueToString::valueAsFloat(value) - info->minValue;
        if (place >= 0.0f && place < static_cast<float>(names.size()))
            return ValueString(names[static_cast<size_t>(place)].text);
        if (AM_AudioObject* module = manager_.modules().getModuleByIndex(info->moduleID)) {
            const ValueString text =
                module->getParameterValueString(info->moduleParamIndex, value, flags);
            if (text.value[0] != '\0')
                return text;
        }
    }
    return AM_ValueToString::valueToString(*this, info, value, flags);
}

ValueString AM_EngineParameters::getValueStringWithUnit(AM_ParamIndex index, Flags flags) const {
    const ParamInfo* info = getParamInfo(index);
    if (!info || info->kind == ParamKind::complex)
        return {};
    return getValueString(index, AM_ParamValue::of(*info, getParameterValue(index)), flags);
}

ValueString AM_EngineParameters::getValueStringShortForValue(AM_ParamIndex index,
                                                             AM_ParamValue value, int conversion,
                                                             Flags flags) const {
    const ParamInfo* info = getParamInfo(index);
    AM_AudioObject* module = info ? manager_.modules().getModuleByIndex(info->moduleID) : nullptr;
    const bool isOffered = module && conversion >= 0 && conversion < 32 &&
                           (info->alternativeUnits >> conversion & 1) != 0;
    if (!isOffered)
        return {};
    return module->getParameterValueString(info->moduleParamIndex, value,
                                           static_cast<UnitType>(conversion), flags);
}

ValueString AM_EngineParameters::getValueStringShort(AM_ParamIndex index, int conversion,
                                                     Flags flags) const {
    const ParamInfo* info = getParamInfo(index);
    if (!info)
        return {};
    if (info->kind == ParamKind::complex)
        return toValueString(manager_.getParaMan()->getParameterValueComplex(index));
    return getValueStringShortForValue(index, AM_ParamValue::of(*info, getParameterValue(index)),
                                       conversion, flags);
}

ValueString AM_EngineParameters::getDisplayValueString(AM_ParamIndex index, Flags flags) const {
    const ParamInfo* info = getParamInfo(index);
    const int unit = info ? findDisplayUnit(manager_, *info) : -1;
    return unit >= 0 ? getValueStringShort(index, unit, flags)
                     : getValueStringWithUnit(index, flags);
}

ValueString AM_EngineParameters::getDisplayValueStringForValue(AM_ParamIndex index,
                                                               AM_ParamValue value,
                                                               Flags flags) const {
    const ParamInfo* info = getParamInfo(index);
    const int unit = info ? findDisplayUnit(manager_, *info) : -1;
    return unit >= 0 ? getValueStringShortForValue(index, value, unit, flags)
                     : getValueString(index, value, flags);
}

std::optional<float> AM_EngineParameters::parseValueText(AM_ParamIndex index, std::string_view text,
                                                         bool normalized) const {
    const ParamInfo* info = getParamInfo(index);
    if (!info)
        return {};
    std::optional<double> value;
    switch (info->kind) {
        case ParamKind::integer:
            value = parseWholeNumber(manager_, *info, text);
            break;
        case ParamKind::continuous:
        case ParamKind::meta:
            value = AM_parseValue(text, info->unitType);
            break;
        default:
            break;
    }
    if (!value)
        return {};
    const float result =
        std::max(std::min(static_cast<float>(*value), info->maxValue), info->minValue);
    if (!normalized)
        return result;
    const float range = info->maxValue - info->minValue;
    return range == 0.0f ? 0.0f : (result - info->minValue) / range;
}
