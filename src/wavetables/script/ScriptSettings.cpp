// The envelope that formulas read with "env".
#include "wavetables/script/ScriptSettings.h"

#include <cmath>
#include <numbers>

namespace WaveScript {

namespace {

// How far a segment of that height has risen at t, from 0 to 1.
double riseAt(Envelope::Curve curve, double height, double t) {
    // Each curve runs from 0 at t = 0 to the height at t = 1. Halfway up a height of 1, quadric
    // has reached 0.75, exponential about 0.62, linear 0.5 and logarithmic about 0.41.
    constexpr double e = std::numbers::e;
    switch (curve) {
        case Envelope::Curve::linear:
            break;
        case Envelope::Curve::quadric:
            return height * (1.0 - (1.0 - t) * (1.0 - t));
        case Envelope::Curve::exponential:
            return std::log(e + t * (std::exp(height + 1.0) - e)) - 1.0;
        case Envelope::Curve::logarithmic:
            return std::pow(height + 1.0, t) - 1.0;
    }
    return height * t;
}

}  // namespace

double Envelope::evaluateEnvelope(double x) const {
    if (x < 0.0)
        return levels.front();
    for (size_t segment = 0; segment < times.size(); ++segment) {
        const double length = times[segment];
        // A segment without length is a jump to its end level, and skipping it avoids a division
        // by 0.
        if (length <= 0.0)
            continue;
        if (length > x) {
            const float step = levels[segment + 1] - levels[segment];
            // The curves are made for positive heights, so a falling segment mirrors a rising one.
            const double rise = step == 0.0f ? 0.0 : riseAt(curve, std::fabs(step), x / length);
            return levels[segment] + (step < 0.0f ? -rise : rise);
        }
        x -= length;
    }
    return levels.back();
}

}  // namespace WaveScript
