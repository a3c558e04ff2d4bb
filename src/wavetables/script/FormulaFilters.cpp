// One step of a formula's filter, at 44.1 kHz.
#include "wavetables/script/FormulaFilters.h"

#include <algorithm>

namespace {

// About tan(pi f / 44100) for the note's frequency f.
double warpedCutoff(double note) {
    constexpr double pitchOffset = 12.0;  // the approximation is made for 88.2 kHz
    const double p = (pitchOffset + note) * 0.01;
    return 0.04281190807 * ((p + 0.2226353671) * p + 0.671130368) *
           ((p + 0.8280682254) * p + 0.2399075636) /
           (((p - 2.694492594) * p + 2.276450852) * (p - 6.812407585) * (p - 1.52631795));
}

}  // namespace

double FormulaFilters::process(Mode mode, double input, double cutoff, double resonance) {
    if (used_ == filterSlots_.size())
        return 0.0;
    auto& [ic1eq, ic2eq] = filterSlots_[used_++];

    const double g = warpedCutoff(std::clamp(cutoff, 0.0, 1.0) * 100.0 + 20.0);
    const double damping = 1.0 / (10.0 * resonance * resonance + 0.707);
    const double band = (ic1eq + g * (input - ic2eq)) / (g * (g + damping) + 1.0);
    const double low = ic2eq + g * band;
    ic1eq = 2.0 * band - ic1eq;
    ic2eq = 2.0 * low - ic2eq;
    if (mode == Mode::highpass)
        return input - damping * band - low;
    return mode == Mode::bandpass ? band : low;
}
