// The last module of an instance: no signal leaves it above a fixed ceiling.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

// Clips a pair of channels to plus and minus its hidden parameter "Limit"; what isn't a number
// becomes silence.
class AM_OutputLimiter : public AM_AudioObject {
public:
    explicit AM_OutputLimiter(AM_AudioMan* owner);

    ProcessFunction getProcessFunction(globalData& globals) override;
};
