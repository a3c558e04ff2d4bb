/*
 * Keeps the list of parameters that the host sees and carries values both ways between host and
 * engine. A value from the host goes through update() straight into the engine. A change in the
 * engine is only marked at first, and postChanges() later reads the marked values and sends the
 * host those that differ. Both paths share the value stored in each parameter, the last one the
 * host is known to have, which is how repeats and echoes are recognised.
 */
#include "AM_AAX/AM_AAX_ParameterManager.h"

#include "AM_AAX/AM_AAX_Identifiers.h"
#include "AM_Files/AM_String.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/engine/AM_EngineParameters.h"
#include "AudioModulesFrame/engine/AM_ModuleTable.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

namespace {

// Indexed by the result of isSwitchedOn(), for writing and parsing alike, so the order matters.
constexpr std::string_view bypassStates[] = {"bypass", "on"};
constexpr float stepsPerUnit = 100.0f;  // of a continuous parameter

bool isSwitchedOn(double value) {
    return value >= 0.5;
}

}  // namespace

// The map and the change marks have one place for each published parameter, meters included, so
// that a published index fits both directly. The map must be sized first, since the marks take
// their size from it.
AM_AAX_ParameterManager::AM_AAX_ParameterManager(AM_AudioMan& engine, AAX_IController& controller)
    : engine_(engine),
      controller_(controller),
      texts_(engine),
      byPublishedIndex_(engine.parameters().getNumPublishedParameters()),
      changed_(byPublishedIndex_.size()) {
    AAX_SParameterInfo bypass{"", "Master Bypass", AAX_EParameterType::discrete, 2, 0.0};
    AM_STD::copyText(AM_AAX::masterBypassId, bypass.id);
    // The bypass must stay in front, where find() and isBypassed() expect it. The deque keeps the
    // addresses of its elements as it grows, which the pointers in the map depend on.
    parameters_.emplace_back(bypass, nullptr, 0.0);
    for (int index = 0; index < engine.parameters().getNumPublishedParameters(); ++index) {
        const ParamInfo& info = *engine.parameters().getParamInfo(AM_HostIndex(index));
        if (info.kind != ParamKind::meter)
            add(info);
    }
}

void AM_AAX_ParameterManager::add(const ParamInfo& info) {
    Parameter& parameter = parameters_.emplace_back();
    byPublishedIndex_[info.publishedIndex.number()] = &parameter;
    // Must be set before the value is read: without it, getValueInEngine() takes the parameter for
    // the bypass and returns the stored value.
    parameter.info = &info;
    parameter.value = getValueInEngine(parameter);

    std::string name = info.getDisplayName();
    if (engine_.getProcessDescription().modulePrefixedParameterNames)
        name = AM_STD::toText(
            "%s:%s", engine_.modules().getModuleInfo(info.moduleID)->getShortDisplayName(), name);
    const float range = info.maxValue - info.minValue;
    const bool isDiscrete = info.isStoredAsInteger();
    AAX_SParameterInfo& description = parameter.description;
    AM_STD::copyText(AM_AAX::makeParameterId(info.publishedIndex), description.id);
    AM_STD::copyText(name, description.name);
    description.type = isDiscrete ? AAX_EParameterType::discrete : AAX_EParameterType::continuous;
    // A discrete parameter from 0 to 3 has 4 steps, both ends counted; a continuous one from 0 to
    // 10 has 1000.
    description.numSteps = static_cast<uint32_t>(isDiscrete ? range + 1.0f : range * stepsPerUnit);
    description.defaultValue = parameter.value;
}

AM_AAX_ParameterManager::Parameter* AM_AAX_ParameterManager::find(AAX_CParamID id) {
    if (id && std::string_view(id) == AM_AAX::masterBypassId)
        return &parameters_.front();
    // Ids are hexadecimal published indexes: "1f" is 31. Meters have an index but no entry, so
    // they come back as null, like unknown ids.
    const AM_HostIndex index = AM_AAX::readParameterId(id);
    return index.isWithin(std::ssize(byPublishedIndex_)) ? byPublishedIndex_[index.number()]
                                                         : nullptr;
}

bool AM_AAX_ParameterManager::isBypassed() const {
    return isSwitchedOn(parameters_.front().value);
}

// ---- values and texts --------------------------------------------------------------------------

bool AM_AAX_ParameterManager::update(Parameter& parameter, double value) {
    // The exchange stores the new value and returns the old one in a single step, so of two
    // threads bringing the same value only one sees it as news. The engine is given the value even
    // when it is not news.
    const bool isNews = parameter.value.exchange(value) != value;
    if (const ParamInfo* const info = parameter.info) {
        engine_.parameters().setParameterValueFromAnyThread(
            info->ParamID, static_cast<float>(HostParameters::fromNormalized(*info, value)));
        if (isNews && engine_.getParaMan()->hasFlag(info->ParamID, ParamFlag::refreshesFolder))
            allChangedByEngine();
    }
    return isNews;
}

double AM_AAX_ParameterManager::getValueInEngine(const Parameter& parameter) const {
    const ParamInfo* const info = parameter.info;
    // The bypass has no counterpart among the engine's parameters; the stored value is the only
    // one.
    if (!info)
        return parameter.value;
    return HostParameters::toNormalized(*info,
                                        engine_.parameters().getParameterValue(info->ParamID));
}

std::string AM_AAX_ParameterManager::getText(const Parameter& parameter, double value) const {
    const ParamInfo* const info = parameter.info;
    if (!info)
        return std::string(bypassStates[isSwitchedOn(value)]);
    // Complex parameters are formatted from the value as it comes, without conversion to the
    // parameter's range.
    if (info->kind != ParamKind::complex)
        value = HostParameters::fromNormalized(*info, value);
    return formatValueString(texts_.getValueText(*info, static_cast<float>(value)));
}

std::optional<double> AM_AAX_ParameterManager::parseText(const Parameter& parameter,
                                                         std::string_view text) const {
    if (parameter.info)
        return engine_.parameters().parseValueText(parameter.info->ParamID, text, true);
    // Only the exact spelling of one of the two states counts; other text gives no value.
    if (text != bypassStates[false] && text != bypassStates[true])
        return {};
    return text == bypassStates[true] ? 1.0 : 0.0;
}

// ---- what the engine changes -------------------------------------------------------------------

void AM_AAX_ParameterManager::changedByEngine(AM_ParamIndex index) {
    // Unpublished parameters are unknown to the host and leave no mark.
    if (const AM_HostIndex published = engine_.parameters().getPublishedIndex(index);
        published.exists())
        changed_.mark(published.number());
}

void AM_AAX_ParameterManager::allChangedByEngine() {
    for (size_t index = 0; index < byPublishedIndex_.size(); ++index)
        changed_.mark(index);
}

bool AM_AAX_ParameterManager::postChanges() {
    bool isNews = false;
    changed_.takeEach([&](size_t index) {
        Parameter* const parameter = byPublishedIndex_[index];
        if (!parameter || parameter->info->kind == ParamKind::complex)
            return;
        const double value = getValueInEngine(*parameter);
        // The new value is stored before the host is told, so when the host sends the same value
        // back, update() sees no news. A value that the host already has is not sent.
        if (parameter->value.exchange(value) == value)
            return;
        isNews = true;
        controller_.PostSetValueRequest(parameter->description.id, value);
    });
    return isNews;
}
