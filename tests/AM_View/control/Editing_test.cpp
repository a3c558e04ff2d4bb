// Controls in the GUI editor: moved, resized, cloned, renamed and deleted, and all of it undone.
#include "AM_View/core/AM_RootView.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewResources.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "Platform/AM_Input.h"
#include "support/TraceText.h"
#include "support/editor/Gauge.h"

#include <gmock/gmock.h>

namespace Editing_test {

// Drives the GUI editor with simulated clicks, drags and keys and reads back bounds, names,
// colours and bindings. A fresh fixture for each test builds a page with gauges A, B and C, of
// which A is bound to a parameter and holds Child. The selection is the state that links the
// steps: a click picks a control, a shift click adds one, and the next drag, key or colour acts on
// them together. Several tests then step back through the undo history to compare with the start.
struct Editing : testing::Test {
    // Runs the names together in page order, so one comparison checks both presence and order.
    // Child belongs to A and does not appear.
    std::string namesOnPage() {
        std::string names;
        for (const AM_ViewControl& control : rig.control("Page").subControls())
            names += control.getName();
        return names;
    }
    void undo() {
        rig.run([&] { rig.viewMan().history().undo(); });
    }

    // Child's place is relative to A, so it lies at 110, 150 on the page, 10 below A's lower edge
    // and thus outside its parent.
    GaugeRig rig{Skin::control("Gauge", "A", {100, 100, 40, 40}) +
                     Skin::parameter("A", "Value", "MM1:Depth1") +
                     Skin::control("Gauge", "Child", {10, 50, 20, 20}, "A") +
                     Skin::control("Gauge", "B", {200, 100, 40, 40}) +
                     Skin::control("Gauge", "C", {300, 100, 40, 40}),
                 {.guiEditor = true}};
    // The references are initialised from the rig and must stay declared after it.
    Gauge& a = rig.gauge("A");
    Gauge& b = rig.gauge("B");
};

TEST_F(Editing, ADragMovesTheSelectionWithItsChildrenOntoTheGrid) {
    rig.click(a);
    rig.click(b, AM_Modifier::shift);
    rig.viewMan().tree().getRootView()->tools().gridVisible = 1;
    // With the grid shown the 27 becomes 20 while the 13 stays, so A goes from 100, 100 to 120,
    // 113. B moves by the same distance.
    rig.dragBy(a, {27, 13});
    EXPECT_EQ(a.getBounds(), (AM_Rect{120, 113, 40, 40}));
    EXPECT_EQ(b.getBounds().position(), (vec2{220, 113}));
    EXPECT_EQ(rig.control("Child").getRelativePosition(), (vec2{10, 50}));

    undo();
    EXPECT_EQ(b.getBounds().position(), (vec2{200, 100}));
    EXPECT_EQ(rig.control("Child").getBounds().position(), (vec2{110, 150}));
}

TEST_F(Editing, HandlesResizeDownToSixUnlessTheControlIsLocked) {
    rig.click(b);
    // One pixel inside the upper left corner, so the left and top edges move while the right and
    // bottom ones stay at 240 and 140.
    rig.dragBy({201, 101}, {-10, 5});
    EXPECT_EQ(b.getBounds(), (AM_Rect{190, 105, 50, 35}));
    // Near the right edge at half height only the width changes: 50 - 100 would be negative and
    // stops at 6, and the 30 downwards is ignored.
    rig.dragBy({239, 122}, {-100, 30});
    EXPECT_EQ(b.getBounds(), (AM_Rect{190, 105, 6, 35}));
    EXPECT_TRUE(rig.isPictureCurrent());
    undo();
    undo();
    EXPECT_EQ(b.getBounds(), (AM_Rect{200, 100, 40, 40}));

    b.setStateBits(ControlState::locked, true);
    rig.dragBy(b, {10, 10});
    EXPECT_EQ(b.getBounds(), (AM_Rect{200, 100, 40, 40}));
}

TEST_F(Editing, DeletedControlsComeBackInTheirPlacesOrGoWithTheHistory) {
    rig.click(a);
    rig.click(b, AM_Modifier::shift);
    rig.key(AM_Key::backspace);
    EXPECT_EQ(namesOnPage(), "C");
    EXPECT_EQ(rig.viewMan().selection().getFocusedControl(), nullptr);
    undo();
    EXPECT_EQ(namesOnPage(), "ABC");
    EXPECT_TRUE(rig.control("Child").isVisible());
    EXPECT_TRUE(rig.isPictureCurrent());

    // The reference turns null once the control is destroyed. After the redo the history still
    // keeps the deleted controls for another undo; only flushing it lets them go.
    const AM_ControlRef<> child = &rig.control("Child");
    rig.viewMan().history().redo();
    EXPECT_NE(child, nullptr);
    rig.viewMan().history().flushUndoHistory();
    EXPECT_EQ(child, nullptr);
}

TEST_F(Editing, ADeletedControlTakesNoKeys) {
    rig.click(a);
    rig.key(AM_Key::backspace);
    const float before = rig.get("MM1:Depth1");
    rig.type("7\n");
    EXPECT_EQ(rig.get("MM1:Depth1"), before);
}

TEST_F(Editing, ACloneHasEverythingOfItsPrototypeAndFollowsIt) {
    // Six decimals, compared exactly below, would expose a copy made through a shorter text.
    a.gain = 0.123456f;
    a.setFontSize(14);
    a.setColour(rig.viewMan().resources().findColour("red"), 1);
    rig.viewMan().editing().setCloneCount(1);
    auto& copy = static_cast<Gauge&>(*a.clone(nullptr, {0, 100}));
    EXPECT_EQ(copy.getBounds(), (AM_Rect{100, 200, 40, 40}));
    EXPECT_EQ(copy.getFirstControl()->getBounds(), (AM_Rect{110, 250, 20, 20}));
    EXPECT_EQ(copy.gain, a.gain);
    EXPECT_EQ(copy.getFontSize(), 14);
    EXPECT_EQ(copy.getColour(1), a.getColour(1));
    ASSERT_NE(copy.getParamInfo(), nullptr);
    EXPECT_EQ(copy.getParamInfo()->ParamID, a.getParamInfo()->ParamID + 1);

    // A and its copy now name each other as prototype, so a change handed along these links could
    // go round without end. B has no such link and keeps its width.
    a.setPrototype(&copy);  // a circle must end
    rig.viewMan().editing().setGeometryBroadcast(true);
    a.growBy({.right = 10});
    a.setColour(rig.viewMan().resources().findColour("blue"), 1);
    EXPECT_EQ(a.getBounds().width, 50);
    EXPECT_EQ(copy.getBounds().width, 50);
    EXPECT_STREQ(copy.getColour(1)->getName(), "blue");
    EXPECT_EQ(b.getBounds().width, 40);
}

TEST_F(Editing, AColourGoesToEverySelectedControlAndNamesStayUnique) {
    rig.click(a);
    rig.click(b, AM_Modifier::shift);
    b.setColour(rig.viewMan().resources().findColour("green"), 0);
    EXPECT_EQ(a.getColour(0), rig.viewMan().resources().findColour("green"));
    EXPECT_EQ(rig.control("Child").getColour(0), nullptr);

    // "Child" belongs to another control and "ab" is refused too, so the first name remains.
    for (const char* name : {"Lamp", "ab", "Child"})
        b.rename(name);
    EXPECT_STREQ(b.getName(), "Lamp");
}

TEST_F(Editing, TheDumpNamesEverySelectedControl) {
    rig.click(a);
    rig.click(b, AM_Modifier::shift);
    TraceText trace;
    rig.viewMan().selection().getFocusedControl()->dumpSelection();
    EXPECT_THAT(trace.take(),
                testing::AllOf(testing::HasSubstr("selected: A"), testing::HasSubstr("selected: B"),
                               testing::Not(testing::HasSubstr("selected: C"))));
}

TEST_F(Editing, ScalingKeepsTheChildrenInProportion) {
    // Child's offset of 10, 50 scales to 20, 25 and its size to 40 by 10, while A's corner stays
    // at 100, 100.
    a.scaleBy({2, 0.5f});
    EXPECT_EQ(a.getBounds(), (AM_Rect{100, 100, 80, 20}));
    EXPECT_EQ(rig.control("Child").getBounds(), (AM_Rect{120, 125, 40, 10}));
}

TEST_F(Editing, AChildOutsideItsParentIsHitOnlyWhileItIsEdited) {
    AM_ViewControl& page = rig.control("Page");
    // The point is inside Child but below A, which ends at 140. Without edit mode the search does
    // not reach beyond A's bounds and ends at the page.
    EXPECT_EQ(page.getControlInPoint({120, 160}), &rig.control("Child"));
    page.setEditMode(false);
    EXPECT_EQ(page.getControlInPoint({120, 160}), &page);
}

}  // namespace Editing_test
