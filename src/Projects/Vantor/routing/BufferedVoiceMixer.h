// Sums the voices and gives the rest of the instrument one value for each of their signals.
#pragma once

#include "ObjectLibrary/MidiModules/voices/BufferedVoiceCircuit.h"

#include <vector>

// Stands right behind the voice circuit. Modules behind it read the voices' modulation sources as
// it leaves them.
class AM_DefaultBufferedVoiceMixer : public AM_ABufferedVoiceMixer {
public:
    enum class Merge : int32_t {
        last,  // of the voice that started last, from the moment it starts
        max,   // the largest of all voices in use
    };

    explicit AM_DefaultBufferedVoiceMixer(AM_AudioMan* owner);

    void setStateProvider(AM_BufferedVoiceCircuitStateProvider* provider) override {
        voices_ = provider;
    }

    // Before rendering. Source 0, the answer for a name that doesn't exist, is ignored.
    void mergeSource(uint32_t source, Merge merge);

    ProcessFunction getProcessFunction(globalData& globals) override;

private:
    struct MergedSource {
        uint32_t lane;
        Merge merge;
    };

    static void mixVoices(uint32_t first, uint32_t count, circuitModule& record,
                          globalData& globals);
    void sumChannels(globalData& globals) const;
    void copyLast(uint32_t lane, float* out) const;
    void findMaximum(uint32_t lane, float* out) const;

    AM_BufferedVoiceCircuitStateProvider* voices_ = nullptr;
    std::vector<MergedSource> mergedSources_;
    uint32_t previousVoice_ = 0;  // the last one to start before this chunk
    uint32_t lastVoice_ = 0;
};
