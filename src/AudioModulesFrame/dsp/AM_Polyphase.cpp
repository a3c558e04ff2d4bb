#include "AudioModulesFrame/dsp/AM_Polyphase.h"

#include "AM_STD/AM_Trace.h"
#include "AudioModulesFrame/dsp/AM_Polyphase_Kernels.h"

#include <cmath>
#include <numbers>

void PolyphaseFilterSection::computeFilterCoefficients(float cutoff, float resonance) {
    g = std::tan(std::numbers::pi_v<float> * cutoff / sampleRate);
    k = 2.0f - 2.0f * resonance;
    a1 = 1.0f / ((k + g) * g + 1.0f);
    a2 = a1 * g;
    a3 = a2 * g;
}

Float4 PolyphaseFilterSection::tick(Float4 x) {
    const Float4 t3 = x - ic2eq;
    const Float4 band = a1 * ic1eq + a2 * t3;
    const Float4 low = ic2eq + a2 * ic1eq + a3 * t3;
    ic1eq = 2.0f * band - ic1eq;
    ic2eq = 2.0f * low - ic2eq;
    return low;
}

void AM_Polyphase::initState() {
    std::fill(std::begin(upStages), std::end(upStages), HalfbandStage{});
    std::fill(std::begin(downStages), std::end(downStages), HalfbandStage{});
    for (PolyphaseFilterSection& section : filterSections) {
        section.clearFilterState();
        section.setFilterSampleRate(120000.0f);
    }
    cascadeFactor = 0;
}

void AM_Polyphase::interleave(int n, float* output, const float* left, const float* right) {
    int i = 0;
    for (; i + 4 <= n; i += 4) {
        const Float4 a = load(left + i), b = load(right + i);
        store(output + 2 * i, __builtin_shufflevector(a, b, 0, 4, 1, 5));
        store(output + 2 * i + 4, __builtin_shufflevector(a, b, 2, 6, 3, 7));
    }
    for (; i < n; ++i) {
        output[2 * i] = left[i];
        output[2 * i + 1] = right[i];
    }
}

void AM_Polyphase::upsample(std::span<const Upsampled> signals, int n, int factor, bool longFilters,
                            Way way) {
    if (processorHasAVX2()) {
        AM_PolyphaseAVX2::upsample(signals, n, factor, longFilters, way);
        return;
    }
    for (const Upsampled& signal : signals)
        upsampleTogether<1>(&signal, n, factor, longFilters, way);
}

void AM_Polyphase::downsample(std::span<const Downsampled> signals, int n, int factor,
                              bool longFilters, Way way) {
    if (processorHasAVX2()) {
        AM_PolyphaseAVX2::downsample(signals, n, factor, longFilters, way);
        return;
    }
    for (const Downsampled& signal : signals)
        downsampleTogether<1>(&signal, n, factor, longFilters, way);
}

void AM_Polyphase::upsample2xInPlace(float* buffer, int n, HalfbandStage* stage, bool longFilters) {
    if (processorHasAVX2())
        AM_PolyphaseAVX2::doubleInPlace(buffer, n, stage, longFilters);
    else
        doubleFramesInPlace(buffer, n, stage, longFilters);
}

void AM_Polyphase::upsample_Interleave(float* output, const float* left, const float* right, int n,
                                       int factor) {
    const bool isPowerOfTwo = factor >= 1 && factor <= maximumFactor &&
                              std::has_single_bit(static_cast<unsigned>(factor));
    if (factor == 1) {
        interleave(n, output, left, right);
    } else if (filterCascade && factor >= 2 && factor % 2 == 0) {
        upsampleByCascade(output, left, right, n, factor);
    } else if (!filterCascade && isPowerOfTwo) {
        const Upsampled signal{output, left, right, upStages};
        upsample({&signal, 1}, n, factor, longFilters || factor > 8);
    } else {
        AM_STD::trace(
            "The given oversampling factor %d has not been implemented for upsample_Interleave()",
            factor);
        interleave(n, output, left, right);
    }
}

// Doubles once, then puts zeros between the frames and takes their images out by an eighth-order
// low-pass.
void AM_Polyphase::upsampleByCascade(float* output, const float* left, const float* right, int n,
                                     int factor) {
    constexpr int sections = 4;
    if (factor != cascadeFactor) {
        constexpr float cutoffs[sections] = {24000.0f, 28410.3886719f, 28413.5449219f,
                                             31576.0722656f};
        constexpr float dampings[sections] = {1.8690606f, 1.5767167f, 0.8902514f, 0.24258602f};
        const float scale = 1.6976857f / static_cast<float>(factor);
        for (int i = 0; i < sections; ++i)
            filterSections[i].computeFilterCoefficients(scale * cutoffs[i],
                                                        1.0f - 0.5f * dampings[i]);
        cascadeFactor = factor;
    }

    float* doubled = output + 2 * (factor - 2) * n;
    upsample2x(doubled, left, right, n, upStages, longFilters);
    const float gain = 0.5f * static_cast<float>(factor);
    for (int i = 0; i < 2 * n; ++i) {
        Float4 frame = {doubled[2 * i] * gain, doubled[2 * i + 1] * gain};
        for (int step = 0; step < factor / 2; ++step) {
            for (int section = 0; section < sections; ++section)
                frame = filterSections[section].tick(frame);
            *output++ = frame[0];
            *output++ = frame[1];
            frame = Float4{};
        }
    }
}
