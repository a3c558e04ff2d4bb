// The multistage envelope editor, on its page of the gallery.
#include "AM_View/ControlsForThemes/envelopes/AM_View_MultiStage.h"

#include "support/editor/ControlChecks.h"
#include "support/editor/Picture.h"
#include "support/gallery/RecordChecks.h"

namespace AM_View_MultiStage_test {

using namespace testing;

// Its envelope has points at 0, 2, ... 16 units of 40 pixels, and loops from point 2 to point 5.
struct MultiStage : Test {
    MultiStageEnvelope record() { return rig.getRecord<MultiStageEnvelope>("Stages:Env1"); }
    vec2 dot(int point) { return editor.toScreen(record().position(point)); }
    vec2 onCurve(int segment) {
        return editor.toScreen(UnoSpline::cubicPointAt(record().segment(segment), 0.5f));
    }
    void edit(const std::function<void()>& action) { expectOneEdit(rig, "Stages:Env1", action); }
    void choose(const std::string& entry) {
        rig.user().choose(entry);
        rig.rightClick(emptyPlace);
    }

    GalleryRig rig{multiStageFamily};
    AM_View_MultiStage& editor = rig.control<AM_View_MultiStage>("Stages");
    const vec2 emptyPlace{640, 40};
};

TEST_F(MultiStage, ItsIconsChooseWhatADragOfAPointDoes) {
    edit([&] { rig.drag(dot(3), editor.toScreen({12, 0.5f})); });
    EXPECT_EQ(record().points[3].x, 8) << "it stops at its neighbour";
    EXPECT_NEAR(record().points[3].y, 0.5f, 0.005f);
    EXPECT_EQ(record().length(), 16);

    edit([&] { rig.click({60, 240}); });
    edit([&] { rig.dragBy(dot(5), {40, 0}); });
    EXPECT_FLOAT_EQ(record().points[5].x, 11);
    EXPECT_FLOAT_EQ(record().length(), 17);
    edit([&] { rig.dragBy(dot(0), {80, -900}); });
    EXPECT_EQ(record().position(0), vec2(0, 1));

    edit([&] { rig.click({80, 240}); });
    edit([&] { rig.drag(dot(1), editor.toScreen({4, 0.25f})); });
    EXPECT_EQ(record().position(2), vec2(4, 0.25f));
    EXPECT_EQ(record().points[1].x, 2);
    expectStateKeeps(rig, "Stages:Env1");
}

TEST_F(MultiStage, PointsSnapUnlessShiftIsHeldAndNeverPassTheirNeighbours) {
    choose("Unit snap 4");
    EXPECT_THAT(rig.user().menuLines(), Not(Contains("Quantise to Snap")));
    choose("Value snap 12");
    EXPECT_EQ(record().editorSettings, 0x0C0400u);
    rig.drag(dot(1), editor.toScreen({2.35f, 0.52f}));
    EXPECT_EQ(record().position(1), vec2(2.25f, 0.5f));
    rig.drag(dot(2), editor.toScreen({3.9f, 0.1f}), AM_Modifier::shift);
    EXPECT_NEAR(record().points[2].x, 3.9f, 0.03f);
    rig.drag(dot(1), editor.toScreen({6, 0.5f}));
    EXPECT_EQ(record().points[1].x, record().points[2].x);
    edit([&] { choose("Quantise to Snap"); });
    EXPECT_EQ(record().points[2].x, 4);
}

TEST_F(MultiStage, ACurveIsBentByADragAndStraightenedByAClick) {
    edit([&] { rig.dragBy(onCurve(2), {-30, -90}); });
    EXPECT_NEAR(record().points[2].bend, 0.3f, 1e-4);
    EXPECT_NEAR(record().points[2].sCurve, 0.3f, 1e-4);
    edit([&] { rig.click(onCurve(3)); });
    EXPECT_EQ(record().points[3].bend, 0);
    EXPECT_EQ(record().points[4].bend, -0.6f);
    edit([&] { rig.click(onCurve(3), AM_Modifier::control); });
    EXPECT_EQ(record().points[7].bend, 0);
}

TEST_F(MultiStage, TheLoopStaysWithItsPoints) {
    const auto loop = [&] { return std::pair(record().loopStart, record().loopEnd); };
    edit([&] { rig.click(editor.toScreen({1, 0.2f}), AM_Modifier::alt); });
    EXPECT_EQ(record().numSegments, 9);
    EXPECT_EQ(record().points[1].x, 1);
    EXPECT_EQ(loop(), std::pair(3, 6));
    edit([&] { rig.click(dot(6), AM_Modifier::alt); });
    EXPECT_EQ(loop(), std::pair(3, 5));
    EXPECT_EQ(record().points[6].x, 12);

    edit([&] { rig.drag({dot(3).x, 25}, {dot(1).x - 5, 25}); });
    edit([&] { rig.drag({dot(5).x, 25}, {1000, 25}); });
    EXPECT_EQ(loop(), std::pair(1, 8));
    rig.user().choose("loop start");
    edit([&] { rig.rightClick(dot(4)); });
    EXPECT_EQ(loop(), std::pair(4, 8));
    rig.rightClick(dot(0));
    EXPECT_THAT(rig.user().menuLines(), ElementsAre("loop start"));
}

TEST_F(MultiStage, ItsMenuReshapesAndCopiesTheEnvelope) {
    const MultiStageEnvelope first = record();
    choose("Copy");
    edit([&] { choose("Unit Spacing"); });
    EXPECT_EQ(record().length(), 8);
    edit([&] { choose("Upside Down"); });
    EXPECT_EQ(record().points[0].y, 1);
    for (int times = 0; times < 4; ++times)
        choose("Double Size");
    edit([&] { choose("Half Size"); });
    EXPECT_THAT(rig.user().menuLines(), Not(Contains("Double Size")));
    EXPECT_EQ(record().length(), 64);
    choose("Paste");
    EXPECT_EQ(bytesOf(record()), bytesOf(first));
}

TEST_F(MultiStage, TheViewZoomsPansAndFits) {
    const auto unitWidth = [&] { return editor.toScreen({1, 0}).x - editor.toScreen({}).x; };
    rig.dragBy(emptyPlace, {-80, 0});
    EXPECT_NEAR(editor.toScreen({2, 0}).x, 25, 0.01f);
    rig.dragBy(emptyPlace, {0, 600});
    EXPECT_NEAR(unitWidth(), 640, 0.01f);
    rig.doubleClick(emptyPlace);
    EXPECT_EQ(unitWidth(), 40);
    EXPECT_EQ(dot(0).x, 25);
}

TEST_F(MultiStage, FollowsPhaseLayerAndSourcesInUse) {
    const auto movesAt = [&](float phase) {
        const std::vector<AM_Pixel> before = rig.snapshot();
        rig.setMeter("Stages:Phase", phase);
        return rig.snapshot() != before;
    };
    EXPECT_TRUE(movesAt(3));
    EXPECT_FALSE(movesAt(3.05f));
    choose("Pointer fine");
    EXPECT_TRUE(movesAt(3.1f));

    const std::vector<AM_Pixel> alone = rig.snapshot();
    editor.receiveMessage(nullptr, AM_Message_SourceInUse{"MSEG2", true});
    EXPECT_TRUE(rig.snapshot() != alone);
    showPicture(*rig.viewMan().getContext(), "multistage");

    editor.setProperty("layerOffset", 0, "3");
    for (const auto& [layer, envelope] : {std::pair(4, 1), {5, 1}, {2, 1}, {3, 0}}) {
        editor.setVisibleForLayer(true, 1u << layer);
        EXPECT_EQ(editor.getCurrentEnvelope(), envelope) << layer;
    }
    EXPECT_EQ(rig.control<AM_View_MultiStage>("Long").getCurrentEnvelope(), 1);
}

TEST(MultiStageSkin, TheLayerOfItsPanePicksTheEnvelope) {
    GalleryRig rig(Skin::control("Pane", "Book", {0, 0, 400, 200}) +
                   Skin::property("Book", "layer", "Other", 0) +
                   Skin::property("Book", "layer", "First", 1) +
                   Skin::property("Book", "layer", "Second", 2) +
                   Skin::control("MultiStage", "Stages", {0, 0, 400, 200}, "Book", 0b110) +
                   Skin::parameter("Stages", "MSEG1", "Stages:Env1") +
                   Skin::parameter("Stages", "MSEG2", "Stages:Env2") +
                   Skin::property("Stages", "layerOffset", "1"));
    AM_ViewControl& book = rig.control("Book");
    const auto& editor = rig.control<AM_View_MultiStage>("Stages");
    for (const int layer : {2, 1, 2}) {
        book.setCurrentLayer(layer);
        EXPECT_EQ(editor.getCurrentEnvelope(), layer - 1);
    }
    book.setVisibleForLayer(false);
    book.setVisibleForLayer(true);
    EXPECT_EQ(editor.getCurrentEnvelope(), 1);
    expectOneEdit(rig, "Stages:Env2", [&] {
        rig.user().choose("Upside Down");
        rig.rightClick({200, 14});
    });
}

TEST_F(MultiStage, HostileRecordsLeaveAnOrderedEnvelope) {
    feedRubbish(rig, "Stages:Env1", "Stages", [&] {
        MultiStageEnvelope left = record();
        ASSERT_THAT(left.numSegments, AllOf(Ge(0), Le(32)));
        EXPECT_THAT(left.loopEnd, AllOf(Ge(left.loopStart), Le(left.numSegments)));
        EXPECT_TRUE(std::ranges::is_sorted(left.pointsInUse(), {}, &MultiStageEnvelope::Point::x));
        EXPECT_LE(left.length(), 128);
    });
    rig.addToSkin(Skin::parameter("Stages", "MSEG3", "Pads:Command"));
    EXPECT_EQ(editor.getParamInfo(2), nullptr) << "a structure of another size";
}

TEST(MultiStageSkin, HostileProperties) {
    maltreat("MultiStage");
}

}  // namespace AM_View_MultiStage_test
