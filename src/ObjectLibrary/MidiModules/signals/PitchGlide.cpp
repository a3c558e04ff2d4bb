#include "ObjectLibrary/MidiModules/signals/PitchGlide.h"

#include <algorithm>

namespace {

// How long the modelled circuit takes, in units of its own.
double getGlideTime(double amount) {
    const double x = 0.1 * amount;
    if (x <= 2.0)
        return 0.5 * x;
    return x * 0.9474671477 * (x - 1.339160045) /
           (1.896547354 - 0.384579876 * x + 0.03121517312 * x * x);
}

}  // namespace

void PitchGlide::setSpeed(float amount, float saturation, double secondsPerSample) {
    // The circuit closes 99 % of the way in so many steps for each unit of time.
    constexpr double stepsPerUnit = 400.0 * 96.0;
    constexpr double fullRange = 128.0;      // semitones
    constexpr double nominalRate = 96000.0;  // Hz
    double share = 1.0;
    if (amount > 0.0f)
        share -= std::exp(std::log(0.01) / (getGlideTime(amount) * stepsPerUnit + 1e-10));
    longestStep_ = share * fullRange * nominalRate * secondsPerSample;
    const double nominalSlope = saturation > 0.0f ? 1.0 / saturation : 1.0;
    // A steeper one would overshoot.
    slope_ = std::min(nominalSlope, 1.0 / longestStep_);
}
