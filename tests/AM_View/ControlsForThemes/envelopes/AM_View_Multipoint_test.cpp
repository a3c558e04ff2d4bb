// The multipoint wave editor and its order strip, on their page of the gallery.
#include "AM_View/ControlsForThemes/envelopes/AM_View_Multipoint.h"

#include "AM_View/ControlsForThemes/envelopes/AM_View_MultiOrder.h"
#include "support/editor/ControlChecks.h"
#include "support/editor/Picture.h"
#include "support/gallery/RecordChecks.h"

namespace AM_View_Multipoint_test {

using namespace testing;
using namespace WaveSet;
using Waves = std::span<const std::array<float, maximumPoints>>;

TEST(WaveCurve, IsACatmullRomSplineWhenSmoothAndStraightWhenLinear) {
    const float y[] = {0.1f, 0.9f, -0.4f, 0.3f, -0.8f};
    Curve curve{.points = {}, .count = 5};
    for (const float smoothness : {Smoothness::smooth, Smoothness::linear}) {
        for (int i = 0; i < 5; ++i)
            curve.points[i] = {0.2f * static_cast<float>(i), y[i], smoothness, smoothness};
        for (int i = 0; i < 5; ++i) {
            const float a = y[(i + 4) % 5], b = y[i], c = y[(i + 1) % 5], d = y[(i + 2) % 5];
            for (const float t : {0.0f, 0.3f, 0.8f}) {
                const float catmullRom =
                    0.5f * (2 * b + (c - a) * t + (2 * a - 5 * b + 4 * c - d) * t * t +
                            (3 * b - a - 3 * c + d) * t * t * t);
                EXPECT_NEAR(curve.segment(i, Ending::periodic).at(t).y,
                            smoothness == 0 ? std::lerp(b, c, t) : catmullRom, 1e-5);
            }
        }
    }
    EXPECT_EQ(curve.segment(4, Ending::atBottom).at(1), vec2(1, 1));
}

// Every wave has eight points, an eighth of the period apart.
struct Multipoint : Test {
    CurveRecord curves() { return rig.getRecord<CurveRecord>("Waves:Curves"); }
    Samples samples() { return rig.getRecord<ValueRecord>("Waves:Values").waves[0]; }
    vec2 dot(int point) {
        return editor.toScreen(curves().getWave(0).position(point, Ending::periodic));
    }
    vec2 atSample(int sample, float value) {
        return painter.toScreen({(static_cast<float>(sample) + 0.5f) / 127, -value});
    }
    vec2 box(int entry) {
        rig.wait(1000);
        return strip.getEntryBox(entry).centre();
    }
    void edit(const std::function<void()>& action) { expectOneEdit(rig, "Waves:Curves", action); }
    void paint(const std::function<void()>& action) { expectOneEdit(rig, "Waves:Values", action); }
    void choose(const std::string& entry, vec2 where = {600, 30}) {
        rig.user().choose(entry);
        rig.rightClick(where);
    }

    GalleryRig rig{multipointFamily};
    AM_View_Multipoint& editor = rig.control<AM_View_Multipoint>("Points");
    AM_View_Multipoint& painter = rig.control<AM_View_Multipoint>("Samples");
    AM_View_MultiOrder& strip = rig.control<AM_View_MultiOrder>("Points Order");
};

TEST_F(Multipoint, ASelectionMovesAsOneWithinTheGraphAndPassesOtherPoints) {
    const CurveRecord before = curves();
    rig.drag({150, 22}, {300, 228});
    edit([&] { rig.dragBy(dot(2), {-600, 0}); });
    EXPECT_THAT(std::span<const float>(curves().x[0]).first(5),
                Pointwise(FloatNear(1e-4), {0.0f, 0.0f, 0.125f, 0.125f, 0.5f}));
    EXPECT_EQ(curves().y[0][1], before.y[0][2]);
    EXPECT_EQ(curves().x[1], before.x[1]);

    edit([&] { rig.dragBy(dot(8), {-100, 50}); });
    EXPECT_EQ(curves().x[0][0], 0);
    EXPECT_NEAR(curves().y[0][0], 0.5f, 1e-4);
    edit([&] { rig.dragBy(dot(6), {0, -50}, AM_Modifier::control); });
    EXPECT_NEAR(curves().smoothIn[0][6], Smoothness::smooth - 0.5f, 1e-4);
    EXPECT_EQ(curves().smoothOut[0][6], Smoothness::smooth);
    rig.click({600, 30});
    expectStateKeeps(rig, "Waves:Curves");
}

TEST_F(Multipoint, PointsComeAndGoInAllWaves) {
    const CurveRecord before = curves();
    edit([&] { rig.rightClick(editor.toScreen({0.3125f, 0.9f}), AM_Modifier::alt); });
    ASSERT_EQ(curves().numPoints, 9);
    EXPECT_NEAR(curves().y[0][3], 0.9f, 0.02f);
    EXPECT_NEAR(curves().y[7][3], before.getWave(7).segment(2, Ending::periodic).at(0.5f).y, 1e-4);

    rig.click(dot(5), AM_Modifier::shift);
    edit([&] { choose("remove point", dot(3)); });
    EXPECT_EQ(curves().numPoints, 8);
    EXPECT_EQ(curves().y[7][3], before.y[7][3]);
    edit([&] { choose("peaks selected"); });
    EXPECT_EQ(curves().smoothIn[0][4], -1) << "the selection has followed its point";
    EXPECT_EQ(curves().smoothIn[0][5], Smoothness::smooth);

    rig.rightClick(dot(8), AM_Modifier::alt);
    EXPECT_EQ(rig.user().menuLines().front(), "smooth selected");
}

TEST_F(Multipoint, ItsMenuLinesPointsUpAndCopiesTheSet) {
    const CurveRecord before = curves();
    choose("copy waveset");
    for (const int point : {2, 3, 6})
        rig.click(dot(point), AM_Modifier::shift);
    edit([&] { choose("line up selected"); });
    EXPECT_NEAR(curves().y[0][3], -0.4f, 1e-4);
    EXPECT_EQ(curves().y[0][5], before.y[0][5]);
    choose("paste waveset");
    EXPECT_EQ(bytesOf(curves()), bytesOf(before));
    edit([&] { choose("clear"); });
    EXPECT_THAT(editor.renderWave(0), Each(0));
}

TEST_F(Multipoint, SamplesArePaintedWithoutGapsAndFiltered) {
    paint([&] {
        rig.press(atSample(10, 1));
        rig.moveTo(atSample(20, -1));
        rig.release();
    });
    EXPECT_NEAR(samples()[12], 0.6f, 0.02f);
    paint([&] {
        rig.press(atSample(40, 0), AM_Modifier::control);
        rig.moveTo(atSample(45, -1));
        rig.moveTo(atSample(50, 1));
        rig.release();
    });
    EXPECT_NEAR(samples()[45], 0.5f, 0.02f);
    paint([&] { rig.drag(atSample(0, 1), atSample(126, 1), AM_Modifier::alt); });
    rig.click(atSample(0, 0.5f));
    paint([&] { choose("blur", atSample(60, 0)); });
    EXPECT_NEAR(samples()[0], 0.5f, 0.02f);
    EXPECT_NEAR(samples()[2], 0.5f / 6, 0.01f);
    paint([&] { choose("maximize", atSample(60, 0)); });
    EXPECT_FLOAT_EQ(samples()[0], 1);
    EXPECT_NEAR(samples()[60], -1, 0.05f);
}

TEST_F(Multipoint, SelectAndTheStripFollowEachOther) {
    rig.set("Waves:Select", 4.6f);
    EXPECT_EQ(editor.getCurrentWave(), 4);
    EXPECT_EQ(strip.getSelectedEntry(), 4);
    rig.wait(1000);
    showPicture(*rig.viewMan().getContext(), "multipoint");
    rig.drag(box(6), box(9) + vec2{0, 200});
    EXPECT_EQ(rig.get("Waves:Select"), 10);
    EXPECT_EQ(painter.getCurrentWave(), 9);
    rig.set("Waves:Select", 17);
    EXPECT_EQ(editor.getCurrentWave(), 15);
}

TEST_F(Multipoint, TheStripMovesCopiesAndBlendsWaves) {
    const auto y = curves().y;
    edit([&] { rig.drag(box(2), box(5), AM_Modifier::control); });
    EXPECT_THAT(Waves(curves().y).first(7), ElementsAre(y[0], y[1], y[3], y[4], y[5], y[2], y[6]));
    EXPECT_EQ(editor.getCurrentWave(), 5);

    const auto moved = curves().y;
    rig.click(box(12), AM_Modifier::control);
    EXPECT_EQ(curves().y, moved) << "a click moves nothing";
    edit([&] { rig.click(box(0), AM_Modifier::control | AM_Modifier::alt); });
    EXPECT_EQ(curves().y[0], y[12]);

    edit([&] { rig.click(box(0), AM_Modifier::alt); });
    EXPECT_THAT(Waves(curves().y).first(13), Each(y[12]));
    edit([&] { choose("Exchange", box(15)); });
    EXPECT_EQ(curves().y[14], y[15]);

    rig.wait(1000);
    const std::vector<AM_Pixel> thumbnails = rig.snapshot(strip.getBounds());
    strip.markAllStale();
    rig.wait(1000);
    EXPECT_TRUE(rig.snapshot(strip.getBounds()) == thumbnails) << "none was stale";
}

TEST_F(Multipoint, StripAndClientOutliveEachOther) {
    EXPECT_THAT(recordsOfPage(rig), HasSubstr("name='clientmultipoint' id='1' value='Points'"));
    editor.deleteLater();
    rig.control("Samples Order").deleteLater();
    rig.tick(3);
    rig.drag(box(2), box(5), AM_Modifier::control);
    EXPECT_EQ(strip.getSelectedEntry(), 5);
    rig.set("Waves:Select", 3);

    rig.user().choose("Attach MultiPoint/Samples");
    rig.run([&] { strip.showEditMenu({}); });
    EXPECT_EQ(strip.getSelectedEntry(), 2);
    strip.setProperty("clientmultipoint", 1, "Page");
    EXPECT_EQ(painter.getMultiOrder(), nullptr);
}

TEST_F(Multipoint, HostileRecordsLeaveUsableWaves) {
    const auto check = [&] {
        for (int wave = 0; wave < numWaves; ++wave) {
            EXPECT_THAT(editor.renderWave(wave), Each(AllOf(Gt(-10), Lt(10))));
            EXPECT_THAT(painter.getWaveThumbnail(wave, 20), Each(AllOf(Ge(-1), Le(1))));
        }
    };
    feedRubbish(rig, "Waves:Curves", "Points", check);
    feedRubbish(rig, "Waves:Values", "Samples", check);
    rig.set("Waves:Mode", 1);
    feedRubbish(rig, "Waves:Curves", "Points Order", check);
}

TEST(MultipointSkin, HostileProperties) {
    maltreat("MultiPoint");
    maltreat("MultiOrder");
}

}  // namespace AM_View_Multipoint_test
