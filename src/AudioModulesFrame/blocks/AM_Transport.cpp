// Following the host's transport, swing, and the starts of bars.
#include "AudioModulesFrame/blocks/AM_Transport.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace {

constexpr float usualQuartersPerBar = 4.0f;
constexpr double usualTempo = 120.0;
// Tempos from here up, like those of 0 or less, are replaced by `usualTempo`.
constexpr double fastestTempo = 10000.0;
constexpr double mostBarsBack = 100000.0;

// Swing periods per quarter note for each value of the core parameter "SBase": "1/64" to "1/1",
// the same dotted, the same as triplets, then "2/1" to "8/1".
constexpr std::array<double, 24> swingRates{
    16.0,      8.0,       4.0,        2.0,        1.0,        0.5,        0.25,       16.0 / 3.0,
    8.0 / 3.0, 4.0 / 3.0, 2.0 / 3.0,  1.0 / 3.0,  6.0,        3.0,        1.5,        0.75,
    0.375,     1.0 / 8.0, 1.0 / 12.0, 1.0 / 16.0, 1.0 / 20.0, 1.0 / 24.0, 1.0 / 28.0, 1.0 / 32.0};

// The start of the bar that a position lies in, counted from any bar start at or behind it.
double moveBarStartBack(double barStart, double position, double quartersPerBar) {
    // With 4 quarters per bar, a bar start of 8 and a position of 5 give 0.75, rounded up to one
    // bar back: the bar starts at 4.
    const double barsBack = std::ceil((barStart - position) / quartersPerBar);
    // Negated so that NaN returns here too.
    if (!(barsBack > 0.0))
        return barStart;
    if (barsBack > mostBarsBack) {
        AM_STD::trace("setCurrentQuarter - this must be endless");
        AM_STD::trace("UpBeatQuarter %f", barStart);
        AM_STD::trace("inQuarter %f", position);
        AM_STD::trace("QuartersPerBar %f", quartersPerBar);
    }
    // Past the limit, the result still lies ahead of the position.
    return barStart - std::min(barsBack, mostBarsBack) * quartersPerBar;
}

// Hosts report positions that differ in the last digits.
double roundedDown(double position) {
    return std::floor(position * 1e6) / 1e6;
}

// Where swing counts its periods from, in quarters.
double positionForSwing(globalData& globals, double rate) {
    if (!globals.swingTrigger)
        return globals.currentQuarter;
    // When the position has fallen behind the reference, the reference moves back by whole
    // periods, which keeps the phase. Reference 8, position 5 and rate 0.5 give ceil(1.5) / 0.5 =
    // 4 quarters, so the reference becomes 4 and the result is 1.
    const double ahead = globals.swingReferencePosition - globals.currentQuarter;
    if (ahead > 0.0) {
        globals.swingReferencePosition -= std::ceil(ahead * rate) / rate;
        globals.swingPeriodBase = globals.currentQuarter;
    }
    return globals.currentQuarter - globals.swingReferencePosition;
}

// Bends the even course of time within a swing period and turns the swung distance covered by the
// chunk into a tempo. The phase is that of the chunk's end, as `advance` is already added.
// `seconds` must be above 0, which advanceTransport checks.
void applySwing(globalData& globals, double seconds, double advance) {
    const size_t base = static_cast<size_t>(std::clamp(globals.swingBase, 0, 23));
    const double rate = swingRates[base] * 0.5;  // a period is a long and a short note

    const double periods = (positionForSwing(globals, rate) + advance) * rate;
    const double whole = std::floor(periods);
    const double phase = periods - whole;
    const double amount = globals.swingAmount * 0.01;
    // 0 stays 0 and 1 stays 1, so periods join without a gap. With an amount of 0.5, phase 0.5
    // becomes (0.25 + 0.5) * 0.5 = 0.375, and the result passes 0.5, where the light comes on, at
    // about 0.62 of the period.
    const double swung = (amount * phase + (1.0 - amount)) * phase;

    globals.swingPhase = phase;
    globals.swungPhase = swung;
    globals.swingLight = swung > 0.5 ? 1.0f : 0.0f;
    // Counted in swing periods here, not quarters. finishTransportChunk adds the advance to the
    // base, which then marks the swung end of the last chunk; a base left in an earlier period is
    // lifted to the start of the present one.
    globals.swingPeriodBase = std::max(globals.swingPeriodBase, whole);
    globals.quartersAdvanced = swung + whole - globals.swingPeriodBase;
    // Periods divided by the rate are quarters: 0.01 periods in 0.01 seconds at rate 0.5 give 0.6
    // / 0.005 = 120. The floor of 1 also covers an advance that is negative after a jump back.
    globals.effectiveTempo = std::max(globals.quartersAdvanced * 60.0 / (seconds * rate), 1.0);
}

// Leaves `quartersAdvanced` alone, because advanceTransport has already stored the straight
// advance there.
void applyNoSwing(globalData& globals) {
    globals.effectiveTempo = globals.tempo;
    globals.swingPhase = 0.5;
    globals.swungPhase = 0.5;
    globals.swingPeriodBase = globals.currentQuarter;
    globals.swingLight = 1.0f;
}

// In the chunk where playback starts no event is raised, but the position is kept all the same,
// since detectBarStart measures later bars against it.
void raiseBarStart(globalData& globals, double position) {
    if (!globals.playingChanged)
        globals.barStartEvent = true;
    globals.barEventPosition = position;
}

}  // namespace

void setCurrentQuarter(globalData& globals, double position, double barStart, bool playing) {
    if (!std::isfinite(position) || !std::isfinite(barStart))
        position = barStart = globals.lastHostQuarter;
    // Both tests are negated so that NaN gets the usual value too. The divisions by the bar length
    // further down need it above 0.
    if (!(globals.quartersPerBar > 0.0f))
        globals.quartersPerBar = usualQuartersPerBar;
    if (!(globals.tempo > 0.0 && globals.tempo < fastestTempo))
        globals.tempo = usualTempo;
    // The last report has to move into the history before it is overwritten, because
    // detectBarStart compares old and new.
    globals.previousBarStart = globals.barStart;
    globals.hostQuarterBefore = globals.hostQuarterNow;
    globals.hostQuarterNow = position;
    globals.barStart = barStart;

    const bool wasPlaying = globals.playing != 0;
    if (playing && !wasPlaying) {
        AM_STD::trace("HostPlaying changed: inQuarter: %.6f, lastQuarter %.6f currentQuarter %.6f ",
                      position, globals.lastHostQuarter, globals.currentQuarter);
        globals.playingChanged = true;
    }
    // A start or stop begins a new history, so that positions from before it aren't compared with
    // the new ones.
    if (playing != wasPlaying) {
        globals.barEventPosition = barStart;
        globals.previousBarStart = barStart;
        globals.hostQuarterBefore = position;
    }
    globals.playing = playing;

    const double quartersPerBar = globals.quartersPerBar;
    // A start at an unchanged position must not end here, because the clock then has to be set to
    // the host's position again.
    if (position == globals.lastHostQuarter && !globals.playingChanged) {
        // The host stands still while the engine runs on.
        globals.barStart = std::floor(globals.currentQuarter / quartersPerBar) * quartersPerBar;
        return;
    }
    // The clock is set ahead of the report by this time: 480 samples at 48 kHz are 0.01 seconds,
    // or 0.02 quarters at a tempo of 120.
    const double secondsAhead = globals.samplesAhead * globals.exactSecondsPerSample;
    globals.currentQuarter = position + secondsAhead * globals.tempo / 60.0;
    globals.lastHostQuarter = position;
    globals.barStart = moveBarStartBack(barStart, position, quartersPerBar);
}

void restartSwing(globalData& globals) {
    if (!globals.swingTrigger)
        return;
    globals.swingReferencePosition = globals.currentQuarter;
    globals.swingPeriodBase = 0.0;
}

// Needs the host's report first and finishTransportChunk afterwards, which moves `currentQuarter`
// on; until then it stays at the chunk's start.
void advanceTransport(globalData& globals, int32_t samples) {
    const int32_t subBlocks = samples / int32_t{AM_SIZE_SUBBLOCK};
    globals.subBlocksInChunk = subBlocks;
    globals.subBlocksLeft = std::max(globals.subBlocksLeft - subBlocks, 0);

    const double seconds = samples * globals.exactSecondsPerSample;
    const double advance = seconds * globals.tempo / 60.0;
    detectBarStart(globals, globals.currentQuarter, advance);
    // applySwing replaces this value, while applyNoSwing lets it stand.
    globals.quartersAdvanced = advance;
    if (globals.swingAmount > 0.0f && seconds > 0.0)
        applySwing(globals, seconds, advance);
    else
        applyNoSwing(globals);
    // The clock itself runs without swing, which bends just the phase and the effective tempo.
    globals.quarterAtChunkEnd = globals.currentQuarter + advance;
}

void detectBarStart(globalData& globals, double chunkStart, double advance) {
    constexpr uint64_t subBlocksBetweenJumps = 100;
    if (!globals.playing)
        return;
    double nextBar = globals.barStart + globals.quartersPerBar;
    // `barStart` may be a bar old, as it changes with the host's reports and not with each chunk.
    // With bar start 4 and the clock at 8.5, the next bar is 12, not 8.
    if (globals.currentQuarter > nextBar)
        nextBar += globals.quartersPerBar;

    const double current = roundedDown(globals.barStart);
    const double previous = roundedDown(globals.previousBarStart);
    bool hasJumped = false;
    bool isAtBarStart = false;
    if (previous > current) {
        const uint64_t subBlocksSince = globals.subBlockCounter - globals.counterAtLastBarEvent;
        isAtBarStart = subBlocksSince > subBlocksBetweenJumps &&
                       std::abs(chunkStart - globals.barStart) < 0.01;
        // After a jump back, the remembered position would hold up all bars before it, so it
        // returns to 0.
        if (globals.hostQuarterNow <= globals.hostQuarterBefore) {
            hasJumped = globals.currentQuarter >= 0.0 && previous >= globals.barEventPosition;
            globals.barEventPosition = 0.0;
        }
    } else {
        // A bar that was announced as `nextBar` must not be announced again when the host reports
        // it: after an event at 8, a reported bar start of 8 isn't greater and raises nothing.
        hasJumped = current != previous && globals.currentQuarter >= globals.barEventPosition &&
                    current > globals.barEventPosition;
    }

    if (chunkStart + advance >= nextBar)
        raiseBarStart(globals, nextBar);
    else if (hasJumped || isAtBarStart)
        raiseBarStart(globals, globals.barStart);
    if (globals.barStartEvent)
        globals.counterAtLastBarEvent = globals.subBlockCounter;
}

void finishTransportChunk(globalData& globals) {
    globals.currentQuarter = globals.quarterAtChunkEnd;
    // Must follow advanceTransport, which sets the advance; the base then stands at the end of
    // this chunk.
    globals.swingPeriodBase += globals.quartersAdvanced;
    globals.subBlockCounter += static_cast<uint64_t>(globals.subBlocksInChunk);
    globals.firstChunk = false;
    globals.playingChanged = false;
    globals.barStartEvent = false;
    // Lets a change of bar start count in one chunk and not again in the next.
    globals.previousBarStart = globals.barStart;
}
