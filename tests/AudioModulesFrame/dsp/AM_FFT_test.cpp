// The transform against a plain sum, and the spectra that are worked out from it.
#include "AudioModulesFrame/dsp/AM_FFT.h"

#include "AudioModulesFrame/dsp/AM_DSP.h"

#include <complex>
#include <gtest/gtest.h>
#include <numbers>
#include <vector>

namespace AM_FFT_test {

std::vector<float> makeNoise(size_t size) {
    std::vector<float> noise(size);
    NoiseGenerator generator;
    for (float& x : noise)
        x = fastRandomRange(-1.0f, 1.0f, generator);
    return noise;
}

TEST(FFT, MatchesAPlainSumAndGivesTheSamplesBack) {
    const AM_FFT fft;
    for (int order : {8, 11, 14}) {
        const size_t n = size_t{1} << order;
        const size_t half = n / 2;
        std::vector<float> samples = makeNoise(n);
        std::vector<float> spectrum(n);
        ASSERT_TRUE(fft.forward(order, samples.data(), spectrum.data()));
        for (size_t k : {size_t{0}, size_t{1}, size_t{37}, half - 1, half}) {
            std::complex<double> sum = 0.0;
            for (size_t i = 0; i < n; ++i)
                sum +=
                    static_cast<double>(samples[i]) *
                    std::polar(1.0, -2.0 * std::numbers::pi * static_cast<double>(k * i % n) / n);
            sum *= 2.0 / static_cast<double>(n);
            if (k == half) {
                EXPECT_NEAR(spectrum[half], -sum.real(), 1e-6);
            } else {
                EXPECT_NEAR(spectrum[k], sum.real(), 1e-6);
                EXPECT_NEAR(k == 0 ? 0.0 : spectrum[half + k], -sum.imag(), 1e-6);
            }
        }
        fft.inverse(order, spectrum.data());
        for (size_t i = 0; i < n; ++i)
            ASSERT_NEAR(spectrum[i], samples[i], 2e-6f);
    }
    std::vector<float> untouched(128, 1.0f);
    EXPECT_FALSE(fft.forward(7, untouched.data()));
    EXPECT_FALSE(fft.inverse(15, untouched.data()));
}

TEST(FFT, MagnitudesAndPhasesRebuildASpectrum) {
    const AM_FFT fft;
    std::vector<float> samples = makeNoise(2048);
    std::vector<float> spectrum(2048), rebuilt(2048), magnitudes(1024), phases(1024);
    fft.forward(11, samples.data(), spectrum.data());
    AM_math::magnitudeSpectrum1024(magnitudes.data(), phases.data(), spectrum.data());
    AM_math::polarToCartesian1024(rebuilt.data(), magnitudes.data(), phases.data());
    for (size_t i = 0; i < 2048; ++i)
        ASSERT_NEAR(rebuilt[i], i == 1024 ? 0.0f : spectrum[i], 1e-6f) << i;

    AM_math::magnitudeSpectrum(spectrum.data(), 2048);
    for (size_t i = 0; i < 1024; ++i)
        ASSERT_NEAR(spectrum[i], magnitudes[i], 1e-6f) << i;
    EXPECT_EQ(spectrum[1024], 0.0f);
}

}  // namespace AM_FFT_test
