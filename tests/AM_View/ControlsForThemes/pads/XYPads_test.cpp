// The pads for the axes of the engine's XY system, and those that move several parameters.
#include "AM_View/Controls/knobs/AM_XYWizard.h"
#include "AM_View/manager/AM_ViewInfoLines.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"
#include "support/gallery/GalleryRig.h"
#include "support/gallery/PadLook.h"

#include <gmock/gmock.h>

// Drives the XY pads with mouse, wheel, keys and menus at fixed places of the gallery page, then
// reads the parameters they write. The PCore parameters hold the slots of the XY system: a
// target's ID and the two offsets of its range. The other pads write straight into the Pads
// parameters. Expected numbers depend on the page's layout and on its starting values, so a change
// to either moves them.
extern const GalleryFamily padFamily;

namespace XYPads_test {

using testing::ElementsAre;

// Returns copies read at the call, so the lambdas built on it give fresh values each time they are
// used.
std::array<float, 2> pairOf(EditorRig& rig, const char* first, const char* second) {
    return {rig.get(first), rig.get(second)};
}

TEST(MetaRange, SetsTheOffsetsOfItsSlotAndItsTarget) {
    GalleryRig rig(padFamily);
    const auto offsets = [&] { return pairOf(rig, "PCore:ML11", "PCore:MR11"); };
    rig.set("PCore:MT11", static_cast<float>(rig.parameter("Pads:Pan").ParamID));
    rig.set("PCore:ML11", 0);
    rig.set("PCore:MR11", 0);
    // The right end moves 75 pixels for an offset of 150, two units a pixel. With shift the left
    // end moves 37 pixels for -0.37, a hundredth of a unit a pixel.
    rig.drag({423, 202}, {498, 202});
    rig.dragBy({423, 238}, {-37, 0}, AM_Modifier::shift);
    EXPECT_THAT(offsets(), ElementsAre(150, testing::FloatEq(-0.37f)));

    // A drag that starts inside the span changes the target itself and leaves the offsets alone;
    // one undo brings back its 20.
    rig.dragBy({440, 220}, {10, 0});
    EXPECT_EQ(rig.get("Pads:Pan"), 10);
    rig.undo();
    EXPECT_EQ(rig.get("Pads:Pan"), 20);

    const uint32_t before = rig.pixel({490, 220});
    rig.set("PCore:X_1", 100);
    EXPECT_NE(rig.pixel({490, 220}), before);

    std::vector<std::array<float, 2>> cycle;
    for (int click = 0; click < 3; ++click) {
        rig.doubleClick({330, 220});
        cycle.push_back(offsets());
    }
    // Three double-clicks must give three different pairs. Their order is left open, so the test
    // does not depend on where the cycle starts.
    EXPECT_THAT(cycle, testing::UnorderedElementsAre(ElementsAre(0, 0), ElementsAre(-120, 80),
                                                     ElementsAre(80, -120)));
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(MetaRange, IsBoundByTheNumberOfItsSlot) {
    GalleryRig rig(padFamily);
    // The order matters: 23 binds the slot first, and 99 must then leave it bound to MT23.
    for (const char* typed : {"23", "99"}) {
        rig.user().choose("Slot Number");
        rig.user().type(typed);
        rig.run([&] { rig.control("Range").showEditMenu({}); });
        EXPECT_EQ(rig.control("Range").getParamInfo(2), &rig.parameter("PCore:MT23"));
    }
}

TEST(MetaXY, MovesAllItsParametersAndMirrorsEverySecondWithAlt) {
    GalleryRig rig(Skin::boundControl("MetaXY", "Pad", {100, 100, 28, 28},
                                      {{"MetaX Value1", "Pads:Min"},
                                       {"MetaX Value2", "Pads:Max"},
                                       {"MetaY Value1", "Pads:Pan"}}));
    const auto window = [&] { return pairOf(rig, "Pads:Min", "Pads:Max"); };
    // Half a unit a pixel: from 20 and 40, the values the double-click restores below, 50 pixels
    // to the left give -5, held at 0, and 15.
    rig.dragBy("Pad", {-50, -10});
    EXPECT_THAT(window(), ElementsAre(0, 15));
    EXPECT_EQ(rig.get("Pads:Pan"), 40);
    // With alt the second parameter runs the other way: ten pixels add 5 to the first, 0 to 5, and
    // take 5 from the second, 15 to 10.
    rig.dragBy("Pad", {10, 0}, AM_Modifier::alt);
    EXPECT_THAT(window(), ElementsAre(5, 10));
    rig.wheel("Pad", -1);
    EXPECT_EQ(rig.get("Pads:Pan"), 36);
    rig.doubleClick("Pad");
    EXPECT_THAT(window(), ElementsAre(20, 40));
    rig.undo();
    EXPECT_THAT(window(), ElementsAre(5, 10));

    rig.addToSkin(
        Skin::boundControl("Knob", "Knob", {0, 0, 40, 40}, {{"Knob Value", "Pads:Zoom"}}));
    rig.control("Knob").setStateBits(ControlState::selected, true);
    rig.user().choose("Selection 2 X");
    rig.run([&] { rig.control("Pad").showEditMenu({}); });
    EXPECT_EQ(rig.control("Pad").getParamInfo(0), &rig.parameter("Pads:Zoom"));
    // Binding X to the selected knob replaces the whole axis, so the second X parameter, Pads:Max
    // until now, is left empty.
    EXPECT_EQ(rig.control("Pad").getParamInfo(1), nullptr);
}

TEST(MetaXY, ShowsPanAndWidthOrIsGrabbedInItsMiddle) {
    GalleryRig rig(padFamily);
    rig.set("Pads:Pan", 50);
    rig.set("Pads:Spread", 80);
    // The left edge of the span must lie between x 615 and 625: page colour before it, something
    // else behind it.
    EXPECT_EQ(rig.pixel({615, 50}), Skin::pageColour);
    EXPECT_NE(rig.pixel({625, 50}), Skin::pageColour);
    rig.doubleClick("Stereo");
    EXPECT_THAT(pairOf(rig, "Pads:Pan", "Pads:Spread"), ElementsAre(20, 100));
    // The first double-click restored 20 and 100. A second one, finding those values already
    // there, closes the width to 0.
    rig.doubleClick("Stereo");
    EXPECT_EQ(rig.get("Pads:Spread"), 0);

    rig.dragBy({570, 130}, {-10, 0});
    EXPECT_EQ(rig.get("Pads:X3"), 60);
    rig.press("Grab");
    rig.moveTo({565, 170});
    // Read before the release, so the value has to follow the pointer during the drag.
    EXPECT_EQ(rig.get("Pads:X3"), -30);
    rig.release();
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(MetaXY, FillsItsSpanWithAGradient) {
    GalleryRig rig(
        "COLOUR name='Glow' rgba='ff0000ff' location='0'\n"
        "COL_ELEMENT name='GlowEnd' parent='Glow' rgba='0000ffff' location='1'\n" +
        padFamily.makePage());
    rig.control("Stereo").setColour(rig.viewMan().resources().findColour("Glow"), 0);
    rig.set("Pads:Pan", 0);
    rig.set("Pads:Spread", 100);
    // Pixels are packed with red in the top byte, so the shift leaves red from 0 to 255. The
    // result is unsigned, which is why the margin of 100 is added on one side and not subtracted
    // from the other.
    const auto redAt = [&](float x, float y) { return rig.pixel({x, y}) >> 24; };
    EXPECT_GT(redAt(575, 28), redAt(665, 72) + 100);
}

TEST(MultiXY, AHandleIsGrabbedWhereItSitsAndMovesInWholeUnits) {
    GalleryRig rig(padFamily);
    const auto second = [&] { return pairOf(rig, "Pads:X2", "Pads:Y2"); };
    rig.set("Pads:X2", 0.4f);
    // A click takes the focus, counted from 0, but must not move the handle or round its 0.4.
    rig.click({862, 130});
    EXPECT_EQ(rig.get("Pads:Focus"), 1);
    EXPECT_THAT(second(), ElementsAre(0.4f, 0));
    // One unit a pixel with y pointing up: 0.4 plus 5 lands on the whole number 5, and 12 pixels
    // down give -12. With shift, 25 pixels add just 0.25.
    rig.dragBy({855, 133}, {5, 12});
    EXPECT_THAT(second(), ElementsAre(5, -12));
    EXPECT_EQ(rig.viewMan().infoLines().getInfoLine(0).getValueText(), "+05.0/-12.0");
    rig.dragBy({855, 142}, {25, 0}, AM_Modifier::shift);
    EXPECT_THAT(second(), ElementsAre(5.25f, -12));

    // Puts the first handle exactly under the second, so that only the focus can decide which one
    // the double-click resets.
    rig.set("Pads:X1", 5);
    rig.set("Pads:Y1", -12);
    rig.doubleClick({855, 142});  // the focused one lies on top
    EXPECT_THAT(second(), ElementsAre(0, 0));
    EXPECT_EQ(rig.get("Pads:X1"), 5);
}

TEST(MultiXY, ItsMenuSwitchesHandlesOffAndSendsTheModulesCommands) {
    GalleryRig rig(padFamily);
    rig.user().choose("Enable XY2");
    rig.rightClick("Multi");
    // The lines show the menu as it opened, so XY2 still carries its mark although this very click
    // switches it off.
    EXPECT_THAT(rig.user().menuLines(),
                ElementsAre("Enable XY1 [x]", "Enable XY2 [x]", "Arrange/In a row",
                            "Arrange/In a circle", "-", "Scatter"));
    rig.dragBy("Multi", {20, 0});
    EXPECT_EQ(rig.get("Pads:X2"), 0);
    // Two notches lead to 2 and then to 0: index 1, the handle switched off, is passed over, and
    // the end wraps to the start.
    rig.wheel("Multi", 1);
    EXPECT_EQ(rig.get("Pads:Focus"), 2);
    rig.wheel("Multi", 1);
    EXPECT_EQ(rig.get("Pads:Focus"), 0);

    rig.user().choose("Arrange/In a circle");
    rig.rightClick("Multi");
    // The mask leaves bits 8 to 15 out of the comparison; the other bits have to match exactly.
    EXPECT_EQ(rig.getRecord<uint32_t>("Pads:Command") & 0xFFFF00FF, 0x50002u);
}

TEST(XYWizard, FillsBothAxesFromTheModulesThatExistAndClearsTheRest) {
    GalleryRig rig(padFamily);
    const auto idOf = [&](const char* name) {
        return static_cast<float>(rig.parameter(name).ParamID);
    };
    // Commits inside the same run, so that everything the wizard wrote can be taken back by the
    // single undo at the end.
    const auto runWizard = [&](int group) {
        rig.run([&] {
            AM_XYWizard(rig.viewMan(), 1).run(AM_XYWizard::getGroups()[group]);
            rig.viewMan().history().commitUndoStep();
        });
    };
    // Occupies a slot the wizard has no module for, to show below that it is cleared to -1 and not
    // left pointing at the old target.
    rig.set("PCore:MT15", idOf("Filter:Cutoff"));
    const std::string before = rig.getState();
    runWizard(1);  // the filters lack its parameters
    EXPECT_EQ(rig.getState(), before);

    runWizard(0);
    // The modules found fill the slots from the first one without gaps: VCF2 and VCF4 land in
    // slots 1 and 2.
    EXPECT_THAT(pairOf(rig, "PCore:MT11", "PCore:MT12"),
                ElementsAre(idOf("VCF2:Res"), idOf("VCF4:Res")));
    EXPECT_EQ(rig.get("PCore:MT21"), idOf("VCF2:Cut"));
    EXPECT_THAT(pairOf(rig, "PCore:ML11", "PCore:MR11"), ElementsAre(50, -20));
    EXPECT_THAT(pairOf(rig, "PCore:ML21", "PCore:MR21"), ElementsAre(20, -50));
    EXPECT_EQ(rig.get("PCore:MT15"), -1);
    EXPECT_EQ(rig.getText("Orba:XY1L"), "Filters");
    rig.undo();
    EXPECT_EQ(rig.getState(), before);
}

}  // namespace XYPads_test
