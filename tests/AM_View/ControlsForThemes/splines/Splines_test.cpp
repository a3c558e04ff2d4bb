// The strip of a module's curves, and the spline wave.
#include "AM_View/ControlsForThemes/splines/AM_SplineWaveEditor.h"
#include "AM_View/ControlsForThemes/splines/AM_View_UnoSplineSelect.h"
#include "AM_View/geometry/UnoSpline_Text.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "support/editor/ControlChecks.h"
#include "support/gallery/GalleryRig.h"

// Works the curve strip and the spline wave by mouse, menu and keys, and compares the records they
// leave. The strip keeps a table of six slots, each with a position and flags, beside one record
// per curve; slots stay where they are while positions change. Most strip tests go through choose
// and at, then read positions. The wave is read through its segments, whose ends are the points.
extern const GalleryFamily splineFamily;

namespace Splines_test {

using testing::ElementsAre;

class CurveStrip : public testing::Test {
protected:
    using Table = std::array<CurvePosition, 6>;

    // Runs after rig and strip are set up, and gives the strip two ticks before a test touches it.
    CurveStrip() { rig.tick(2); }

    // Lists positions in the order of the slots, not from left to right: a curve added at 50
    // between 20 and 80 comes last.
    std::vector<float> positions() {
        std::vector<float> used;
        for (const CurvePosition& slot : rig.getRecord<Table>("Strip:Pos")) {
            if (slot.has(CurvePosition::inUse))
                used.push_back(slot.position);
        }
        return used;
    }
    // Aims 0.4 beside the whole position. Results still come out whole, as a drag to at(80) ends
    // at 80.
    vec2 at(float position) { return strip.getLinePoint(position + 0.4f); }
    void choose(const std::string& entry, vec2 point) {
        rig.user().choose(entry);
        rig.rightClick(point);
        rig.tick(12);
    }

    GalleryRig rig{splineFamily};
    // A reference into rig, so it must be declared after it: members are set up in the order of
    // their declaration.
    AM_View_UnoSplineSelect& strip = rig.control<AM_View_UnoSplineSelect>("Strip");
};

TEST_F(CurveStrip, ADragPushesItsNeighbourAndIsOneUndoStep) {
    // The dragged curve arrives at 80 where its neighbour sits, and the neighbour gives way to 79.
    // One undo has to put both back.
    rig.drag(at(20), at(80));
    EXPECT_THAT(positions(), ElementsAre(80, 79));
    rig.undo();
    EXPECT_THAT(positions(), ElementsAre(20, 80));
    rig.doubleClick(strip.getPreviewBox(1).centre());
    rig.tick(12);
    rig.doubleClick(strip.getPreviewBox(1).centre());
    EXPECT_EQ(rig.get("Strip:Morph"), 80);
}

TEST_F(CurveStrip, TheMenuAddsArrangesAndDeletes) {
    const std::string before = rig.getState();
    choose("Add Morphed Curve", at(50));
    EXPECT_THAT(positions(), ElementsAre(20, 80, 50));
    // At 50, midway between 20 and 80, the new curve is a mixture of its two neighbours.
    EXPECT_EQ(rig.getRecord<UnoSpline::Array>("Strip:Curve3").Points[1].position, (vec2{0.5f, 1}));
    rig.undo();
    EXPECT_EQ(rig.getState(), before);

    choose("Add Empty Curve", at(0));
    EXPECT_EQ(rig.getRecord<UnoSpline::Array>("Strip:Curve3").numPoints, 2);
    // The slots hold 20, 80 and 0. Spread evenly in order of position they become 50, 100 and 0.
    choose("Distribute Evenly", at(50));
    EXPECT_THAT(positions(), ElementsAre(50, 100, 0));
    // Reversing turns 50, 100, 0 into 50, 0, 100. The curve now at 0 is the one in the second
    // slot, and deleting it leaves 50 and 100.
    choose("Reverse Order", at(70));
    choose("Delete Curve", at(0));
    EXPECT_THAT(positions(), ElementsAre(50, 100));
    rig.rightClick(at(50));
    // With two curves left, the menu no longer offers to delete one.
    EXPECT_THAT(rig.user().menuLines(), ElementsAre("Distribute Evenly", "Reverse Order"));
}

TEST_F(CurveStrip, AfterADeletionTheFirstCurveInUseIsEdited) {
    choose("Add Empty Curve", at(50));
    rig.click(at(20));
    choose("Delete Curve", at(20));
    const Table table = rig.getRecord<Table>("Strip:Pos");
    EXPECT_FALSE(table[0].has(CurvePosition::inUse));
    // First means the leftmost, not the lowest slot: of the curves left at 80 and 50, the one at
    // 50 in the third slot is chosen.
    EXPECT_TRUE(table[2].has(CurvePosition::editSelected));
}

TEST_F(CurveStrip, APreviewFollowsEditsOfTheMorphsTarget) {
    rig.click(at(20));
    rig.tick(12);
    const std::vector<AM_Pixel> before = rig.snapshot(strip.getPreviewBox(1));
    UnoSpline::Array curve;
    for (const vec2 place : {vec2{0, 0}, {0.1f, 1}, {0.2f, 0}, {1, 0}})
        curve.insertPoint({.position = place});
    // Changes the second curve's record while the first is the one chosen, so the preview must
    // notice an edit that did not come through the strip.
    rig.setRecord("Strip:Curve2", curve);
    rig.tick(12);
    EXPECT_TRUE(rig.snapshot(strip.getPreviewBox(1)) != before);
}

TEST_F(CurveStrip, ACurveIsPastedFromTheClipboard) {
    UnoSpline::Array curve;
    for (const vec2 place : {vec2{0, 0}, {0.3f, 0.9f}, {0.6f, 0.1f}, {1, 0}})
        curve.insertPoint({.position = place});
    rig.setClipboardText(toCurveText(curve, false, 1));
    choose("Paste From Clipboard", at(50));
    EXPECT_THAT(positions(), ElementsAre(20, 80, 50));
    EXPECT_EQ(rig.getRecord<UnoSpline::Array>("Strip:Curve3").Points[2].position,
              curve.Points[2].position);
}

TEST_F(CurveStrip, ArrowsChooseTheCurveAndOtherKeysGoToTheEditorBesideIt) {
    rig.addToSkin(Skin::control("UnoSplineWave", "Editor", {660, 300, 400, 200}) +
                  Skin::parameter("Editor", "Module Descriptor", "Strip:CurveMD") +
                  Skin::parameter("Editor", "Curve Positions", "Strip:Pos"));
    rig.run([&] { rig.control("Editor").setEditMode(false); });
    rig.click(at(20));
    rig.key(AM_Key::right, AM_Modifier::control);
    rig.tick(2);
    // Control and right arrow move the choice from the first slot to the second, so the copy below
    // must hold Strip:Curve2.
    EXPECT_TRUE(rig.getRecord<Table>("Strip:Pos")[1].has(CurvePosition::editSelected));

    rig.run([&] { rig.viewMan().options().setKeyControlEnabled(true); });
    EXPECT_TRUE(rig.key('c', AM_Modifier::alt));
    EXPECT_EQ(rig.clipboardText(),
              toCurveText(rig.getRecord<UnoSpline::Array>("Strip:Curve2"), true, 1));
}

TEST_F(CurveStrip, AKeyMovesEachCurveOnce) {
    constexpr uint32_t used = CurvePosition::inUse;
    rig.setRecord("Strip:Pos",
                  Table{{{40, used | CurvePosition::editSelected}, {40.5f, used}, {43, used}}});
    rig.run([&] { strip.handleKeyEvent('+', 0); });
    // Moving 40 to 41 would pass the curve at 40.5, which is carried on to 41.5; the one at 43 is
    // not reached.
    EXPECT_THAT(positions(), ElementsAre(41, 41.5f, 43));
    // Three presses delete one curve: after the first, two are left, and those stay.
    for (int presses = 0; presses < 3; ++presses)
        rig.run([&] { strip.handleKeyEvent(AM_Key::backspace, 0); });
    EXPECT_THAT(positions(), ElementsAre(41.5f, 43));
}

TEST_F(CurveStrip, ARunOfKeysIsOneUndoStep) {
    rig.click(strip.getPreviewBox(0).centre());
    for (int presses = 0; presses < 3; ++presses)
        rig.run([&] { strip.handleKeyEvent('+', 0); });
    EXPECT_THAT(positions(), ElementsAre(23, 80));
    rig.undo();
    EXPECT_THAT(positions(), ElementsAre(20, 80));
}

TEST_F(CurveStrip, HostileRecordsAndPropertiesDoNoHarm) {
    // Bytes of 0xFF make a float NaN and set every flag bit. The records stay damaged as the loop
    // goes on, so later rounds meet several at once.
    const std::vector<std::byte> noise(48, std::byte{0xFF});
    for (const char* name : {"Strip:Pos", "Strip:Curve1", "Strip:CurveMD"}) {
        rig.setBytes(name, noise);
        rig.drag(at(0), at(50));
        choose("Reverse Order", at(70));
    }
    for (const float position : positions())
        EXPECT_TRUE(position >= 0 && position <= 100);
    maltreat("UnoSplineSelect");
    maltreat("SplineWave");
}

TEST(SplineWave, PointsPassEachOtherLeaveAndAreDeleted) {
    GalleryRig rig(splineFamily);
    auto& wave = rig.control<AM_SplineWaveEditor>("Wave");
    const auto ends = [&] {
        std::vector<float> xs;
        // Rounds to tenths, because positions that went through screen coordinates are not exact.
        for (const SplineWaveSegment& segment : wave.getSegments())
            xs.push_back(std::round(segment.end.x * 10) / 10);
        return xs;
    };
    const auto at = [&](float x, float y) { return wave.curveToScreen({x, y}); };

    // The point at 1 is dragged past the one at 2, and the segments are sorted anew: 1, 2, 3, 4
    // becomes 2, 2.5, 3, 4.
    rig.drag(at(1, 0), at(2.5f, 0.5f));
    EXPECT_THAT(ends(), ElementsAre(2, 2.5f, 3, 4));
    // The next segment must start where the moved one ends, or the wave would break apart.
    EXPECT_NEAR(wave.getSegments()[2].start.y, 0.5f, 0.01f);
    // Dragged beyond the end at 4, the point leaves the wave.
    rig.drag(at(3, 0), at(4.5f, 0));
    EXPECT_THAT(ends(), ElementsAre(2, 2.5f, 4));
    // The first point may move up and down, but its x stays at 0.
    rig.drag(at(0, 0), at(1, 0.3f));
    EXPECT_EQ(wave.getSegments()[0].start.x, 0);

    rig.click(at(2, 0), AM_Modifier::shift);
    rig.user().choose("delete selected");
    rig.rightClick("Wave");
    EXPECT_THAT(ends(), ElementsAre(2.5f, 4));
}

}  // namespace Splines_test
