#include "Projects/Vantor/effects/Brannock_Reverb.h"

#include "AudioModulesFrame/dsp/AM_Polyphase.h"
#include "AudioModulesFrame/stock/AM_StereoSpan.h"
#include "Projects/Vantor/effects/PlateReverb.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

using AM_math::Float4;
using AM_math::load;

namespace {

using enum ParamKind;

enum Parameter : uint32_t { preDelay, damp, decay, size, tone, width, mix, pan };

constexpr ParamInfo parameters[] = {
    {"Pre", "Pre-Delay", continuous, 0, 250, 0, ParamFlag::knob},
    {"Damp", "Damp", continuous, 0, 100, 80, ParamFlag::knob},
    {"Decay", "Decay", continuous, 0, 100, 50, ParamFlag::knob},
    {"Size", "Size", continuous, 1, 200, 100, ParamFlag::knob},
    {"Tone", "Tone", continuous, -100, 100, 0, ParamFlag::knob},
    {"Width", "Width", continuous, 0, 100, 75, ParamFlag::knob},
    {"Mix", "Dry/Wet Mix", continuous, 0, 100, 20, ParamFlag::knob},
    {"Pan", "Pan", continuous, -100, 100, 0, ParamFlag::knob | ParamFlag::hidden},
};

PlateReverb::Settings getSettings(const circuitModule& record) {
    return {.preDelay = 0.001f * record.value(preDelay),
            .size = 0.01f * record.value(size),
            .decay = 0.01f * record.value(decay),
            .damping = 0.01f * record.value(damp),
            .highpass = getCutoffFrequency(std::max(10.0f, 1.25f * record.value(tone) + 10.0f)),
            .lowpass = getCutoffFrequency(std::min(155.0f, 1.05f * record.value(tone) + 150.0f))};
}

enum Path : uint32_t { dry, leftToLeft, leftToRight, rightToLeft, rightToRight, numPaths };
using Gains = std::array<float, numPaths>;

Gains getGains(const float* values) {
    const float wet = 0.01f * values[mix];
    // Places from 0, left, to 1, right. The closer the centre is to a side, the narrower.
    const float side = 0.01f * values[pan];
    const float centre = 0.5f + 0.5f * side;
    const float reach = 0.005f * values[width] * (1.0f - std::abs(side));
    const float left = std::clamp(centre - reach, 0.0f, 1.0f);
    const float right = std::clamp(centre + reach, 0.0f, 1.0f);
    const float scale = 0.2f * wet;
    return {std::sqrt(1.0f - wet), scale * std::sqrt(1.0f - left), scale * std::sqrt(left),
            scale * std::sqrt(1.0f - right), scale * std::sqrt(right)};
}

constexpr uint32_t factor = 2;  // the plate runs at twice the sample rate

}  // namespace

struct Brannock_Reverb::State {
    explicit State(float* memory) : plate(memory) {}

    PlateReverb plate;
    HalfbandStage upsampler;
    HalfbandStage downsampler;
    std::array<LinearRamp, numPaths> gains;

    // Replaces a signal by the two outputs of the plate.
    void renderPlate(const PlateReverb::Settings& settings, float sampleRate, uint32_t count,
                     float* left, float* right);
};

Brannock_Reverb::Brannock_Reverb(AM_AudioMan* owner) : AM_AudioObject(owner, "Devava: Devava") {
    setParameterTable<parameters, pan>();
    setNumChannels(2);
}

uint32_t Brannock_Reverb::getStateMemorySize() const {
    return sizeof(State);
}

void Brannock_Reverb::initialize() {
    makeStatesWithMemory<State>(PlateReverb::getMemorySize());
}

void Brannock_Reverb::reset() {
    const Gains gains = getGains(getParameterMemory());
    forEachState<State>([&](State& state) {
        state.plate.reset();
        state.upsampler = state.downsampler = {};
        for (uint32_t i = 0; i < numPaths; ++i)
            state.gains[i] = {gains[i]};
    });
}

ProcessFunction Brannock_Reverb::getProcessFunction(globalData&) {
    return reverberate;
}

void Brannock_Reverb::reverberate(uint32_t first, uint32_t count, circuitModule& record,
                                  globalData& globals) {
    StereoSpan span(first, count, record, globals);
    State& state = record.getState<State>();
    float left[AM_SIZE_BUFFER];
    float right[AM_SIZE_BUFFER];
    InputShare inputShare(record);
    for (uint32_t i = 0; i < span.numSamples; i += 4) {
        const Float4 middle = 0.5f * (load(span.left + i) + load(span.right + i));
        AM_math::store(left + i, inputShare.next4() * middle);
    }
    const PlateReverb::Settings settings = getSettings(record);
    state.renderPlate(settings, globals.sampleRate, span.numSamples, left, right);
    record.echoPeak = std::max(AM_math::findPeak(left, span.numSamples),
                               AM_math::findPeak(right, span.numSamples));
    constexpr float lasting = 0.98f;
    if (settings.decay > lasting)
        record.echoPause = std::numeric_limits<float>::infinity();

    const Gains targets = getGains(record.parameters);
    std::array<LinearRamp, numPaths> gains = state.gains;
    for (uint32_t i = 0; i < numPaths; ++i)
        gains[i].setTarget(targets[i], span.numSamples);
    for (uint32_t i = 0; i < span.numSamples; i += 4) {
        const Float4 dryGain = gains[dry].next4();
        const Float4 l = load(left + i);
        const Float4 r = load(right + i);
        AM_math::store(span.outputLeft + i, dryGain * load(span.left + i) +
                                                gains[leftToLeft].next4() * l +
                                                gains[rightToLeft].next4() * r);
        AM_math::store(span.outputRight + i, dryGain * load(span.right + i) +
                                                 gains[leftToRight].next4() * l +
                                                 gains[rightToRight].next4() * r);
    }
    state.gains = gains;
}

void Brannock_Reverb::State::renderPlate(const PlateReverb::Settings& settings, float sampleRate,
                                         uint32_t count, float* left, float* right) {
    constexpr uint32_t maxFrames = factor * AM_SIZE_BUFFER;
    float frames[2 * maxFrames];
    float input[maxFrames];
    float plateLeft[maxFrames];
    float plateRight[maxFrames];
    const auto numSamples = static_cast<int>(count);
    const uint32_t numFrames = factor * count;

    AM_Polyphase::upsample2x(frames, left, left, numSamples, &upsampler, false);
    for (uint32_t i = 0; i < numFrames; ++i)
        input[i] = frames[2 * i];
    plate.render(settings, factor * sampleRate, input, numFrames, plateLeft, plateRight);
    AM_Polyphase::interleave(static_cast<int>(numFrames), frames, plateLeft, plateRight);
    AM_Polyphase::downsample2x(left, right, frames, numSamples, &downsampler, false);
}
