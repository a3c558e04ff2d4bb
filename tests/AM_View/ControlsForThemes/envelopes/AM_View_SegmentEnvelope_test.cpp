// The segment envelope and its magnifier, on their page of the gallery.
#include "AM_View/ControlsForThemes/envelopes/AM_View_SegmentEnvelope.h"

#include "AM_View/Controls/buttons/AM_View_Button.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewMenus.h"
#include "support/editor/ControlChecks.h"
#include "support/editor/Picture.h"
#include "support/gallery/RecordChecks.h"

namespace AM_View_SegmentEnvelope_test {

using namespace testing;
using Record = SegmentEnvelopeRecord;
using Tool = AM_View_SegmentEnvelope::Tool;

// Up to a half, the fraction of the ratchet opens a gap; beyond it, another copy rises in that
// gap. The copies narrow from 1/n to 1/(n + 1) on the way to the half. For 2.25 that is halfway
// between 1/2 and 1/3, so 5/12, and the gap runs from 5/12 to 7/12. For 2.75 the new copy has its
// full width of 1/3 and starts at a height of (0.75 - 0.5) * 2 = 0.5.
TEST(SegmentCurve, TheRatchetOpensAGapAndGrowsACopyInIt) {
    // Where each section of a saw from 1 to 0 starts.
    const std::pair<float, std::vector<vec2>> cases[] = {
        {1.0f, {{0, 1}}},
        {1.25f, {{0, 1}, {0.75f, 0}}},
        {1.75f, {{0, 1}, {0.5f, 0.5f}}},
        {2.25f, {{0, 1}, {5 / 12.0f, 0}, {7 / 12.0f, 1}}},
        {2.75f, {{0, 1}, {1 / 3.0f, 0.5f}, {2 / 3.0f, 1}}},
        {3.5f, {{0, 1}, {0.25f, 1}, {0.5f, 1}, {0.75f, 0}}},
        {4.0f, {{0, 1}, {0.25f, 1}, {0.5f, 1}, {0.75f, 1}}},
    };
    for (const auto& [ratchet, starts] : cases) {
        SCOPED_TRACE(ratchet);
        Record record;
        record.ratchet[0] = ratchet;
        AM_SplineArray curve;
        buildSegmentCurve(curve, record, 0);
        ASSERT_EQ(curve.size(), starts.size());
        for (std::size_t section = 0; section < starts.size(); ++section)
            EXPECT_LT((curve[section].start - starts[section]).length(), 1e-5) << section;
        // Only starts are compared above, so this shows that the last section reaches the right
        // end of the segment.
        EXPECT_FLOAT_EQ(curve.back().end.x, 1);
    }
}

struct SegmentEnvelope : Test {
    Record record() { return rig.getRecord<Record>("Segs:Env"); }
    vec2 tool(Tool which, int position) { return editor.getToolRect(which, position).centre(); }
    static vec2 beside(const AM_View_SegmentEnvelope& control, int position) {
        return control.getSegmentRect(position).position() + vec2{25, 50};
    }
    void edit(const std::function<void()>& action) { expectOneEdit(rig, "Segs:Env", action); }

    // The rig must stay the first member, because the two references below are looked up in it
    // while the fixture is constructed.
    GalleryRig rig{segmentFamily};
    AM_View_SegmentEnvelope& editor = rig.control<AM_View_SegmentEnvelope>("Segments");
    AM_View_SegmentEnvelope& magnifier = rig.control<AM_View_SegmentEnvelope>("Magnifier");
};

TEST_F(SegmentEnvelope, HandlesAndToolsAreDragged) {
    edit([&] { rig.dragBy(tool(Tool::maxLevel, 0), {100, 75}); });
    EXPECT_EQ(record().maxLevel[4], 0.5f) << "the level is painted on";
    edit([&] { rig.dragBy(tool(Tool::ratchet, 4), {0, -90}); });
    EXPECT_FLOAT_EQ(record().ratchet[4], 1.6f);
    EXPECT_EQ(rig.viewMan().infoLines().getInfoLine(0).getLabel(), "Ratchet");
    edit([&] { rig.dragBy(tool(Tool::curve, 4), {0, -75}); });
    EXPECT_FLOAT_EQ(record().curve[4], -0.25f);

    // The double click moves the 0.5 that was painted as maxLevel into minLevel, which makes the
    // segment rise. The same drag of 75 pixels then takes the curve down by 0.5, from -0.25 to
    // -0.75.
    edit([&] { rig.doubleClick(beside(editor, 4)); });
    EXPECT_EQ(record().minLevel[4], 0.5f);
    edit([&] { rig.dragBy(tool(Tool::curve, 4), {0, -75}); });
    EXPECT_FLOAT_EQ(record().curve[4], -0.75f) << "a rising segment bends the other way";

    rig.click(tool(Tool::shape, 20));
    EXPECT_EQ(record().shape[20], Record::triangle);
    edit([&] { rig.dragBy(tool(Tool::shape, 20), {0, 100}); });
    EXPECT_EQ(record().shape[20], Record::square);
    rig.moveTo(tool(Tool::minLevel, 12));
    showPicture(*rig.viewMan().getContext(), "segments");
    expectStateKeeps(rig, "Segs:Env");
}

TEST_F(SegmentEnvelope, TheWheelAndTheMenuDependOnTheProfile) {
    const vec2 place = beside(rig.control<AM_View_SegmentEnvelope>("Hexagon"), 4);
    edit([&] { rig.wheel(place, 5); });
    EXPECT_NEAR(record().ratchet[4], 1.5f, 1e-5);
    // The answer has to be given before the click that opens the menu. The lines are those from
    // before the choice, so Saw is still ticked although Triangle is chosen.
    rig.user().choose("Triangle");
    edit([&] { rig.rightClick(place); });
    EXPECT_THAT(rig.user().menuLines(), ElementsAre("Saw [x]", "Square", "Triangle"));

    const Record before = record();
    rig.wheel(beside(editor, 4), 2);
    EXPECT_TRUE(record() == before);
}

TEST_F(SegmentEnvelope, AMagnifierFollowsTheSelectionAndEditsThroughItsSource) {
    // Joins the names of the buttons that are on, so a comparison with one name also fails when
    // two are lit or none is.
    const auto buttons = [&] {
        std::string lit;
        for (const std::string name : {"Saw", "Square", "Triangle"})
            lit += rig.control<AM_View_Button>(name + " Shape").isOn() ? name : "";
        return lit;
    };
    rig.click(beside(editor, 16));
    EXPECT_EQ(magnifier.getSegmentRect(16), AM_Rect(720, 20, 220, 150));
    EXPECT_EQ(buttons(), "Square");
    edit([&] { rig.click("Triangle Shape"); });
    EXPECT_EQ(buttons(), "Triangle");

    // In the order of the menu, two steps on from Triangle go round by Saw and end at Square.
    edit([&] { rig.wheel("Magnifier", 2); });
    EXPECT_EQ(record().shape[16], Record::square);
    edit([&] { rig.dragBy("Magnifier", {0, -75}); });
    EXPECT_FLOAT_EQ(record().curve[16], 0.5f);
    edit([&] { rig.doubleClick("Magnifier"); });
    EXPECT_EQ(record().curve[16], 0);

    rig.click({690, 100});
    EXPECT_EQ(editor.getSelectedSegment(), 12);
    rig.key(AM_Key::left, AM_Modifier::control);
    EXPECT_EQ(editor.getSelectedSegment(), 10);
    EXPECT_THAT(recordsOfPage(rig), HasSubstr("name='magnifier' id='0' value='Magnifier'"));

    // The ticks let the deletion happen. The drag at the end has no check of its own: without its
    // source the magnifier only has to survive it.
    editor.deleteLater();
    rig.tick(3);
    EXPECT_EQ(magnifier.getSegmentRect(0).x, 680);
    rig.dragBy("Magnifier", {0, -75});
}

TEST_F(SegmentEnvelope, AMagnifierThatIsReplacedKeepsWhatWasEditedMeanwhile) {
    auto& hexagon = rig.control<AM_View_SegmentEnvelope>("Hexagon");
    const auto chooseMagnifier = [&](const std::string& name) {
        rig.user().choose("Magnified View/" + name);
        rig.run([&] {
            rig.viewMan().menus().beginMenu(&editor, {});
            editor.buildEditMenu();
            rig.viewMan().menus().popupMenu();
        });
    };
    chooseMagnifier("Hexagon");
    EXPECT_THAT(rig.user().menuLines(), Contains("Magnified View/Magnifier [x]"));
    edit([&] { rig.dragBy(tool(Tool::ratchet, 4), {0, -90}); });
    chooseMagnifier("Magnifier");
    // Hexagon was the magnifier before the editor got its other one back. If it wrote back a
    // record from before the drag in the editor, the ratchet of segment 4 would be lost with this
    // edit of segment 16.
    edit([&] { rig.doubleClick(beside(hexagon, 16)); });
    EXPECT_FLOAT_EQ(record().ratchet[4], 1.6f);
}

TEST_F(SegmentEnvelope, HostileRecordsAndLinksDoNoHarm) {
    const auto check = [&] {
        EXPECT_THAT(record().ratchet, Each(AllOf(Ge(1), Le(4))));
        EXPECT_THAT(record().shape, Each(AllOf(Ge(0), Le(2))));
    };
    feedRubbish(rig, "Segs:Env", "Hexagon", check);
    // Magnifier and Segments now name each other and Hexagon names itself, so whatever follows
    // these links has to come to an end.
    magnifier.setProperty("magnifier", 0, "Segments");
    rig.control("Hexagon").setProperty("magnifier", 0, "Hexagon");
    feedRubbish(rig, "Segs:Env", "Magnifier", [] {});
    feedRubbish(rig, "Segs:Env", "Segments", [] {});
    rig.addToSkin(Skin::parameter("Magnifier", "Envelope", "Steps:Steps"));
    EXPECT_EQ(magnifier.getParamInfo(0), nullptr) << "a record of another size";
}

TEST(SegmentRecord, ADamagedOneThatIsCutShortLeavesTheRest) {
    const std::vector<std::byte> ones(sizeof(Record), std::byte{0xFF});
    // Apart from 0, the sizes end in the middle of a four-byte word. Bytes of 0xFF read as a float
    // give NaN, which fails both Ge and Le, so the range checks also show that no NaN got into the
    // record.
    for (const std::size_t size : {0, 3, 266, 650}) {
        Record record;
        record.ratchet[1] = 2;
        record.read(AM_PortValue::block(std::vector(ones.begin(), ones.begin() + size)));
        EXPECT_EQ(record.ratchet[1], 2) << size;
        EXPECT_THAT(record.curve, Each(AllOf(Ge(-1), Le(1)))) << size;
        EXPECT_THAT(record.ratchet, Each(AllOf(Ge(1), Le(4)))) << size;
    }
}

TEST(SegmentEnvelopeSkin, HostileProperties) {
    maltreat("SegmentEnvelope");
}

}  // namespace AM_View_SegmentEnvelope_test
