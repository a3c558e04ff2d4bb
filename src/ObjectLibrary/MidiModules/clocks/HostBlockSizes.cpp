#include "ObjectLibrary/MidiModules/clocks/HostBlockSizes.h"

#include "AM_STD/AM_Trace.h"

namespace {

struct KnownHost {
    std::string_view beginning;  // of its name
    const char* shownName;
    bool hasRegularBlocks;
};

constexpr KnownHost knownHosts[] = {
    {"Cuba", "steinberg thingy", true},
    {"Nuen", "steinberg thingy", true},
    {"Live", "live", false},
    {"Digital Performer", "digital performer", true},
    {"REAPER", "reaper", false},
    {"Logic", "logic", true},
    {"PreSonus", "PreSonus Studio One", true},
    {"SONAR", "Sonar", true},
    {"Komplete Kontrol", "Komplete Kontrol", true},
};

}  // namespace

void HostBlockSizes::recognizeHost(std::string_view name) {
    for (const KnownHost& host : knownHosts) {
        if (!name.starts_with(host.beginning))
            continue;
        AM_STD::trace("Vantor_HostClock thinks host is %s", host.shownName);
        isKnownHost_ = true;
        setRegular(host.hasRegularBlocks);
    }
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
