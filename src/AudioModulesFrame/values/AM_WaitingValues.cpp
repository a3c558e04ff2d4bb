#include "AudioModulesFrame/values/AM_WaitingValues.h"

#include "AudioModulesFrame/values/AM_IParameterProvider.h"

#include <cmath>

void AM_WaitingValues::makePlaces(std::span<const ParamInfo> table) {
    for (const ParamInfo& info : table) {
        if (info.hostFlags & ParamHostFlag::mainThreadOnly)
            places_.emplace(info.ParamID, noValue);
    }
}

bool AM_WaitingValues::put(AM_ParamIndex index, float value) {
    const auto place = places_.find(index);
    if (place == places_.end())
        return false;
    place->second = value;
    return true;
}

void AM_WaitingValues::deliver(AM_IParameterProvider& parameters) {
    for (auto& [index, place] : places_) {
        if (const float value = place.exchange(noValue); !std::isnan(value))
            parameters.setParameterValue(index, value);
    }
}
