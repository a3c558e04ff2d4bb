#include "Projects/Vantor/effects/BucketLines.h"

#include "AudioModulesFrame/dsp/AM_FusedArithmetic.h"
#include "Projects/Vantor/common/Vantor_Simd.h"

#include <algorithm>
#include <limits>

using AM_math::Float4;

namespace {

// Both lines at two successive times: left, right, left, right.
constexpr Float4 firstTwo = {1.0f, 1.0f, 2.0f, 2.0f};

AM_INLINE Float4 repeatLines(float left, float right) {
    return Float4{left, right, left, right};
}

// What lies at such positions between two of each line's values, which are `stride` apart. Reads
// four floats from each position on.
template <int stride>
AM_INLINE Float4 interpolate(const float* left, const float* right, Float4 positions) {
    const auto whole = __builtin_convertvector(positions, Simd::IntVector);
    const auto getNeighbours = [&](int lane) {
        return __builtin_shufflevector(AM_math::load(left + stride * ptrdiff_t{whole[lane]}),
                                       AM_math::load(right + stride * ptrdiff_t{whole[lane + 1]}),
                                       0, stride, 4, 4 + stride);
    };
    const Float4 first = getNeighbours(0);
    const Float4 second = getNeighbours(2);
    const Float4 before = __builtin_shufflevector(first, second, 0, 2, 4, 6);
    const Float4 after = __builtin_shufflevector(first, second, 1, 3, 5, 7);
    return before + (positions - __builtin_convertvector(whole, Float4)) * (after - before);
}

// So many frames are worked off at once; all that the lines give them has entered long before.
constexpr uint32_t maxFrames = 128;
constexpr uint32_t maxTicks = BlockDelay::maxBlock - 4;
static_assert(maxFrames * BucketLines::maxClock < maxTicks - 1);

}  // namespace

float BucketLines::Setting::getLongestPause() const {
    // The peak of the filter in the feedback is up to 1.2 times as high as its quality.
    const float filterGain = std::max(1.0f, 0.6f / (1.0f - flavour.resonance));
    constexpr float lasting = 0.9f;
    if (regeneration * flavour.regeneration * filterGain > lasting)
        return std::numeric_limits<float>::infinity();
    return static_cast<float>(numBuckets) / (std::min(clocks[0], clocks[1]) * frameRate);
}

BucketLines::BucketLines(float* memory)
    : lines_{BlockDelay(memory, 65536),
             BlockDelay(memory + BlockDelay::getMemorySize(65536), 65536)} {}

void BucketLines::reset() {
    for (BlockDelay& line : lines_)
        line.clear();
    phases_ = {};
    circuit_ = {};
    regeneration_ = {};
    lastFrame_ = {};
}

void BucketLines::process(const Setting& setting, float* frames, uint32_t numFrames) {
    circuit_.set(setting);
    const float numTicks =
        std::max(setting.clocks[0], setting.clocks[1]) * static_cast<float>(numFrames);
    regeneration_.setTarget(setting.regeneration * setting.flavour.regeneration,
                            static_cast<uint32_t>(numTicks));
    for (uint32_t done = 0; done < numFrames; done += maxFrames)
        processBatch(setting, frames + 2 * done, std::min(maxFrames, numFrames - done));
}

void BucketLines::processBatch(const Setting& setting, float* frames, uint32_t numFrames) {
    uint32_t numTicks[2];
    for (uint32_t line = 0; line < 2; ++line)
        numTicks[line] =
            static_cast<uint32_t>(phases_[line] + double{setting.clocks[line]} * numFrames);

    float entering[2 * maxTicks];
    runFused([&] { sampleFrames(setting, frames, numFrames, numTicks, entering); });
    if (setting.flavour.hasCompander)
        runFused([&] { runTicks<true>(setting, entering, numTicks); });
    else
        runFused([&] { runTicks<false>(setting, entering, numTicks); });
    runFused([&] { readTaps(setting, numTicks, frames, numFrames); });
    for (uint32_t line = 0; line < 2; ++line)
        phases_[line] += double{setting.clocks[line]} * numFrames - numTicks[line];
}

// What comes in at every tick, interleaved like the frames.
void BucketLines::sampleFrames(const Setting& setting, const float* frames, uint32_t numFrames,
                               const uint32_t* numTicks, float* entering) {
    // The frame before the first one, all frames, and room to interpolate behind the last one
    float input[2 * (maxFrames + 3)];
    const float* const last = frames + 2 * (numFrames - 1);
    std::copy_n(lastFrame_.data(), 2, input);
    std::copy_n(frames, 2 * numFrames, input + 2);
    AM_math::store(input + 2 * (numFrames + 1), repeatLines(last[0], last[1]));
    std::copy_n(last, 2, lastFrame_.data());

    const Float4 phases =
        repeatLines(static_cast<float>(phases_[0]), static_cast<float>(phases_[1]));
    const Float4 framesPerTick = 1.0f / repeatLines(setting.clocks[0], setting.clocks[1]);
    const Float4 end = Simd::fill(static_cast<float>(numFrames));
    const uint32_t mostTicks = std::max(numTicks[0], numTicks[1]);
    Float4 ticks = firstTwo;
    for (uint32_t i = 0; i < mostTicks; i += 2, ticks += 2.0f) {
        const Float4 times = AM_math::min((ticks - phases) * framesPerTick, end);
        AM_math::store(entering + 2 * i, interpolate<2>(input, input + 1, times));
    }
}

// What is heard at every frame. Between two ticks, the signal glides from one bucket's value to the
// next.
void BucketLines::readTaps(const Setting& setting, const uint32_t* numTicks, float* frames,
                           uint32_t numFrames) const {
    const float* buckets[2];
    float starts[2];
    for (uint32_t line = 0; line < 2; ++line) {
        const auto distance = static_cast<uint32_t>(setting.taps[line]);
        const float rest = setting.taps[line] - static_cast<float>(distance);
        buckets[line] = lines_[line].read(numTicks[line] + distance + 2);
        starts[line] = static_cast<float>(phases_[line]) + 1.0f - rest;
    }
    const Float4 start = repeatLines(starts[0], starts[1]);
    const Float4 clocks = repeatLines(setting.clocks[0], setting.clocks[1]);
    Float4 times = firstTwo;
    for (uint32_t i = 0; i < numFrames; i += 2, times += 2.0f)
        AM_math::store(frames + 2 * i,
                       interpolate<1>(buckets[0], buckets[1], start + times * clocks));
}

template <bool hasCompander>
void BucketLines::runTicks(const Setting& setting, const float* entering,
                           const uint32_t* numTicks) {
    const BucketFlavour flavour = setting.flavour;
    const float* const leaving[2] = {lines_[0].read(setting.numBuckets + 1),
                                     lines_[1].read(setting.numBuckets + 1)};
    float* const written[2] = {lines_[0].beginWrite(), lines_[1].beginWrite()};
    Circuit circuit = circuit_;  // copies stay in registers
    NoiseGenerator noise = noise_;
    LinearRamp regeneration = regeneration_;
    const auto makeHiss = [&](Float4 draws) { return flavour.noiseLevel * (2.0f * draws - 1.0f); };
    const uint32_t numCommon = std::min(numTicks[0], numTicks[1]);
    for (uint32_t i = 0; i < numCommon; ++i) {
        regeneration.current += regeneration.increment;
        const Float4 y = circuit.tick<hasCompander>(
            Float4{leaving[0][i], leaving[1][i]}, Float4{entering[2 * i], entering[2 * i + 1]},
            makeHiss(Float4{noise.next(), noise.next()}), regeneration.current, flavour.saturation);
        written[0][i] = y[0];
        written[1][i] = y[1];
    }
    // The faster line goes on alone.
    const uint32_t faster = numTicks[1] > numTicks[0];
    for (uint32_t i = numCommon; i < numTicks[faster]; ++i) {
        const Circuit before = circuit;
        regeneration.current += regeneration.increment;
        const Float4 y = circuit.tick<hasCompander>(
            Float4{} + leaving[faster][i], Float4{} + entering[2 * i + faster],
            makeHiss(Simd::fill(noise.next())), regeneration.current, flavour.saturation);
        written[faster][i] = y[faster];
        circuit.copyLane(before, 1 - faster);
    }
    circuit_ = circuit;
    noise_ = noise;
    regeneration_ = regeneration;
    lines_[0].endWrite(numTicks[0]);
    lines_[1].endWrite(numTicks[1]);
}

void BucketLines::Circuit::set(const Setting& setting) {
    const BucketFlavour& flavour = setting.flavour;
    const float clockRate = setting.getClockRate();
    const auto setFilter = [&](BasicSvf<Float4>& filter, SvfType type, float cutoff,
                               float damping) {
        setFilterTypeCoefficients(filter, type, warpCutoff(cutoff, clockRate), 1.0f / damping,
                                  1.0f);
    };
    setFilter(reconstruction, SvfType::lowpass, 0.25f * clockRate / flavour.reconstructionRatio,
              2.0f - 2.0f * flavour.resonance);
    setFilter(blocker, SvfType::highpass, 10.0f, 2.0f);
    setFilter(noiseFilter, SvfType::lowpass, getCutoffFrequency(flavour.noiseNote), 0.586f);
    companderPole = getFollowerPole(companderTime, clockRate);
}

template <bool hasCompander>
AM_INLINE AM_math::Float4 BucketLines::Circuit::tick(Float4 leaving, Float4 entering, Float4 noise,
                                                     float regeneration, float saturation) {
    const Float4 hiss = noiseFilter.tickLowpass(noise);
    Float4 feedback = reconstruction.tickLowpass(leaving);
    if constexpr (hasCompander) {
        feedback = saturation * Simd::fastTanh(feedback / saturation);
        expansion = follow(expansion, feedback, companderPole);
        feedback *= expansion + 1.0f;
    }
    const Float4 y =
        blocker.tickHighpass(regeneration * feedback + entering) / (compression + 1.0f);
    // Without the compander, what it did just before ends slowly: a jump would echo as a click.
    compression =
        hasCompander ? follow(compression, y, companderPole) : companderPole * compression;
    return y + hiss;
}

void BucketLines::Circuit::copyLane(const Circuit& other, uint32_t lane) {
    const auto copy = [lane](Float4& to, const Float4& from) { to[lane] = from[lane]; };
    for (const auto filter : {&Circuit::reconstruction, &Circuit::blocker, &Circuit::noiseFilter}) {
        copy((this->*filter).ic1eq, (other.*filter).ic1eq);
        copy((this->*filter).ic2eq, (other.*filter).ic2eq);
    }
    copy(compression, other.compression);
    copy(expansion, other.expansion);
}
