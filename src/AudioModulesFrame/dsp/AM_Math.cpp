#include "AudioModulesFrame/dsp/AM_Math.h"

#include "AM_STD/AM_Trace.h"

#include <algorithm>
#include <array>
#include <numbers>

namespace AM_math {
namespace {

constexpr int spectrumBins = 1024;

// Tests every window when the library is loaded, and traces the first that is broken.
const bool windowsChecked = [] {
    constexpr struct {
        double (*function)(double);
        const char* name;
    } windows[] = {
        {window_hann, "window_hann"},
        {window_hamming, "window_hamming"},
        {window_blackman, "window_blackman"},
        {window_nuttall, "window_nuttall"},
        {window_blackmann_nuttall, "window_blackmann_nuttall"},
        {window_blackmann_harris, "window_blackmann_harris"},
        {window_flatTop, "window_flatTop"},
    };
    for (const auto& window : windows) {
        if (!checkWindow(window.function)) {
            AM_STD::trace("ALERT: AM_math::%s window broken", window.name);
            return false;
        }
    }
    return true;
}();

// Both results for one angle; branch-free, so that the loop over an array is vectorised.
AM_INLINE void sinCos(float angle, float& sine, float& cosine) {
    const float x = std::fabs(angle);
    // The octant, rounded up to an even one, so that the rest lies within a quarter of pi
    const int32_t octant = (static_cast<int32_t>(x * 1.2732395f) + 1) & ~1;
    const float n = static_cast<float>(octant);
    const float rest = ((x - n * 0.78515625f) - n * 0.00024187565f) - n * 3.774895e-8f;
    const float square = rest * rest;
    const float s =
        ((-0.00019515296f * square + 0.008332161f) * square - 0.16666655f) * square * rest + rest;
    const float c =
        ((2.4433157e-5f * square - 0.0013887316f) * square + 0.041666646f) * square * square -
        0.5f * square + 1.0f;
    const bool swapped = (octant & 2) != 0;
    const bool sineNegative = ((octant & 4) != 0) != (angle < 0.0f);
    const bool cosineNegative = ((octant + 2) & 4) != 0;
    sine = swapped ? c : s;
    cosine = swapped ? s : c;
    sine = sineNegative ? -sine : sine;
    cosine = cosineNegative ? -cosine : cosine;
}

}  // namespace

double windowCosineSum(double x, double a0, double a1, double a2, double a3, double a4) {
    const double angle = 2.0 * std::numbers::pi * x;
    return a0 - a1 * std::cos(angle) + a2 * std::cos(2.0 * angle) - a3 * std::cos(3.0 * angle) +
           a4 * std::cos(4.0 * angle);
}

double window_hann(double x) {
    return windowCosineSum(x, 0.5, 0.5);
}
double window_hamming(double x) {
    return windowCosineSum(x, 0.54, 0.46);
}
double window_blackman(double x) {
    return windowCosineSum(x, 0.42, 0.5, 0.08);
}
double window_nuttall(double x) {
    return windowCosineSum(x, 0.355768, 0.487396, 0.144232, 0.012604);
}
double window_blackmann_nuttall(double x) {
    return windowCosineSum(x, 0.3635819, 0.4891775, 0.1365995, 0.0106411);
}
double window_blackmann_harris(double x) {
    return windowCosineSum(x, 0.35875, 0.48829, 0.14128, 0.01168);
}
double window_flatTop(double x) {
    return windowCosineSum(x, 1.0, 1.93, 1.29, 0.388, 0.028) / 4.636;
}

bool checkWindow(double (*window)(double)) {
    constexpr double tolerance = 1e-7;
    std::array<float, 201> values;
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = static_cast<float>(window(static_cast<double>(i) / 200.0));
    if (std::abs(values[100] - 1.0) >= tolerance) {
        AM_STD::trace("Window center not 1, but %.10f instead", values[100]);
        return false;
    }
    for (size_t i = 0; i < 100; ++i) {
        const float mirrored = values[200 - i];
        if (std::abs(static_cast<double>(values[i]) - mirrored) >= tolerance) {
            AM_STD::trace("Window not symmetric - pos %d is %.7f vs %.7f", static_cast<int>(i),
                          values[i], mirrored);
            return false;
        }
    }
    return true;
}

void sinCosArray(float* sines, float* cosines, const float* angles, int count) {
    for (int i = 0; i < count; ++i)
        sinCos(angles[i], sines[i], cosines[i]);
}

void magnitudeSpectrum(float* data, int n) {
    const int half = n / 2;
    data[half] = 0.0f;  // the highest bin, which has no place of its own among the magnitudes
    for (int i = 0; i < half; ++i)
        data[i] = std::sqrt(data[i] * data[i] + data[half + i] * data[half + i]);
}

void magnitudeSpectrum1024(float* magnitudes, float* phases, const float* spectrum) {
    magnitudes[0] = std::fabs(spectrum[0]);
    phases[0] = std::copysign(0.5f * std::numbers::pi_v<float>, spectrum[0]);
    for (int i = 1; i < spectrumBins; ++i) {
        const float real = spectrum[i];
        const float imaginary = spectrum[spectrumBins + i];
        magnitudes[i] = std::sqrt(real * real + imaginary * imaginary);
        phases[i] = magnitudes[i] == 0.0f ? 0.0f : std::atan2(real, imaginary);
    }
}

void polarToCartesian1024(float* spectrum, const float* magnitudes, const float* phases) {
    float* imaginary = spectrum + spectrumBins;
    sinCosArray(spectrum, imaginary, phases, spectrumBins);
    for (int i = 0; i < spectrumBins; ++i) {
        spectrum[i] *= magnitudes[i];
        imaginary[i] *= magnitudes[i];
    }
    imaginary[0] = 0.0f;
}

}  // namespace AM_math
