// One effect by itself, between a signal and a listener.
#pragma once

#include "AudioModulesFrame/dsp/AM_DSP.h"
#include "support/Measure.h"
#include "support/RenderHarness.h"

#include <cmath>
#include <cstdint>
#include <functional>
#include <numbers>
#include <span>
#include <vector>

// Builds a harness, adds one Effect to it and lets a test feed, set, render and read that effect.
// Input functions map a sample index to a value, and render() appends to the channels that left()
// and right() show. The members must stay in this order, because effect is bound to what harness
// returns and harness has to exist by then.
template <typename Effect>
struct EffectPlayer {
    template <typename... Arguments>
    explicit EffectPlayer(double rate = 48000.0, uint32_t numVoices = 1, Arguments... arguments)
        : sampleRate(rate),
          harness(rate, numVoices),
          effect(harness.template add<Effect>(arguments...)) {
        harness.start();
        feed([](uint64_t) { return 0.0f; });
    }

    void set(const char* parameter, float value) { harness.set(effect, parameter, value); }
    void feed(std::function<float(uint64_t)> left, std::function<float(uint64_t)> right) {
        harness.setInput(RenderHarness::leftOutput, std::move(left));
        harness.setInput(RenderHarness::rightOutput, std::move(right));
    }
    // Each side gets its own copy of the function, so one with state, like the noise below, gives
    // both sides equal values when they are called alike.
    void feed(const std::function<float(uint64_t)>& both) { feed(both, both); }
    void feedSine(double frequency, float amplitude) {
        const double step = 2.0 * std::numbers::pi * frequency / sampleRate;
        feed([=](uint64_t n) {
            return amplitude * static_cast<float>(std::sin(step * static_cast<double>(n)));
        });
    }
    // White, the same on both sides, for the first seconds.
    void feedNoise(float amplitude, double seconds) {
        // The generator advances inside the lambda, hence mutable. sampleRate is read through
        // this, so the player must stay where it is while the feed is in use.
        feed([=, this, noise = NoiseGenerator()](uint64_t n) mutable {
            return static_cast<double>(n) < seconds * sampleRate
                       ? fastRandomRange(-amplitude, amplitude, noise)
                       : 0.0f;
        });
    }
    // One sample, so many seconds after the start.
    void feedClick(double time) {
        const auto sample = static_cast<uint64_t>(std::llround(time * sampleRate));
        feed([=](uint64_t n) { return n == sample ? 1.0f : 0.0f; });
    }
    // Renders and returns only what is new.
    std::span<const float> render(double seconds, int32_t channel = RenderHarness::leftOutput) {
        // The channel keeps growing from call to call, so its old length marks where the new part
        // starts. The span views the harness's buffer, which a later render may move.
        const size_t before = harness.getChannel(channel).size();
        harness.render(seconds);
        return std::span(harness.getChannel(channel)).subspan(before);
    }
    const std::vector<float>& left(uint32_t voice = 0) const {
        return harness.getChannel(RenderHarness::leftOutput, voice);
    }
    const std::vector<float>& right(uint32_t voice = 0) const {
        return harness.getChannel(RenderHarness::rightOutput, voice);
    }
    // What a steady sine of this frequency becomes, as a factor.
    double measureGain(double frequency) {
        constexpr float amplitude = 0.01f;
        feedSine(frequency, amplitude);
        // This half second is thrown away so that the effect can settle. At 48 kHz the next one
        // has 24000 samples, of which Spectrum uses the last 16384.
        harness.render(0.5);
        return Measure::Spectrum(render(0.5), sampleRate).amplitudeAt(frequency) / amplitude;
    }

    double sampleRate;
    RenderHarness harness;
    Effect& effect;
};
