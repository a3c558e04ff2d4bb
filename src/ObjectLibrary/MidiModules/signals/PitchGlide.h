// Slides a pitch from key to key: at an even speed first, then ever slower into the new key.
#pragma once

#include <cmath>

// One step for every lane value, on the thread that renders the voice.
class PitchGlide {
public:
    // Before the first step and whenever something changes. Amount is the knob, from 0 (no glide)
    // to 100; within about `saturation` semitones of the target the pitch slows down.
    void setSpeed(float amount, float saturation, double secondsPerSample);

    void jumpTo(double semitones) { pitch_ = semitones; }

    // Semitones, also the result.
    float step(double target) {
        constexpr double inaudible = 1e-6;
        const double distance = target - pitch_;
        if (std::abs(distance) < inaudible)
            pitch_ = target;
        else
            pitch_ += std::tanh(distance * slope_) * longestStep_;
        return static_cast<float>(pitch_);
    }

private:
    double pitch_ = 0.0;
    double longestStep_ = 1.0;  // semitones
    double slope_ = 1.0;
};
