// Doubles and halves the sample rate of stereo signals, up to 32 times.
#pragma once

#include "AudioModulesFrame/dsp/AM_Math.h"

#include <span>

// The memory of one half-band stage: what its allpass chain returned last, section by section.
struct HalfbandStage {
    AM_math::Float4 memory[7] = {};
};

// The same for a mono signal: one value for each of the chain's two paths.
struct MonoHalfbandStage {
    float memory[7][2] = {};
};

// A low-pass of second order for the filter-cascade upsampler; both channels in lanes 0 and 1.
struct PolyphaseFilterSection {
    AM_math::Float4 ic1eq = {};
    AM_math::Float4 ic2eq = {};
    float g = 0.0f;
    float a1 = 0.0f;
    float a2 = 0.0f;
    float a3 = 0.0f;
    float k = 0.0f;
    float sampleRate = 120000.0f;

    // `resonance` goes from 0 to 1.
    void computeFilterCoefficients(float cutoff, float resonance);
    void setFilterSampleRate(float rate) { sampleRate = rate; }
    void clearFilterState() { ic1eq = ic2eq = AM_math::Float4{}; }
    AM_math::Float4 tick(AM_math::Float4 x);
};

// The resamplers of one signal path. A resampled buffer holds stereo frames (left, right, left,
// right...), `factor` of them for every sample of the two channels. The stages remember their
// signal, so every signal needs its own and has to be processed without gaps; a stage filled with
// zeros is a cleared one. Nothing here allocates.
//
// The plain functions work on stages that a module keeps in its own state. `longFilters` chooses
// the steep half-band filters (for oscillators, mixer noise, filter and wavefolder) over the short
// ones.
class AM_Polyphase {
public:
    static constexpr int maximumStages = 5;
    static constexpr int maximumFactor = 1 << maximumStages;

    HalfbandStage upStages[maximumStages];
    HalfbandStage downStages[maximumStages];
    PolyphaseFilterSection filterSections[4];
    bool filterCascade = false;  // upsample_Interleave zero-stuffs through the filter sections
    bool longFilters = false;
    int cascadeFactor = 0;  // what the filter sections are set for; 0 before the first call

    // Clears all memory; the two modes stay.
    void initState();

    // Converts n samples of two channels into factor * n stereo frames.
    void upsample_Interleave(float* output, const float* left, const float* right, int n,
                             int factor);

    // ---- any factor from 1 to 32, a power of two ----

    // One stereo signal on its way up or down.
    struct Upsampled {
        float* output;
        const float* left;
        const float* right;
        HalfbandStage* stages;
    };
    struct Downsampled {
        float* left;
        float* right;
        float* buffer;  // overwritten
        HalfbandStage* stages;
    };

    // What goes its way alone takes less time. Its phases change a little, so it doesn't stay in
    // step with a signal beside it.
    enum class Way : uint8_t { besideOthers, alone };

    // Several signals at once, in less time than one by one and with the same result to the bit.
    static void upsample(std::span<const Upsampled> signals, int n, int factor, bool longFilters,
                         Way way = Way::besideOthers);
    static void downsample(std::span<const Downsampled> signals, int n, int factor,
                           bool longFilters, Way way = Way::besideOthers);

    // The same for mono signals, in half the time. `steps` is the resampled buffer, with up to
    // maximumMonoSteps values, four of them at least.
    static constexpr int maximumMonoSteps = 512;
    struct MonoSignal {
        float* samples;
        float* steps;
        MonoHalfbandStage* stages;
    };
    static void upsample(std::span<const MonoSignal> signals, int n, int factor, bool longFilters,
                         Way way = Way::besideOthers);
    static void downsample(std::span<const MonoSignal> signals, int n, int factor, bool longFilters,
                           Way way = Way::besideOthers);

    // ---- one signal ----

    static void interleave(int n, float* output, const float* left, const float* right);
    static void upsample2x(float* output, const float* left, const float* right, int n,
                           HalfbandStage* stage, bool longFilters) {
        const Upsampled signal{output, left, right, stage};
        upsample({&signal, 1}, n, 2, longFilters);
    }
    static void downsample2x(float* left, float* right, float* buffer, int n, HalfbandStage* stage,
                             bool longFilters) {
        const Downsampled signal{left, right, buffer, stage};
        downsample({&signal, 1}, n, 2, longFilters);
    }

    // Doubles n stereo frames in place.
    static void upsample2xInPlace(float* buffer, int n, HalfbandStage* stage, bool longFilters);

private:
    void upsampleByCascade(float* output, const float* left, const float* right, int n, int factor);
};
