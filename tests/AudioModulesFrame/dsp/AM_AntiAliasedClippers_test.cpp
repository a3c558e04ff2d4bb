// The clippers follow their curves and alias far less than the bare curves do.
#include "AudioModulesFrame/dsp/AM_AntiAliasedClippers.h"

#include "support/Measure.h"

#include <array>
#include <cmath>
#include <gtest/gtest.h>
#include <numbers>
#include <vector>

namespace AM_AntiAliasedClippers_test {

template <typename Curve>
std::vector<float> run(const std::vector<float>& input) {
    ADAA2<Curve> clipper;
    std::vector<float> output;
    for (float x : input) {
        float other = -x;
        clipper.process(x, other);
        EXPECT_NEAR(other, -x, 2e-5f);  // every curve is odd
        output.push_back(x);
    }
    return output;
}

TEST(AntiAliasedClippers, AStepArrivesOverTwoSamples) {
    constexpr struct {
        float input;
        std::array<float, 4> output;
    } cases[] = {{0.5f, {1 / 6.0f, 1 / 3.0f, 0.5f, 0.5f}},
                 {2.0f, {7 / 12.0f, 11 / 12.0f, 1.0f, 1.0f}}};
    for (const auto& [input, expected] : cases) {
        const std::vector<float> output = run<HardClip>({input, input, input, input});
        for (int i = 0; i < 4; ++i)
            EXPECT_FLOAT_EQ(output[i], expected[i]) << input << ", sample " << i;
    }
}

template <typename Curve>
class Clipper : public testing::Test {
public:
    static float shape(double x) {
        return static_cast<float>(Curve::shape(ClipperMath::both(x))[0]);
    }
};
using Curves = testing::Types<HardClip, FoldbackClip, ParabolaClip>;
TYPED_TEST_SUITE(Clipper, Curves);

TYPED_TEST(Clipper, AntiderivativesBelongToTheCurve) {
    using ClipperMath::both;
    constexpr double step = 1e-4;
    for (double x = -3.0; x < 3.0; x += 0.0371) {
        const auto slope = [&](auto function) {
            return (function(both(x + step))[0] - function(both(x - step))[0]) / (2.0 * step);
        };
        EXPECT_NEAR(slope([](auto at) { return TypeParam::shapeAD2(at); }),
                    TypeParam::shapeAD1(both(x))[0], 1e-6)
            << x;
        EXPECT_NEAR(slope([](auto at) { return TypeParam::shapeAD1(at); }),
                    TypeParam::shape(both(x))[0], 1e-4)
            << x;
    }
}

// Slow, still and turning signals take the branches in which difference quotients would fail.
TYPED_TEST(Clipper, FollowsTheCurveWhereDifferencesVanish) {
    std::vector<float> input;
    for (int i = 0; i < 2000; ++i)
        input.push_back(1.3f * static_cast<float>(std::sin(1e-5 * i * i)));
    const std::vector<float> output = run<TypeParam>(input);
    for (size_t i = 2; i < input.size(); ++i) {
        const float mean = 0.25f * (this->shape(input[i - 2]) + 2.0f * this->shape(input[i - 1]) +
                                    this->shape(input[i]));
        ASSERT_NEAR(output[i], mean, 0.01f) << i;
    }
    for (float nearby : {0.7f, 0.700001f})
        EXPECT_NEAR(run<TypeParam>({0.7f, 0.7f, 0.7f, nearby, 0.7f}).back(), this->shape(0.7),
                    1e-6f);
    // There and back: x, y, x
    EXPECT_NEAR(run<TypeParam>({0.2f, 0.9f, 0.2f}).back(),
                run<TypeParam>({0.2f, 0.9f, 0.2001f}).back(), 1e-3f);
}

TYPED_TEST(Clipper, AliasesLessThanTheBareCurve) {
    constexpr double rate = 192000.0;
    constexpr double frequency = 5003.0;
    std::vector<float> input(65536), bare;
    for (size_t i = 0; i < input.size(); ++i) {
        input[i] =
            10.0f * static_cast<float>(std::sin(2.0 * std::numbers::pi * frequency / rate * i));
        bare.push_back(this->shape(input[i]));
    }
    const auto aliases = [&](const std::vector<float>& signal) {
        const Measure::Spectrum spectrum(signal, rate);
        return Measure::toDecibels(spectrum.strongestAlias(frequency).amplitude);
    };
    EXPECT_LT(aliases(run<TypeParam>(input)), aliases(bare) - 25.0);
}

}  // namespace AM_AntiAliasedClippers_test
