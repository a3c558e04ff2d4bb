/*
 * Takes a block through the tape path: the frames are split into channels, upsampled, moved by the
 * transport, recorded and played by the tape, brought back down and faded in. `set` derives the
 * rates and noise gains that `process` relies on, so it comes first. The filter stages, the
 * presence of a signal and the fade carry over between blocks until `reset`; `changeTape` restarts
 * just the tape and the fade.
 */
#include "ObjectLibrary/tape/ZavuveCore.h"

#include "AudioModulesFrame/basics/AM_GlobalData.h"

#include <algorithm>

using AM_math::dbToGain;
using AM_math::Float4;

namespace {

constexpr uint32_t maxTransportFactor = 4;

// Keeps the tape rate near 400 kHz or below for the usual rates: 48 kHz times 8, 96 kHz times 4
// and 192 kHz times 2 all give 384 kHz.
uint32_t getOversampling(float sampleRate) {
    return sampleRate > 96000.0f ? 2 : sampleRate > 48000.0f ? 4 : 8;
}

}  // namespace

void ZavuveCore::set(const ZavuveSettings& settings) {
    sampleRate_ = settings.sampleRate;
    factor_ = getOversampling(sampleRate_);
    const float tapeRate = static_cast<float>(factor_) * sampleRate_;
    // From 88.2 kHz on, the transport has twice as many frames as it is told, so wow is quicker and
    // shallower. Sounds have been made with it.
    transport_.set(settings, 0.5f * tapeRate);
    tape_.set(settings, tapeRate);

    // A speed of 15 takes 6 dB off the hiss.
    const float fastTapeIsQuiet = -0.4f * settings.speed;
    hiss_ = dbToGain(settings.hiss + settings.getTape().hiss + fastTapeIsQuiet);
    asperity_ = dbToGain(settings.asperity + 60.0f);
    mutesNoise_ = settings.mutesNoise;
    fadeInShare_ = getOnePoleShare(100.0f, sampleRate_);
}

void ZavuveCore::reset() {
    std::fill(std::begin(upStages_), std::end(upStages_), HalfbandStage{});
    std::fill(std::begin(downStages_), std::end(downStages_), HalfbandStage{});
    presence_ = Float4{};
    transport_.reset();
    changeTape();
}

void ZavuveCore::changeTape() {
    tape_.reset();
    fadeIn_ = 0.0f;
}

// Works in place on 1 to AM_SIZE_BUFFER frames: the local buffers hold no more, and `followSignal`
// divides by the number.
void ZavuveCore::process(std::span<Float4> frames) {
    const auto numFrames = static_cast<uint32_t>(frames.size());
    const auto n = static_cast<int>(numFrames);
    float left[AM_SIZE_BUFFER];
    float right[AM_SIZE_BUFFER];
    float buffer[2 * maxFactor * AM_SIZE_BUFFER];
    for (uint32_t i = 0; i < numFrames; ++i) {
        left[i] = frames[i][0];
        right[i] = frames[i][1];
    }

    // At a factor of 8 the transport works at 4 times the rate, and the third stage doubles its
    // result for the tape. At 4 or 2 both run at the same rate.
    const uint32_t transportFactor = std::min(factor_, maxTransportFactor);
    const AM_Polyphase::Upsampled recorded{buffer, left, right, upStages_};
    AM_Polyphase::upsample({&recorded, 1}, n, static_cast<int>(transportFactor), false);
    transport_.process(buffer, transportFactor * numFrames);
    if (factor_ > maxTransportFactor)
        AM_Polyphase::upsample2xInPlace(buffer, 4 * n, &upStages_[2], false);

    // This has to read the frames before the loop at the end overwrites them with the output.
    followSignal(frames);
    const Float4 noise = mutesNoise_ ? presence_ : Float4{} + 1.0f;
    tape_.process(buffer, factor_ * numFrames,
                  {hiss_ * noise, asperity_ * transport_.getNoiseLevel() * noise});

    const AM_Polyphase::Downsampled played{left, right, buffer, downStages_};
    AM_Polyphase::downsample({&played, 1}, n, static_cast<int>(factor_), false,
                             AM_Polyphase::Way::alone);
    float fadeIn = fadeIn_;  // a copy stays in registers
    for (uint32_t i = 0; i < numFrames; ++i) {
        // Bias, head and output come up together.
        frames[i] = fadeIn * fadeIn * fadeIn * Float4{left[i], right[i]};
        fadeIn += fadeInShare_ * (1.0f - fadeIn);
    }
    fadeIn_ = fadeIn;
}

// Once per call is enough for something that takes a twentieth of a second.
void ZavuveCore::followSignal(std::span<const Float4> frames) {
    // About -70 dB; each channel counts its own frames above it.
    constexpr float threshold = 20.0f / 65536.0f;
    Float4 numLoud = {};
    for (const Float4& frame : frames) {
        const Float4 size = AM_math::fabs(frame);
        numLoud += size > threshold ? Float4{} + 1.0f : Float4{};
    }
    const auto numFrames = static_cast<float>(frames.size());
    // The filter steps once per call, so its rate is that of the calls: 64 frames at 44.1 kHz make
    // 689 a second. That keeps its speed much the same for any block size.
    const float share = getOnePoleShare(3.3333f, sampleRate_ / numFrames);
    presence_ += share * (numLoud / numFrames - presence_);
    // The tape takes two stereo frames at once, so left and right are repeated in the upper lanes.
    presence_ = __builtin_shufflevector(presence_, presence_, 0, 1, 0, 1);
}
