// Modulation amounts that the host sends for one parameter, for all notes or for single ones.
#pragma once

#include "AudioModulesFrame/modules/AM_ParameterProcessor.h"

#include <vector>

// Tells which note a voice plays. The voice engine implements it; audio and voice threads ask.
class iProcessableParamVoiceManager {
public:
    virtual ~iProcessableParamVoiceManager() = default;

    // False, and -1 for both, for a voice that doesn't exist. `active` while its key is held.
    virtual bool getChannelAndNote(int32_t voice, int32_t& channel, int32_t& key, bool& active) = 0;
};

// A processor that adds values from outside the engine to one parameter at a time. Everything that
// changes it runs on the audio thread, while the events of a block are handled.
class AM_ParaMod : public AM_ParameterProcessor {
public:
    AM_ParaMod(AM_AudioMan* owner, std::string_view name, AM_ParameterProcessor* previous);

    // Without a provider every voice gets the newest value.
    void setVoiceInfoProvider(iProcessableParamVoiceManager* provider) { provider_ = provider; }

    // The table index of the parameter, -1 for none. A new target drops all values.
    void setTargetParameter(int32_t parameterIndex);
    int32_t getTargetParameter() const { return targetParameter_; }

    // Replaces what the channel and key had; -1 stands for all channels or all keys. `value` is in
    // the parameter's own unit, `stamp` counts sub-blocks.
    void setModValue(int32_t channel, int32_t key, float value, uint64_t stamp);
    uint64_t getLastStamp() const { return lastStamp_; }

    // Drops values that are exactly 0. True when none is left but some had been set since reset.
    bool purgeZeroValues();
    // Whether a value names a channel and a key, one of them or neither, as asked.
    bool hasValueOfKind(bool namesChannel, bool namesKey) const;

    uint32_t getNumSlots() const override { return 1; }
    int32_t getSlotTarget(uint32_t slot) const override { return targetParameter_; }
    void reset() override;

protected:
    void compileSlot(uint32_t slot, const globalData& globals, ModulationStep& step) override;

private:
    struct PModValue {
        float value;
        int16_t key;  // -1 for any
        int16_t channel;
    };

    static float computeSlot(const ModulationStep& step, const ModulationRun& run,
                             const float* settings, float base);
    // Of several values the one for any channel and this key counts first, then the one for this
    // channel and key, then that for all, then this channel's.
    float findValue(int32_t channel, int32_t key) const;

    std::vector<PModValue> values_;  // oldest first; never outgrows what the constructor reserves
    uint64_t lastStamp_ = 0;
    int32_t targetParameter_ = -1;
    iProcessableParamVoiceManager* provider_ = nullptr;
};

// The pool of these processors among which an instance shares out its host's modulation.
struct AM_PolyModulationSlots {
    uint64_t lastRefresh = 0;  // sub-block at which zero values were last purged
    std::vector<AM_ParaMod*> modulators;
};
