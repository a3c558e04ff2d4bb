#include "AudioModulesFrame/stock/AM_OutputLimiter.h"

#include "AudioModulesFrame/modules/AM_Circuit.h"

#include <algorithm>

namespace {

constexpr ParamInfo parameters[] = {
    {"Limit", "Limit", ParamKind::continuous, 1, 100, 100, ParamFlag::hidden},
};

void clip(uint32_t first, uint32_t count, circuitModule& record, globalData& globals) {
    const float limit = record.value(0);
    const uint32_t start = first * AM_SIZE_SUBBLOCK;
    for (int32_t channel = 0; channel < 2; ++channel) {
        const float* input = globals.channel(record.inputChannel, channel) + start;
        float* output = globals.channelOut(record.outputChannel, channel) + start;
        for (uint32_t i = 0; i < count * AM_SIZE_SUBBLOCK; ++i) {
            const float x = input[i] == input[i] ? input[i] : 0.0f;
            output[i] = std::clamp(x, -limit, limit);
        }
    }
}

}  // namespace

AM_OutputLimiter::AM_OutputLimiter(AM_AudioMan* owner) : AM_AudioObject(owner, "OutLim: OutLim") {
    addTypeFlags(AM_TYPE_AudioModulator);
    setParameterTable(parameters);
    setNumChannels(2);
}

ProcessFunction AM_OutputLimiter::getProcessFunction(globalData& globals) {
    return clip;
}
