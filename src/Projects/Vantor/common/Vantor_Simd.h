// Vectors as wide as the processor has them, for the hot loops of the sound modules.
//
// A kernel that uses them is written once, in a header that two sources include: the plain one gets
// vectors of four floats, the one named *_AVX2.cpp vectors of eight. So nothing here may appear in
// a record or a signature that both sources share. The operators and `condition ? a : b` work value
// by value.
#pragma once

#include "AudioModulesFrame/dsp/AM_Kernels.h"

#include <cstdint>
#include <immintrin.h>

namespace Simd {
namespace {

#ifdef __AVX2__
using Vector = float __attribute__((vector_size(32)));
using IntVector = int32_t __attribute__((vector_size(32)));
constexpr Vector countUp = {0, 1, 2, 3, 4, 5, 6, 7};
#else
using Vector = float __attribute__((vector_size(16)));
using IntVector = int32_t __attribute__((vector_size(16)));
constexpr Vector countUp = {0, 1, 2, 3};
#endif
constexpr uint32_t size = sizeof(Vector) / sizeof(float);

// Memory of any alignment.
AM_INLINE Vector load(const float* from) {
    Vector result;
    __builtin_memcpy(&result, from, sizeof(result));
    return result;
}
AM_INLINE void store(float* to, Vector x) {
    __builtin_memcpy(to, &x, sizeof(x));
}
AM_INLINE Vector fill(float x) {
    return x - Vector{};
}

// By intrinsics, because compilers make two instructions of a comparison and a choice. Where a
// value is no number, the result is b.
AM_INLINE Vector min(Vector a, Vector b) {
#ifdef __AVX2__
    return _mm256_min_ps(a, b);
#else
    return _mm_min_ps(a, b);
#endif
}
AM_INLINE Vector max(Vector a, Vector b) {
#ifdef __AVX2__
    return _mm256_max_ps(a, b);
#else
    return _mm_max_ps(a, b);
#endif
}

// One bit for each value of a comparison's result.
AM_INLINE uint32_t toBits(IntVector condition) {
#ifdef __AVX2__
    return static_cast<uint32_t>(_mm256_movemask_ps(reinterpret_cast<__m256>(condition)));
#else
    return static_cast<uint32_t>(_mm_movemask_ps(reinterpret_cast<__m128>(condition)));
#endif
}

// Swaps rows and columns.
AM_INLINE void transpose(Vector (&rows)[size]) {
    // Pairs, pairs of pairs, then halves
    Vector pairs[size];
#pragma GCC unroll 4
    for (uint32_t i = 0; i < size; i += 2) {
        const Vector a = rows[i], b = rows[i + 1];
#ifdef __AVX2__
        pairs[i] = __builtin_shufflevector(a, b, 0, 8, 1, 9, 4, 12, 5, 13);
        pairs[i + 1] = __builtin_shufflevector(a, b, 2, 10, 3, 11, 6, 14, 7, 15);
#else
        pairs[i] = __builtin_shufflevector(a, b, 0, 4, 1, 5);
        pairs[i + 1] = __builtin_shufflevector(a, b, 2, 6, 3, 7);
#endif
    }
#ifdef __AVX2__
    Vector quads[size];
#pragma GCC unroll 2
    for (uint32_t i = 0; i < size; i += 4) {
#pragma GCC unroll 2
        for (uint32_t k = 0; k < 2; ++k) {
            const Vector a = pairs[i + k], b = pairs[i + k + 2];
            quads[i + 2 * k] = __builtin_shufflevector(a, b, 0, 1, 8, 9, 4, 5, 12, 13);
            quads[i + 2 * k + 1] = __builtin_shufflevector(a, b, 2, 3, 10, 11, 6, 7, 14, 15);
        }
    }
#pragma GCC unroll 4
    for (uint32_t i = 0; i < 4; ++i) {
        const Vector a = quads[i], b = quads[i + 4];
        rows[i] = __builtin_shufflevector(a, b, 0, 1, 2, 3, 8, 9, 10, 11);
        rows[i + 4] = __builtin_shufflevector(a, b, 4, 5, 6, 7, 12, 13, 14, 15);
    }
#else
#pragma GCC unroll 2
    for (uint32_t k = 0; k < 2; ++k) {
        const Vector a = pairs[k], b = pairs[k + 2];
        rows[2 * k] = __builtin_shufflevector(a, b, 0, 1, 4, 5);
        rows[2 * k + 1] = __builtin_shufflevector(a, b, 2, 3, 6, 7);
    }
#endif
}

// Stereo frames of two signals; `count` is a multiple of the size.
AM_INLINE void interleave(const float* left, const float* right, uint32_t count, float* frames) {
    for (uint32_t i = 0; i < count; i += size, frames += 2 * size) {
        const Vector a = load(left + i), b = load(right + i);
#ifdef __AVX2__
        store(frames, __builtin_shufflevector(a, b, 0, 8, 1, 9, 2, 10, 3, 11));
        store(frames + size, __builtin_shufflevector(a, b, 4, 12, 5, 13, 6, 14, 7, 15));
#else
        store(frames, __builtin_shufflevector(a, b, 0, 4, 1, 5));
        store(frames + size, __builtin_shufflevector(a, b, 2, 6, 3, 7));
#endif
    }
}

// Each value's sum with all before it.
AM_INLINE Vector runningSum(Vector x) {
    constexpr Vector zero = {};
#ifdef __AVX2__
    x += __builtin_shufflevector(x, zero, 8, 0, 1, 2, 8, 4, 5, 6);
    x += __builtin_shufflevector(x, zero, 8, 8, 0, 1, 8, 8, 4, 5);
    return x + __builtin_shufflevector(x, zero, 8, 8, 8, 8, 3, 3, 3, 3);
#else
    x += __builtin_shufflevector(x, zero, 4, 0, 1, 2);
    return x + __builtin_shufflevector(x, zero, 4, 4, 0, 1);
#endif
}

// tanh with an error below 0.0001.
AM_INLINE Vector fastTanh(Vector x) {
    x = max(min(x, fill(4.97f)), fill(-4.97f));
    const Vector square = x * x;
    return x * (135135.0f + square * (17325.0f + square * (378.0f + square))) /
           (135135.0f + square * (62370.0f + square * (3150.0f + square * 28.0f)));
}

// 2^x, the polynomial of the scalar fastExp2.
AM_INLINE Vector fastExp2(Vector x) {
    constexpr float roundingBias = 12582912.0f;
    // Unsigned, so that the bits of a wild argument wrap around.
    using Bits = uint32_t __attribute__((vector_size(sizeof(Vector))));
    const Bits whole = reinterpret_cast<Bits>(x - 0.5f + roundingBias) - 0x4B400000;
    const Vector rest = x - __builtin_convertvector(reinterpret_cast<IntVector>(whole), Vector);
    const Vector power = ((0.079440236f * rest + 0.22449434f) * rest + 0.69606566f) * rest + 1.0f;
    return reinterpret_cast<Vector>(reinterpret_cast<Bits>(power) + (whole << 23));
}

}  // namespace
}  // namespace Simd
