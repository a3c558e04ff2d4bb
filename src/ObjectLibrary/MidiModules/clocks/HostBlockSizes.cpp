#include "ObjectLibrary/MidiModules/clocks/HostBlockSizes.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/description/HostTraits.h"

void HostBlockSizes::recognizeHost(const HostTraits& host) {
    if (!host.blocks)
        return;
    AM_STD::trace("Vantor_HostClock thinks host is %s", host.blocks->traceName);
    isKnownHost_ = true;
    setRegular(host.blocks->areRegular);
}

void HostBlockSizes::observe(int32_t samples, float sampleRate) {
    if (!isKnownHost_ && sampleRate != sampleRate_) {
        setRegular(true);
        latest_ = 0;
    }
    sampleRate_ = sampleRate;
    if (!isKnownHost_ && latest_ != 0 && samples != latest_)
        setRegular(false);
    latest_ = samples;
}

void HostBlockSizes::setRegular(bool regular) {
    if (regular == areRegular_)
        return;
    areRegular_ = regular;
    AM_STD::trace("Vantor_HostClock::setHostUsesRegularBufferSizes(%d)", regular);
}
