// The range slider as two parameters, as a zoom, and as the view of its clients.
#include "AM_View/ControlsForThemes/pads/AM_View_RangeSlider.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "Platform/AM_Input.h"
#include "support/gallery/GalleryRig.h"
#include "support/gallery/PadLook.h"

#include <gmock/gmock.h>

extern const GalleryFamily padFamily;

namespace RangeSlider_test {

using testing::ElementsAre;
using testing::FloatNear;

// "Window" has a value v at x = 26 + 2 v, and "Zoom" at y = 226 - 2 v.
constexpr float row = 32;
constexpr float column = 272;

struct Client : iRangeSliderClient {
    float getRangeMin() const override { return 0; }
    float getRangeMax() const override { return 10; }
    float getMinimumSpan() const override { return 1; }
    void setVisibleRange(float min, float max) override { shown = {min, max}; }

    std::vector<float> shown;
};

auto isWindow(float min, float max) {
    return ElementsAre(FloatNear(min, 0.05f), FloatNear(max, 0.05f));
}

struct RangeRig : GalleryRig {
    using GalleryRig::GalleryRig;
    std::array<float, 2> parameters() { return {get("Pads:Min"), get("Pads:Max")}; }
    AM_View_RangeSlider& slider(const char* name) { return control<AM_View_RangeSlider>(name); }
    std::array<float, 2> window(const char* name) {
        return {slider(name).getMin(), slider(name).getMax()};
    }
};

TEST(RangeSlider, HandlesStopAtEachOtherAndTheBarAtTheEnds) {
    RangeRig rig(padFamily);
    rig.dragBy({62, row}, {-10, 0});
    EXPECT_THAT(rig.parameters(), isWindow(15, 40));
    rig.dragBy({110, row}, {-100, 0});
    EXPECT_THAT(rig.parameters(), isWindow(15, 15));
    rig.undo();
    rig.dragBy({80, row}, {300, 0});
    EXPECT_THAT(rig.parameters(), isWindow(75, 100));
    rig.wheel({80, row}, -2);
    EXPECT_THAT(rig.parameters(), isWindow(73, 98));

    rig.doubleClick({200, row});
    EXPECT_THAT(rig.parameters(), isWindow(0, 100));
    rig.doubleClick({200, row});
    EXPECT_THAT(rig.parameters(), isWindow(73, 98));
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(RangeSlider, AClickAboveAVerticalWindowPagesUpAndADoubleClickCentres) {
    RangeRig rig(padFamily);
    EXPECT_THAT(rig.window("Zoom"), isWindow(37.5f, 62.5f));
    rig.click({column, 40});
    rig.tick(7);
    EXPECT_THAT(rig.window("Zoom"), isWindow(62.5f, 87.5f));
    EXPECT_NEAR(rig.get("Pads:Zoom"), 10, 0.02f);
    EXPECT_NEAR(rig.get("Pads:Scroll"), 83.33f, 0.05f);
    rig.doubleClick({column, 186});
    rig.tick(7);
    EXPECT_THAT(rig.window("Zoom"), isWindow(7.5f, 32.5f));
}

TEST(RangeSlider, ItsClientsFollowItAndEachOther) {
    RangeRig rig(
        Skin::boundControl("RangeSlider", "First", {20, 20, 212, 24}, {}, {{"Vertical", "NO"}}) +
        Skin::boundControl("RangeSlider", "Second", {20, 60, 24, 100}, {}));
    Client caller;
    auto other = std::make_unique<Client>();
    rig.slider("First").connectClient(&caller, true);
    rig.slider("First").connectClient(other.get(), true);
    caller.rangeSlider->SetMinMax(2, 4, &caller);
    EXPECT_THAT(other->shown, isWindow(2, 4));
    EXPECT_TRUE(caller.shown.empty());

    other.reset();
    rig.dragBy({109, row}, {-100, 0});
    EXPECT_THAT(caller.shown, isWindow(2, 3));
    rig.slider("Second").connectClient(&caller, true);
    rig.dragBy({89, row}, {40, 0});
    EXPECT_THAT(caller.shown, isWindow(2, 3));
    rig.close();
    EXPECT_EQ(caller.rangeSlider, nullptr);
}

TEST(RangeSlider, KeysMoveTheSelectedPart) {
    RangeRig rig(padFamily);
    rig.run([&] { rig.viewMan().options().setKeyControlEnabled(true); });
    rig.click({62, row});
    rig.type("++s-u-");
    EXPECT_THAT(rig.parameters(), isWindow(21, 38));
    rig.undo();
    EXPECT_THAT(rig.parameters(), isWindow(20, 40));

    rig.click({column, 126});
    rig.type("z+");
    EXPECT_EQ(rig.get("Pads:Zoom"), 15);
    EXPECT_THAT(rig.window("Zoom"), isWindow(43.75f, 56.25f));
    EXPECT_FALSE(rig.key('s', AM_Modifier::control)) << "the host's shortcut";
}

TEST(RangeSlider, MetersPinItsEndAndItsWidth) {
    RangeRig rig(padFamily);
    rig.setMeter("Pads:Level", 70);
    rig.setMeter("Pads:Width", -1);
    rig.addToSkin(Skin::parameter("Window", "Fixed Max", "Pads:Level") +
                  Skin::parameter("Window", "Fixed Bar", "Pads:Width"));
    EXPECT_THAT(rig.parameters(), isWindow(50, 70));
    rig.dragBy({170, row}, {20, 0});
    rig.dragBy({122, row}, {-20, 0});
    EXPECT_THAT(rig.parameters(), isWindow(40, 70));

    rig.setMeter("Pads:Width", 10);
    EXPECT_FALSE(rig.press({142, row}));
    rig.setMeter("Pads:Level", -1);
    rig.dragBy({142, row}, {20, 0});
    EXPECT_THAT(rig.parameters(), isWindow(70, 80));
}

}  // namespace RangeSlider_test
