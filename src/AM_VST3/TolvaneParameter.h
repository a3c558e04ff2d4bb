// A parameter's values as VST 3 counts them: from 0 to 1, in equal shares for the steps of a
// switch.
#pragma once

#include "AudioModulesFrame/hosts/HostParameters.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

class TolvaneParameter {
public:
    explicit TolvaneParameter(const ParamInfo& info) : info_(info) {}

    // 0 for a continuous parameter.
    int32_t getStepCount() const {
        return info_.kind == ParamKind::integer
                   ? static_cast<int32_t>(info_.maxValue - info_.minValue)
                   : 0;
    }
    double toPlain(double normalized) const {
        const int32_t steps = getStepCount();
        if (steps <= 0)
            return HostParameters::fromNormalized(info_, normalized);
        return info_.minValue + std::min<double>(steps, std::floor(normalized * (steps + 1)));
    }
    double toNormalized(double plain) const { return HostParameters::toNormalized(info_, plain); }

private:
    const ParamInfo& info_;
};
