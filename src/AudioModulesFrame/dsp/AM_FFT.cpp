#include "AudioModulesFrame/dsp/AM_FFT.h"

#include <array>
#include <complex>
#include <kissfft/kissfft.hh>
#include <numbers>
#include <vector>

namespace {

using Complex = std::complex<float>;
using Plan = kissfft<float>;  // powers of two need no memory but the plan

constexpr int largestSize = 1 << AM_FFT::largestOrder;

}  // namespace

// N real samples are transformed as N/2 complex ones, even samples as real and odd ones as
// imaginary parts; the turns separate the two.
struct AM_FFT::Tables {
    static constexpr int orders = largestOrder - smallestOrder + 1;

    Tables() {
        for (int i = 0; i < orders; ++i) {
            const std::size_t points = std::size_t{1} << (smallestOrder + i - 1);
            forward.emplace_back(points, false);
            inverse.emplace_back(points, true);
        }
        for (int i = 0; i < largestSize / 2; ++i)
            turns[i] = std::polar(1.0, -2.0 * std::numbers::pi * i / largestSize);
    }

    std::vector<Plan> forward;
    std::vector<Plan> inverse;
    std::array<Complex, largestSize / 2> turns;  // e^(-2 pi i k / N) for the largest N
};

const AM_FFT::Tables& AM_FFT::sharedTables() {
    static const Tables tables;
    return tables;
}

AM_FFT::AM_FFT() : tables_(&sharedTables()) {}

bool AM_FFT::forward(int order, float* data, float* target) const {
    if (order < smallestOrder || order > largestOrder)
        return false;
    const int half = 1 << (order - 1);
    const int stride = largestSize / (2 * half);
    Complex packed[largestSize / 2];
    tables_->forward[order - smallestOrder].transform(reinterpret_cast<const Complex*>(data),
                                                      packed);

    float* real = target ? target : data;
    float* imaginary = real + half;
    const float scale = 1.0f / static_cast<float>(half);
    real[0] = (packed[0].real() + packed[0].imag()) * scale;
    imaginary[0] = -(packed[0].real() - packed[0].imag()) * scale;
    for (int k = 1; k < half; ++k) {
        const Complex mirrored = std::conj(packed[half - k]);
        const Complex even = packed[k] + mirrored;
        const Complex odd =
            (packed[k] - mirrored) * Complex(0.0f, -1.0f) * tables_->turns[k * stride];
        const Complex bin = 0.5f * scale * (even + odd);
        real[k] = bin.real();
        imaginary[k] = -bin.imag();
    }
    return true;
}

bool AM_FFT::inverse(int order, float* data, float* target) const {
    if (order < smallestOrder || order > largestOrder)
        return false;
    const int half = 1 << (order - 1);
    const int stride = largestSize / (2 * half);
    const float* real = data;
    const float* imaginary = data + half;
    const auto bin = [&](int k) { return Complex(real[k], -imaginary[k]); };

    Complex packed[largestSize / 2];
    packed[0] = {0.5f * (real[0] - imaginary[0]), 0.5f * (real[0] + imaginary[0])};
    for (int k = 1; k < half; ++k) {
        const Complex mirrored = std::conj(bin(half - k));
        const Complex even = bin(k) + mirrored;
        const Complex odd =
            (bin(k) - mirrored) * Complex(0.0f, 1.0f) * std::conj(tables_->turns[k * stride]);
        packed[k] = 0.5f * (even + odd);
    }
    tables_->inverse[order - smallestOrder].transform(
        packed, reinterpret_cast<Complex*>(target ? target : data));
    return true;
}
