/*
 * Models recording on tape and playing it back, with two stereo frames in each vector. process()
 * sends one buffer through magnetize(), addNoise() and play(), each of which replaces the content
 * for the next. The bias leaves constants in the flux and in the output; reset() measures them,
 * and magnetize() and play() subtract them. They depend on the bias and the filters, so set() has
 * to come before reset(), and reset() before the first process().
 */
#include "ObjectLibrary/tape/ZavuveTape.h"

#include "AudioModulesFrame/dsp/AM_FusedArithmetic.h"
#include "ObjectLibrary/tape/PiecewiseTable.h"
#include "ObjectLibrary/tape/ZavuveElectronics.h"

using AM_math::dbToGain;
using AM_math::load;
using AM_math::store;

namespace {

constexpr uint32_t framesInNoiseStep = 8;  // for the noises that change slowly

constexpr TwoFrames one = {1.0f, 1.0f, 1.0f, 1.0f};

// Steep at 0, level at -1 and 1.
TwoFrames bend(TwoFrames x) {
    // Turns back beyond 1: 0.5 gives 0.75 and 1 gives 1, but 1.5 gives 0.75 again. Hence the
    // record head limits its signal first.
    return x * (2.0f - AM_math::fabs(x));
}
TwoFrames limit(TwoFrames x) {
    return AM_math::max(AM_math::min(x, one), -one);
}

// What the tape keeps of a field: little of a weak one.
TwoFrames getMagnetisation(TwoFrames field) {
    field = limit(field);
    return bend(field * AM_math::fabs(field));
}

}  // namespace

// ---- settings ------------------------------------------------------------------------------

void ZavuveTape::set(const ZavuveSettings& settings, float frameRate) {
    const TapeFormulation& tape = settings.getTape();
    const auto setCutoff = [frameRate](TwoFrameLowpass& filter, float frequency) {
        filter.setShare(getOnePoleShare(frequency, frameRate));
    };
    setBias(dbToGain(settings.bias + tape.bias), frameRate);
    setCutoff(recordHead_.filter, tape.recordCutoff);
    setCutoff(magneticFilter_, tape.magneticCutoff);
    recordHead_.gain = dbToGain(30.0f / settings.speed - 1.0f);
    // bend() doubles weak signals, so 0.5 / gain brings them back to their own level at any speed.
    // The speed only sets where the feedback levels off: at 0.5 for 30 inches per second, with a
    // gain of 0 dB, and at about 0.446 for 15, with 1 dB.
    recordHead_.feedbackGain = 0.5f / recordHead_.gain;
    recordHead_.crosstalk = dbToGain(settings.crosstalk + 10.0f);

    const float stepRate = frameRate / framesInNoiseStep;
    rumbleFilter_.setCutoff(10.0f, stepRate);
    for (OnePole& filter : asperityFilters_)
        filter.setCutoff(333.5f / (settings.speed / 30.0f + 1.0f), stepRate);

    // The head hears what is as long as its gap badly, and raises what is 25 times as long.
    constexpr float inchesPerWidth = 0.000394f;
    // At 15 inches per second and a gap width of 3 this is 7.5 / 0.001182, about 6345 Hz. With
    // 352800 frames per second the gap delay is then about 57.6 frames and the bump delay 1390.
    // Neither speed nor width may be 0.
    const float gapFrequency = 0.5f * settings.speed / (settings.gapWidth * inchesPerWidth);
    setCutoff(playback_.gapFilter, gapFrequency);
    gapDelay_ = frameRate / gapFrequency + 2.0f;
    // Half the frame rate, because play() ticks these filters once per pair of frames.
    playback_.bumpFilters.setCutoff(0.001f * gapFrequency + 50.0f, 0.5f * frameRate);
    bumpDelay_ = static_cast<uint32_t>(frameRate / (0.04f * gapFrequency));
    // Runs from 0.14 at 0 percent to 0.84 at 100. The bump feeds back into its own loop, so this
    // has to stay below 1 for it to die away.
    bump_ = 0.007f * settings.bump + 0.14f;
    headPole_ = 1.0f - getOnePoleShare(28000.0f, frameRate);
    outputGain_ = 1.3f / (0.1f * (5.0f - settings.gapWidth) + 1.0f);
}

void ZavuveTape::setBias(float level, float frameRate) {
    // Levels the bias for sample rates whose third lies elsewhere
    static constexpr PiecewiseTable<1>::Point normalisers[] = {
        {192080.0f, {2.54777f}}, {228000.0f, {2.54778f}}, {256000.0f, {2.11239f}},
        {280000.0f, {1.66465f}}, {320000.0f, {1.21905f}}, {352800.0f, {1.0f}},
        {384000.0f, {0.85742f}}, {428000.0f, {0.87591f}}, {480000.0f, {0.85742f}},
    };
    level *= PiecewiseTable<1>{normalisers}.read(frameRate)[0];

    // A sine behind a one-pole high-pass, which has long settled: x less the geometric series
    constexpr float sine[3] = {0.0f, 0.8660254f, -0.8660254f};
    const float share = getOnePoleShare(120000.0f, frameRate);
    const float pole = 1.0f - share;
    float period[3];
    for (uint32_t i = 0; i < 3; ++i) {
        // (i + 2) % 3 is the sample before i, and (i + 1) % 3 the one before that. The division by
        // 1 - pole^3 below adds up all earlier periods.
        const float low = sine[i] + pole * (sine[(i + 2) % 3] + pole * sine[(i + 1) % 3]);
        period[i] = level * (sine[i] - share * low / (1.0f - pole * pole * pole));
    }
    for (uint32_t i = 0; i < 3; ++i) {
        // Two frames per vector and three per period give the pairs 0 1, 2 0 and 1 2 before the
        // pattern repeats.
        const float first = period[2 * i % 3];
        const float second = period[(2 * i + 1) % 3];
        bias_[i] = TwoFrames{first, first, second, second};
    }
}

// ---- signal --------------------------------------------------------------------------------

void ZavuveTape::reset() {
    for (TwoFrameLowpass* filter : {&recordHead_.filter, &magneticFilter_, &playback_.gapFilter})
        filter->clear();
    for (OnePole* filter :
         {&rumbleFilter_, &asperityFilters_[0], &asperityFilters_[1], &playback_.bumpFilters})
        filter->clear();
    // Both resting values must be 0 while they are measured below, because magnetize() and play()
    // subtract them.
    recordHead_.feedback = restingFlux_ = restingOutput_ = rumble_ = TwoFrames{};
    playback_.bumpOutputs = playback_.headInput = playback_.headOutput = TwoFrames{};
    bumpLoop_.clear();
    gapLoop_.clear();

    // The bias leaves constants behind, and their sudden start would be heard as a thump. So the
    // tape gets time to come to rest, and what it then puts out counts as silence.
    constexpr uint32_t numFrames = 1200;
    const auto getRest = [](const float* end) {
        // Six frames are two periods of the bias, so its tone averages out and the constant
        // remains.
        const TwoFrames period = load(end - 12) + load(end - 8) + load(end - 4);
        return (repeatFirst(period) + repeatSecond(period)) / 6.0f;
    };
    float flux[2 * numFrames] = {};
    magnetize(flux, numFrames);
    restingFlux_ = getRest(std::end(flux));

    float output[2 * numFrames] = {};
    // Runs again with restingFlux_ in place, so that play() settles on the kind of input it gets
    // later.
    magnetize(output, numFrames);
    play(output, numFrames);
    restingOutput_ = getRest(std::end(output));
}

// Several short loops, because the processor works on several turns of a short one at once.
void ZavuveTape::process(float* frames, uint32_t numFrames, const NoiseLevels& noise) {
    runFused([=, this] { magnetize(frames, numFrames); });
    runFused([=, this] { addNoise(frames, numFrames, noise); });
    runFused([=, this] { play(frames, numFrames); });
}

AM_INLINE TwoFrames ZavuveTape::RecordHead::getField(TwoFrames signal) {
    const TwoFrames field = bend(limit(signal));
    // Takes the feedback of the previous pair, so it has to come before the next line replaces it.
    const TwoFrames mixed = feedback + crosstalk * (swapChannels(feedback) - feedback);
    feedback = feedbackGain * bend(limit(gain * filter.tickHighpass(field)));
    return field + mixed;
}

void ZavuveTape::magnetize(float* frames, uint32_t numFrames) {
    RecordHead head = recordHead_;
    uint32_t position = biasPosition_;
    for (uint32_t i = 0; i < 2 * numFrames; i += 4) {
        store(frames + i, head.getField(load(frames + i) + bias_[position]));
        position = position == 2 ? 0 : position + 1;
    }
    recordHead_ = head;
    biasPosition_ = position;

    TwoFrameLowpass filter = magneticFilter_;
    for (uint32_t i = 0; i < 2 * numFrames; i += 4) {
        const TwoFrames magnetisation = getMagnetisation(load(frames + i));
        store(frames + i, bend(magnetisation) + filter.tick(magnetisation) - restingFlux_);
    }
    magneticFilter_ = filter;
}

void ZavuveTape::addNoise(float* frames, uint32_t numFrames, const NoiseLevels& noise) {
    // Noise of a lower rate is louder behind a low-pass, by the root.
    constexpr float stepLevel = 0.35355339f;
    static_assert(framesInNoiseStep == 8);
    TwoFrameNoise hissSource = hiss_;  // a copy stays in registers
    for (uint32_t start = 0; start < numFrames; start += framesInNoiseStep) {
        const TwoFrames grain = asperityFilters_[0].tickHighpass(repeatFirst(asperity_.next()));
        const TwoFrames modulation =
            stepLevel * asperityFilters_[1].tickLowpass(bend(limit(noise.asperity * grain)));
        // magnetize() has taken restingFlux_ off the signal, yet asperity modulates the whole
        // flux, so the constant's part is added here. rumble_ stems from the hiss of the previous
        // step.
        const TwoFrames offset = rumble_ + modulation * restingFlux_;
        TwoFrames sum = {};
        float* const step = frames + 2 * start;
#pragma GCC unroll 4
        for (uint32_t i = 0; i < 2 * framesInNoiseStep; i += 4) {
            const TwoFrames hiss = noise.hiss * hissSource.next();
            const TwoFrames x = load(step + i);
            store(step + i, x + 0.05f * hiss + modulation * x + offset);
            sum += hiss;
        }
        const TwoFrames mean = (repeatFirst(sum) + repeatSecond(sum)) / framesInNoiseStep;
        rumble_ = 4.0f * rumbleFilter_.tickLowpass(mean);
    }
    hiss_ = hissSource;
}

void ZavuveTape::play(float* frames, uint32_t numFrames) {
    // The head hears changes: h[n] = a (x[n] - x[n-1]) + 1.5 a h[n-1] - 0.5 a h[n-2]
    const float first = 1.5f * headPole_;
    const float second = -0.5f * headPole_;
    const float both = first * first + second;
    // Both frames of a pair are computed at once, so the recursion of the second is unrolled: with
    // h[n-1] written out, it needs (first^2 + second) h[n-2] + first * second * h[n-3], plus first
    // times the new input part of the first frame.
    const TwoFrames ofLast = {first, first, both, both};
    const TwoFrames ofSecondLast = {second, second, first * second, first * second};
    const auto gapDelay = static_cast<uint32_t>(gapDelay_);
    const float gapRest = gapDelay_ - static_cast<float>(gapDelay);
    PlaybackMemory memory = playback_;
    for (uint32_t i = 0; i < 2 * numFrames; i += 4) {
        // Lanes 0 and 1 filter the delayed signal, and lanes 2 and 3 what the first two put out
        // one pair earlier, which makes a cascade of two from a single tick.
        memory.bumpOutputs = memory.bumpFilters.tickLowpass(
            __builtin_shufflevector(bumpLoop_.read(bumpDelay_), memory.bumpOutputs, 0, 1, 4, 5));
        const TwoFrames newer = gapLoop_.read(gapDelay);
        const TwoFrames echo = newer + gapRest * (gapLoop_.read(gapDelay + 1) - newer);
        const TwoFrames sum = memory.gapFilter.tick(load(frames + i) + 0.07f * echo -
                                                    bump_ * repeatSecond(memory.bumpOutputs));
        bumpLoop_.write(sum);

        TwoFrames head = headPole_ * (sum - delayByFrame(memory.headInput, sum));
        head += first * delayByFrame(TwoFrames{}, head);
        head += ofLast * repeatSecond(memory.headOutput) +
                ofSecondLast * repeatFirst(memory.headOutput);
        memory.headInput = sum;
        memory.headOutput = head;

        const TwoFrames output = outputGain_ * bend(head);
        // The loop keeps the output with its constant, as it did during reset(); only the caller's
        // copy loses restingOutput_.
        gapLoop_.write(output);
        store(frames + i, output - restingOutput_);
    }
    playback_ = memory;
}
