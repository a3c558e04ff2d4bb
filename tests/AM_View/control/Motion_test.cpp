// What moves controls by itself: animations and layouts.
#include "AM_View/core/AM_Animation.h"
#include "AM_View/core/AM_Layout.h"
#include "AM_View/manager/AM_ViewClock.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "support/editor/Gauge.h"

namespace Motion_test {

using namespace AM::Animation;

// Runs animations and layouts at moments that the test chooses and checks the resulting bounds,
// pixels and visibility. An animation is handed to a manager, which moves the control on each
// update and calls back when it has finished. Layouts run while the page is redrawn, and the Row
// class writes down in which order. Times are in nanoseconds, hence a million to the millisecond.
constexpr int64_t millisecond = 1'000'000;

TEST(Animation, EasesOutAndFinishesOneTickAfterItsLastStep) {
    GaugeRig rig(Skin::control("Gauge", "A", {0, 0, 100, 20}));
    AM_ViewControl& control = rig.control("A");
    Manager animations;
    int numFinishes = 0;
    animations.start(makeAnimation(control, widthStep(20, 100), easeOutCubic,
                                   [&](AM_ViewControl&, Manager&) { ++numFinishes; }));
    const auto widthAfter = [&](int64_t time) {
        // The time is an offset from the clock's time, not from the previous call.
        animations.update(rig.viewMan().clock().getTime() + time);
        return control.getBounds().width;
    };
    EXPECT_EQ(widthAfter(millisecond * 9 / 10), 20);
    // Easing out covers 1 - (1 - t)^3 of the way. At t = 0.5 that is 0.875, and 20 + 80 * 0.875
    // gives 90.
    EXPECT_EQ(widthAfter(100 * millisecond), 90);
    EXPECT_EQ(widthAfter(900 * millisecond), 100);
    EXPECT_EQ(numFinishes, 0);
    // The update at 900 ms sets the last width without calling back. The callback comes with a
    // later update, and the one after that must not repeat it.
    widthAfter(901 * millisecond);
    widthAfter(902 * millisecond);
    EXPECT_EQ(numFinishes, 1);
}

TEST(Animation, WhatWasBroughtToItsEndStaysThereAndAControlMayGoMeanwhile) {
    GaugeRig rig(Skin::control("Gauge", "A", {0, 0, 20, 20}));
    Manager& animations = rig.viewMan().clock().getAnimations();
    animations.start(makeAnimation(rig.control("A"), positionStep({0, 0}, {100, 50})));
    // The end position is set at once, and the next tick must not move the control back.
    animations.finishAll();
    rig.tick();
    EXPECT_EQ(rig.control("A").getBounds().position(), (vec2{100, 50}));

    animations.start(makeAnimation(rig.control("A"), heightStep(20, 80)));
    // The control leaves while its animation is still in the manager, which has to drop it at the
    // next tick.
    rig.control("A").detach();
    rig.tick();
    EXPECT_FALSE(animations.isRunning());
}

TEST(Animation, ASlideShowsAndHidesTheParent) {
    GaugeRig rig(Skin::control("Pane", "Drawer", {50, 50, 100, 100}) +
                 Skin::property("Drawer", "hideOnInit", "YES") +
                 Skin::control("Gauge", "List", {0, 0, 100, 100}, "Drawer") +
                 Skin::slotColour("List", 0, 0xFF0000FF));
    // The slide is started on List, but it is the parent, Drawer, that is shown and later hidden.
    startSlideInAnimation(rig.control("List"));
    rig.wait(300);
    EXPECT_EQ(rig.pixel({55, 55}), 0xFF0000FF);
    EXPECT_TRUE(rig.isPictureCurrent());

    bool isClosed = false;
    startSlideOutAnimation(rig.control("List"), [&](AM_ViewControl&) { isClosed = true; });
    rig.wait(300);
    EXPECT_TRUE(isClosed);
    EXPECT_FALSE(rig.control("Drawer").isVisible());
    EXPECT_TRUE(rig.isPictureCurrent());
}

// Collects names across all rows, so it has to be emptied between repaints.
std::string laidOut;

class Row : public AM_Layout::Base {
public:
    static const AM_ControlType type;
    Row(AM_ViewMan& viewMan, const AM_Rect& bounds) : Base(viewMan, bounds, type) {}
    void layout() override {}
    void layoutChildren(AM_Context&, const AM_Rect&) override { laidOut += getName(); }
};
const AM_ControlType Row::type = AM_ControlType::of<Row>("Row", {100, 100});

TEST(Layout, RunsFromTheInsideOutAndOnlyWhenItWasMarked) {
    GaugeRig rig(Skin::control("Row", "Outer", {0, 0, 100, 100}) +
                     Skin::control("Row", "Inner", {0, 0, 50, 50}, "Outer"),
                 {.types = {&Row::type}});
    const auto repaint = [&] {
        rig.viewMan().painter().redrawAll();
        // Takes the names and leaves an empty string, so each result covers one repaint.
        return std::exchange(laidOut, {});
    };
    EXPECT_EQ(repaint(), "InnerOuter");
    EXPECT_EQ(repaint(), "");
    // A new part marks only the row that holds it, so Outer is not laid out again.
    rig.control("Inner").addPart<Gauge>({});
    EXPECT_EQ(repaint(), "Inner");

    Row& outer = rig.control<Row>("Outer");
    // Outer is marked but not shown, so the repaint must pass it over.
    outer.invalidateLayout();
    outer.setLayoutShown(false);
    EXPECT_EQ(repaint(), "");
}

TEST(Layout, ASpacersLineRunsAlongItsLongerSide) {
    GaugeRig rig(Skin::colour("defaultLine", 0xFF0000FF) +
                 Skin::control("Layout-Spacer", "Tall", {10, 10, 10, 40}) +
                 Skin::property("Tall", "Line Align", "min") +
                 Skin::control("Layout-Spacer", "Wide", {50, 10, 40, 10}) +
                 Skin::property("Wide", "Line Size", "2"));
    // Tall is higher than wide, so its line is vertical. "min" puts it on the left edge at x = 10,
    // one pixel wide.
    EXPECT_EQ(rig.pixel({10, 45}), 0xFF0000FF);
    EXPECT_EQ(rig.pixel({11, 45}), Skin::pageColour);
    EXPECT_EQ(rig.pixel({85, 14}), 0xFF0000FF);
    EXPECT_EQ(rig.pixel({85, 16}), Skin::pageColour);
}

}  // namespace Motion_test
