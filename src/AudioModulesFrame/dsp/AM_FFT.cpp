#include "AudioModulesFrame/dsp/AM_FFT.h"

#include <array>
#include <complex>
#include <kissfft/kiss_fft.h>
#include <memory>
#include <numbers>

namespace {

using Complex = std::complex<float>;
static_assert(sizeof(Complex) == sizeof(kiss_fft_cpx));

constexpr int largestSize = 1 << AM_FFT::largestOrder;

struct FreePlan {
    void operator()(kiss_fft_cfg plan) const { kiss_fft_free(plan); }
};
using Plan = std::unique_ptr<kiss_fft_state, FreePlan>;

// Kiss FFT needs no memory but the plan when input and output differ.
void transform(const Plan& plan, const Complex* from, Complex* to) {
    kiss_fft(plan.get(), reinterpret_cast<const kiss_fft_cpx*>(from),
             reinterpret_cast<kiss_fft_cpx*>(to));
}

}  // namespace

// N real samples are transformed as N/2 complex ones, even samples as real and odd ones as
// imaginary parts; the turns separate the two.
struct AM_FFT::Tables {
    static constexpr int orders = largestOrder - smallestOrder + 1;

    Tables() {
        for (int i = 0; i < orders; ++i) {
            const int points = 1 << (smallestOrder + i - 1);
            forward[i].reset(kiss_fft_alloc(points, 0, nullptr, nullptr));
            inverse[i].reset(kiss_fft_alloc(points, 1, nullptr, nullptr));
        }
        for (int i = 0; i < largestSize / 2; ++i)
            turns[i] = std::polar(1.0, -2.0 * std::numbers::pi * i / largestSize);
    }

    std::array<Plan, orders> forward;
    std::array<Plan, orders> inverse;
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
    transform(tables_->forward[order - smallestOrder], reinterpret_cast<const Complex*>(data),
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
    transform(tables_->inverse[order - smallestOrder], packed,
              reinterpret_cast<Complex*>(target ? target : data));
    return true;
}
