/*
 * Turns the faint signal of the playback head back into an even one and limits it. equalize()
 * integrates each frame, lifts it by 67 dB and adds treble beside the direct path; limit() then
 * saturates, trims and filters what comes after the noise reduction. set() has to run first and
 * picks the source of the treble, which is none, a band-pass or a high-pass, by the standard and
 * the sample rate.
 */
#include "ObjectLibrary/tape/ZavuvePlayback.h"

using AM_math::dbToGain;
using AM_math::Float4;

namespace {

constexpr float playbackGain = 2238.7211f;  // 67 dB, what the tape's level is below the input's

struct Equalisation {
    float level;
    float treble;
    float lowCut;  // Hz
};
// Indexed by the value of TapeEqualisation, so the order must follow that enum, with flat first.
// The band-pass tables leave flat out and are read at index - 1.
constexpr Equalisation equalisations[] = {
    {1.0f, 0.0f, 1.0f},     {1.0f, 60.0f, 3.0f}, {1.0f, 27.5f, 3.0f},
    {0.975f, 41.5f, 50.0f}, {1.0f, 11.0f, 3.0f},
};

// Sample rate: frequency, q and level of the band-pass; one table for each standard but "Flat".
constexpr PiecewiseTable<3>::Point bandpasses[][5] = {
    {{48000.0f, {20687.5f, 0.18466f, 27.0515f}},
     {88200.0f, {22050.78f, 0.45826f, 10.9215f}},
     {96000.0f, {22265.62f, 0.47238f, 10.6048f}},
     {176400.0f, {23320.31f, 0.52354f, 9.61643f}},
     {192000.0f, {23417.97f, 0.52643f, 9.56839f}}},
    {{48000.0f, {20714.84f, 0.18288f, 12.5142f}},
     {88200.0f, {22050.78f, 0.45827f, 5.00568f}},
     {96000.0f, {22265.62f, 0.47243f, 4.86057f}},
     {176400.0f, {23261.72f, 0.52539f, 4.39333f}},
     {192000.0f, {23359.38f, 0.52825f, 4.37197f}}},
    {{48000.0f, {20703.12f, 0.18366f, 18.8087f}},
     {88200.0f, {22050.78f, 0.45827f, 7.55403f}},
     {96000.0f, {22265.62f, 0.4724f, 7.33494f}},
     {176400.0f, {23300.78f, 0.52418f, 6.64436f}},
     {192000.0f, {23378.91f, 0.52758f, 6.60411f}}},
    {{48000.0f, {20753.91f, 0.18033f, 5.07337f}},
     {88200.0f, {22050.78f, 0.45826f, 2.00228f}},
     {96000.0f, {22246.09f, 0.47317f, 1.94126f}},
     {176400.0f, {23203.12f, 0.52736f, 1.75181f}},
     {192000.0f, {23261.72f, 0.53131f, 1.73934f}}},
};

}  // namespace

void ZavuvePlayback::set(const ZavuveSettings& settings) {
    static constexpr PiecewiseTable<1>::Point directShares[] = {
        {44100.0f, {0.0f}},     {48000.0f, {0.00005f}},  {88200.0f, {0.00042f}},
        {96000.0f, {0.00049f}}, {176400.0f, {0.00073f}}, {192000.0f, {0.00084f}},
    };
    const float sampleRate = settings.sampleRate;
    integrator_.setCutoff(25.0f, sampleRate);
    // At 10 kHz a one-pole low-pass at 25 Hz passes only about 0.0025 of the signal, so even a
    // share of 0.0005 counts in the treble.
    directShare_ = PiecewiseTable<1>{directShares}.read(sampleRate)[0];
    hasBandpass_ = settings.hasBandpasses();
    // Reads hasBandpass_, which therefore has to be set before.
    setEqualisation(settings.playbackEqualisation, sampleRate);
    saturationDrive_ = dbToGain(-(settings.headroom + 6.0f));
    trim_ = dbToGain(settings.getTape().playbackTrim);
    bandLimit_.setSampleRate(sampleRate);
    blocker_.setCutoff(5.0f, sampleRate);
}

void ZavuvePlayback::setEqualisation(TapeEqualisation standard, float sampleRate) {
    isFlat_ = standard == TapeEqualisation::flat;
    const auto index = static_cast<int32_t>(standard);
    const Equalisation& equalisation = equalisations[index];
    // Level and low cut are set before the return because the flat standard uses them too.
    level_ = equalisation.level;
    lowCut_.setCutoff(equalisation.lowCut, sampleRate);
    if (isFlat_)
        return;
    if (hasBandpass_) {
        const auto [frequency, q, level] =
            PiecewiseTable<3>{bandpasses[index - 1]}.read(sampleRate);
        setFilterTypeCoefficients(bandpass_, SvfType::bandpass, warpCutoff(frequency, sampleRate),
                                  q, 1.0f);
        treble_ = level;
    } else {
        const float ratio = sampleRate / 44100.0f;
        // Both pieces meet at 44100 Hz, where 0.19 + 0.81 = 1. At 22050 Hz the ratio of 0.5 halves
        // the treble, for nab from 41.5 to 20.75; at 46000 Hz, the highest rate without
        // band-passes, the factor is about 0.93.
        treble_ = equalisation.treble * (ratio < 1.0f ? ratio : 0.19f + 0.81f / (ratio * ratio));
        highpass_.setCutoff(22000.0f, sampleRate);
    }
}

void ZavuvePlayback::equalize(std::span<Float4> frames) {
    OnePole integrator = integrator_;  // copies stay in registers
    OnePole lowCut = lowCut_;
    BasicSvf<Float4> bandpass = bandpass_;
    // Each source of treble gets its own instance of the loop, so the choice is made once per
    // block rather than once per frame.
    const auto run = [&](auto getTreble) {
        for (Float4& frame : frames) {
            const Float4 low = integrator.tickLowpass(frame);
            const Float4 signal = playbackGain * (low + directShare_ * (frame - low));
            frame = lowCut.tickHighpass(level_ * signal + getTreble(signal));
        }
    };
    if (isFlat_)
        run([](Float4) { return Float4{}; });
    else if (hasBandpass_)
        run([&](Float4 x) { return treble_ * bandpass.tick(x); });
    else
        run([this](Float4 x) { return treble_ * highpass_.tickHighpass(x); });
    integrator_ = integrator;
    lowCut_ = lowCut;
    bandpass_ = bandpass;
}

float ZavuvePlayback::limit(std::span<Float4> frames) {
    Float4 excess = {};
    BandLimit bandLimit = bandLimit_;  // copies stay in registers
    OnePole blocker = blocker_;
    for (Float4& frame : frames) {
        const Float4 limited = saturate(frame, saturationDrive_);
        // Measured before the trim, so the result doesn't depend on playbackTrim. It starts at 0
        // and can't turn negative.
        excess = AM_math::max(frame - limited, excess);
        frame = blocker.tickHighpass(bandLimit.tick(trim_ * limited));
    }
    bandLimit_ = bandLimit;
    blocker_ = blocker;
    return std::max(excess[0], excess[1]);
}
