/*
 * Three kinds of compander work alike here: a level measured from the signal, the output before or
 * both steers how much of the signal is raised or lowered. `ZavuveCompander::set` stores both
 * types, then prepares on each side only the system that its type picks. After that, `encode` and
 * `decode` pass a block to `Side::run`, which chooses the system once and lets `runSystem` take it
 * through the frames. Filters, followers and last outputs carry over from block to block, so the
 * frames have to come in order, each of them once.
 */
#include "ObjectLibrary/tape/ZavuveCompander.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using AM_math::Float4;

namespace {

// All frequencies of the systems are meant for 44.1 kHz, and move with the root of the sample rate.
float scaleFrequency(float frequency, float sampleRate) {
    // At 176.4 kHz the factor is the root of 1/4, so 80 Hz becomes 40 Hz.
    return frequency * std::sqrt(44100.0f / sampleRate);
}

Float4 joinBands(Float4 a, Float4 b) {
    return __builtin_shufflevector(a, b, 0, 1, 4, 5);
}
Float4 sumOfBands(Float4 x) {
    return x + __builtin_shufflevector(x, x, 2, 3, 0, 1);
}

template <typename System>
void runSystem(System& system, std::span<Float4> frames, float mix, bool encodes) {
    // The system runs even at a mix of 0, so its levels keep following the signal and are current
    // when the mix is turned up.
    if (encodes) {
        for (Float4& frame : frames)
            frame += mix * (system.encode(frame) - frame);
    } else {
        for (Float4& frame : frames)
            frame += mix * (system.decode(frame) - frame);
    }
}

// Approaches 10 for what would be more.
float limitGain(float gain) {
    // Small gains pass nearly as they are: 1 gives u = 0.05 and a result of 0.975. A gain of 10
    // gives 7.5, and from 20 on u stays at 1, which gives exactly 10.
    const float u = std::min(0.05f * gain, 1.0f);
    return 10.0f * u * (2.0f - u);
}

constexpr BroadbandCompander::Circuit encoderCircuits[] = {
    {15.0f, 21000.0f, 40.0f, 0.25f, 2.556f, 2200.0f},
    {20.0f, 7500.0f, 50.0f, 0.33f, 1.08f, 2200.0f},
};
constexpr BroadbandCompander::Circuit decoderCircuits[] = {
    {15.0f, 20000.0f, 40.0f, 0.25f, 2.13f, 500.0f},
    {20.0f, 7500.0f, 40.0f, 0.33f, 4.0f, 500.0f},
};

}  // namespace

// ---- A-Type --------------------------------------------------------------------------------

void FourBandCompander::set(bool treatsLowerBands, bool hasCounterpart, float sampleRate) {
    const auto setFilter = [&](BasicSvf<Float4>& filter, SvfType type, float frequency) {
        constexpr float q = 0.3f;
        const float cutoff = scaleFrequency(frequency, sampleRate);
        setFilterTypeCoefficients(filter, type, warpCutoff(cutoff, sampleRate), q, 1.0f);
    };
    setFilter(lowest_, SvfType::lowpass, 80.0f);
    setFilter(high_, SvfType::highpass, 3000.0f);
    setFilter(highest_, SvfType::highpass, 9000.0f);
    lowerBands_.level.setCutoff(scaleFrequency(10.0f, sampleRate), sampleRate);
    upperBands_.level.setCutoff(scaleFrequency(20.0f, sampleRate), sampleRate);
    lowerWeight_ = treatsLowerBands ? 0.75f : 0.0f;
    hasCounterpart_ = hasCounterpart;
}

Float4 FourBandCompander::TwoBands::tick(Float4 x) {
    const Float4 side = 0.75f * x + last;
    // The side signal contains the previous output, so the divider steers itself. Quiet input
    // passes almost whole; a loudness of 0.05 gives 400 * 0.0025 = 1 and halves it.
    const Float4 loudness = 0.4f * side * side + level.tickLowpass(AM_math::fabs(side));
    last = x / (1.0f + 400.0f * loudness * loudness);
    return last;
}

Float4 FourBandCompander::getQuietParts(Float4 x) {
    const Float4 lowest = lowest_.tick(x);
    const Float4 high = high_.tick(x);
    const Float4 highest = highest_.tick(x);
    // The second lower band is what the lowest and the high filter leave over. The upper two
    // overlap, since what passes at 9000 Hz has also passed at 3000 Hz.
    const Float4 lower = lowerBands_.tick(joinBands(lowest, x - lowest - high));
    const Float4 upper = upperBands_.tick(joinBands(high, highest));
    return sumOfBands(lowerWeight_ * lower + Float4{0.8f, 0.8f, 0.1f, 0.1f} * upper);
}

Float4 FourBandCompander::encode(Float4 x) {
    // With a counterpart, the quiet parts are sought at four times the level they have without
    // one, and the halving at the end brings the direct signal back to its input level. Without
    // one, the direct signal leaves at half its level.
    x *= hasCounterpart_ ? 2.0f : 0.5f;
    x += 2.0f * getQuietParts(x);
    return hasCounterpart_ ? 0.5f * x : x;
}

Float4 FourBandCompander::decode(Float4 x) {
    return x - 0.9f * getQuietParts(x);
}

// ---- B-Type --------------------------------------------------------------------------------

void SlidingBandCompander::set(float sampleRate) {
    risePole_ = getFollowerPole(20.0f, sampleRate);
    fallPole_ = getFollowerPole(100.0f, sampleRate);
    radiansPerHertz_ = scaleFrequency(2.0f * std::numbers::pi_v<float>, sampleRate) / sampleRate;
}

// Advances the follower by one frame, so it must run once per frame and before `last_` is
// replaced. The louder channel sets one cutoff for both, and the cap at 1 keeps it between 300 and
// 18300 Hz times the ratio. The share is 1 - e^-w: at 44.1 kHz, silence and a ratio of 1 give w =
// 0.0427 and a share of 0.042.
float SlidingBandCompander::getFilterShare(float ratio) {
    const Float4 size = AM_math::fabs(last_);
    const Float4 rise = Float4{} + risePole_;
    const Float4 fall = Float4{} + fallPole_;
    level_ = size + (size > level_ ? rise : fall) * (level_ - size);
    const float level = std::min(std::max(level_[0], level_[1]), 1.0f);
    const float cutoff = ratio * (300.0f + 18000.0f * level);
    return 1.0f - fastExp2(-std::numbers::log2e_v<float> * radiansPerHertz_ * cutoff);
}

Float4 SlidingBandCompander::encode(Float4 x) {
    filters_[0].setShare(getFilterShare(1.0f));
    last_ = x + 2.0f * filters_[0].tickHighpass(x);
    return last_;
}

Float4 SlidingBandCompander::decode(Float4 x) {
    const float share = getFilterShare(0.5f);
    for (OnePole& filter : filters_)
        filter.setShare(share);
    // Far above the cutoff, the two stages leave about 0.63 * 0.59 = 0.37 of the treble, close to
    // undoing the encoder's factor of 1 + 2 = 3.
    x -= 0.37f * filters_[0].tickHighpass(x);
    last_ = x - 0.41f * filters_[1].tickHighpass(x);
    return last_;
}

// ---- kvx -----------------------------------------------------------------------------------

void BroadbandCompander::set(const Circuit& circuit, float sampleRate) {
    const auto setCutoff = [&](auto& filter, float frequency) {
        filter.setCutoff(scaleFrequency(frequency, sampleRate), sampleRate);
    };
    for (OnePole& filter : sideHighpasses_)
        setCutoff(filter, circuit.sideHighpass);
    for (OnePole& filter : sideLowpasses_)
        setCutoff(filter, circuit.sideLowpass);
    setCutoff(sideTreble_, 21000.0f);
    setCutoff(sideOutput_, circuit.sideOutput);
    setCutoff(smoother_, 500.0f);
    setCutoff(blocker_, 15.0f);
    setCutoff(treble_, circuit.trebleCutoff);
    sideTrebleGain_ = 18.0f * 44100.0f / sampleRate;
    // This averages over about 40 ms at any rate, as it doesn't go through `scaleFrequency`.
    power_.setShare(1.0f / (0.04001f * sampleRate));
    directGain_ = circuit.directGain;
    gain_ = circuit.gain;
}

float BroadbandCompander::measureLevel(Float4 x) {
    for (OnePole& filter : sideHighpasses_)
        x = filter.tickHighpass(x);
    for (OnePole& filter : sideLowpasses_)
        x = filter.tickLowpass(x);
    x = 2.0f * sideOutput_.tickHighpass(0.15f * x + sideTrebleGain_ * sideTreble_.tickHighpass(x));
    x *= x;
    constexpr float silence = 1e-20f;
    constexpr float threshold = -2.4914461f;  // -15 dB
    // The floor keeps the logarithm finite in silence. Half the log2 of a power is the log2 of its
    // amplitude, so a power of 0.001 (-30 dB) gives -4.98, which is 2.49 octaves below the
    // threshold.
    const float power = std::max(power_.tickLowpass(std::max(x[0], x[1])), silence);
    return smoother_.tickLowpass(0.5f * fastLog2(power) - threshold);
}

Float4 BroadbandCompander::encode(Float4 x) {
    // Measuring the output makes the range halve: input 2 octaves below the threshold settles at 1
    // below with a gain of 2, leaving filters, fixed gains and the limit aside. `decode` measures
    // its input instead, finds that 1 octave and lowers by another one.
    const float gain = gain_ * limitGain(fastExp2(-measureLevel(last_)));
    x = blocker_.tickHighpass(x);
    last_ = gain * (directGain_ * x + treble_.tickHighpass(x));
    return last_;
}

Float4 BroadbandCompander::decode(Float4 x) {
    x *= 0.707f * limitGain(fastExp2(measureLevel(x)));
    return gain_ * (directGain_ * x + treble_.tickLowpass(x));
}

// ---- both sides ----------------------------------------------------------------------------

void ZavuveCompander::set(const ZavuveSettings& settings) {
    const float rate = std::clamp(settings.sampleRate, 11025.0f, 384000.0f);
    // Both types must be stored before either side is set, because each side asks the other
    // whether it has four bands.
    encoder_.type = settings.encoder;
    decoder_.type = settings.decoder;
    encoder_.set(decoder_, encoderCircuits, rate);
    decoder_.set(encoder_, decoderCircuits, rate);
}

void ZavuveCompander::Side::set(const Side& other, const BroadbandCompander::Circuit* circuits,
                                float sampleRate) {
    switch (type) {
        case NoiseReduction::none:
            break;
        case NoiseReduction::aType:
        case NoiseReduction::aTypeModified:
            fourBands.set(type == NoiseReduction::aType, other.hasFourBands(), sampleRate);
            break;
        case NoiseReduction::bType:
            slidingBand.set(sampleRate);
            break;
        case NoiseReduction::kvx1:
        case NoiseReduction::kvx2:
            // `circuits` has to hold two entries, kvx1 first.
            broadband.set(circuits[type == NoiseReduction::kvx2 ? 1 : 0], sampleRate);
            break;
    }
}

void ZavuveCompander::Side::run(std::span<Float4> frames, float mix, bool encodes) {
    switch (type) {
        case NoiseReduction::none:
            break;
        case NoiseReduction::aType:
        case NoiseReduction::aTypeModified:
            runSystem(fourBands, frames, mix, encodes);
            break;
        case NoiseReduction::bType:
            runSystem(slidingBand, frames, mix, encodes);
            break;
        case NoiseReduction::kvx1:
        case NoiseReduction::kvx2:
            runSystem(broadband, frames, mix, encodes);
            break;
    }
}
