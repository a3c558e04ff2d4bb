// The spline resampler, the spline EQ and the scale editor.
#include "AM_View/ControlsForThemes/pads/AM_View_Scale4.h"
#include "AM_View/ControlsForThemes/pads/AM_View_SplineEQ.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "support/gallery/GalleryRig.h"

#include <complex>
#include <gmock/gmock.h>
#include <numbers>

extern const GalleryFamily padFamily;

namespace Curves_test {

TEST(SplineResampler, IsTheNaturalCubicSpline) {
    // Through three points at a distance of h the middle of each half is at 11/16 of the peak.
    std::vector<vec2> curve;
    std::vector<SplineSegment> segments;
    resampleBySpline(std::vector<vec2>{{0, 0}, {4, 16}, {8, 0}}, curve, segments);
    ASSERT_EQ(curve.size(), 10u);
    EXPECT_EQ(curve[3], (vec2{2, 11}));
    EXPECT_EQ(curve[5], (vec2{4, 16}));

    // Uneven points: value, slope and curvature join, and the ends are straight.
    const std::vector<vec2> points{{0.7f, 1}, {2, -3}, {2.5f, 4}, {7, 0}, {9, 2}};
    resampleBySpline(points, curve, segments);
    EXPECT_EQ(curve[1].x, 0);
    EXPECT_EQ(segments.front().c, 0);
    for (std::size_t index = 0; index < segments.size(); ++index) {
        const auto [x, a, b, c, d] = segments[index];
        const float h = points[index + 1].x - x;
        const bool isLast = index + 1 == segments.size();
        EXPECT_NEAR(a + h * (b + h * (c + h * d)), points[index + 1].y, 1e-4f);
        EXPECT_NEAR(c + 3 * d * h, isLast ? 0 : segments[index + 1].c, 1e-4f);
        if (!isLast) {
            EXPECT_NEAR(b + h * (2 * c + 3 * d * h), segments[index + 1].b, 1e-4f);
        }
    }

    resampleBySpline(std::vector<vec2>{{0, 0}, {2, 1}, {2, 5}, {2, 5}, {4, 0}}, curve, segments);
    EXPECT_TRUE(std::ranges::all_of(curve, &vec2::isFinite));
    resampleBySpline(std::vector<vec2>{{0, 0}, {5, 1}}, curve, segments);
    EXPECT_TRUE(curve.empty());
}

// The biquads of the audio EQ cookbook, at 48 kHz.
double cookbookDecibels(const SplineEQBand& band, double frequency) {
    const double radiansPerHertz = 2 * std::numbers::pi / 48000;
    const bool isBell = band.type == SplineEQBand::Type::bell;
    const double q = isBell ? band.q : 0.1 + 1.9 * (band.q - 0.1) / 11.9;
    const double gain = std::pow(10, band.gain / 40.0);
    const double alpha = std::sin(band.frequency * radiansPerHertz) / (2 * q);
    const double sign = band.type == SplineEQBand::Type::highShelf ? -1 : 1;
    const double cosine = sign * std::cos(band.frequency * radiansPerHertz);
    const double root = 2 * std::sqrt(gain) * alpha;
    const std::complex<double> z = sign * std::polar(1.0, -frequency * radiansPerHertz);
    const auto sum = [z](double first, double second, double third) {
        return first + z * (second + z * third);
    };
    const double plus = gain + 1;
    const double minus = gain - 1;
    const auto response = isBell
                              ? sum(1 + alpha * gain, -2 * cosine, 1 - alpha * gain) /
                                    sum(1 + alpha / gain, -2 * cosine, 1 - alpha / gain)
                              : gain *
                                    sum(plus - minus * cosine + root, 2 * (minus - plus * cosine),
                                        plus - minus * cosine - root) /
                                    sum(plus + minus * cosine + root, -2 * (minus + plus * cosine),
                                        plus + minus * cosine - root);
    return 20 * std::log10(std::abs(response));
}

// The gallery's graph is 600 by 240 from (28, 308): 10 units are 1 dB.
TEST(SplineEQ, AgreesWithTheCookbook) {
    GalleryRig rig(padFamily);
    auto& view = rig.control<AM_View_SplineEQ>("EQ");
    rig.set("SpEQ:Pitch2", 48);
    rig.set("SpEQ:Q2", 50);
    rig.set("SpEQ:Q4", 90);
    EXPECT_FLOAT_EQ(view.getBand(1).frequency, 880);
    EXPECT_FLOAT_EQ(view.getBand(1).q, 4);
    for (int band = 0; band < AM_View_SplineEQ::numBands; ++band) {
        std::vector<vec2> curve;
        view.computeBandCurve(curve, view.getBand(band));
        ASSERT_EQ(curve.size(), 602u);
        double worst = 0;
        for (const vec2 point : curve) {
            const double frequency = 20 * std::pow(1000, point.x / 600);
            worst = std::max(worst, std::abs(12 - point.y / 10 -
                                             cookbookDecibels(view.getBand(band), frequency)));
        }
        EXPECT_LT(worst, 0.05) << band;
    }
}

TEST(SplineEQ, AHandleFollowsThePointerAlsoUnderAGlobalGain) {
    GalleryRig rig(padFamily);
    auto& view = rig.control<AM_View_SplineEQ>("EQ");
    rig.set("SpEQ:Global", 3);
    const std::string before = rig.getState();
    rig.drag(view.getHandle(1), {228, 358});
    EXPECT_NEAR(view.getBand(1).frequency, 200, 0.1f);
    EXPECT_EQ(rig.get("SpEQ:Gain2"), 4);
    rig.undo();
    EXPECT_EQ(rig.getState(), before);
    rig.redo();

    rig.moveTo({229, 358});
    rig.wheel({229, 358}, 5);
    EXPECT_EQ(rig.get("SpEQ:Q2"), 35);
    rig.set("SpEQ:Gain2", 4.5f);  // while the pointer rests on it
    EXPECT_EQ(view.getBand(1).gain, 4.5f);
    rig.doubleClick({228, 353});
    EXPECT_EQ(rig.get("SpEQ:Gain2"), 0);
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(Scale4, ItsPointsStayInOrderAndAClickMovesNone) {
    using Record = AM_View_Scale4::Record;
    GalleryRig rig(padFamily);
    auto& keys = rig.control<AM_View_Scale4>("Keys");
    const auto before = rig.getBytes("Pads:Scale");
    rig.click(keys.pointToView(3));
    EXPECT_EQ(rig.viewMan().infoLines().getInfoLine(0).getValueText(), "C5 -> 16");
    EXPECT_FALSE(rig.press(keys.pointToView(3) + vec2{0, -8}));
    EXPECT_EQ(rig.getBytes("Pads:Scale"), before);

    rig.dragBy(keys.pointToView(1), {40, 6});
    EXPECT_EQ(rig.getRecord<Record>("Pads:Scale").key.inputs, 0x30505460u);
    EXPECT_EQ(rig.getRecord<Record>("Pads:Scale").key.outputs, 0x7F305A10u);
    rig.dragBy(rig.control<AM_View_Scale4>("Velocity").pointToView(2), {-300, 300});
    EXPECT_EQ(rig.getRecord<Record>("Pads:Scale").velocity.inputs, 0x00304060u);
    EXPECT_EQ(rig.getRecord<Record>("Pads:Scale").velocity.outputs, 0x007F7F7Fu);

    const auto edited = rig.getBytes("Pads:Scale");
    const std::string saved = rig.getState();
    rig.undo();
    rig.undo();
    EXPECT_EQ(rig.getBytes("Pads:Scale"), before);
    rig.setState(saved);
    EXPECT_EQ(rig.getBytes("Pads:Scale"), edited);
    EXPECT_EQ(keys.pointToView(2).x, 705 + 2 * (0x54 - 20));
}

}  // namespace Curves_test
