#include "Projects/Vantor/effects/FoldingStage.h"

#include "Projects/Vantor/common/Vantor_Simd.h"

#include <algorithm>

using AM_math::Float4;
using Simd::IntVector;
using Simd::Vector;

namespace {

// Two filters of fourth order: they leave the audible band alone and stop what would alias.
constexpr struct {
    float cutoff;
    float resonance;
} sections[4] = {{12223.3369f, 0.06546970f},
                 {14469.5732f, 0.21164170f},
                 {14471.1807f, 0.55487430f},
                 {16081.8740f, 0.87870699f}};

// Parabolic arches, each half a unit wide and turned against its neighbours. On the last one, the
// curve leaves for a limb that comes ever closer to 1.
Vector fold(Vector x, float numRipples) {
    constexpr float height = 0.7f;
    constexpr float kneeWidth = 0.1f;
    constexpr float kneeLevel = 0.448f;  // below zero, where the limb begins
    constexpr float kneeSlope = 3.36f;

    const Vector size = AM_math::fabs(x);
    const IntVector arch = __builtin_convertvector(2.0f * size, IntVector);
    const Vector w = 4.0f * size - 2.0f * __builtin_convertvector(arch, Vector) - 1.0f;
    const Vector parabola = height * (1.0f - w * w);
    const Vector isTurned = reinterpret_cast<Vector>(arch << 31);
    const Vector arches = reinterpret_cast<Vector>(reinterpret_cast<IntVector>(parabola) ^
                                                   reinterpret_cast<IntVector>(isTurned));

    const Vector beyond = size - (0.5f * numRipples - kneeWidth);
    const Vector limb =
        (1.0f + kneeLevel) * Simd::fastTanh(beyond * (kneeSlope / (1.0f + kneeLevel))) - kneeLevel;
    const Vector y = beyond > 0.0f ? limb : arches;
    return reinterpret_cast<Vector>(reinterpret_cast<IntVector>(y) ^
                                    (reinterpret_cast<IntVector>(x) & INT32_MIN));
}

// Without ripples the curve only limits, and is driven harder.
constexpr float getInputGain(uint32_t numRipples) {
    return numRipples == 0 ? 32.0f : 1.0f;
}
Vector shape(Vector x, uint32_t numRipples) {
    return numRipples == 0 ? 0.5f * Simd::fastTanh(x) : fold(x, static_cast<float>(numRipples));
}

}  // namespace

Float4 FoldingStage::start(float frameRate, Float4 frame, uint32_t numRipples) {
    const Float4 input = getInputGain(numRipples) * frame;
    const Float4 output = shape(input, numRipples);
    for (uint32_t i = 0; i < filter_.size(); ++i) {
        const auto& [cutoff, resonance] = sections[i];
        setFilterTypeCoefficients(filter_[i], SvfType::lowpass, warpCutoff(cutoff, frameRate),
                                  1.0f / (2.0f - 2.0f * resonance), 1.0f);
        filter_[i].ic1eq = Float4{};
        filter_[i].ic2eq = Float4{input[0], input[1], output[0], output[1]};
    }
    for (uint32_t i = 0; i < folded_.size(); ++i)
        folded_[i] = output[i % 2];
    return output;
}

void FoldingStage::process(float* frames, uint32_t numFrames, uint32_t numRipples) {
    const float gain = getInputGain(numRipples);
    auto filter = filter_;  // a copy stays in registers
    float block[2 * blockSize];
    std::ranges::copy(folded_, block);
    for (const float* const end = frames + 2 * numFrames; frames < end; frames += 2 * blockSize) {
        for (uint32_t i = 0; i < 2 * blockSize; i += 2) {
            Float4 x = {gain * frames[i], gain * frames[i + 1], block[i], block[i + 1]};
#pragma GCC unroll 4
            for (BasicSvf<Float4>& section : filter)
                x = section.tickLowpass(x);
            block[i] = x[0];
            block[i + 1] = x[1];
            frames[i] = x[2];
            frames[i + 1] = x[3];
        }
        for (uint32_t i = 0; i < 2 * blockSize; i += Simd::size)
            Simd::store(block + i, shape(Simd::load(block + i), numRipples));
    }
    std::ranges::copy(block, folded_.begin());
    filter_ = filter;
}
