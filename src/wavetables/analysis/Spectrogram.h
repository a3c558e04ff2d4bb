// The magnitude spectra of the cycles of a signal.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

// The samples from `start` to before `end`.
struct SignalFrame {
    std::size_t start = 0;
    std::size_t end = 0;

    bool operator==(const SignalFrame&) const = default;
    std::size_t length() const { return end - start; }
    std::span<const double> in(std::span<const double> signal) const {
        return signal.subspan(start, length());
    }
};

// One column per frame, whose largest value is 1; no value lies below the floor.
class Spectrogram {
public:
    static constexpr double floor = 1e-7;

    Spectrogram() = default;
    Spectrogram(std::size_t bins, std::size_t frames)
        : bins_(bins), values_(bins * frames, floor) {}

    std::size_t getBinCount() const { return bins_; }
    std::span<double> column(std::size_t frame) { return {values_.data() + frame * bins_, bins_}; }
    std::span<const double> column(std::size_t frame) const {
        return {values_.data() + frame * bins_, bins_};
    }

private:
    std::size_t bins_ = 0;
    std::vector<double> values_;
};

// The column of a silent frame stays at the floor.
Spectrogram computeSpectrogram(std::span<const double> signal, std::span<const SignalFrame> frames,
                               std::size_t bins);
