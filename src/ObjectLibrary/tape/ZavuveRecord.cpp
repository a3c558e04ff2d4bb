/*
 * Prepares the input for the record head in two halves, between which the noise reduction has its
 * place. amplify() blocks constants, applies the tape's drive, limits the band, saturates and adds
 * pre-emphasis; equalize() then cuts treble and, for nab, boosts bass. Both change the frames in
 * place and carry the state of their filters over to the next block. set() has to come first,
 * since it derives the coefficients from sample rate, tape and speed.
 */
#include "ObjectLibrary/tape/ZavuveRecord.h"

using AM_math::dbToGain;
using AM_math::Float4;

namespace {

// The band-pass of the pre-emphasis, for the amount x on a logarithmic scale: its q, and its gain
// for an amount of 1.
constexpr PiecewiseTable<2>::Point makePoint(float amount, float q, float gain) {
    // Stored per unit of amount because this ratio hardly varies: 0.03328 / 0.12202 is about 0.273
    // and 299.47321 / 999 about 0.300, though the amounts lie nearly four decades apart.
    // setPreEmphasis() multiplies the amount back in.
    return {fastLog2(amount), {q, gain / amount}};
}
constexpr PiecewiseTable<2>::Point at48000[] = {
    makePoint(0.12202f, 0.29998f, 0.03328f),     makePoint(0.25893f, 0.3f, 0.07071f),
    makePoint(0.41254f, 0.29998f, 0.11278f),     makePoint(0.99526f, 0.31338f, 0.28367f),
    makePoint(890.25092f, 0.30276f, 266.84253f), makePoint(999.0f, 0.30272f, 299.47321f)};
constexpr PiecewiseTable<2>::Point at88200[] = {makePoint(0.12202f, 0.6346f, 0.017f),
                                                makePoint(999.0f, 0.60985f, 147.46802f)};
constexpr PiecewiseTable<2>::Point at96000[] = {makePoint(0.12202f, 0.65029f, 0.01662f),
                                                makePoint(999.0f, 0.6253f, 144.00525f)};
constexpr PiecewiseTable<2>::Point at176400[] = {makePoint(0.12202f, 0.71562f, 0.01535f),
                                                 makePoint(999.0f, 0.68193f, 132.82513f)};
constexpr PiecewiseTable<2>::Point at192000[] = {makePoint(0.12202f, 0.71835f, 0.01531f),
                                                 makePoint(999.0f, 0.68568f, 132.19226f)};
constexpr PiecewiseTable2D<2>::Row preEmphasisShapes[] = {{48000.0f, {at48000}},
                                                          {88200.0f, {at88200}},
                                                          {96000.0f, {at96000}},
                                                          {176400.0f, {at176400}},
                                                          {192000.0f, {at192000}}};

constexpr PiecewiseTable<1>::Point preEmphasisFrequencies[] = {{48000.0f, {19484.38f}},
                                                               {88200.0f, {20289.06f}},
                                                               {96000.0f, {20455.08f}},
                                                               {176400.0f, {21240.23f}},
                                                               {192000.0f, {21302.73f}}};

// Sample rate: cutoff of the treble cut, and the level of the signal that doesn't pass it; one
// table for each standard but "Flat".
constexpr PiecewiseTable<2>::Point trebleCuts[][6] = {
    {{44100.0f, {2275.0f, 0.0f}},
     {48000.0f, {2262.44f, 0.00988f}},
     {88200.0f, {2235.12f, 0.0527f}},
     {96000.0f, {2234.4f, 0.05681f}},
     {176400.0f, {2233.14f, 0.07931f}},
     {192000.0f, {2233.02f, 0.08171f}}},
    {{44100.0f, {4550.0f, 0.0f}},
     {48000.0f, {4506.49f, 0.02446f}},
     {88200.0f, {4415.44f, 0.11734f}},
     {96000.0f, {4413.48f, 0.12527f}},
     {176400.0f, {4409.13f, 0.16759f}},
     {192000.0f, {4409.05f, 0.1719f}}},
    {{44100.0f, {3180.0f, 0.0f}},
     {48000.0f, {3157.7f, 0.01505f}},
     {88200.0f, {3111.49f, 0.07688f}},
     {96000.0f, {3110.41f, 0.08253f}},
     {176400.0f, {3108.11f, 0.11334f}},
     {192000.0f, {3108.13f, 0.11653f}}},
    {{44100.0f, {9100.0f, 0.0f}},
     {48000.0f, {8885.88f, 0.07345f}},
     {88200.0f, {8485.81f, 0.27812f}},
     {96000.0f, {8477.93f, 0.29195f}},
     {176400.0f, {8458.49f, 0.36062f}},
     {192000.0f, {8458.18f, 0.3672f}}},
};

}  // namespace

void ZavuveRecord::set(const ZavuveSettings& settings) {
    blocker_.setCutoff(5.0f, settings.sampleRate);
    bandLimit_.setSampleRate(settings.sampleRate);
    const float drive = settings.getTape().drive;
    inputDrive_ = dbToGain(drive);
    // The two drives multiply to -(headroom + 6) dB whatever the tape's drive is. With a drive of
    // 10 dB and no headroom they are 10 dB and -16 dB, together -6 dB, the same as the saturation
    // drive on playback.
    saturationDrive_ = dbToGain(-(settings.headroom + drive + 6.0f));
    setPreEmphasis(settings);
    setEqualisation(settings.recordEqualisation, settings.sampleRate);
}

// Slow tape needs more of it.
void ZavuveRecord::setPreEmphasis(const ZavuveSettings& settings) {
    const float slowness = 30.0f / settings.speed;
    // The quotient bends the control: it is 0 at 0, 0.33 at 0.5 and 1 at 1. At 15 inches per
    // second slowness is 2, so full pre-emphasis gives 1.015 * 2 * 25 = 50.75, against 24.36 at
    // 30. The speed must not be 0.
    const float amount = 1.015f * slowness * (slowness + 23.0f) * settings.preEmphasis /
                         (2.030303f - 1.030303f * settings.preEmphasis);
    hasBandpass_ = settings.hasBandpasses();
    if (hasBandpass_) {
        // An amount of 0 has no logarithm, hence the lower bound. It touches just the lookup:
        // emphasis_ is computed from the true amount and still becomes 0.
        const auto [q, gain] = PiecewiseTable2D<2>{preEmphasisShapes}.read(
            settings.sampleRate, fastLog2(std::max(amount, 0.01f)));
        const auto [frequency] =
            PiecewiseTable<1>{preEmphasisFrequencies}.read(settings.sampleRate);
        setFilterTypeCoefficients(bandpass_, SvfType::bandpass,
                                  warpCutoff(frequency, settings.sampleRate), q, 1.0f);
        emphasis_ = gain * amount;
    } else {
        for (OnePole& highpass : highpasses_)
            highpass.setCutoff(18000.0f, settings.sampleRate);
        emphasis_ = amount;
    }
}

void ZavuveRecord::setEqualisation(TapeEqualisation standard, float sampleRate) {
    isFlat_ = standard == TapeEqualisation::flat;
    // What stays unset here isn't read, since equalize() returns early for flat as well.
    if (isFlat_)
        return;
    const bool boostsBass = standard == TapeEqualisation::nab;
    const auto [cutoff, level] =
        PiecewiseTable<2>{trebleCuts[static_cast<int32_t>(standard) - 1]}.read(sampleRate);
    trebleCut_.setCutoff(cutoff, sampleRate);
    level_ = level;
    // The two levels add up to 1, so bass passes unchanged while treble falls towards level_. With
    // nab the bass filter comes on top, which makes 1 + 4.5 = 5.5 times for the very lowest
    // frequencies; playback answers with its low cut at 50 Hz.
    trebleCutLevel_ = 1.0f - level;
    bass_.setCutoff(boostsBass ? 11.0f : 1.0f, sampleRate);
    bassLevel_ = boostsBass ? 4.5f : 0.0f;
}

float ZavuveRecord::amplify(std::span<Float4> frames) {
    Float4 excess = {};
    OnePole blocker = blocker_;  // copies stay in registers
    BandLimit bandLimit = bandLimit_;
    const auto run = [&](auto getTreble) {
        for (Float4& frame : frames) {
            // Constants go first, as an offset would make the saturation uneven for the two halves
            // of a wave.
            const Float4 x = bandLimit.tick(inputDrive_ * blocker.tickHighpass(frame));
            const Float4 limited = saturate(x, saturationDrive_);
            excess = AM_math::max(x - limited, excess);
            // Emphasis follows the saturation, so what it adds is neither limited here nor counted
            // in the excess.
            frame = limited + emphasis_ * getTreble(limited);
        }
    };
    if (hasBandpass_) {
        BasicSvf<Float4> bandpass = bandpass_;
        run([&](Float4 x) { return bandpass.tick(x); });
        bandpass_ = bandpass;
    } else {
        run([this](Float4 x) {
            // Half of the input skips the first high-pass, so low frequencies fall off as behind
            // one filter rather than two.
            return highpasses_[1].tickHighpass(0.5f * x + highpasses_[0].tickHighpass(x));
        });
    }
    blocker_ = blocker;
    bandLimit_ = bandLimit;
    return std::max(excess[0], excess[1]);
}

void ZavuveRecord::equalize(std::span<Float4> frames) {
    if (isFlat_)
        return;
    OnePole trebleCut = trebleCut_;  // copies stay in registers
    OnePole bass = bass_;
    for (Float4& frame : frames) {
        // All three terms read the frame as it came in: the filters lie side by side, not in
        // series.
        frame = level_ * frame + trebleCutLevel_ * trebleCut.tickLowpass(frame) +
                bassLevel_ * bass.tickLowpass(frame);
    }
    trebleCut_ = trebleCut;
    bass_ = bass;
}
