// A modulation source that runs through its cycle in step with the song.
#pragma once

#include "AudioModulesFrame/modules/AM_AudioObject.h"

// Keeps no phase of its own: when the host jumps, so does the source.
class AM_HostSyncPhaseGenerator : public AM_AudioObject {
public:
    explicit AM_HostSyncPhaseGenerator(AM_AudioMan* owner);

    void getModSourceName(uint32_t index, ModSourceName& out) override;
    void process(uint32_t first, uint32_t count, circuitModule& record,
                 globalData& globals) override;
};
