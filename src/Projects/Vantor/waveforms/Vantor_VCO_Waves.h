// An oscillator's waveforms for a span of steps, computed several steps at a time.
//
// Most steps have no event: there the phase just moves on, and a whole vector of them costs as much
// as one. OscillatorCore takes the others one by one.
#pragma once

#include "Projects/Vantor/common/Vantor_Simd.h"
#include "Projects/Vantor/waveforms/Vantor_BLEP.h"

#include <bit>
#include <cstdint>
#include <cstring>
#include <limits>

inline constexpr uint32_t maxSpanSteps = 128;  // steps of the oversampled rate

// What a span leaves for the next one. Memory of zeros is silence.
template <uint32_t taps>
struct WaveTail {
    float residuals[3][taps] = {};
    float naive[3][taps / 2] = {};
};

// Where within a span another oscillator's phase wrapped.
struct SyncPoints {
    struct Point {
        uint32_t step;
        float position;  // between the step before (0) and the step (1)
    };
    uint32_t count = 0;
    Point points[maxSpanSteps];

    // After the core has taken this step.
    AM_INLINE void note(uint32_t step, const OscillatorCore& core) {
        if (const double position = core.getWrapPosition(); position >= 0.0)
            points[count++] = {step, static_cast<float>(position)};
    }
};

namespace {

// The waveforms of a span: what the phase says, late by half a residual, plus the residuals.
template <uint32_t taps, bool hasTriangle>
class WaveSpan {
public:
    static constexpr uint32_t delay = taps / 2;
    enum Wave { triangle, saw, pulse };

    AM_INLINE explicit WaveSpan(const WaveTail<taps>& tail) {
        for (int wave = firstWave; wave < 3; ++wave) {
            std::memcpy(residuals_[wave], tail.residuals[wave], sizeof(tail.residuals[wave]));
            for (uint32_t i = taps; i < taps + maxSpanSteps; i += Simd::size)
                Simd::store(residuals_[wave] + i, Simd::Vector{});
            std::memcpy(naive_[wave], tail.naive[wave], sizeof(tail.naive[wave]));
        }
    }
    AM_INLINE void save(WaveTail<taps>& tail, uint32_t count) const {
        for (int wave = firstWave; wave < 3; ++wave) {
            std::memcpy(tail.residuals[wave], residuals_[wave] + count,
                        sizeof(tail.residuals[wave]));
            std::memcpy(tail.naive[wave], naive_[wave] + count, sizeof(tail.naive[wave]));
        }
    }

    // The step that the following residuals belong to.
    AM_INLINE void setStep(uint32_t step) { step_ = step; }
    AM_INLINE void addStep(const BLEPFloat& table, float position, Waveforms heights) {
        const BLEPFloat::Place place(table, position);
        add(table.stepRow(place.row), table.stepRow(place.row + 1), place.fraction, heights);
    }
    AM_INLINE void addRamp(const BLEPFloat& table, float position, Waveforms bends) {
        const BLEPFloat::Place place(table, position);
        add(table.rampRow(place.row), table.rampRow(place.row + 1), place.fraction, bends);
    }

    AM_INLINE void setNaive(uint32_t step, Waveforms values) {
        for (int wave = firstWave; wave < 3; ++wave)
            naive_[wave][step + delay] = values.lanes[wave];
    }
    AM_INLINE void setNaive(uint32_t step, Wave wave, Simd::Vector values) {
        if (wave >= firstWave)
            Simd::store(naive_[wave] + step + delay, values);
    }

    // Once all is set: adds the residuals. Only then the waveforms can be read. Calls use(step) as
    // soon as a vector of them is there.
    template <typename Function>
    AM_INLINE void correct(uint32_t count, Function use) {
        for (uint32_t step = 0; step < count; step += Simd::size) {
            for (int wave = firstWave; wave < 3; ++wave)
                Simd::store(naive_[wave] + step,
                            get(Wave(wave), step) + Simd::load(residuals_[wave] + step));
            use(step);
        }
    }
    AM_INLINE Simd::Vector get(Wave wave, uint32_t step) const {
        return Simd::load(naive_[wave] + step);
    }
    AM_INLINE Simd::Vector mix(const WaveformLevels& levels, uint32_t step) const {
        Simd::Vector sum = levels.saw * get(saw, step) + levels.pulse * get(pulse, step);
        if constexpr (hasTriangle)
            sum += levels.triangle * get(triangle, step);
        return sum;
    }

private:
    static constexpr int firstWave = hasTriangle ? triangle : saw;

    AM_INLINE void add(const float* row, const float* nextRow, float fraction,
                       Waveforms amplitudes) {
        for (int wave = firstWave; wave < 3; ++wave) {
            const float amplitude = amplitudes.lanes[wave];
            if (amplitude == 0.0f)
                continue;
            const float late = amplitude * fraction;
            const float early = amplitude - late;
            float* const target = residuals_[wave] + step_;
            for (uint32_t i = 0; i < taps; i += Simd::size)
                Simd::store(target + i, Simd::load(target + i) + early * Simd::load(row + i) +
                                            late * Simd::load(nextRow + i));
        }
    }

    uint32_t step_ = 0;
    alignas(32) float residuals_[3][maxSpanSteps + taps];
    // Vectors are stored whole, so the last one may reach beyond the span.
    alignas(32) float naive_[3][maxSpanSteps + delay + Simd::size];
};

// Moves one oscillator through a span.
template <typename Waves>
class WaveRun {
public:
    // The arrays hold a value for each step and have room for a vector more. The pulse's slope and
    // the triangle's peak are counted in cycles; without a triangle, the phase never meets its
    // peak.
    AM_INLINE WaveRun(OscillatorCore& core, const BLEPFloat& table, const float* increments,
                      const float* pulseWidths, Waves& waves, float slopeWidth,
                      float trianglePeak = std::numeric_limits<float>::infinity())
        : core_(core),
          table_(table),
          increments_(increments),
          pulseWidths_(pulseWidths),
          waves_(waves),
          slopeWidth_(slopeWidth),
          trianglePeak_(trianglePeak) {
        core.slopeWidth = slopeWidth;
        core.setTrianglePeak(trianglePeak);
    }

    AM_INLINE void runFreely(uint32_t count) {
        for (uint32_t step = 0; (step = skipQuiet(step, count)) < count; ++step)
            takeStep(step, [](OscillatorCore& core) { return core.tick(); });
    }
    // The same, noting where the phase wraps.
    AM_INLINE void runFreely(uint32_t count, SyncPoints& wraps) {
        for (uint32_t step = 0; (step = skipQuiet(step, count)) < count; ++step) {
            takeStep(step, [](OscillatorCore& core) { return core.tick(); });
            wraps.note(step, core_);
        }
    }
    // The phase restarts from `restartPhase` at each of the points.
    AM_INLINE void runSynced(uint32_t count, const SyncPoints& syncs, double restartPhase) {
        uint32_t next = 0;
        for (uint32_t step = 0;; ++step) {
            const bool hasSync = next < syncs.count;
            const uint32_t end = hasSync ? syncs.points[next].step : count;
            step = skipQuiet(step, end);
            if (step == count)
                break;
            takeStep(step, [&](OscillatorCore& core) {
                return hasSync && step == end
                           ? core.tickWithSync(syncs.points[next++].position, restartPhase)
                           : core.tick();
            });
        }
    }

    // A single step, for an oscillator that listens to itself. Returns the naive waveforms.
    template <typename Tick>
    AM_INLINE Waveforms takeStep(uint32_t step, Tick tick) {
        core_.increment = increments_[step];
        core_.pulseWidth = pulseWidths_[step];
        const Waveforms naive = tick(core_);
        waves_.setNaive(step, naive);
        waves_.setStep(step);
        core_.flush(table_, waves_);
        return naive;
    }

private:
    // Takes the steps up to the next event, or up to `end`; returns the step that follows.
    AM_INLINE uint32_t skipQuiet(uint32_t step, uint32_t end) {
        using namespace Simd;
        const uint32_t zone = core_.getZone();
        const bool isPulseFalling = (zone & 3) == 1;
        if (isPulseFalling || step >= end)
            return step;
        const auto toMask = [&](uint32_t bit) {
            return IntVector{} - static_cast<int32_t>((zone >> bit) & 1);
        };
        const IntVector aboveLower = toMask(0), aboveUpper = toMask(1), abovePeak = toMask(2);
        const float rise = 1.0f / trianglePeak_;
        const float fall = 1.0f / (1.0f - trianglePeak_);
        const float triangleSlope = zone & 4 ? -fall : rise;
        const float triangleBase = zone & 4 ? fall : 0.0f;
        const Vector pulse = fill(zone & 2 ? 0.0f : 1.0f);

        double phase = core_.phase;
        const uint32_t start = step;
        for (;;) {
            const Vector sums = runningSum(load(increments_ + step));
            const Vector x = static_cast<float>(phase) + sums;
            const Vector width = load(pulseWidths_ + step);
            const Vector lower = max(min(width - slopeWidth_, fill(1.0f)), fill(0.0f));
            const Vector upper = max(min(width, fill(1.0f)), lower);
            const uint32_t events =
                toBits((x >= 1.0f) | ((x > lower) ^ aboveLower) | ((x > upper) ^ aboveUpper) |
                       ((x > trianglePeak_) ^ abovePeak));
            waves_.setNaive(step, waves_.triangle, triangleBase + triangleSlope * x);
            waves_.setNaive(step, waves_.saw, x);
            waves_.setNaive(step, waves_.pulse, pulse);
            const uint32_t quiet =
                std::min({static_cast<uint32_t>(std::countr_zero(events)), end - step, size});
            if (quiet != 0)
                phase += sums[quiet - 1];
            step += quiet;
            if (quiet < size || step == end)
                break;
        }
        if (step != start) {
            core_.pulseWidth = pulseWidths_[step - 1];
            core_.skipTo(phase);
        }
        return step;
    }

    OscillatorCore& core_;
    const BLEPFloat& table_;
    const float* const increments_;
    const float* const pulseWidths_;
    Waves& waves_;
    const float slopeWidth_;
    const float trianglePeak_;
};

}  // namespace
