// Correlation by spectra that slide along the signal, and the search for a seam.
#include "wavetables/analysis/FrameAlignment.h"

#include <algorithm>
#include <numbers>

namespace {

// Of the two cycles without their means, in units of the reference's norm.
double correlateSpectra(const HalfSpectrum& cycle, const HalfSpectrum& reference, size_t length) {
    constexpr double roundingEnergy = 1e-20;
    double product = 0.0;
    double energy = 0.0;
    for (size_t k = 1; k < cycle.size(); ++k) {
        // A bin between 0 and half the length also stands for its conjugate mirror image, so it
        // counts twice; at an even length the last bin is its own image. At length 8, bins 1 to 3
        // count twice and bin 4 once.
        const double images = 2 * k == length ? 1.0 : 2.0;
        product += images * (cycle[k] * std::conj(reference[k])).real();
        energy += images * (cycle[k] * std::conj(cycle[k])).real();
    }
    // A cycle that is level but for rounding would give noise here; it gets 0, which findBestShift
    // never prefers, since a match must exceed 0.
    return energy > roundingEnergy ? product / std::sqrt(energy) : 0.0;
}

// What advances each bin by one sample.
HalfSpectrum turnsOfOneSample(size_t length) {
    HalfSpectrum turns(length / 2 + 1);
    for (size_t k = 0; k < turns.size(); ++k) {
        turns[k] = std::polar(
            1.0, 2.0 * std::numbers::pi * static_cast<double>(k) / static_cast<double>(length));
    }
    return turns;
}

}  // namespace

// The spectrum of each shift follows from the one before, so two transforms serve all.
std::ptrdiff_t findBestShift(std::span<const double> signal, SignalFrame frame, ShiftRange range,
                             SignalFrame reference, size_t length, Fourier& fourier) {
    HalfSpectrum wanted;
    resampleSpectrum(fourier.rfft(reference.in(signal)), reference.length(), wanted, length);
    const HalfSpectrum turns = turnsOfOneSample(frame.length());
    // A negative lowest shift wraps round as size_t, and the sum wraps back: 100 and -3 give 97.
    size_t start = frame.start + static_cast<size_t>(range.lowest);
    HalfSpectrum sliding = fourier.rfft(signal.subspan(start, frame.length()));

    HalfSpectrum candidate;
    std::ptrdiff_t bestShift = 0;
    double bestMatch = 0.0;
    for (std::ptrdiff_t shift = range.lowest;; ++shift, ++start) {
        resampleSpectrum(sliding, frame.length(), candidate, length);
        if (const double match = std::abs(correlateSpectra(candidate, wanted, length));
            match > bestMatch) {
            bestMatch = match;
            bestShift = shift;
        }
        // Leaves before the step below, which at the highest shift could read one sample behind
        // the signal.
        if (shift >= range.highest)
            return bestShift;
        // The sample that enters stands a whole frame behind the one that leaves, so both have the
        // same phase in every bin and one difference serves all; the turn then moves the origin to
        // the new first sample.
        const double change = signal[start + frame.length()] - signal[start];
        for (size_t k = 0; k < sliding.size(); ++k)
            sliding[k] = (sliding[k] + change) * turns[k];
    }
}

SignalFrame adjustSeam(std::span<const double> signal, SignalFrame frame, double threshold) {
    const size_t last = signal.size() - 1;
    const auto jump = [&](size_t start, size_t end) {
        return std::abs(signal[start] - signal[std::min(end, last)]);
    };
    auto [start, end] = frame;
    for (bool hasMoved = true; hasMoved && jump(start, end) > threshold;) {
        const bool movesEnd = end < last && jump(start, end + 1) < jump(start, end);
        end += movesEnd;
        // Judged with the end already moved, so one round can widen both sides. The search stops
        // when neither step narrows the jump, even if it is still above the threshold.
        const bool movesStart = start > 0 && jump(start - 1, end) < jump(start, end);
        start -= movesStart;
        hasMoved = movesEnd || movesStart;
    }
    return {start, end == frame.end ? end : std::min(end + 2, signal.size())};
}
