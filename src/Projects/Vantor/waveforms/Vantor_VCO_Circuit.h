// The analogue part behind an oscillator: crosstalk between its waveforms, a bass shelf that
// follows the pitch, and the op-amp that saturates.
#pragma once

#include "Projects/Vantor/common/Vantor_Simd.h"
#include "Projects/Vantor/waveforms/Vantor_BLEP.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <span>

struct OscParamBlock;

// Set once per call; the parameters say the rest.
struct OscillatorCircuit {
    WaveformLevels levels;  // what the mixing network lets through
    WaveformLevels leaks;   // and what gets past it
    float leakG = 0.0f;     // through a high-pass: tan(pi * cutoff / rate)

    // The shelf's corner follows the pitch. Without a shelf, both mixes are 0.
    float shelfPitch = 0.0f;  // radians, for one cycle per step
    float shelfScale = 1.0f;
    float shelfDamping = 1.0f;
    float bandMix = 0.0f;
    float lowMix = 0.0f;

    // The output stage, in volts
    float threshold = 15.0f;  // where it begins to saturate
    float knee = 0.1f;        // how much more it gives then

    // For an oscillator that runs at `rate` steps a second. The threshold is the caller's.
    static OscillatorCircuit forA(const OscParamBlock& parameters, float rate);
    static OscillatorCircuit forB(const OscParamBlock& parameters, float rate);
};

// What the circuit remembers from step to step.
struct OscillatorCircuitState {
    float leak = 0.0f;
    float shelfBand = 0.0f;
    float shelfLow = 0.0f;
};

// One oscillator's signal on its way through its circuit, a value for each step.
struct CircuitSignal {
    const OscillatorCircuit* circuit;
    OscillatorCircuitState* state;
    const float* increments;  // cycles per step
    const float* leaks;       // the waveforms as they get past the mixing network
    float* signal;            // the waveforms as they are mixed; replaced by the output
};

namespace {

// What the mixing network makes of a span's waveforms: the signal, and what leaks past.
template <typename Waves>
AM_INLINE void mixWaves(Waves& waves, const OscillatorCircuit& circuit, uint32_t count,
                        float* signal, float* leaks) {
    waves.correct(count, [&](uint32_t step) {
        const Simd::Vector volts = waves.mix(circuit.levels, step);
        const Simd::Vector leaking = waves.mix(circuit.leaks, step);
        Simd::store(signal + step, volts);
        Simd::store(leaks + step, leaking);
    });
}

// The output stage alone, in volts.
AM_INLINE float saturate(const OscillatorCircuit& circuit, float volts) {
    const float excess = std::abs(volts) - circuit.threshold;
    if (excess <= 0.0f)
        return volts;
    const float bounded = Simd::fastTanh(Simd::fill(excess / circuit.knee))[0];
    return std::copysign(circuit.threshold + circuit.knee * bounded, volts);
}

// These filters depend on their last output, so the vectors hold one step of several oscillators.
// An oscillator sounds the same whoever it shares a vector with.
class CircuitRun {
public:
    AM_INLINE static void run(std::span<const CircuitSignal> signals, uint32_t count) {
        for (size_t i = 0; i < signals.size(); i += Simd::size)
            CircuitRun(signals.subspan(i, std::min<size_t>(signals.size() - i, Simd::size)))
                .run(count);
    }

private:
    using Vector = Simd::Vector;
    static constexpr float perVolt = 1.0f / 15.0f;

    AM_INLINE explicit CircuitRun(std::span<const CircuitSignal> signals)
        : numSignals_(static_cast<uint32_t>(signals.size())) {
        // Places without a signal repeat the first one.
        for (uint32_t i = 0; i < Simd::size; ++i)
            signals_[i] = signals[i < numSignals_ ? i : 0];
        const auto gather = [&](float OscillatorCircuit::*member) {
            return join([&](const CircuitSignal& signal) { return signal.circuit->*member; });
        };
        const Vector leakG = gather(&OscillatorCircuit::leakG);
        leakInput_ = 2.0f * leakG / (1.0f + leakG);
        leakDecay_ = 1.0f - leakInput_;
        shelfPitch_ = gather(&OscillatorCircuit::shelfPitch);
        shelfScale_ = gather(&OscillatorCircuit::shelfScale);
        shelfDamping_ = gather(&OscillatorCircuit::shelfDamping);
        bandMix_ = 0.5f * gather(&OscillatorCircuit::bandMix);
        lowMix_ = 0.5f * gather(&OscillatorCircuit::lowMix);
        offset_ = join([](const CircuitSignal& signal) { return signal.circuit->levels.offset; });
        threshold_ = gather(&OscillatorCircuit::threshold);
        knee_ = gather(&OscillatorCircuit::knee);
        leak_ = join([](const CircuitSignal& signal) { return signal.state->leak; });
        band_ = join([](const CircuitSignal& signal) { return signal.state->shelfBand; });
        low_ = join([](const CircuitSignal& signal) { return signal.state->shelfLow; });
    }

    // One value of each signal.
    template <typename Function>
    AM_INLINE Vector join(Function valueOf) const {
        Vector values;
#pragma GCC unroll 8
        for (uint32_t i = 0; i < Simd::size; ++i)
            values[i] = valueOf(signals_[i]);
        return values;
    }

    AM_INLINE void run(uint32_t count) {
        for (uint32_t step = 0; step < count; step += Simd::size) {
            Vector outputs[Simd::size], leaks[Simd::size];
#pragma GCC unroll 8
            for (uint32_t i = 0; i < Simd::size; ++i) {
                outputs[i] = Simd::load(signals_[i].signal + step);
                leaks[i] = Simd::load(signals_[i].leaks + step);
            }
            Simd::transpose(outputs);
            Simd::transpose(leaks);
            followPitch(step);
            Vector highest = {};
#pragma GCC unroll 8
            for (uint32_t i = 0; i < Simd::size; ++i) {
                outputs[i] = offset_ + shelve(outputs[i] - highpass(leaks[i]));
                highest = Simd::max(highest, Simd::max(outputs[i], -outputs[i]));
            }
            if (Simd::toBits(highest > threshold_) != 0) {
                for (Vector& output : outputs)
                    output = saturate(output);
            }
            Simd::transpose(outputs);
#pragma GCC unroll 8
            for (uint32_t i = 0; i < Simd::size; ++i) {
                if (i < numSignals_)
                    Simd::store(signals_[i].signal + step, perVolt * outputs[i]);
            }
        }
        for (uint32_t i = 0; i < numSignals_; ++i)
            *signals_[i].state = {leak_[i], band_[i], low_[i]};
    }

    AM_INLINE void followPitch(uint32_t step) {
        const Vector w =
            shelfPitch_ * join([=](const CircuitSignal& s) { return s.increments[step]; });
        // Close to tan(w)
        const Vector tangent =
            0.7197523f * ((w + 3.4828176f) * w * (w - 3.1587996f) * (w - 16.588167f)) /
            ((w + 1.5766186f) * (w + 9.960001f) * (w - 1.570797f) * (w - 5.3251066f));
        const Vector g = tangent * shelfScale_;
        const Vector a1 = 1.0f / ((g + shelfDamping_) * g + 1.0f);
        crossing_ = 2.0f * g * a1;
        bandDecay_ = 2.0f * a1 - 1.0f;
        lowInput_ = g * crossing_;
    }

    // Trapezoidal filters, whose outputs are the means of their states before and after a step:
    // written like this, a step has to wait for the one before it as shortly as possible.
    AM_INLINE Vector highpass(Vector x) {
        const Vector before = leak_;
        leak_ = leakDecay_ * before + leakInput_ * x;
        return x - 0.5f * (before + leak_);
    }
    AM_INLINE Vector shelve(Vector x) {
        const Vector band = band_, low = low_;
        band_ = bandDecay_ * band + crossing_ * (x - low);
        low_ = (low - lowInput_ * low) + (crossing_ * band + lowInput_ * x);
        return x + bandMix_ * (band + band_) + lowMix_ * (low + low_);
    }

    AM_INLINE Vector saturate(Vector x) const {
        const Vector excess = Simd::max(x, -x) - threshold_;
        const Vector limited = threshold_ + knee_ * Simd::fastTanh(excess / knee_);
        return excess > 0.0f ? (x > 0.0f ? limited : -limited) : x;
    }

    CircuitSignal signals_[Simd::size];
    uint32_t numSignals_;
    Vector leakInput_, leakDecay_;
    Vector shelfPitch_, shelfScale_, shelfDamping_, bandMix_, lowMix_;
    Vector offset_, threshold_, knee_;
    Vector crossing_, bandDecay_, lowInput_;
    Vector leak_, band_, low_;
};

}  // namespace
