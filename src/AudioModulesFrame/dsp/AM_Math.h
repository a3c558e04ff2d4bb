// Fast conversions for audio loops, four-lane vectors, window functions and spectra.
#pragma once

#include "AudioModulesFrame/dsp/AM_Kernels.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <immintrin.h>

// 2^x for x from -126 to 127, with a third-order polynomial that is part of the sound.
AM_INLINE float fastExp2(float x) {
    constexpr float roundingBias = 12582912.0f;  // 1.5 * 2^23: its last bit is worth 1
    const int32_t whole = std::bit_cast<int32_t>(x - 0.5f + roundingBias) - 0x4B400000;
    const float rest = x - static_cast<float>(whole);
    const float power = ((0.079440236f * rest + 0.22449434f) * rest + 0.69606566f) * rest + 1.0f;
    return std::bit_cast<float>(std::bit_cast<int32_t>(power) +
                                static_cast<int32_t>(static_cast<uint32_t>(whole) << 23));
}

// The logarithm to base 2 of a positive number, within 0.01.
AM_INLINE constexpr float fastLog2(float x) {
    const uint32_t bits = std::bit_cast<uint32_t>(x);
    const float exponent = static_cast<float>(static_cast<int32_t>(bits >> 23) - 128);
    const float mantissa = std::bit_cast<float>((bits & 0x7FFFFFu) | 0x3F800000u);
    return exponent + ((2.0f - 0.33333334f * mantissa) * mantissa - 0.6666667f);
}

namespace AM_math {

// Four floats that are computed together; the operators work lane by lane.
using Float4 = float __attribute__((vector_size(16)));

AM_INLINE float square(float x) {
    return x * x;
}

// ---- conversions ---------------------------------------------------------------------------

AM_INLINE float dbToGain(float decibels) {
    return std::pow(10.0f, 0.05f * decibels);
}

// 0.3 % nearer to 0 dB than asked, which is part of the sound.
AM_INLINE float dbToGainFast(float decibels) {
    return decibels < -120.0f ? 0.0f : fastExp2(decibels * 0.16562499f);
}

AM_INLINE float ampToDbFast(float amplitude) {
    return amplitude < 1e-8f ? -160.0f : fastLog2(amplitude) * 6.0377364f;
}

// MIDI note number of a frequency in Hz, 440 Hz being 69.
AM_INLINE float frequencyToNote(float frequency) {
    constexpr float log2OfA = fastLog2(440.0f);
    const float logarithm = frequency > 0.0f ? fastLog2(frequency) : 0.0f;
    return (logarithm - log2OfA) * 12.0f + 69.0f;
}

// ---- vectors -------------------------------------------------------------------------------

// Memory of any alignment.
AM_INLINE Float4 load(const float* from) {
    Float4 result;
    __builtin_memcpy(&result, from, sizeof(result));
    return result;
}
AM_INLINE void store(float* to, Float4 x) {
    __builtin_memcpy(to, &x, sizeof(x));
}

AM_INLINE Float4 fabs(Float4 a) {
    using Int4 = int32_t __attribute__((vector_size(16)));
    return std::bit_cast<Float4>(std::bit_cast<Int4>(a) & 0x7FFFFFFF);
}

// By intrinsics, because compilers make four instructions of a comparison and a choice. Where a
// value is no number, the result is b.
AM_INLINE Float4 min(Float4 a, Float4 b) {
    return _mm_min_ps(a, b);
}
AM_INLINE Float4 max(Float4 a, Float4 b) {
    return _mm_max_ps(a, b);
}

// The largest magnitude of a number of samples, a multiple of 4. What is no number doesn't count.
AM_INLINE float findPeak(const float* samples, uint32_t count) {
    Float4 peaks = {};
    for (uint32_t i = 0; i < count; i += 4)
        peaks = max(fabs(load(samples + i)), peaks);
    return std::max(std::max(peaks[0], peaks[1]), std::max(peaks[2], peaks[3]));
}

// ---- windows -------------------------------------------------------------------------------

// Window functions of a position from 0 to 1; all reach 1 at 0.5.
double window_hann(double x);
double window_hamming(double x);
double window_blackman(double x);
double window_nuttall(double x);
double window_blackmann_nuttall(double x);
double window_blackmann_harris(double x);
double window_flatTop(double x);
// a0 - a1 cos(2 pi x) + a2 cos(4 pi x) - a3 cos(6 pi x) + a4 cos(8 pi x)
double windowCosineSum(double x, double a0, double a1, double a2 = 0.0, double a3 = 0.0,
                       double a4 = 0.0);

// Whether a window is symmetric and reaches 1 at its centre; traces what is wrong.
bool checkWindow(double (*window)(double) = window_hann);

// ---- spectra -------------------------------------------------------------------------------

// Sines and cosines of `count` angles, to single precision for angles up to some thousand turns.
void sinCosArray(float* sines, float* cosines, const float* angles, int count);

// These read and write the layout of AM_FFT: n/2 real parts, then n/2 imaginary parts.

// Replaces the first n/2 values by the magnitudes of their bins.
void magnitudeSpectrum(float* data, int n);
// 1,024 magnitudes and phases of a spectrum of 2,048 values; real = magnitude * sin(phase).
void magnitudeSpectrum1024(float* magnitudes, float* phases, const float* spectrum);
void polarToCartesian1024(float* spectrum, const float* magnitudes, const float* phases);

}  // namespace AM_math
