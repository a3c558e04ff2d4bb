// The distortion of each voice: three ways to clip, and one to ruin the resolution.
#pragma once

#include "AudioModulesFrame/stock/AM_SimpleAudioObject.h"

class AM_DistortionBrannock : public AM_SimpleAudioObject {
public:
    explicit AM_DistortionBrannock(AM_AudioMan* owner);

protected:
    std::unique_ptr<Voice> constructVoice() override;

private:
    class DistortionBrannockVoice;
};
