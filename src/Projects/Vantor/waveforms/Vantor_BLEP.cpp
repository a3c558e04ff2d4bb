#include "Projects/Vantor/waveforms/Vantor_BLEP.h"

#include <cmath>
#include <map>
#include <mutex>
#include <numbers>
#include <tuple>

namespace {

// The integral over a windowed sinc from its start to each of size + 1 places: a band-limited step
// from 0 to 1, which crosses a half in the middle.
std::vector<double> makeStep(uint32_t size, double radiansPerPlace) {
    const uint32_t half = size / 2;
    std::vector<double> step(size + 1);
    // Worked out from the middle outward; the other half mirrors it.
    for (uint32_t i = 0; i < half; ++i) {
        const double place = i + 0.5;
        const double x = place * radiansPerPlace;
        const double c = std::cos(2.0 * std::numbers::pi * place / size);
        // The Blackman-Harris window, whose cosines turn sign when counted from the middle
        const double window = 0.35875 + 0.48829 * c + 0.14128 * (2.0 * c * c - 1.0) +
                              0.01168 * (4.0 * c * c - 3.0) * c;
        step[half + i + 1] = step[half + i] + window * std::sin(x) / x;
    }
    const double scale = 0.5 / step[size];
    for (uint32_t i = 0; i <= half; ++i) {
        const double rest = step[half + i] * scale;
        step[half + i] = 0.5 + rest;
        step[half - i] = 0.5 - rest;
    }
    return step;
}

}  // namespace

BLEPFloat::BLEPFloat(uint32_t taps, uint32_t phases, float cutoff)
    : taps_(taps), phases_(phases), steps_((phases + 1) * taps), ramps_((phases + 1) * taps) {
    const uint32_t size = taps * phases;
    const uint32_t middle = size / 2;
    const std::vector<double> step = makeStep(size, 2.0 * std::numbers::pi * cutoff / phases);

    // The ramp's residual is the integral of the step's. It is stored twice as high, since corners
    // are given by half their bend.
    std::vector<double> ramp(size + 1);
    for (uint32_t i = 0; i < size; ++i) {
        const double ideal = i < middle ? 0.0 : 1.0;
        ramp[i + 1] = ramp[i] + (step[i] + step[i + 1] - 2.0 * ideal) / phases;
    }

    for (uint32_t row = 0; row <= phases; ++row) {
        for (uint32_t tap = 0; tap < taps; ++tap) {
            const uint32_t place = tap * phases + row;
            const double ideal = tap < taps / 2 ? 0.0 : 1.0;
            steps_[row * taps + tap] = static_cast<float>(step[place] - ideal);
            ramps_[row * taps + tap] = static_cast<float>(ramp[place]);
        }
    }
}

const BLEPFloat& BLEPFloat::shared(uint32_t taps, uint32_t phases, float cutoff) {
    static std::mutex mutex;
    static std::map<std::tuple<uint32_t, uint32_t, float>, BLEPFloat> tables;
    const std::lock_guard lock(mutex);
    return tables.try_emplace({taps, phases, cutoff}, taps, phases, cutoff).first->second;
}

void RandomDrift::setPeriod(uint32_t samples, bool smooth) {
    if (samples == period_)
        return;
    period_ = samples;
    counter_ = 0;
    coefficient_ = smooth ? std::exp2(-2.0 / samples) : 0.0;
    drawTarget();
}

void RandomDrift::advance(uint32_t samples) {
    counter_ += samples;
    if (counter_ > period_) {
        counter_ = 0;
        drawTarget();
    }
}

void RandomDrift::drawTarget() {
    const double target = 2.0 * noise_.next() - 1.0;
    slope_ = (target - value_) / period_;
}
