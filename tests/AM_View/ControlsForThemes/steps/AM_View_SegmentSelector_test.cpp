// The segment selector, on its page of the gallery.
#include "AM_View/ControlsForThemes/steps/AM_View_SegmentSelector.h"

#include "AM_View/Controls/buttons/AM_View_Button.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "support/editor/ControlChecks.h"
#include "support/gallery/RecordChecks.h"

namespace AM_View_SegmentSelector_test {

// Its rows start with the masks 0x0F, 0x55, 0x00 and 0xC3.
struct SegmentSelector : testing::Test {
    // Rows and columns count from 0, and a column is the bit of the same number in the row's mask.
    vec2 cell(int row, int column) { return selector.getCellRect({row, column}).centre(); }
    // Joins the numbers of the lit buttons, so 1234 means that all four rows are lit.
    std::string litButtons() {
        std::string lit;
        for (const std::string number : {"1", "2", "3", "4"})
            lit += rig.control<AM_View_Button>("Row " + number).isOn() ? number : "";
        return lit;
    }

    GalleryRig rig{segmentFamily};
    AM_View_SegmentSelector& selector = rig.control<AM_View_SegmentSelector>("Cells");
};

TEST_F(SegmentSelector, ADragPaintsOneStateInOneUndoStep) {
    // The first cell was off, so the drag switches cells on. Row C gets bits 1 and 2, 0x06. In row
    // B bit 2 is on already and stays on, and bit 3 turns 0x55 into 0x5D.
    rig.press(cell(2, 1));
    for (const vec2 place : {cell(2, 2), cell(1, 2), cell(1, 3)})
        rig.moveTo(place);
    rig.release();
    EXPECT_EQ(rig.get("Segs:MaskC"), 0x06);
    EXPECT_EQ(rig.get("Segs:MaskB"), 0x5D);
    rig.undo();
    EXPECT_EQ(rig.get("Segs:MaskC"), 0x00);
    EXPECT_EQ(rig.get("Segs:MaskB"), 0x55);

    rig.click({20 + 60, 480});
    EXPECT_EQ(rig.get("Segs:MaskB"), 0x54) << "the second sixteenth of the upper half";
}

TEST_F(SegmentSelector, ButtonsAndKeysChooseOneRow) {
    EXPECT_EQ(litButtons(), "1234");
    rig.click("Row 2");
    EXPECT_EQ(litButtons(), "2");
    // With row 2 chosen, a click in the fourth row still acts on row B: column 1 turns 0x55 into
    // 0x57, and D is unchanged.
    rig.click(cell(3, 1));
    EXPECT_EQ(rig.get("Segs:MaskB"), 0x57);
    EXPECT_EQ(rig.get("Segs:MaskD"), 0xC3);
    // A second click on the chosen button lifts the choice, and all rows light up again.
    rig.click("Row 2");
    EXPECT_EQ(litButtons(), "1234");

    rig.viewMan().options().setKeyControlEnabled(true);
    rig.click(cell(2, 0));
    // The letter names the row and the digits toggle cells counted from 1: cells 3 and 8 are 0x04
    // and 0x80, which turn 0xC3 into 0x47. One undo takes both back.
    rig.type("d38\n");
    EXPECT_EQ(rig.get("Segs:MaskD"), 0x47);
    EXPECT_EQ(rig.get("Segs:MaskA"), 0x0F);
    rig.undo();
    EXPECT_EQ(rig.get("Segs:MaskD"), 0xC3);
    EXPECT_EQ(rig.get("Segs:MaskC"), 0x01);
    EXPECT_FALSE(rig.key('c', AM_Modifier::control)) << "the host's shortcut";
    rig.click({1100, 700});
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST_F(SegmentSelector, TheRunningCellLightsAtOnceAndFadesOut) {
    rig.tick();
    const uint32_t off = rig.pixel(cell(0, 6));
    rig.setMeter("Segs:Cell", 6);
    const uint32_t lit = rig.pixel(cell(0, 6));
    EXPECT_EQ(lit, 0x4FB3D9FFu);
    rig.setMeter("Segs:Cell", 7);
    // Packed colours compare as numbers, with red in the top byte weighing most.
    EXPECT_THAT(rig.pixel(cell(0, 6)), testing::AllOf(testing::Lt(lit), testing::Gt(off)));
    rig.tick(10);
    EXPECT_EQ(rig.pixel(cell(0, 6)), off);
}

TEST_F(SegmentSelector, TheBrightnessPicksFromAGradientAndFadesAGraphic) {
    AM_Colour* row = selector.getColour(AM_View_SegmentSelector::firstRowColour);
    auto black = std::make_unique<AM_Colour>(AM_RGBA{0, 0, 0, 1});
    // Black lies at the far end of the gradient and red at the start, so the red that is drawn
    // grows with the brightness.
    black->setLocation(1);
    row->setPackedRGBA(0xFF0000FF);
    row->setLocation(0);
    // Hands the stop over to the row's colour; black is empty from here on.
    row->addStop(std::move(black));
    rig.addToSkin(
        "GRAPHIC name='Tile' type='rounded rect'\n"
        "GR_PROPERTY graphic='Tile' name='colour' id='0' value='defaultDot'\n" +
        Skin::property("Cells", "graphics", "Tile", AM_View_SegmentSelector::firstRowGraphic + 1));
    rig.setMeter("Segs:Cell", 7);
    rig.tick(10);
    const auto red = [&](int row, int column) { return rig.pixel(cell(row, column)) >> 24; };
    // The running cell has full brightness, a cell that is on 0.7 and one that is off 0.1. Mask
    // 0x0F makes cell 0 on and cell 4 off.
    EXPECT_NEAR(red(0, 7), 255, 2);
    EXPECT_NEAR(red(0, 0), 0.7 * 255, 2);
    EXPECT_NEAR(red(0, 4), 0.1 * 255, 2);
    // The second row fades a graphic over its background instead: red goes from 0x14 towards 0xE8,
    // about 168 at 0.7 and 41 at 0.1.
    EXPECT_NEAR(red(1, 0), std::lerp(0x14, 0xE8, 0.7), 2);
    EXPECT_NEAR(red(1, 1), std::lerp(0x14, 0xE8, 0.1), 2);
}

TEST(SegmentSelectorSkin, HostileProperties) {
    maltreat("SegmentSelector");
}

}  // namespace AM_View_SegmentSelector_test
