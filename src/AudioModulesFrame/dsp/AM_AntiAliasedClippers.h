// Waveshapers that alias far less than a curve applied sample by sample.
#pragma once

#include "AudioModulesFrame/dsp/AM_Kernels.h"

#include <bit>
#include <cstdint>

// Functions of two numbers at once, left and right. Exact to the last few bits of a double, since
// the clippers work with small differences.
namespace ClipperMath {

using Stereo = double __attribute__((vector_size(16)));
using Bits = int64_t __attribute__((vector_size(16)));

AM_INLINE Stereo both(double x) {
    return Stereo{x, x};
}
AM_INLINE Stereo absolute(Stereo x) {
    return std::bit_cast<Stereo>(std::bit_cast<Bits>(x) & INT64_MAX);
}
AM_INLINE Stereo withSignOf(Stereo sign, Stereo size) {
    return std::bit_cast<Stereo>((std::bit_cast<Bits>(sign) & INT64_MIN) |
                                 std::bit_cast<Bits>(size));
}

// c0 + c1 x + c2 x^2 + ...
AM_INLINE Stereo polynomial(Stereo, double c0) {
    return both(c0);
}
template <typename... Coefficients>
AM_INLINE Stereo polynomial(Stereo x, double c0, Coefficients... others) {
    return c0 + x * polynomial(x, others...);
}

// The natural logarithm of numbers from 1 upward.
AM_INLINE Stereo logarithm(Stereo x) {
    // x = m * 2^e with m around 1; then log m = 2 artanh((m - 1) / (m + 1))
    constexpr int64_t rootOfHalf = 0x3FE6A09E667F3BCD;
    constexpr int64_t twoTo52 = 0x4330000000000000;  // as a double, whose last bit is worth 1
    const Bits bits = std::bit_cast<Bits>(x);
    const Bits exponent = (bits - rootOfHalf) >> 52;
    const Stereo m = std::bit_cast<Stereo>(bits - (exponent << 52));
    const Stereo s = (m - 1.0) / (m + 1.0);
    const Stereo series = polynomial(s * s, 2.0, 2.0 / 3, 2.0 / 5, 2.0 / 7, 2.0 / 9, 2.0 / 11,
                                     2.0 / 13, 2.0 / 15, 2.0 / 17, 2.0 / 19, 2.0 / 21);
    const Stereo e = std::bit_cast<Stereo>(exponent | twoTo52) - 0x1p52;
    return s * series + e * 0.69314718055994530942;
}

AM_INLINE Stereo arctangent(Stereo x) {
    // Turned by 0, 45 or 90 degrees, the angle lies within the reach of a rational function
    const Stereo size = absolute(x);
    const Bits isSteep = size > 2.41421356237309504880;
    const Bits isMiddle = size > 0.66;
    const Stereo turn = isSteep    ? both(1.57079632679489661923)
                        : isMiddle ? both(0.78539816339744830962)
                                   : both(0.0);
    const Stereo t = (isSteep    ? both(-1.0)
                      : isMiddle ? size - 1.0
                                 : size) /
                     (isSteep    ? size
                      : isMiddle ? size + 1.0
                                 : both(1.0));
    const Stereo z = t * t;
    const Stereo numerator = polynomial(z, -6.485021904942025371773e1, -1.228866684490136173410e2,
                                        -7.500855792314704667340e1, -1.615753718733365076637e1,
                                        -8.750608600031904122785e-1);
    const Stereo denominator = polynomial(z, 1.945506571482613964425e2, 4.853903996359136964868e2,
                                          4.328810604912902668951e2, 1.650270098316988542046e2,
                                          2.485846490142306297962e1, 1.0);
    return withSignOf(x, turn + (t + t * z * numerator / denominator));
}

}  // namespace ClipperMath

// A curve gives its value (shape) and the values of its first and second antiderivative.

struct HardClip {
    using Stereo = ClipperMath::Stereo;
    AM_INLINE static Stereo shape(Stereo x) {
        const Stereo size = ClipperMath::absolute(x);
        return ClipperMath::withSignOf(x, size < 1.0 ? size : ClipperMath::both(1.0));
    }
    AM_INLINE static Stereo shapeAD1(Stereo x) {
        const Stereo size = ClipperMath::absolute(x);
        return size <= 1.0 ? 0.5 * x * x : size - 0.5;
    }
    AM_INLINE static Stereo shapeAD2(Stereo x) {
        const Stereo outside = ClipperMath::withSignOf(x, 0.5 * x * x + 1.0 / 6.0) - 0.5 * x;
        return ClipperMath::absolute(x) <= 1.0 ? x * x * x * (1.0 / 6.0) : outside;
    }
};

// Rises to a half at an input of 1 and falls back beyond.
struct FoldbackClip {
    using Stereo = ClipperMath::Stereo;
    AM_INLINE static Stereo shape(Stereo x) { return x / (x * x + 1.0); }
    AM_INLINE static Stereo shapeAD1(Stereo x) { return 0.5 * ClipperMath::logarithm(x * x + 1.0); }
    AM_INLINE static Stereo shapeAD2(Stereo x) {
        return x * shapeAD1(x) - x + ClipperMath::arctangent(x);
    }
};

// Bends softly until it is full at an input of 1.
struct ParabolaClip {
    using Stereo = ClipperMath::Stereo;
    AM_INLINE static Stereo shape(Stereo x) {
        const Stereo size = ClipperMath::absolute(x);
        return ClipperMath::withSignOf(x,
                                       size < 1.0 ? (2.0 - size) * size : ClipperMath::both(1.0));
    }
    AM_INLINE static Stereo shapeAD1(Stereo x) {
        const Stereo size = ClipperMath::absolute(x);
        return size < 1.0 ? (1.0 - size * (1.0 / 3.0)) * x * x + 1.0 / 3.0 : size;
    }
    AM_INLINE static Stereo shapeAD2(Stereo x) {
        const Stereo size = ClipperMath::absolute(x);
        const Stereo outside = x > 0.0 ? 0.5 * x * x + 1.0 / 6.0 : -0.5 * x * x;
        const Stereo inside =
            x * (x * x * (1.0 / 3.0 - size * (1.0 / 12.0)) + 1.0 / 3.0) + 1.0 / 12.0;
        return size < 1.0 ? inside : outside;
    }
};

// Runs a stereo signal through a curve with second-order antiderivative anti-aliasing: instead of
// the curve's value at each input it takes its mean over the way between three inputs, the middle
// one counting most. The signal comes out one sample late.
template <typename Curve>
class ADAA2 {
public:
    void reset() { *this = ADAA2(); }

    AM_INLINE void process(float& left, float& right) {
        const Stereo y = process(Stereo{left, right});
        left = static_cast<float>(y[0]);
        right = static_cast<float>(y[1]);
    }

private:
    using Stereo = ClipperMath::Stereo;
    using Bits = ClipperMath::Bits;

    // Below this distance between two inputs the difference quotients are unreliable.
    static constexpr double nearest = 1e-5;

    AM_INLINE static bool any(Bits mask) { return (mask[0] | mask[1]) != 0; }

    AM_INLINE Stereo process(Stereo x) {
        const Stereo ad2 = Curve::shapeAD2(x);
        Stereo slope = (ad2 - ad2_) / (x - x1_);
        if (const Bits isNear = ClipperMath::absolute(x - x1_) < nearest; any(isNear))
            slope = isNear ? Curve::shapeAD1(0.5 * (x1_ + x)) : slope;
        Stereo result = 2.0 * (slope - slope_) / (x - x2_);
        if (const Bits isNear = ClipperMath::absolute(x - x2_) < nearest; any(isNear))
            result = isNear ? thereAndBack(0.5 * (x2_ + x)) : result;
        x2_ = x1_;
        x1_ = x;
        ad2_ = ad2;
        slope_ = slope;
        return result;
    }

    // The mean over the way from an input to the previous one and back.
    AM_INLINE Stereo thereAndBack(Stereo input) const {
        const Stereo way = input - x1_;
        const Stereo mean =
            2.0 / way * (Curve::shapeAD1(input) + (ad2_ - Curve::shapeAD2(input)) / way);
        return ClipperMath::absolute(way) < nearest ? Curve::shape(0.5 * (input + x1_)) : mean;
    }

    Stereo x1_ = {};  // the previous input
    Stereo x2_ = {};  // the one before
    Stereo ad2_ = Curve::shapeAD2(Stereo{});
    Stereo slope_ = Curve::shapeAD1(Stereo{});
};
