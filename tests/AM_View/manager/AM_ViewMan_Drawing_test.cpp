// What is painted when: dirty rectangles, overlays, the excluded area.
#include "AM_View/manager/AM_DirtyRects.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "ProbeSkin.h"
#include "support/editor/Picture.h"

#include <random>

namespace AM_ViewMan_Drawing_test {

using testing::ElementsAre;
using testing::IsEmpty;

// Paints all of its bounds green, over the tree.
class Veil : public AM_ViewControl {
public:
    using AM_ViewControl::AM_ViewControl;
    // Answers that a rectangle within the bounds is wholly painted over. The painter can then skip
    // the controls beneath it.
    bool coversRect(const AM_Rect& rect) const override { return getBounds().contains(rect); }
    void drawOverlay(AM_Context& context, const AM_Rect&) override {
        context.setColourRGBA(green);
        context.fillRect(getBounds());
    }
    static constexpr uint32_t green = 0x00C000FF;
};

TEST(DirtyRects, NearOnesMergeAndFarOnesStayApart) {
    AM_DirtyRects dirty;
    // The second rectangle lies inside the first. The third starts 2 to the right of it, near
    // enough to merge, which gives a width of 22. The last is too far away and stays separate.
    for (const AM_Rect rect :
         {AM_Rect{0, 0, 10, 10}, {5, 5, 2, 2}, {12, 0, 10, 10}, {90, 90, 5, 5}})
        dirty.add(rect);
    EXPECT_THAT(dirty.take(), ElementsAre(AM_Rect{0, 0, 22, 10}, AM_Rect{90, 90, 5, 5}));
    EXPECT_TRUE(dirty.isEmpty());
}

TEST(DirtyRects, NoAreaIsLostHoweverManyCome) {
    // A fixed seed, so each run gets the same rectangles.
    std::mt19937 random(7);
    // Gives 1 up to the limit and never 0, so no rectangle is empty.
    const auto upTo = [&](unsigned limit) { return static_cast<float>(1 + random() % limit); };
    AM_DirtyRects dirty;
    std::vector<AM_Rect> added(40);
    for (AM_Rect& rect : added)
        dirty.add(rect = {upTo(1200), upTo(700), upTo(30), upTo(30)});
    const std::vector<AM_Rect> merged = dirty.take();
    EXPECT_LE(merged.size(), AM_DirtyRects::capacity);
    // Merging may cover more than was asked for, but each added rectangle must lie whole within
    // one of the results.
    for (const AM_Rect& rect : added)
        EXPECT_TRUE(std::ranges::any_of(merged, [&](auto& each) { return each.contains(rect); }));
}

TEST(ViewManDrawing, ASkinTextBecomesAPicture) {
    ProbeRig rig;
    EXPECT_EQ(rig.window().bounds, (AM_PixelRect{0, 0, 400, 300}));
    EXPECT_EQ(rig.pixel({200, 20}), Skin::pageColour);
    EXPECT_EQ(rig.pixel("Left"), probeRed);
    EXPECT_EQ(rig.pixel("Right"), probeBlue);
    showPicture(*rig.viewMan().getContext(), "probes");
}

TEST(ViewManDrawing, OnlyWhatChangedIsPaintedAndShown) {
    ProbeRig rig;
    // Forgets the first painting, so that the list holds just what the steps below cause.
    rig.window().presented.clear();
    rig.left().numDraws = rig.right().numDraws = 0;
    rig.tick(10);
    EXPECT_THAT(rig.window().presented, IsEmpty());

    rig.set("Filter:Reso", 60);
    // The control is at 20,100 and measures 40 by 100. What is shown has a margin of one pixel on
    // each side.
    EXPECT_THAT(rig.window().presented, ElementsAre(AM_PixelRect{19, 99, 42, 102}));
    EXPECT_EQ(rig.left().numDraws, 1);
    EXPECT_EQ(rig.right().numDraws, 0);
    EXPECT_EQ(rig.pixel({22, 150}), 0xFFFFFFFF);
    // A value that comes from the engine must not be sent back to the host as if a user had
    // changed it.
    EXPECT_THAT(rig.takeHostCalls(), IsEmpty());
}

TEST(ViewManDrawing, PartialRepaintsLeaveNoSeamsAtAnyScale) {
    ProbeRig rig;
    for (const float scale : {0.7f, 1.1f, 1.3f, 2.0f}) {
        rig.run([&] { rig.viewMan().setScale(scale); });
        // Such steps land between pixels at broken scales: 7 at 1.1 is 7.7. Rounding the edges
        // wrongly would leave remains of the old place behind.
        for (int step = 0; step < 5; ++step)
            rig.run([&] { rig.left().moveBy({7, -3}); });
        // Depends on the scale so that the value differs in each round and the control really has
        // to repaint.
        rig.set("Filter:Reso", 33 * scale);
        EXPECT_TRUE(rig.isPictureCurrent()) << scale;
    }
}

TEST(ViewManDrawing, InvalidationsOutsideEditorOrClipAreDropped) {
    ProbeRig rig;
    AM_ViewMan& viewMan = rig.viewMan();
    rig.window().presented.clear();
    // The editor is 400 wide, so this lies outside. The next one is half a pixel wide and the
    // third has no valid numbers; all three are dropped.
    viewMan.painter().invalidateRect(AM_Rect{500, 0, 50, 50});
    viewMan.painter().invalidateRect(AM_Rect{10, 10, 0.5f, 50});
    viewMan.painter().invalidateRect(AM_Rect{NAN, 10, NAN, 50});
    viewMan.painter().setInvalidationClip(AM_Rect{0, 0, 50, 50});
    viewMan.painter().invalidateRect(AM_Rect{60, 60, 10, 10});
    // The clip ends at 50, which leaves 40,40 with a size of 10 by 10. The margin of one pixel is
    // added after clipping and gives 39,39 with 12 by 12.
    viewMan.painter().invalidateRect(AM_Rect{40, 40, 30, 30});
    rig.tick();
    EXPECT_THAT(rig.window().presented, ElementsAre(AM_PixelRect{39, 39, 12, 12}));
}

TEST(ViewManDrawing, TheExcludedRectangleIsLeftAlone) {
    ProbeRig rig;
    rig.viewMan().painter().setExcludedRect(AM_Rect{10, 10, 20, 20});
    rig.window().presented.clear();
    // With the margin, and cut off at the window's edge, the area is 40 by 40. Around the excluded
    // 20 by 20 in its middle remain four strips: above, below, left and right.
    rig.viewMan().painter().draw({0, 0, 39, 39});
    EXPECT_THAT(rig.window().presented,
                ElementsAre(AM_PixelRect{0, 0, 40, 10}, AM_PixelRect{0, 30, 40, 10},
                            AM_PixelRect{0, 10, 10, 20}, AM_PixelRect{30, 10, 10, 20}));
}

TEST(ViewManDrawing, AnOverlayHidesTheTreeUnlessItIsSuspended) {
    ProbeRig rig;
    Veil& veil = rig.control("Page").addPart<Veil>({0, 50, 100, 200});
    rig.viewMan().painter().setOverlay(veil, true);
    rig.viewMan().painter().redrawAll();
    rig.left().numDraws = 0;
    rig.viewMan().painter().draw(rig.left().getBounds());
    EXPECT_EQ(rig.left().numDraws, 0);
    EXPECT_EQ(rig.pixel("Left"), Veil::green);

    // Suspensions are counted. Two are made and one is released here, so one is left and the tree
    // still shows; the overlay returns with the last release.
    for (const bool hold : {true, true, false})
        rig.viewMan().painter().suspendOverlays(hold);
    EXPECT_EQ(rig.pixel("Left"), probeRed);
    rig.viewMan().painter().suspendOverlays(false);
    EXPECT_EQ(rig.pixel("Left"), Veil::green);
}

TEST(ViewManDrawing, OverlaysStandByLevelAndThereAreAtMost128) {
    ProbeRig rig;
    AM_ViewMan& viewMan = rig.viewMan();
    const auto addOverlay = [&](int level) {
        Veil& veil = rig.control("Page").addPart<Veil>({0, 0, 1, 1});
        veil.setLevel(level);
        viewMan.painter().setOverlay(veil, true);
        return &veil;
    };
    Veil* const low = addOverlay(0);
    Veil* const high = addOverlay(2);
    Veil* const middle = addOverlay(1);
    Veil* const laterLow = addOverlay(0);
    EXPECT_THAT(viewMan.painter().getOverlays(), ElementsAre(low, laterLow, middle, high));
    // Setting an overlay again moves it behind those of its own level, but not past a higher
    // level.
    viewMan.painter().setOverlay(*low, true);
    EXPECT_THAT(viewMan.painter().getOverlays(), ElementsAre(laterLow, low, middle, high));

    while (viewMan.painter().getOverlays().size() < 128)
        addOverlay(0);
    // The list is full, and a new overlay of the highest level would go to its end, beyond the
    // limit. So it isn't taken in.
    EXPECT_EQ(viewMan.painter().findOverlay(*addOverlay(2)), -1);
    // A lower level goes in before the end and pushes the last one out. That is "high", and
    // "middle" now takes the last place, 127.
    addOverlay(0);
    EXPECT_EQ(viewMan.painter().findOverlay(*high), -1);
    EXPECT_EQ(viewMan.painter().findOverlay(*middle), 127);
}

}  // namespace AM_ViewMan_Drawing_test
