// Presses, drags, the wheel and hovering reach the right control, and the host.
#include "AM_View/manager/AM_ViewEditing.h"
#include "AM_View/manager/AM_ViewFocus.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewPointer.h"
#include "AM_View/manager/AM_ViewSelection.h"
#include "ProbeSkin.h"

namespace AM_ViewMan_Mouse_test {

using testing::ElementsAre;
using testing::IsEmpty;

// Left is 40 wide from x 20 and 100 high from y 100. Pulling from y 190 up to 150 covers 40 pixels
// and gives the value 40, so a pixel upwards counts as one.
TEST(ViewManMouse, ADragStaysWithItsControlAndIsOneGestureAndOneUndoStep) {
    ProbeRig rig;
    EXPECT_TRUE(rig.press({30, 190}));
    rig.moveTo({30, 170});
    // This point lies inside Right, which starts at x 300. A fresh hit test on each move would
    // hand the drag over here, so the control that took the press has to be remembered until the
    // release.
    rig.moveTo({310, 150});
    rig.release();

    EXPECT_THAT(rig.left().take(),
                ElementsAre("down 30,190", "drag 30,170", "drag 310,150", "up 310,150"));
    EXPECT_THAT(rig.right().take(), IsEmpty());
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 40);
    EXPECT_THAT(rig.takeHostCalls(),
                ElementsAre("begin Filter:Reso", "edit Filter:Reso", "end Filter:Reso"));
    EXPECT_EQ(rig.viewMan().focus().getRecentParameter(1), &rig.parameter("Filter:Reso"));

    // One undo goes from 40 straight to 0, not by way of the 20 that the first move reached. The
    // redo is read from the control instead of the parameter, which shows that the control follows
    // its parameter.
    EXPECT_TRUE(rig.key('z', AM_Modifier::alt));
    EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), 0);
    rig.key('Z', AM_Modifier::alt | AM_Modifier::shift);
    EXPECT_FLOAT_EQ(rig.left().getValue(), 40);
}

TEST(ViewManMouse, WindowPointsAreConvertedOnceAndRounded) {
    ProbeRig rig;
    rig.run([&] { rig.viewMan().setScale(1.5f); });
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre("resize 600x450"));
    // At scale 1.5 the point 46,166 becomes 30.67,110.67 and rounds to 31,111. Truncating would
    // give 30,110, and dividing twice about 20,74, which is above Left altogether.
    rig.window().click({46, 166});
    EXPECT_THAT(rig.left().take(), ElementsAre("down 31,111", "up 31,111"));
}

TEST(ViewManMouse, ADoubleClickNeedsTheSamePixelSoonWithThePrimaryButton) {
    // The first row meets every condition and each later row breaks just one: the pixel, the time,
    // the button. The time limit therefore lies somewhere above 300 and up to 450 milliseconds.
    const struct {
        vec2 point;
        int milliseconds;
        unsigned modifiers;
        const char* event;
    } cases[] = {
        {{30, 110}, 300, 0, "double 30,110"},
        {{31, 110}, 0, 0, "down 31,110"},
        {{30, 110}, 450, 0, "down 30,110"},
        {{30, 110}, 0, AM_Modifier::secondary, "down 30,110"},
    };
    ProbeRig rig;
    for (const auto& second : cases) {
        rig.click({30, 110});
        // The events of the first click are dropped, since it may itself pair with the last click
        // of the round before. Only the first event of the second click is compared; its "up"
        // would follow.
        rig.left().take();
        rig.wait(second.milliseconds);
        rig.window().click(second.point, second.modifiers);
        EXPECT_EQ(rig.left().take().at(0), second.event);
    }
}

TEST(ViewManMouse, ASecondPressEndsTheFirstWithItsHostGesture) {
    ProbeRig rig;
    // Two presses without a release between them are sent straight to the pointer service. Left
    // gets its "up" at the point of the new press, and its gesture ends before that of Right
    // begins, so the two do not overlap for the host.
    rig.run([&] {
        rig.viewMan().pointer().handleMouseDown({30, 110}, 0);
        rig.viewMan().pointer().handleMouseDown({310, 110}, 0);
    });
    EXPECT_THAT(rig.left().take(), ElementsAre("down 30,110", "up 310,110"));
    EXPECT_THAT(rig.takeHostCalls(),
                ElementsAre("begin Filter:Reso", "end Filter:Reso", "begin Filter:Cutoff"));
}

TEST(ViewManMouse, WheelStepsAreOneGestureUntilTheyPauseOrLeave) {
    ProbeRig rig;
    rig.wheel("Left", 3);
    // A pause of 15 ticks keeps the gesture open and the next step joins it; 20 quiet ticks close
    // it.
    rig.tick(15);
    rig.wheel("Left", 2);
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre("begin Filter:Reso", "edit Filter:Reso"));
    rig.tick(20);
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre("end Filter:Reso"));

    rig.wheel("Left", 1);
    rig.window().client.wheel({310, 110}, 0, -1);
    EXPECT_THAT(rig.takeHostCalls(),
                ElementsAre("begin Filter:Reso", "edit Filter:Reso", "end Filter:Reso",
                            "begin Filter:Cutoff", "edit Filter:Cutoff"));
    // The first undo takes back the step on Cutoff and leaves Reso at 6. The second removes the
    // single step, 6 to 5, and the third the joined steps 3 and 2 at once, 5 to 0.
    for (const float afterUndo : {6.0f, 5.0f, 0.0f}) {
        rig.key('u', AM_Modifier::alt);
        EXPECT_FLOAT_EQ(rig.get("Filter:Reso"), afterUndo);
    }
}

TEST(ViewManMouse, OnlyWhoAcceptsHoveringHearsOfIt) {
    ProbeRig rig;
    rig.left().wantsHover = true;
    for (const vec2 point : {vec2{30, 110}, {31, 112}, {310, 110}, {311, 110}, {30, 110}})
        rig.moveTo(point);
    // Leaving the window brings no further point, so the last "leave" has to come from this notice
    // alone.
    rig.window().client.pointerLeft();
    EXPECT_THAT(rig.left().take(), ElementsAre("enter", "move 31,112", "leave", "enter", "leave"));
    EXPECT_THAT(rig.right().take(), IsEmpty());
}

TEST(ViewManMouse, NothingIsClickedInTheExcludedRectangle) {
    ProbeRig rig;
    rig.viewMan().painter().setExcludedRect(AM_Rect{0, 0, 100, 150});
    rig.click({30, 110});
    rig.wheel({30, 110}, 1);
    EXPECT_THAT(rig.left().take(), IsEmpty());
    // The rectangle ends at y 150 and Left reaches down to 200, so the same control still takes a
    // press at 160.
    EXPECT_TRUE(rig.press({30, 160}));
}

TEST(ViewManMouse, ADestroyedControlLeavesNoPointerAndNoOpenGesture) {
    ProbeRig rig;
    AM_ViewMan& viewMan = rig.viewMan();
    Probe& left = rig.left();
    left.wantsHover = true;
    left.setTimerEnabled(true);
    // The finished drag leaves an undo step for a parameter whose control will be gone. The lines
    // after it tie Left to the hover, the overlays, the template, the focus, an open press and the
    // wheel capture.
    rig.drag({30, 190}, {30, 180});
    rig.moveTo({30, 150});
    viewMan.painter().setOverlay(left, true);
    viewMan.editing().setTemplateControl(&left);
    viewMan.selection().setFocusedControl(&left);
    rig.press({30, 150});
    viewMan.pointer().setWheelCapture(&left);
    // Dropping the calls so far, with the "begin" of the open press, leaves just the "end" that
    // detaching has to send.
    rig.takeHostCalls();

    rig.run([&] { left.detach(); });
    EXPECT_THAT(rig.takeHostCalls(), ElementsAre("end Filter:Reso"));
    EXPECT_FALSE(viewMan.focus().getActiveControl() || viewMan.pointer().getHoveredControl() ||
                 viewMan.selection().getFocusedControl() || viewMan.editing().getTemplateControl());
    EXPECT_FALSE(viewMan.pointer().isTracking());
    EXPECT_THAT(viewMan.painter().getOverlays(), IsEmpty());

    // Moving, releasing, ticking, setting the parameter and undoing would each follow one of the
    // old links to Left. The checks ask the services and the picture, not the reference `left`.
    rig.moveTo({30, 140});
    rig.release();
    rig.tick(25);
    rig.set("Filter:Reso", 70);
    rig.key('z', AM_Modifier::alt);
    EXPECT_EQ(rig.pixel({40, 150}), Skin::pageColour);
    EXPECT_TRUE(rig.press("Right"));
}

TEST(ViewManMouse, APressThatThrowsLeavesTheEditorAlive) {
    ProbeRig rig;
    rig.left().onPress = [] { throw std::runtime_error("out of order"); };
    rig.click("Left");
    // The drag starts at the centre of Right, 320,150, and ends 30 lower at 320,180. It succeeds
    // only if the exception left no press behind on Left.
    rig.dragBy("Right", {0, 30});
    EXPECT_FLOAT_EQ(rig.get("Filter:Cutoff"), rig.right().getValue());
    EXPECT_EQ(rig.right().take().back(), "up 320,180");
}

}  // namespace AM_ViewMan_Mouse_test
