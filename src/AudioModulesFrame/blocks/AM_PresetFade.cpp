// The fade around a preset load, block by block.
#include "AudioModulesFrame/blocks/AM_PresetFade.h"

#include <algorithm>
#include <bit>

namespace {

constexpr float holdDecay = 0.99f;       // per sample
constexpr float steepestStep = 0.0005f;  // of the gain, per sample
constexpr float stepAfterCut = 0.002f;
constexpr float almostFull = 0.99999f;

// A mono host may hand in one buffer for both channels.
bool isSharedWithEarlier(float* const* outputs, int channel) {
    return std::find(outputs, outputs + channel, outputs[channel]) != outputs + channel;
}

}  // namespace

uint64_t AM_PresetFade::pack(State state) {
    return std::bit_cast<uint64_t>(state);
}

AM_PresetFade::State AM_PresetFade::unpack(uint64_t word) {
    return std::bit_cast<State>(word);
}

void AM_PresetFade::beginLoad() {
    state_.store(pack({0.0f, loading}));
}

void AM_PresetFade::endLoad() {
    state_.store(pack({0.0f, loaded}));
}

void AM_PresetFade::finish() {
    uint64_t word = state_.load();
    // A load that is under way keeps its mute.
    if (unpack(word).stage != loading)
        state_.compare_exchange_strong(word, pack({1.0f, fadeIn}));
    clearSamples();
}

bool AM_PresetFade::cut() {
    uint64_t word = state_.load();
    risesFast_ =
        unpack(word).stage == fadeIn && state_.compare_exchange_strong(word, pack({0.0f, fadeIn}));
    return risesFast_;
}

AM_PresetFade::Stage AM_PresetFade::getStage() const {
    return unpack(state_.load(std::memory_order_acquire)).stage;
}

void AM_PresetFade::clearSamples() {
    holdTaken_ = false;
    held_.fill(0.0f);
    last_.fill(0.0f);
}

bool AM_PresetFade::beginFadeIn() {
    risesFast_ = risesFast_ && getStage() == fadeIn;
    uint64_t word = pack({0.0f, loaded});
    return getStage() == loaded && state_.compare_exchange_strong(word, pack({0.0f, fadeIn}));
}

void AM_PresetFade::process(float* const* outputs, int channels, int samples,
                            std::bitset<maximumChannels> voltages) {
    if (samples <= 0)
        return;
    channels = std::min(channels, maximumChannels);

    uint64_t word = state_.load(std::memory_order_acquire);
    const State before = unpack(word);
    State after = before;
    if (before.gain == 0.0f && !holdTaken_) {
        held_ = last_;
        holdTaken_ = true;
    }
    if (before.gain < 1.0f) {
        float step = 0.0f;
        if (before.stage == fadeIn) {
            holdTaken_ = false;
            step = risesFast_
                       ? stepAfterCut
                       : std::min((1.0f - before.gain) / static_cast<float>(samples), steepestStep);
        }
        after.gain = fade(outputs, channels, samples, before, step, voltages);
        risesFast_ = risesFast_ && after.gain < 1.0f;
    }
    rememberLastSamples(outputs, channels, samples);

    // Fails when a load has begun or ended meanwhile; its word counts, and the next block sees it.
    state_.compare_exchange_strong(word, pack(after));
}

float AM_PresetFade::fade(float* const* outputs, int channels, int samples, State state, float step,
                          std::bitset<maximumChannels> voltages) {
    float reached = 0.0f;
    for (int channel = 0; channel < channels && outputs[channel]; ++channel) {
        if (isSharedWithEarlier(outputs, channel))
            continue;
        float* const output = outputs[channel];
        if (voltages[static_cast<size_t>(channel)]) {
            reached = std::min(state.gain + step * static_cast<float>(samples), 1.0f);
            if (state.stage != fadeIn)
                std::fill_n(output, samples, last_[channel]);
            continue;
        }
        float held = held_[channel];
        reached = state.gain;
        for (int i = 0; i < samples; ++i) {
            reached = std::min(reached + step, 1.0f);
            held *= holdDecay;
            output[i] = reached * output[i] + held;
        }
        held_[channel] = held;
    }
    return reached > almostFull ? 1.0f : reached;
}

void AM_PresetFade::rememberLastSamples(float* const* outputs, int channels, int samples) {
    for (int channel = 0; channel < channels && outputs[channel]; ++channel)
        last_[channel] = outputs[channel][samples - 1];
}
