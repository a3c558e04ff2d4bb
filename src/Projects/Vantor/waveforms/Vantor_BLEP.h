// The oscillator core: naive waveforms, and the residuals that keep their edges free of aliases.
//
// A naive waveform jumps or bends between two samples. For every such event, the difference between
// a band-limited and an ideal step (or ramp) is added around it, scaled to its height. Half of that
// difference lies before the event, so the corrected signal leaves half a residual late.
#pragma once

#include "AudioModulesFrame/dsp/AM_DSP.h"
#include "Projects/Vantor/waveforms/Vantor_Summer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

// The residuals of a step and of a ramp, for every position between two samples.
class BLEPFloat {
public:
    // The table with these values. The first caller builds it, which takes some milliseconds; it
    // stays for the life of the process. Not for the audio thread.
    static const BLEPFloat& shared(uint32_t taps, uint32_t phases, float cutoff);

    // `taps` samples a residual, an even number; `phases` positions between two samples; the cutoff
    // as a fraction of the sample rate.
    BLEPFloat(uint32_t taps, uint32_t phases, float cutoff);

    // Row r belongs to an event that happened r / phases samples ago, for r from 0 to phases.
    const float* stepRow(uint32_t row) const { return steps_.data() + row * taps_; }
    const float* rampRow(uint32_t row) const { return ramps_.data() + row * taps_; }

    // Where the residual of an event lies: between this row and the next one. The position is that
    // within the interval from the last sample (0) to the current one (1).
    struct Place {
        AM_INLINE Place(const BLEPFloat& table, float position) {
            const float place = static_cast<float>(table.phases_) * (1.0f - position);
            row = std::min(static_cast<uint32_t>(place), table.phases_ - 1);
            fraction = place - static_cast<float>(row);
        }
        uint32_t row;
        float fraction;
    };

private:
    uint32_t taps_;
    uint32_t phases_;
    std::vector<float> steps_;
    std::vector<float> ramps_;
};

// A triangle, a saw and a pulse side by side: values, heights of jumps, or levels.
struct Waveforms {
    AM_math::Float4 lanes = {};

    Waveforms() = default;
    AM_INLINE Waveforms(float triangle, float saw, float pulse) : lanes{triangle, saw, pulse} {}
    AM_INLINE float triangle() const { return lanes[0]; }
    AM_INLINE float saw() const { return lanes[1]; }
    AM_INLINE float pulse() const { return lanes[2]; }
    AM_INLINE friend Waveforms operator*(Waveforms a, Waveforms b) {
        a.lanes *= b.lanes;
        return a;
    }
};

// The waveforms on their way out: samples to which residuals may still be added. `taps` is the
// length of a residual; the output is taps / 2 samples late. Memory of zeros is a cleared ring.
template <uint32_t taps>
class BLEPRing {
public:
    static constexpr uint32_t delay = taps / 2;

    // Adds the residuals of jumps at `position` between the last sample (0) and the current one
    // (1).
    AM_INLINE void addStep(const BLEPFloat& table, float position, Waveforms heights) {
        const BLEPFloat::Place place(table, position);
        add(table.stepRow(place.row), table.stepRow(place.row + 1), place.fraction, heights);
    }
    // The same for bends, each half the change of slope, per sample.
    AM_INLINE void addRamp(const BLEPFloat& table, float position, Waveforms bends) {
        const BLEPFloat::Place place(table, position);
        add(table.rampRow(place.row), table.rampRow(place.row + 1), place.fraction, bends);
    }

    // Takes the naive values of the current sample and returns the corrected ones of `delay` ago.
    AM_INLINE Waveforms exchange(Waveforms naive) {
        samples_[position_ + delay] += naive.lanes;
        Waveforms output;
        output.lanes = samples_[position_];
        if (++position_ == run) [[unlikely]] {
            std::copy_n(samples_.begin() + run, taps, samples_.begin());
            std::fill(samples_.begin() + taps, samples_.end(), AM_math::Float4{});
            position_ = 0;
        }
        return output;
    }

private:
    // Samples between two moves to the front; so residuals never wrap around.
    static constexpr uint32_t run = std::max(taps, 64u);

    AM_INLINE void add(const float* row, const float* nextRow, float fraction,
                       Waveforms amplitudes) {
        AM_math::Float4* target = samples_.data() + position_;
        for (uint32_t i = 0; i < taps; i += 4) {
            const AM_math::Float4 low = AM_math::load(row + i);
            const AM_math::Float4 residual = low + fraction * (AM_math::load(nextRow + i) - low);
            target[i] += __builtin_shufflevector(residual, residual, 0, 0, 0, 0) * amplitudes.lanes;
            target[i + 1] +=
                __builtin_shufflevector(residual, residual, 1, 1, 1, 1) * amplitudes.lanes;
            target[i + 2] +=
                __builtin_shufflevector(residual, residual, 2, 2, 2, 2) * amplitudes.lanes;
            target[i + 3] +=
                __builtin_shufflevector(residual, residual, 3, 3, 3, 3) * amplitudes.lanes;
        }
    }

    std::array<AM_math::Float4, run + taps> samples_ = {};
    uint32_t position_ = 0;
};

// Generates triangle, saw and pulse from one phase, and notes where they jump and bend.
//
// Per sample: set increment, pulse width and slope width, tick, flush the events into a ring, and
// exchange the naive waveforms there for the corrected ones.
class OscillatorCore {
public:
    double phase = 0.0;       // below 1
    double increment = 0.0;   // phase per sample, above 0, at most 0.5
    float pulseWidth = 0.5f;  // phase at which the pulse has fallen
    float slopeWidth = 0.0f;  // phase that the pulse takes to fall

    // The phase of the triangle's maximum, between 0 and 1.
    AM_INLINE void setTrianglePeak(double peak) {
        peak_ = peak;
        rise_ = 1.0 / peak;
        fall_ = 1.0 / (1.0 - peak);
    }

    // Advances by one sample; the result holds the naive waveforms, each from 0 to 1.
    AM_INLINE Waveforms tick() { return tickWith(getEdges()); }
    // With pulse edges that move by what the oscillator itself puts out, times `depth`.
    AM_INLINE Waveforms tickWithSelfPwm(const WaveformLevels& levels, float depth);
    // With a restart at `newPhase` (below 1), at `syncPosition` between the last sample (0) and the
    // current one (1).
    AM_INLINE Waveforms tickWithSync(double syncPosition, double newPhase);

    // Adds the residuals of the last tick's events to a BLEPRing, or to whatever else has addStep
    // and addRamp.
    template <typename Ring>
    AM_INLINE void flush(const BLEPFloat& table, Ring& ring) const;
    // Where within its sample the last tick wrapped the phase; -1 if it didn't.
    AM_INLINE double getWrapPosition() const { return numEvents_ == 0 ? -1.0 : wrapPosition_; }

    // For callers that take several samples without an event at once. The zone says on which side
    // of the pulse's edges and of the triangle's peak the phase lies: bit 0 is set above the lower
    // edge, bit 1 above the upper one, bit 2 above the peak. While it stays and the phase doesn't
    // wrap, there is no event.
    AM_INLINE uint32_t getZone() const { return zone_; }
    // Puts the phase where those samples led, and takes pulse width and slope width over. An edge
    // that the caller's rounding has passed over is met by the next tick.
    AM_INLINE void skipTo(double newPhase) {
        phase = newPhase;
        edges_ = getEdges();
    }

    // Starts afresh: whatever lies before the phase counts as passed.
    AM_INLINE void start(double newPhase) {
        skipTo(newPhase);
        zone_ = getZone(phase);
    }

private:
    // Where the pulse begins to fall and where it has fallen.
    struct Edges {
        double lower = 0.5;
        double upper = 0.5;
    };
    // How it falls in between. It takes 10 samples at least; what is left of its height at the
    // upper edge drops at once.
    struct Fall {
        double slope;  // per unit of phase
        double drop;
    };
    enum class Shape { step, ramp };
    struct Event {
        float position;
        Shape shape;
        Waveforms amplitudes;
    };

    AM_INLINE Edges getEdges() const {
        const double lower = std::clamp(pulseWidth - slopeWidth, 0.0f, 1.0f);
        return {lower, std::max(lower, std::min(1.0, static_cast<double>(pulseWidth)))};
    }
    AM_INLINE Fall getFall() const;
    AM_INLINE double triangleAt(double x) const {
        return x < peak_ ? x * rise_ : 1.0 - (x - peak_) * fall_;
    }
    AM_INLINE double pulseAt(double x) const;
    AM_INLINE double pulseSlopeAt(double x) const;

    // On which side of the two edges and of the triangle's peak a phase lies, one bit each.
    AM_INLINE uint32_t getZone(double x) const {
        return (x > edges_.lower ? 1u : 0u) | (x > edges_.upper ? 2u : 0u) | (x > peak_ ? 4u : 0u);
    }

    AM_INLINE Waveforms tickWith(Edges edges);
    AM_INLINE Waveforms getWaveforms() const;
    AM_INLINE void advance(Edges edges, double from, double to);
    AM_INLINE void cross(Edges oldEdges, uint32_t oldZone, double startPhase, double endPhase,
                         double from, double to);
    AM_INLINE void jump(double fromPhase, double toPhase, double position);
    AM_INLINE void addEvent(Shape shape, double position, double triangle, double saw,
                            double pulse);

    Edges edges_;
    double peak_ = 0.5;
    double rise_ = 2.0;  // slopes of the triangle, per unit of phase
    double fall_ = 2.0;
    uint32_t zone_ = 0;  // of the phase

    // A synchronised sample has at most two wraps, a restart and six corners.
    static constexpr uint32_t capacity = 16;
    uint32_t numEvents_ = 0;
    double wrapPosition_ = -1.0;
    std::array<Event, capacity> events_;
};

// A slow random wander, for oscillators that drift.
class RandomDrift {
public:
    // Drifts with the same noise wander alike; noiseSeeds has one for every voice.
    explicit RandomDrift(NoiseGenerator noise = {}) : noise_(noise) {}

    // Samples from one random target to the next; does nothing when that stays the same.
    void setPeriod(uint32_t samples, bool smooth);
    // Once per call, before its samples: draws a new target when the period is over.
    void advance(uint32_t samples);
    // Once per sample; wanders between -1 and 1.
    AM_INLINE double tick() {
        value_ += slope_;
        output_ = coefficient_ * output_ + (1.0 - coefficient_) * value_;
        return output_;
    }

private:
    void drawTarget();

    double value_ = 0.0;
    double output_ = 0.0;
    double slope_ = 0.0;
    double coefficient_ = 0.0;
    uint32_t period_ = 100;
    uint32_t counter_ = 0;
    NoiseGenerator noise_;
};

// --- OscillatorCore, inline because it runs many times for every sample heard

AM_INLINE OscillatorCore::Fall OscillatorCore::getFall() const {
    const double width = edges_.upper - edges_.lower;
    const double steepest = 0.1 / increment;
    if (width * steepest < 1.0)
        return {steepest, 1.0 - width * steepest};
    return {1.0 / width, 0.0};
}

AM_INLINE double OscillatorCore::pulseAt(double x) const {
    if (x <= edges_.lower)
        return 1.0;
    return x > edges_.upper ? 0.0 : 1.0 - (x - edges_.lower) * getFall().slope;
}

AM_INLINE double OscillatorCore::pulseSlopeAt(double x) const {
    return x > edges_.lower && x <= edges_.upper ? -getFall().slope : 0.0;
}

AM_INLINE Waveforms OscillatorCore::getWaveforms() const {
    return {static_cast<float>(triangleAt(phase)), static_cast<float>(phase),
            static_cast<float>(pulseAt(phase))};
}

AM_INLINE void OscillatorCore::addEvent(Shape shape, double position, double triangle, double saw,
                                        double pulse) {
    if (numEvents_ < capacity) {
        // An edge that was moved past a resting phase would lie outside the sample.
        events_[numEvents_++] = {static_cast<float>(std::clamp(position, 0.0, 1.0)), shape,
                                 Waveforms(static_cast<float>(triangle), static_cast<float>(saw),
                                           static_cast<float>(pulse))};
    }
}

// The phase goes from one value to another at once.
AM_INLINE void OscillatorCore::jump(double fromPhase, double toPhase, double position) {
    addEvent(Shape::step, position, triangleAt(toPhase) - triangleAt(fromPhase),
             toPhase - fromPhase, pulseAt(toPhase) - pulseAt(fromPhase));
    const double triangleBend =
        (toPhase > peak_ ? -fall_ : rise_) - (fromPhase > peak_ ? -fall_ : rise_);
    addEvent(Shape::ramp, position, 0.5 * increment * triangleBend, 0.0,
             0.5 * increment * (pulseSlopeAt(toPhase) - pulseSlopeAt(fromPhase)));
}

// The corners that the phase meets on a way without a jump, while the edges move from the old ones
// to the current ones. A corner counts when it lies on the phase's other side afterwards, so that
// none is ever missed or met twice.
AM_INLINE void OscillatorCore::cross(Edges oldEdges, uint32_t oldZone, double startPhase,
                                     double endPhase, double from, double to) {
    const uint32_t zone = getZone(endPhase);
    const uint32_t met = oldZone ^ zone;
    if (met == 0)
        return;
    const auto timeOf = [&](double oldEdge, double edge) {
        const double approach = (endPhase - startPhase) - (edge - oldEdge);
        return from + (to - from) * (oldEdge - startPhase) / approach;
    };
    if (met & 4)
        addEvent(Shape::ramp, timeOf(peak_, peak_), -0.5 * increment * (rise_ + fall_), 0.0, 0.0);
    // Half the slope that the pulse has between its edges; a vertical edge is a step alone.
    const Fall fall = getFall();
    const auto bendAt = [&](double oldEdge, double edge) {
        return edges_.upper > edges_.lower
                   ? 0.5 * fall.slope * std::abs(increment - (edge - oldEdge))
                   : 0.0;
    };
    if (met & 1) {
        if (const double bend = bendAt(oldEdges.lower, edges_.lower); bend != 0.0)
            addEvent(Shape::ramp, timeOf(oldEdges.lower, edges_.lower), 0.0, 0.0, -bend);
    }
    if (met & 2) {
        const double time = timeOf(oldEdges.upper, edges_.upper);
        if (const double bend = bendAt(oldEdges.upper, edges_.upper); bend != 0.0)
            addEvent(Shape::ramp, time, 0.0, 0.0, bend);
        if (fall.drop != 0.0)
            addEvent(Shape::step, time, 0.0, 0.0, zone & 2 ? -fall.drop : fall.drop);
    }
}

// Moves phase and edges on over a part of the current sample.
AM_INLINE void OscillatorCore::advance(Edges edges, double from, double to) {
    const Edges oldEdges = std::exchange(edges_, edges);
    const uint32_t oldZone = zone_;
    const double start = phase;
    phase += (to - from) * increment;
    if (phase < 1.0) {
        cross(oldEdges, oldZone, start, phase, from, to);
    } else {
        const double wrap = std::min(from + (1.0 - start) / increment, to);
        phase -= 1.0;
        wrapPosition_ = wrap;
        cross(oldEdges, oldZone, start, 1.0, from, wrap);
        jump(1.0, 0.0, wrap);
        cross(edges_, getZone(0.0), 0.0, phase, wrap, to);
    }
    zone_ = getZone(phase);
}

AM_INLINE Waveforms OscillatorCore::tickWith(Edges edges) {
    numEvents_ = 0;
    const double next = phase + increment;
    const uint32_t zone =
        (next > edges.lower ? 1u : 0u) | (next > edges.upper ? 2u : 0u) | (next > peak_ ? 4u : 0u);
    if (next < 1.0 && zone == zone_) [[likely]] {
        phase = next;
        edges_ = edges;
    } else {
        wrapPosition_ = -1.0;
        advance(edges, 0.0, 1.0);
    }
    return getWaveforms();
}

AM_INLINE Waveforms OscillatorCore::tickWithSelfPwm(const WaveformLevels& levels, float depth) {
    // What the comparator sees of the mix, before and after the pulse has fallen
    constexpr float mixGain = 1.0f / 15.0f;
    const auto bounded = [](float x) {
        const float square = x * x;
        const float p = x * (1.0f + square * (0.16489087f + square * 0.00985468f));
        return p / std::sqrt(1.0f + p * p);
    };
    const double next = phase + increment;
    const double x = next < 1.0 ? next : next - 1.0;
    const float low = (levels.saw * static_cast<float>(x) +
                       levels.triangle * static_cast<float>(triangleAt(x)) + levels.offset) *
                      mixGain;
    const float high = low + levels.pulse * mixGain;
    const double lower = pulseWidth + bounded(-depth * high) - slopeWidth;
    const double upper = pulseWidth + bounded(-depth * low);
    return tickWith({lower, std::max(lower, upper)});
}

AM_INLINE Waveforms OscillatorCore::tickWithSync(double syncPosition, double newPhase) {
    numEvents_ = 0;
    wrapPosition_ = -1.0;
    advance(getEdges(), 0.0, syncPosition);
    jump(phase, newPhase, syncPosition);
    phase = newPhase;
    zone_ = getZone(phase);
    advance(edges_, syncPosition, 1.0);
    return getWaveforms();
}

template <typename Ring>
AM_INLINE void OscillatorCore::flush(const BLEPFloat& table, Ring& ring) const {
    for (uint32_t i = 0; i < numEvents_; ++i) {
        const Event& event = events_[i];
        if (event.shape == Shape::step)
            ring.addStep(table, event.position, event.amplitudes);
        else
            ring.addRamp(table, event.position, event.amplitudes);
    }
}
