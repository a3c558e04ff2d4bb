// Measuring the channels of one block.
#include "AudioModulesFrame/blocks/AM_LevelMeters.h"

#include "AudioModulesFrame/dsp/AM_Math.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr float missingLevel = -1.0f;
constexpr float silenceDb = -100.0f;
constexpr double peakHoldSeconds = 4.0;
constexpr float smallestHeldPeak = 1e-5f;

struct Reading {
    float level;
    float peak;
};

// Four running peaks, so that the loop works on vectors.
Reading measureChannel(const float* samples, int count, float previousLevel, float previousPeak) {
    using AM_math::Float4;
    const float start = previousPeak * 0.999f;
    Float4 peaks{start, start, start, start};
    Float4 squares{};
    for (int i = 0; i + 4 <= count; i += 4) {
        const Float4 x{samples[i], samples[i + 1], samples[i + 2], samples[i + 3]};
        const Float4 magnitude = AM_math::fabs(x);
        const Float4 decayed = peaks * 0.997f;
        peaks = magnitude > decayed ? magnitude : decayed;
        squares += x * x;
    }
    float power =
        (squares[0] + squares[1] + squares[2] + squares[3]) * 0.03f / static_cast<float>(count);
    if (power == 0.0f)
        power = std::numeric_limits<float>::epsilon();
    return {std::sqrt(power) + 0.93f * std::max(previousLevel, 0.0f),
            (peaks[0] + peaks[1] + peaks[2] + peaks[3]) * 0.25f};
}

void setReading(AM_LevelMeters::Side& side, int channel, Reading reading) {
    side.level[channel].store(reading.level, std::memory_order_relaxed);
    side.peak[channel].store(reading.peak, std::memory_order_relaxed);
}

// Returns the largest level and the largest peak.
Reading measureSide(AM_LevelMeters::Side& side, const float* const* channels, int count,
                    int samples) {
    Reading loudest{0.0f, 0.0f};
    for (int channel = 0; channel < AM_LevelMeters::maximumChannels; ++channel) {
        if (channel >= count || !channels[channel]) {
            setReading(side, channel, {missingLevel, 0.0f});
            continue;
        }
        const Reading reading = measureChannel(channels[channel], samples,
                                               side.level[channel].load(std::memory_order_relaxed),
                                               side.peak[channel].load(std::memory_order_relaxed));
        setReading(side, channel, reading);
        loudest.level = std::max(loudest.level, reading.level);
        loudest.peak = std::max(loudest.peak, reading.peak);
    }
    side.levelDb = AM_math::ampToDbFast(loudest.level);
    side.peakDb = AM_math::ampToDbFast(loudest.peak);
    return loudest;
}

}  // namespace

void AM_LevelMeters::measureInputs(const float* const* channels, int count, int samples) {
    if (samples > 0)
        measureSide(inputs_, channels, count, samples);
}

void AM_LevelMeters::measureOutputs(const float* const* channels, int count, int samples,
                                    double secondsPerSample) {
    if (samples <= 0)
        return;
    const float peak = measureSide(outputs_, channels, count, samples).peak;
    heldPeakAge_ += samples * secondsPerSample;
    if (heldPeakAge_ > peakHoldSeconds && heldOutputPeak_ > smallestHeldPeak)
        heldOutputPeak_ *= 0.9f;
    if (peak > heldOutputPeak_) {
        heldOutputPeak_ = peak;
        heldPeakAge_ = 0.0;
    }
}

void AM_LevelMeters::clearInputs() {
    for (int channel = 0; channel < maximumChannels; ++channel)
        setReading(inputs_, channel, {0.0f, missingLevel});
    inputs_.levelDb = silenceDb;
    inputs_.peakDb = silenceDb;
}

void AM_LevelMeters::clear(int channels) {
    for (int channel = 0; channel < maximumChannels; ++channel) {
        const Reading reading =
            channel < channels ? Reading{0.0f, 0.0f} : Reading{missingLevel, 0.0f};
        setReading(inputs_, channel, reading);
        setReading(outputs_, channel, reading);
    }
}
