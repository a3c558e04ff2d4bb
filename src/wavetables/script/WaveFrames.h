// Frames and tables of a wavetable script, and the ways in which new samples join old ones.
#pragma once

#include <array>
#include <cstddef>
#include <span>
#include <vector>

namespace WaveScript {

inline constexpr int frameSize = 2048;
inline constexpr int binCount = frameSize / 2;
inline constexpr int mostFrames = 256;

using Frame = std::span<float, frameSize>;
using ConstFrame = std::span<const float, frameSize>;
using FrameBuffer = std::array<float, frameSize>;

class Table {
public:
    Table() = default;
    explicit Table(int frameCount) : samples_(offsetOf(frameCount)) {}

    int getFrameCount() const { return static_cast<int>(samples_.size() / frameSize); }
    Frame frame(int index) { return frames(index, 1).first<frameSize>(); }
    ConstFrame frame(int index) const { return frames(index, 1).first<frameSize>(); }
    std::span<float> frames(int first, int count) {
        return std::span(samples_).subspan(offsetOf(first), offsetOf(count));
    }
    std::span<const float> frames(int first, int count) const {
        return std::span(samples_).subspan(offsetOf(first), offsetOf(count));
    }

    // For formulas: any numbers may be asked for, and what lies outside the table is 0.
    double tableValueAtIndex(double frameNumber, double index) const;
    double tableValueAtPosition(double frameNumber, double position) const;

private:
    static std::size_t offsetOf(int frames) { return static_cast<std::size_t>(frames) * frameSize; }

    std::vector<float> samples_;
};

enum class Blend { replace, add, sub, multiply, multiplyAbs, divide, divideAbs, min, max };

// The source is at least as long as the destination.
void blendFrames(std::span<float> destination, std::span<const float> source, Blend blend);

// A frame as partials: sample i is the sum of magnitude[b] * sin(2 pi b i / 2048 + phase[b]).
struct PolarSpectrum {
    static PolarSpectrum of(ConstFrame frame);
    void synthesise(Frame frame) const;

    std::array<float, binCount> magnitudes{};
    std::array<float, binCount> phases{};
};

double decibelsToLinear(double decibels);
double linearToDecibels(double magnitude);

}  // namespace WaveScript
