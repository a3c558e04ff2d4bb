// Moves the ends of a frame: so that it matches the one before, and so that it loops.
#pragma once

#include "wavetables/analysis/Fourier.h"
#include "wavetables/analysis/Spectrogram.h"

struct ShiftRange {
    std::ptrdiff_t lowest;
    std::ptrdiff_t highest;
};

// The shift at which the frame is most like the reference, or its inverse, when both are resampled
// to the length; 0 when it is never like it. Every shift of the range keeps it within the signal.
std::ptrdiff_t findBestShift(std::span<const double> signal, SignalFrame frame, ShiftRange range,
                             SignalFrame reference, std::size_t length, Fourier& fourier);

// Widens the frame while that brings the levels at its ends closer, down to the threshold.
SignalFrame adjustSeam(std::span<const double> signal, SignalFrame frame, double threshold);
