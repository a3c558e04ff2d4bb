// How hosts, editors and modules read and set parameters.
#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/engine/AM_AudioManager.h"
#include "AudioModulesFrame/parameters/AM_ParaMan.h"

#include <algorithm>
#include <cmath>

const ParamInfo* AM_AudioMan::getParamInfo(int index, bool published) const {
    if (index < 0 || index >= getNumParameters(published)) {
        AM_STD::trace("ALERT! Something is requesting unknown ParamInfo %d (773)", index);
        AM_STD::printStackTrace();
        return nullptr;
    }
    return &parameterManager_->getTable()[published ? getInternalIndex(index) : index];
}

int AM_AudioMan::getNumParameters(bool published) const {
    if (!parameterManager_)
        return 0;
    return static_cast<int>(published ? parameterManager_->getPublishedList().size()
                                      : parameterManager_->getTable().size());
}

int AM_AudioMan::getNumInternalParameters() const {
    return getNumParameters(false);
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
        setParameterValue(bypassParameter_, on ? 0.0f : 1.0f, false);
    else
        setHardBypass(on);
}

int AM_AudioMan::getPublishedIndex(int internalIndex) const {
    const ParamInfo* info = parameterManager_ ? getParamInfo(internalIndex, false) : nullptr;
    return info ? info->publishedIndex : -1;
}

int AM_AudioMan::getInternalIndex(int publishedIndex) const {
    return publishedIndex >= 0 && publishedIndex < getNumParameters(true)
               ? parameterManager_->getPublishedList()[publishedIndex]
               : -1;
}

float AM_AudioMan::getParameterValue(int index, bool published) const {
    if (index < 0 || index >= getNumParameters(published)) {
        AM_STD::trace(
            "ALERT! AM_AudioMan::getParameterValue - Something is requesting unknown ParamInfo %d",
            index);
        return 0.0f;
    }
    return parameterManager_->getParameterValue(index, published);
}

void AM_AudioMan::setParameterValue(int index, float value, bool published) {
    if (index < 0 || index >= getNumParameters(published)) {
        AM_STD::trace(
            "ALERT! AM_AudioMan::setParameterValue - Something is requesting unknown ParamInfo %d",
            index);
        return;
    }
    const int internal = published ? getInternalIndex(index) : index;
    const ParamInfo& info = parameterManager_->getTable()[internal];
    if (info.kind == ParamKind::meter)
        return;
    if (std::isnan(value)) {
        AM_STD::trace("ALERT! NAN passed to setParameterValue for id: %d", index);
        return;
    }
    if (info.kind != ParamKind::complex)
        value = std::max(std::min(value, info.maxValue), info.minValue);
    if (info.isStoredAsInteger())
        value = std::floor(value + 0.5f);

    const bool counts = info.kind != ParamKind::target &&
                        !parameterManager_->hasFlag(internal, ParamFlag::noMidiLearn);
    lastChangedParameter_ = counts ? internal : 0;
    if (value != getParameterValue(internal, false))
        parameters_->setParam(internal, value, false);
}

void AM_AudioMan::setParameterValueNormalized(int index, float value, bool published) {
    if (const ParamInfo* info = getParamInfo(index, published))
        setParameterValue(index, std::lerp(info->minValue, info->maxValue, value), published);
}

void AM_AudioMan::setParameterValueFromAnyThread(int index, float value) {
    if (!waitingValues_.put(index, value))
        setParameterValue(index, value, false);
}

const void* AM_AudioMan::getParameterValueComplex(int index) const {
    if (index < 0 || index >= getNumInternalParameters()) {
        AM_STD::trace(
            "ALERT! AM_AudioMan::getParameterValueComplex - Something is requesting "
            "unknown ParamInfo %d",
            index);
        return nullptr;
    }
    return parameterManager_->getParameterValueComplex(index).data();
}

void AM_AudioMan::setParameterValueComplex(int index, const void* data, uint32_t length) {
    if (index < 0 || index >= getNumInternalParameters()) {
        AM_STD::trace(
            "ALERT! AM_AudioMan::setParameterValueComplex - Something is requesting "
            "unknown ParamInfo %d",
            index);
        return;
    }
    parameters_->setParameterValueComplex(index, data, length);
    requestRunLists();
}
