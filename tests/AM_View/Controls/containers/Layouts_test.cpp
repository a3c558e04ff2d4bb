// Stacks, line flows and the headers that fold inside them.
#include "AM_View/Controls/captions/AM_View_Header.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "support/editor/ControlChecks.h"

namespace Layouts_test {

using Skin::property;

// The position stays at zero since the parent places the item; only the size counts, and the grey
// makes the item show in the picture.
std::string item(const std::string& name, vec2 size, const std::string& parent) {
    return Skin::control("Layout-Spacer", name, {0, 0, size.x, size.y}, parent) +
           Skin::slotColour(name, 0, 0x808080FF);
}

// The axis is "H" or "V"; an item becomes flexible on each axis by a property of its own.
std::string flexible(const std::string& name, const char* axis) {
    return property(name, std::string("Resize Type ") + axis, "Flexible");
}

// The margins take 20 of the 300, the two gaps 10 and Fixed 50, which leaves 220 for Light and
// Heavy. An unset weight counts as 100, so they share 1 to 2: 73.3 and 146.7, rounded to 73 and
// 147. Heavy then ends at 290, just above the lower margin.
TEST(Stack, SharesTheFreeLengthByWeight) {
    EditorRig rig(Skin::page() + Skin::control("Layout-Stack", "Stack", {0, 0, 45, 300}) +
                  property("Stack", "margin V", "10") + property("Stack", "spacing", "5") +
                  item("Fixed", {20, 50}, "Stack") + item("Light", {20, 1}, "Stack") +
                  item("Heavy", {20, 1}, "Stack") + flexible("Light", "V") +
                  flexible("Heavy", "V") + flexible("Heavy", "H") +
                  property("Heavy", "Weight V", "200"));
    // Centred across the width: (45 - 20) / 2 is 12.5, rounded up to 13. Heavy is flexible across
    // as well and so fills all 45.
    EXPECT_EQ(rig.control("Fixed").getBounds(), (AM_Rect{13, 10, 20, 50}));
    EXPECT_EQ(rig.control("Light").getBounds(), (AM_Rect{13, 65, 20, 73}));
    EXPECT_EQ(rig.control("Heavy").getBounds(), (AM_Rect{0, 143, 45, 147}));
    // This point is inside the stack but beside Fixed. The stack's empty area must not catch the
    // mouse, so the page behind it is found.
    EXPECT_EQ(rig.viewMan().tree().findControlAt({2, 20}), &rig.control("Page"));
}

// A and B end at 85 with their spacing. C would run from 90 to 130, past the width of 100, and
// starts a new line. D is wider than any line and gets one to itself, so E goes below it.
TEST(LineFlow, BreaksLinesAndGivesAWideItemItsOwn) {
    std::string skin = Skin::page() + Skin::control("Layout-LineFlow", "Flow", {0, 0, 100, 9}) +
                       property("Flow", "item spacing", "5") +
                       property("Flow", "align line", "min");
    for (const auto& [name, width] :
         {std::pair{"A", 40.0f}, {"B", 40}, {"C", 40}, {"D", 150}, {"E", 9}})
        skin += item(name, {width, 16}, "Flow");
    {
        EditorRig rig(skin);
        for (const auto& [name, position] :
             {std::pair{"B", vec2{45, 0}}, {"C", {0, 16}}, {"D", {0, 32}}, {"E", {0, 48}}})
            EXPECT_EQ(rig.control(name).getBounds().position(), position) << name;
        // Four lines of 16 replace the height of 9 from the skin, as the flow grows with its
        // content.
        EXPECT_EQ(rig.control("Flow").getBounds().height, 64);
    }
    EditorRig rig(skin + property("Flow", "line flow mode", "pairs"));
    // In pairs mode the item spacing is left out, so B starts at 40 and not 45, and D stays beside
    // C although it passes the right edge.
    EXPECT_EQ(rig.control("B").getBounds().position(), (vec2{40, 0}));
    EXPECT_EQ(rig.control("D").getBounds().position(), (vec2{40, 16}));
    EXPECT_EQ(rig.control("Flow").getBounds().height, 32);
}

TEST(Header, FoldingMovesWhatLiesBelowAndThenEverythingRests) {
    EditorRig rig(Skin::page() + Skin::control("Layout-Stack", "Stack", {0, 0, 200, 300}) +
                  Skin::control("Header", "Title", {0, 0, 50, 16}, "Stack") +
                  flexible("Title", "H") + property("Title", "triangle position", "right") +
                  Skin::control("Layout-LineFlow", "Flow", {0, 0, 9, 9}, "Title") +
                  item("A", {90, 16}, "Flow") + item("B", {90, 16}, "Flow") +
                  item("C", {90, 16}, "Flow") + item("Below", {50, 50}, "Stack"));
    const AM_ViewControl& below = rig.control("Below");
    // The title is 16 high, and two of the 90 wide items fit in a line of 200. The flow thus needs
    // two lines, and Below starts at 16 + 32.
    EXPECT_EQ(below.getBounds().y, 48);
    // This hits the caption away from the triangle, which must not fold anything.
    rig.click({100, 8});
    EXPECT_EQ(below.getBounds().y, 48);
    rig.click({190, 8});
    EXPECT_EQ(below.getBounds().y, 16);
    EXPECT_FALSE(rig.control("A").isVisible());
    EXPECT_TRUE(rig.isPictureCurrent());

    // The header is folded already, and a double click must leave it in that state instead of
    // ending unfolded.
    rig.doubleClick({190, 8});
    EXPECT_TRUE(rig.control<AM_View_Header>("Title").isFolded());
    rig.click({190, 8});
    EXPECT_EQ(below.getBounds().y, 48);
    EXPECT_TRUE(rig.isPictureCurrent());
    // Once the folding is done, idle ticks must not redraw the header; a layout that kept
    // triggering itself would show up here.
    const uint32_t redraws = rig.control("Title").getRedrawCount();
    rig.tick(5);
    EXPECT_EQ(rig.control("Title").getRedrawCount(), redraws);
}

TEST(Header, PlacingAloneAppliesTheMarginsOfItsLineFlow) {
    EditorRig rig(Skin::page() + Skin::control("Header", "Title", {10, 10, 200, 16}) +
                  property("Title", "labeltext", "Tags") +
                  Skin::control("Layout-LineFlow", "Flow", {0, 0, 9, 9}, "Title") +
                  property("Flow", "margin H", "3") + property("Flow", "margin V", "5") +
                  item("A", {90, 16}, "Flow"));
    auto& header = rig.control<AM_View_Header>("Title");
    header.layout();
    // Bounds are in page coordinates: 10 + 3 across, and 10 + 16 for the title + 5 down. No stack
    // is around the header, so its own layout() has to apply the margins.
    EXPECT_EQ(rig.control("A").getBounds(), (AM_Rect{13, 31, 90, 16}));
    header.clearText();
    EXPECT_EQ(header.getText(), "");
}

TEST(Layouts, HostileSettingsDoNoHarm) {
    // A is the only flexible item and weighs nothing, so the sum of the weights to divide by is
    // zero. B is wider than the page and has no height.
    const std::string children = item("A", {20, 20}, "It") + item("B", {900, 0}, "It") +
                                 flexible("A", "V") + property("A", "Weight V", "0");
    maltreat("Layout-Stack", children);
    maltreat("Layout-LineFlow", children);
}

}  // namespace Layouts_test
