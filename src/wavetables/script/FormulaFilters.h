// The filters that a formula calls as lowpass, bandpass and highpass.
#pragma once

#include <array>
#include <cstddef>

// Each call of an evaluation takes the next filter, so that a place in the formula keeps its state
// from sample to sample.
class FormulaFilters {
public:
    enum class Mode { lowpass, bandpass, highpass };

    void beginEvaluation() { used_ = 0; }
    // The cutoff, from 0 to 1, spans the notes 20 to 120. Gives 0 when no filter is left.
    double process(Mode mode, double input, double cutoff, double resonance);

private:
    // Of a trapezoidal state-variable filter.
    struct Integrators {
        double ic1eq = 0.0;
        double ic2eq = 0.0;
    };

    std::array<Integrators, 16> filterSlots_{};
    std::size_t used_ = 0;
};
