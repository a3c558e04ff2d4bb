// Sliders as faders, wheels and switches.
#include "AM_View/Controls/knobs/AM_View_Slider.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "KnobRig.h"
#include "support/gallery/GalleryRig.h"

extern const GalleryFamily levelFamily;

namespace Slider_test {

using namespace AM_Modifier;

// With a square handle, whose centre goes from 20 to 120 along the track.
std::string slider(const std::string& parameter, KnobRig::Properties properties = {},
                   bool isVertical = false) {
    properties.emplace_back("direction", isVertical ? "vertical" : "horizontal");
    return KnobRig::bound("Slider", "Slider",
                          isVertical ? AM_Rect{10, 10, 20, 120} : AM_Rect{10, 10, 120, 20},
                          "Slider Value", parameter, properties) +
           Skin::property("Slider", "graphics", "Square", 2);
}

TEST(Slider, JumpsToAClickBesideItsHandleAndOtherwiseMovesWithTheDrag) {
    struct Case {
        std::string skin;
        vec2 from;
        vec2 to;
        unsigned modifiers;
        float expected;  // from 50
    };
    const Case cases[] = {
        {slider("Filter:Reso"), {100, 20}, {95, 20}, 0, 75},
        {slider("Filter:Reso"), {65, 20}, {75, 20}, 0, 60},
        {slider("Filter:Reso"), {100, 20}, {110, 20}, shift, 50.1f},
        {slider("Filter:Reso"), {100, 20}, {110, 20}, control, 0},
        {slider("Filter:Reso", {{"enableRelative", "NO"}}), {65, 20}, {75, 20}, 0, 55},
        {slider("Filter:Reso", {{"order", "upsideDown"}}), {100, 20}, {95, 20}, 0, 25},
        {slider("Filter:Reso", {}, true), {20, 120}, {20, 100}, 0, 70},
        {slider("Filter:Reso", {}, true), {20, 120}, {20, 290}, 0, 0},
        {slider("Filter:Reso", {{"order", "upsideDown"}}, true), {20, 70}, {20, 50}, 0, 30},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE(&each - cases);
        KnobRig rig(each.skin);
        rig.set("Filter:Reso", 50);
        rig.drag(each.from, each.to, each.modifiers);
        EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), each.expected);
        EXPECT_TRUE(rig.isPictureCurrent());
    }
}

TEST(Slider, ChoosesANiceStepForItsRange) {
    for (const auto& [parameter, step] : {std::pair{"Filter:Reso", 1.0f},
                                          {"OscA:BEQG", 10.0f},
                                          {"OscA:Freq", 0.1f},
                                          {"PCore:LED", 0.005f}}) {
        KnobRig rig(slider(parameter));
        EXPECT_FLOAT_EQ(rig.control<AM_View_Slider>("Slider").getValuePerPixel(), step)
            << parameter;
    }
}

TEST(Slider, ItsBarRunsFromZero) {
    KnobRig rig(KnobRig::bound("Slider", "Slider", {10, 10, 102, 20}, "Slider Value", "Zura:Bias"));
    rig.set("Zura:Bias", -50);
    EXPECT_EQ(rig.pixel({30, 20}), Skin::pageColour);
    EXPECT_EQ(rig.pixel({50, 20}), KnobRig::valueColour);
    EXPECT_EQ(rig.pixel({70, 20}), Skin::pageColour);
}

TEST(Slider, AsASwitchItHasEqualCellsAndTurnsPages) {
    KnobRig rig(KnobRig::book() + slider("OscA:FM", {{"clientpane", "Book"}}));
    for (const auto& [x, value] : {std::pair{49.0f, 0}, {51.0f, 1}, {129.0f, 2}}) {
        rig.click({x, 20});
        EXPECT_EQ(rig.get("OscA:FM"), value);
        EXPECT_EQ(rig.control("Book").getCurrentLayer(), value);
    }
    rig.doubleClick({129, 20});  // the first click has changed nothing
    EXPECT_EQ(rig.get("OscA:FM"), rig.parameter("OscA:FM").defaultValue);
    rig.doubleClick({129, 20});
    EXPECT_EQ(rig.get("OscA:FM"), 2);
    rig.wheel("Slider", -1);
    EXPECT_EQ(rig.get("OscA:FM"), 1);
    EXPECT_EQ(rig.infoText(),
              rig.viewInterface().buildValueNameList(rig.parameter("OscA:FM"))[1].text);
}

TEST(Slider, InIterativeModeEveryClickStepsOn) {
    KnobRig rig(slider("OscA:Oct"));
    const auto prefer = [&](const char* mode) {
        rig.run([&] {
            rig.viewMan().preferences().setPreference("Slider", "Iterative Mode", mode, 0,
                                                      AM_PreferenceType::view);
        });
    };
    prefer("Only Buttons");
    rig.click({125, 20});
    EXPECT_EQ(rig.get("OscA:Oct"), 3);
    prefer("All");
    rig.doubleClick({125, 20});
    EXPECT_EQ(rig.get("OscA:Oct"), 1);
    rig.undo();
    EXPECT_EQ(rig.get("OscA:Oct"), 0);
}

TEST(Slider, APitchWheelSpringsBackAlsoWhenTheEditorCloses) {
    KnobRig rig(slider("MIDI:rPW", {{"wantRTZ", "YES"}, {"feedbackIsValue", "YES"}}, true) +
                Skin::parameter("Slider", "Feedback", "MIDI:mPW"));
    rig.wheel("Slider", 2);
    EXPECT_EQ(rig.get("MIDI:rPW"), 0);
    rig.press({20, 70});
    rig.moveTo({20, 45});
    rig.render();
    EXPECT_EQ(rig.get("MIDI:rPW"), 50);
    EXPECT_NEAR(rig.control<AM_View_Slider>("Slider").getNormalizedValue(), 0.75f, 0.01f);
    rig.release();
    EXPECT_EQ(rig.get("MIDI:rPW"), 0);

    rig.render();
    rig.press({20, 70});
    rig.moveTo({20, 45});
    rig.close();
    EXPECT_EQ(rig.get("MIDI:rPW"), 0);
}

TEST(Slider, SnapsWithAltAndOffersItsPointsInTheMenu) {
    GalleryRig rig(levelFamily);
    rig.click({70, 50});
    EXPECT_EQ(rig.get("Filter:Reso"), 70);
    rig.click({30, 50}, alt);
    EXPECT_EQ(rig.get("Filter:Reso"), 25);
    rig.user().choose("set to high");
    rig.rightClick("Fader");
    EXPECT_EQ(rig.get("Filter:Reso"), 75);
    rig.undo();
    EXPECT_EQ(rig.get("Filter:Reso"), 25);
}

TEST(SnapList, SnapsToTheNearestPointOrEndAlsoWhenDamaged) {
    AM_SnapList::Record record{{{0.75f, "high"}, {0.25f, "low"}}, 2};
    AM_SnapList list;
    EXPECT_EQ(list.snap(0.3f), 0.3f);
    list.read(AM_PortValue::record(record));
    list.read(AM_PortValue::text("too short"));
    for (const auto& [position, snapped] :
         {std::pair{0.1f, 0.0f}, {0.2f, 0.25f}, {0.5f, 0.25f}, {0.8f, 0.75f}, {0.875f, 1.0f}})
        EXPECT_EQ(list.snap(position), snapped) << position;

    std::memset(&record, 0xFF, sizeof(record));
    list.read(AM_PortValue::record(record));
    ASSERT_EQ(list.getPoints().size(), 16u);
    EXPECT_EQ(list.getPoints().back().label.size(), 19u);
    EXPECT_EQ(list.snap(0.4f), 0.0f);
}

}  // namespace Slider_test
