// The two bucket-brigade lines of the delay: chains of capacitors that hand their charge on with
// every tick of a clock.
#pragma once

#include "AudioModulesFrame/dsp/AM_DSP.h"
#include "Projects/Vantor/effects/BlockDelay.h"

#include <array>
#include <cstddef>
#include <cstdint>

// How the lines are built.
struct BucketFlavour {
    float inputRatio;           // clock rate to the cutoff of the filters around the lines
    float reconstructionRatio;  // a quarter of the clock rate to the cutoff in the feedback
    float resonance;            // there, 0 to 1
    float noiseLevel;
    float noiseNote;     // cutoff of the noise
    float regeneration;  // gain of the feedback at 100 %
    bool hasCompander;
    float saturation;  // level at which the feedback behind a compander limits
};

// A level that the compander follows; `x` is the signal.
AM_INLINE AM_math::Float4 follow(AM_math::Float4 level, AM_math::Float4 x, float pole) {
    const AM_math::Float4 size = AM_math::fabs(x);
    return size + pole * (level - size);
}

// Left and right run side by side, each with a clock of its own.
class BucketLines {
public:
    static constexpr uint32_t maxBuckets = 65000;
    static constexpr float minClock = 0.001f;  // ticks per frame
    static constexpr float maxClock = 3.9f;
    static constexpr float companderTime = 50.0f;                               // milliseconds
    static constexpr size_t memorySize = 2 * BlockDelay::getMemorySize(65536);  // floats

    struct Setting {
        BucketFlavour flavour;
        uint32_t numBuckets;          // of both lines
        std::array<float, 2> taps;    // buckets after which each line is heard
        std::array<float, 2> clocks;  // ticks per frame
        float regeneration;           // 0 to 1
        float frameRate;

        float getClockRate() const { return 0.5f * (clocks[0] + clocks[1]) * frameRate; }
        // Seconds between a sound and its echo. Endless where echoes hardly fade, and where the
        // lines' hiss may grow by itself.
        float getLongestPause() const;
    };

    explicit BucketLines(float* memory);
    void reset();
    // Replaces interleaved frames, an even number, by what the lines put out.
    void process(const Setting& setting, float* frames, uint32_t numFrames);

private:
    using Float4 = AM_math::Float4;

    // What a tick drives, left and right in the first two lanes.
    struct Circuit {
        BasicSvf<Float4> reconstruction;
        BasicSvf<Float4> blocker;  // keeps a constant from circulating
        BasicSvf<Float4> noiseFilter;
        Float4 compression = {};  // levels that the compander follows
        Float4 expansion = {};
        float companderPole = 0.0f;

        void set(const Setting& setting);
        // Takes what leaves the last bucket and what comes in; returns what enters the first one.
        template <bool hasCompander>
        Float4 tick(Float4 leaving, Float4 entering, Float4 noise, float regeneration,
                    float saturation);
        void copyLane(const Circuit& other, uint32_t lane);
    };

    void processBatch(const Setting& setting, float* frames, uint32_t numFrames);
    void sampleFrames(const Setting& setting, const float* frames, uint32_t numFrames,
                      const uint32_t* numTicks, float* entering);
    template <bool hasCompander>
    void runTicks(const Setting& setting, const float* entering, const uint32_t* numTicks);
    void readTaps(const Setting& setting, const uint32_t* numTicks, float* frames,
                  uint32_t numFrames) const;

    std::array<BlockDelay, 2> lines_;
    std::array<double, 2> phases_ = {};  // of the clocks: ticks since the last one
    Circuit circuit_;
    LinearRamp regeneration_;
    NoiseGenerator noise_;
    std::array<float, 2> lastFrame_ = {};
};
