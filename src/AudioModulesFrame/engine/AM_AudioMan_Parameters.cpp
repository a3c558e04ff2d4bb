// How hosts, editors and modules read and set parameters.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>
#include <cmath>

const ParamInfo* AM_AudioMan::getParamInfo(AM_ParamIndex index) const {
    if (index < 0 || index >= getNumParameters()) {
        AM_STD::trace("ALERT! Something is requesting unknown ParamInfo %d (773)", int{index});
        AM_STD::printStackTrace();
        return nullptr;
    }
    return &parameterManager_->getTable()[index];
}

const ParamInfo* AM_AudioMan::getParamInfo(AM_HostIndex index) const {
    return getParamInfo(getInternalIndex(index));
}

int AM_AudioMan::getNumParameters() const {
    return parameterManager_ ? static_cast<int>(parameterManager_->getTable().size()) : 0;
}

int AM_AudioMan::getNumPublishedParameters() const {
    return parameterManager_ ? static_cast<int>(parameterManager_->getPublishedList().size()) : 0;
}

int AM_AudioMan::getNumModules() const {
    return static_cast<int>(moduleInfos_.size());
}

const ModuleInfo* AM_AudioMan::getModuleInfo(int index) const {
    return index >= 0 && index < getNumModules() ? &moduleInfos_[index] : nullptr;
}

bool AM_AudioMan::hasBypassParameter() const {
    return bypassParameter_ >= 0;
}

void AM_AudioMan::setHostBypass(bool on) {
    if (hasBypassParameter())
        setParameterValue(bypassParameter_, on ? 0.0f : 1.0f);
    else
        setHardBypass(on);
}

AM_HostIndex AM_AudioMan::getPublishedIndex(AM_ParamIndex internalIndex) const {
    const ParamInfo* info = parameterManager_ ? getParamInfo(internalIndex) : nullptr;
    return info ? info->publishedIndex : AM_HostIndex();
}

AM_ParamIndex AM_AudioMan::getInternalIndex(AM_HostIndex publishedIndex) const {
    return publishedIndex.isWithin(getNumPublishedParameters())
               ? parameterManager_->getPublishedList()[publishedIndex.number()]
               : AM_ParamIndex();
}

float AM_AudioMan::getParameterValue(AM_ParamIndex index) const {
    if (index < 0 || index >= getNumParameters()) {
        AM_STD::trace(
            "ALERT! AM_AudioMan::getParameterValue - Something is requesting unknown ParamInfo %d",
            int{index});
        return 0.0f;
    }
    return parameterManager_->getParameterValue(index);
}

void AM_AudioMan::setParameterValue(AM_ParamIndex index, float value) {
    if (index < 0 || index >= getNumParameters()) {
        AM_STD::trace(
            "ALERT! AM_AudioMan::setParameterValue - Something is requesting unknown ParamInfo %d",
            int{index});
        return;
    }
    const ParamInfo& info = parameterManager_->getTable()[index];
    if (info.kind == ParamKind::meter)
        return;
    if (std::isnan(value)) {
        AM_STD::trace("ALERT! NAN passed to setParameterValue for id: %d", int{index});
        return;
    }
    if (info.kind != ParamKind::complex)
        value = std::max(std::min(value, info.maxValue), info.minValue);
    if (info.isStoredAsInteger())
        value = std::floor(value + 0.5f);

    const bool counts = info.kind != ParamKind::target &&
                        !parameterManager_->hasFlag(index, ParamFlag::noMidiLearn);
    lastChangedParameter_ = counts ? index : 0;
    if (value != getParameterValue(index))
        parameters_->setParam(index, value, false);
}

void AM_AudioMan::setParameterValueNormalized(AM_ParamIndex index, float value) {
    if (const ParamInfo* info = getParamInfo(index))
        setParameterValue(index, std::lerp(info->minValue, info->maxValue, value));
}

void AM_AudioMan::setParameterValueFromAnyThread(AM_ParamIndex index, float value) {
    if (!waitingValues_.put(index, value))
        setParameterValue(index, value);
}

const void* AM_AudioMan::getParameterValueComplex(AM_ParamIndex index) const {
    if (index < 0 || index >= getNumParameters()) {
        AM_STD::trace(
            "ALERT! AM_AudioMan::getParameterValueComplex - Something is requesting "
            "unknown ParamInfo %d",
            int{index});
        return nullptr;
    }
    return parameterManager_->getParameterValueComplex(index).data();
}

void AM_AudioMan::setParameterValueComplex(AM_ParamIndex index, const void* data, uint32_t length) {
    if (index < 0 || index >= getNumParameters()) {
        AM_STD::trace(
            "ALERT! AM_AudioMan::setParameterValueComplex - Something is requesting "
            "unknown ParamInfo %d",
            int{index});
        return;
    }
    parameters_->setParameterValueComplex(index, data, length);
    requestRunLists();
}
