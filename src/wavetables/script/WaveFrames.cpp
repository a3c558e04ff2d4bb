// Reading tables, blending frames, and the way between a frame and its partials.
#include "wavetables/script/WaveFrames.h"

#include "AudioModulesFrame/dsp/AM_FFT.h"
#include "AudioModulesFrame/dsp/AM_Math.h"

#include <algorithm>

namespace WaveScript {

namespace {

constexpr int frameOrder = 11;
// The transforms take the size as a power of two, so both constants have to change together.
static_assert(1 << frameOrder == frameSize);
constexpr double nepersPerDecibel = 0.11512925464970228;

// Whether the number, cut towards zero, lies from 0 to before the count.
bool isIndexBelow(double number, int count) {
    // Cutting towards zero turns -0.5 into 0, hence the limit of -1. NaN fails both comparisons,
    // so a number that passes can be converted to an index.
    return number > -1.0 && number < count;
}

float signOf(float x) {
    return x < 0.0f ? -1.0f : 1.0f;
}

// Undoes a multiplication as far as that can be done within -1 to 1.
float expand(float old, float fresh) {
    // Multiplies the distances from full scale: 0.5 and 0.5 give 1 - 0.5 * 0.5 = 0.75. The result
    // keeps the old sign, and an old 0 counts as positive.
    return signOf(old) * (1.0f - (1.0f - std::fabs(old)) * (1.0f - std::fabs(fresh)));
}

float blendSample(float old, float fresh, Blend blend) {
    switch (blend) {
        case Blend::replace:
            break;
        case Blend::add:
            return old + fresh;
        case Blend::sub:
            return old - fresh;
        case Blend::multiply:
            return old * fresh;
        case Blend::multiplyAbs:
            return old * std::fabs(fresh);
        case Blend::divide:
            return signOf(fresh) * expand(old, fresh);
        case Blend::divideAbs:
            return expand(old, fresh);
        case Blend::min:
            // This and the next case compare sizes but keep the sign, so the max of 0.3 and -0.5
            // is -0.5. On a tie the fresh sample wins.
            return std::fabs(fresh) > std::fabs(old) ? old : fresh;
        case Blend::max:
            return std::fabs(old) > std::fabs(fresh) ? old : fresh;
    }
    return fresh;
}

}  // namespace

double Table::tableValueAtIndex(double frameNumber, double index) const {
    if (!isIndexBelow(frameNumber, getFrameCount()) || !isIndexBelow(index, frameSize))
        return 0.0;
    return frame(static_cast<int>(frameNumber))[static_cast<size_t>(index)];
}

double Table::tableValueAtPosition(double frameNumber, double position) const {
    // An infinite position has no fraction; the subtraction below would yield NaN.
    if (!std::isfinite(position))
        return 0.0;
    // The frame isn't read as a cycle. After the last sample comes 0, so position 2047.5 gives
    // half of sample 2047.
    const double before = tableValueAtIndex(frameNumber, position);
    const double after = tableValueAtIndex(frameNumber, position + 1.0);
    return before + static_cast<float>(position - std::trunc(position)) * (after - before);
}

// The source must be at least as long as the destination, whose size sets the length.
void blendFrames(std::span<float> destination, std::span<const float> source, Blend blend) {
    for (size_t i = 0; i < destination.size(); ++i)
        destination[i] = blendSample(destination[i], source[i], blend);
}

PolarSpectrum PolarSpectrum::of(ConstFrame frame) {
    FrameBuffer bins;
    std::ranges::copy(frame, bins.begin());
    // The transform works in place, so it gets a copy and the caller's frame stays as it is.
    AM_FFT().forward(frameOrder, bins.data());
    PolarSpectrum spectrum;
    AM_math::magnitudeSpectrum1024(spectrum.magnitudes.data(), spectrum.phases.data(), bins.data());
    // Partials get sorted, which takes numbers; a frame that has overflowed has none.
    const auto isFinite = [](float magnitude) { return std::isfinite(magnitude); };
    // A single magnitude that isn't finite discards the whole spectrum for a default one.
    return std::ranges::all_of(spectrum.magnitudes, isFinite) ? spectrum : PolarSpectrum();
}

void PolarSpectrum::synthesise(Frame frame) const {
    // The frame serves as the work buffer for the bins before the inverse transform turns them
    // into samples, so its old content is lost.
    AM_math::polarToCartesian1024(frame.data(), magnitudes.data(), phases.data());
    AM_FFT().inverse(frameOrder, frame.data());
}

// The scale is that of amplitudes: 20 dB is a factor of 10.
double decibelsToLinear(double decibels) {
    return std::exp(decibels * nepersPerDecibel);
}

// The inverse of decibelsToLinear. A magnitude of 0 gives minus infinity and a negative one NaN,
// so flooredDecibels tests its argument before it calls this.
double linearToDecibels(double magnitude) {
    return std::log(magnitude) / nepersPerDecibel;
}

}  // namespace WaveScript
