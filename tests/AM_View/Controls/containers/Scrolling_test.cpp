// Scroll views, racks and stacked racks.
#include "AM_View/Controls/containers/AM_View_Rack.h"
#include "AM_View/Controls/containers/AM_View_ScrollView.h"
#include "AM_View/Controls/containers/AM_View_StackedRack.h"
#include "support/editor/ControlChecks.h"

namespace Scrolling_test {

using Skin::property;

// Tests find the scroll handle by this colour in the picture, so no panel or page may use it.
constexpr uint32_t handle = 0xFFFFFFFF;

std::string panel(const std::string& name, float height, const std::string& parent) {
    return Skin::control("Pane", name, {0, 0, 80, height}, parent) +
           Skin::slotColour(name, 0, 0x3060A0FF) + Skin::slotColour(name, 1, 0x000000FF);
}

std::string scrollView() {
    return Skin::page() + Skin::control("ScrollView", "View", {0, 0, 100, 200}) +
           Skin::slotColour("View", 4, handle);
}

// Bounds are in page coordinates and the containers start at the top of the page, so scrolled
// content has a negative top.
float topOf(EditorRig& rig, const char* name) {
    return rig.control(name).getBounds().y;
}

TEST(ScrollView, HandleTrackAndWheelMoveTheContentWithinItsRange) {
    EditorRig rig(scrollView() + panel("Content", 500, "View"));
    // The handle stands for the whole content of 500 in a view of about 200, so 10 pixels of
    // handle move the content by about 25.
    rig.dragBy({92, 20}, {0, 10});
    EXPECT_EQ(topOf(rig, "Content"), -25);
    // A click on the track below the handle turns one visible height: from -25 by 197 to -222.
    rig.click({92, 190});
    EXPECT_EQ(topOf(rig, "Content"), -222);
    rig.wheel({40, 40}, -9);
    // The wheel asks for more than is left and stops at the end of the range, where 500 - 303
    // leaves the last 197 in view.
    EXPECT_EQ(topOf(rig, "Content"), -303);
    EXPECT_EQ(rig.pixel({92, 180}), handle);
    EXPECT_TRUE(rig.isPictureCurrent());

    // The content is now 150 high and fits. The handle must vanish, and the old scroll position,
    // far beyond the new range, must go back to 0.
    rig.control("Content").growBy({.bottom = -350});
    EXPECT_EQ(rig.pixel({92, 20}), Skin::pageColour);
    EXPECT_EQ(topOf(rig, "Content"), 0);
}

TEST(ScrollView, HandleOverTheContentShowsOnlyAfterScrolling) {
    EditorRig rig(scrollView() + panel("Content", 500, "View") +
                  property("View", "Scroll Visible", "OnScroll") +
                  property("View", "Scroll Position", "Overlay"));
    // The overlay handle is hidden until something scrolls, and it goes away again by itself after
    // a while.
    EXPECT_NE(rig.pixel({92, 40}), handle);
    rig.wheel({40, 40}, -1);
    EXPECT_EQ(rig.pixel({92, 40}), handle);
    rig.wait(400);
    EXPECT_NE(rig.pixel({92, 40}), handle);
}

// The units add up to 350 in a rack 200 high. The layer names belong to the units by index:
// "Delay" is B and "Reverb" is C, while A has none.
std::string rack() {
    return Skin::page() + Skin::control("Rack", "Rack", {0, 0, 100, 200}) +
           Skin::slotColour("Rack", 3, handle) + panel("A", 100, "Rack") + panel("B", 150, "Rack") +
           panel("C", 100, "Rack") + property("Rack", "layer", "Delay", 1) +
           property("Rack", "layer", "Reverb", 2);
}

TEST(Rack, ScrollsClosesGapsAndBringsUnitsIntoView) {
    EditorRig rig(rack());
    auto& column = rig.control<AM_View_Rack>("Rack");
    // The rack arranges its units over several ticks, so each change is given time to settle
    // before positions are read.
    rig.tick(20);
    // C would start at 250, below the visible 200, and units wholly out of view are hidden.
    EXPECT_FALSE(rig.control("C").isVisible());
    rig.wheel({40, 40}, -9);
    // The end of the range: 200 - 350.
    EXPECT_EQ(topOf(rig, "A"), -150);
    rig.dragBy({95, 150}, {0, -40});
    // The handle moves the content by 350 / 200 of its own way, so 40 pixels up bring it 70 back,
    // from -150 to -80.
    EXPECT_EQ(topOf(rig, "A"), -80);
    EXPECT_FALSE(rig.press({40, 100}));
    rig.release();

    column.showUnitByName("Delay", AM_View_Rack::UnitRequest::select);
    rig.tick(20);
    column.showUnitByName("Reverb", AM_View_Rack::UnitRequest::select);
    rig.tick(20);
    // The rack scrolls only until the unit is wholly visible: C is 100 high and ends at the lower
    // edge, 200.
    EXPECT_EQ(topOf(rig, "C"), 100);

    column.showUnitByName("Delay", AM_View_Rack::UnitRequest::hide);
    rig.tick(20);
    // Without B the units need just 200, so the rack returns to its start and C moves up against
    // A.
    EXPECT_EQ(rig.control("A").getBounds().position(), (vec2{6, 0}));
    EXPECT_EQ(topOf(rig, "C"), 100);
    EXPECT_TRUE(rig.isPictureCurrent());
    const uint32_t redraws = column.getRedrawCount();
    rig.tick(5);
    EXPECT_EQ(column.getRedrawCount(), redraws);
}

TEST(Rack, HearsWhichUnitsAreInUseAndWhichToReveal) {
    EditorRig rig(rack());
    const auto tell = [&](AM_Message message) {
        // The page sends the message, so the rack has to pick it up as a listener and not through
        // a direct call.
        rig.run([&] { rig.control("Page").sendMessage(0, message); });
        rig.tick(20);
    };
    tell(AM_Message_ShowLayerByName{"Reverb", true});
    EXPECT_EQ(topOf(rig, "C"), 100);
    tell(AM_Message_SourceInUse{"Reverb", false});
    EXPECT_FALSE(rig.control("C").isVisible());
}

TEST(Rack, MembersAreReorderedByTheirEdgesOrBySelection) {
    EditorRig rig(rack() + property("B", "RackMember", "YES"));
    rig.tick(20);
    // B covers 100 to 250. A click 3 pixels below its upper edge moves it up one place, and one 3
    // pixels above its lower edge, at 147, moves it down again.
    rig.click({40, 103});
    rig.tick(20);
    EXPECT_EQ(topOf(rig, "B"), 0);
    rig.click({40, 147});
    rig.tick(20);
    EXPECT_EQ(topOf(rig, "B"), 100);

    // The answer has to be set before the right click opens the menu. From then on a selected unit
    // moves to the top instead of being scrolled to.
    rig.user().choose("selected on top");
    rig.rightClick({95, 50});
    rig.control<AM_View_Rack>("Rack").showUnitByName("Reverb", AM_View_Rack::UnitRequest::select);
    rig.tick(20);
    EXPECT_EQ(topOf(rig, "C"), 0);
}

// A number at the end stays with the word before it if another word comes first, as in "Osc Pane
// 2". In "Pane 2" the number is dropped, and a name without spaces comes back unchanged, even an
// empty one.
TEST(StackedRack, KeysAreTheLastWords) {
    for (const auto& [name, key] : {std::pair{"Filter Pane", "Pane"},
                                    {"Osc Pane 2", "Pane 2"},
                                    {"Pane 2", "Pane"},
                                    {"X", "X"},
                                    {"", ""}})
        EXPECT_EQ(AM_View_StackedRack::itemKey(name), key);
}

TEST(StackedRack, ItemsFlyInAndOutAndANewOneIsScrolledTo) {
    using Transition = AM_View_StackedRack::Transition;
    EditorRig rig(scrollView() + Skin::control("StackedRack", "Stack", {0, 0, 9, 9}, "View") +
                  panel("Ant", 100, "Stack") + panel("Bee", 150, "Stack") +
                  panel("Cat", 50, "Stack"));
    const auto show = [&](std::vector<std::string> names, Transition transition) {
        rig.control<AM_View_StackedRack>("Stack").showItems(names, transition);
    };
    // Items stay hidden until showItems() names them.
    EXPECT_FALSE(rig.control("Ant").isVisible());
    show({"Bee", "Nobody", "Ant"}, Transition::none);
    // Bee comes first because the list says so, though Ant was made earlier: 150 for Bee and 16
    // for the gaps. The unknown name takes no room.
    EXPECT_EQ(topOf(rig, "Ant"), 166);

    show({"Bee", "Ant", "Cat"}, Transition::fromLeft);
    // The new item starts outside the left edge and reaches its place, 8, only in the course of
    // the flight.
    EXPECT_LT(rig.control("Cat").getBounds().x, -50);
    rig.wait(300);
    EXPECT_EQ(rig.control("Cat").getBounds().x, 8);
    // The three items are 300 high without their gaps, so Cat can end within the 200 of the view
    // only if the view has scrolled to it.
    EXPECT_LE(rig.control("Cat").getBounds().bottom(), 200);

    show({"Cat"}, Transition::fromRight);
    rig.wait(50);
    // An item on its way out remains visible until its flight is over.
    EXPECT_TRUE(rig.control("Ant").isVisible());
    show({"Cat", "Bee"}, Transition::fromRight);  // back before it has left
    rig.wait(300);
    EXPECT_FALSE(rig.control("Ant").isVisible());
    // Bee was called back in mid-flight, so the end of its old flight must not hide it.
    EXPECT_TRUE(rig.control("Bee").isVisible());
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(Scrolling, HostileSettingsDoNoHarm) {
    // The loop makes units 0 to 33, so 32 names one near the end and -1 names none. Heights of
    // 10.5 put edges between pixels.
    std::string units = property("It", "layer", "Far", 32) + property("It", "layer", "Off", -1);
    for (int unit = 0; unit < 34; ++unit)
        units += panel("Unit " + std::to_string(unit), 10.5f, "It");
    maltreat("Rack", units);
    maltreat("ScrollView", Skin::control("StackedRack", "Stack", {0, 0, 0, 0}, "It"));
    maltreat("ScrollView", panel("Content", 500, "It"));
    maltreat("StackedRack", panel("Content", 500, "It"));
}

}  // namespace Scrolling_test
