#include "AudioModulesFrame/hosts/HostParameters.h"

#include "AM_Files/AM_String.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_EnginePreferences.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"

#include <algorithm>
#include <string_view>

void HostParameters::readPreferences() {
    prefixesNames_ = engine_.preferences().isPreferenceOn("PrefixParamNamesWithModule");
    usesShortModuleNames_ = engine_.preferences().isPreferenceOn("ShortModuleName");
}

std::string HostParameters::getModuleName(int moduleId) const {
    const ModuleInfo* const module = engine_.modules().getModuleInfo(moduleId);
    if (!module)
        return {};
    return usesShortModuleNames_ ? module->getShortDisplayName() : module->getDisplayName();
}

std::string HostParameters::getName(const ParamInfo& info) const {
    const std::string name = info.getDisplayName();
    return prefixesNames_ ? getModuleName(info.moduleID) + "/" + name : name;
}

AM_ValueToString::ValueString HostParameters::getValueText(const ParamInfo& info, float value,
                                                           AM_ValueToString::Flags flags) const {
    if (info.kind == ParamKind::complex)
        return AM_ValueToString::ValueString(AM_ValueToString::formatFixed(value, 2));
    const AM_ParamValue typed =
        info.isStoredAsInteger() ? AM_ParamValue(valueAsInt(value)) : AM_ParamValue(value);
    return engine_.parameters().getDisplayValueStringForValue(info.ParamID, typed, flags);
}

const ParamInfo* HostParameters::find(const AM_AudioMan& engine, uint32_t number) {
    const bool exists =
        number < static_cast<uint32_t>(engine.parameters().getNumPublishedParameters());
    return exists ? engine.parameters().getParamInfo(AM_HostIndex(number)) : nullptr;
}

const ParamInfo* HostParameters::find(const AM_AudioMan& engine, uint32_t number,
                                      uint32_t firstInternal) {
    if (number < firstInternal)
        return find(engine, number);
    const uint32_t index = number - firstInternal;
    const bool exists = index < static_cast<uint32_t>(engine.parameters().getNumParameters());
    return exists ? engine.parameters().getParamInfo(AM_ParamIndex(index)) : nullptr;
}

bool HostParameters::isBypass(const ParamInfo& info) {
    constexpr std::string_view name = "BYPASS";
    const auto matches = [&](std::string_view text) {
        return AM_STD::equalsIgnoringCase(text, name);
    };
    return matches(info.shortName) || matches(info.longName);
}

double HostParameters::toNormalized(const ParamInfo& info, double value) {
    const double range = static_cast<double>(info.maxValue) - info.minValue;
    return range > 0.0 ? std::clamp((value - info.minValue) / range, 0.0, 1.0) : 0.0;
}

double HostParameters::fromNormalized(const ParamInfo& info, double normalized) {
    return info.minValue + (static_cast<double>(info.maxValue) - info.minValue) * normalized;
}
