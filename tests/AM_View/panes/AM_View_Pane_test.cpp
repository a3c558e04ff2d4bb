// Panes: layers as pages, collapsing, floating, and the pictures that they keep.
#include "AM_View/core/AM_View_Pane.h"

#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/core/LayerSelectionExtension.h"
#include "AM_View/manager/AM_ViewPainter.h"
#include "AM_View/manager/AM_ViewSkins.h"
#include "AM_View/manager/AM_ViewTree.h"
#include "support/editor/Gauge.h"

namespace AM_View_Pane_test {

constexpr uint32_t red = 0xFF0000FF;
constexpr uint32_t blue = 0x0000FFFF;
constexpr uint32_t yellow = 0xFFFF00FF;

// The bounds count from the parent's corner, and `layers` is a mask with one bit per page: 2
// stands for the second page, 4 for the third.
std::string patch(const std::string& name, const std::string& parent, uint32_t colour,
                  std::optional<uint32_t> layers = {}, const AM_Rect& bounds = {10, 10, 40, 40}) {
    return Skin::control("Probe", name, bounds, parent, layers) + Skin::slotColour(name, 0, colour);
}

// At (100, 100), with a red patch on its first page and a blue one on its second.
std::string book(const std::string& name = "Book") {
    return Skin::control("Pane", name, {100, 100, 100, 100}) +
           Skin::property(name, "layer", "#page1", 0) + Skin::property(name, "layer", "#page2", 1) +
           patch(name + "Red", name, red) + patch(name + "Blue", name, blue, 2);
}
// The centre of a patch in a book: 100 for the book, 10 for the patch's offset and half of its 40.
constexpr vec2 onPatch{130, 130};

TEST(Pane, ShowsAndHitsOnlyItsCurrentLayer) {
    GaugeRig rig(book());
    AM_ViewControl& pane = rig.control("Book");
    EXPECT_EQ(rig.pixel(onPatch), red);
    pane.setCurrentLayer(1);
    rig.tick();
    EXPECT_EQ(rig.pixel(onPatch), blue);
    EXPECT_EQ(pane.getControlInPoint(onPatch), &rig.control("BookBlue"));

    pane.setVisibleForLayer(false);
    // There is no layer 40, so the pane falls back to its first, which the red patch shows once
    // the pane is visible. Choosing a layer does not make the children of a hidden pane visible.
    pane.setCurrentLayer(40);
    EXPECT_FALSE(rig.control("BookRed").isVisible());
    pane.setVisibleForLayer(true);
    rig.tick();
    EXPECT_EQ(rig.pixel(onPatch), red);

    // The book has two layers and 40 more would make 42, but the number stops at 32, as many as
    // the bits of the layer mask.
    for (int i = 0; i < 40; ++i)
        pane.addLayer();
    EXPECT_EQ(pane.getNumLayers(), 32);
}

TEST(Pane, ItsParameterKeepsAndSwitchesTheLayer) {
    // "LayerMem" binds the current layer to a parameter, and naming layer 2 gives the pane three
    // layers. The blue patch has the mask 4 and so sits on the third.
    GaugeRig rig(Skin::control("Pane", "Book", {100, 100, 100, 100}) +
                 Skin::parameter("Book", "LayerMem", "Filter:Reso") +
                 Skin::property("Book", "layer", "Third", 2) + patch("Blue", "Book", blue, 4));
    rig.run([&] { rig.control("Book").setCurrentLayer(2); });
    EXPECT_EQ(rig.get("Filter:Reso"), 2);
    // Opening the editor again builds the pane anew, and it takes layer 2 from the parameter.
    // Setting that to 1 then turns to the empty second layer, where the page shows through.
    rig.open();
    EXPECT_EQ(rig.pixel(onPatch), blue);
    rig.set("Filter:Reso", 1);
    EXPECT_EQ(rig.pixel(onPatch), Skin::pageColour);
}

TEST(Pane, APageNameOpensItsLayerAndThoseAroundIt) {
    GaugeRig rig(book() + Skin::property("Page", "layer", "Elsewhere", 1));
    // The book sits on the first layer of the page and is now out of sight. An unknown name must
    // leave this as it is, while "#page2" has to switch both the book and the page around it.
    rig.control("Page").setCurrentLayer(1);
    rig.viewMan().tree().setActiveLayerName("no such page");
    EXPECT_EQ(rig.control("Page").getCurrentLayer(), 1);
    rig.viewMan().tree().setActiveLayerName("#page2");
    rig.tick();
    EXPECT_EQ(rig.pixel(onPatch), blue);
}

TEST(Pane, WithAHighlightColourItIsFramedWhileItsPageIsActive) {
    GaugeRig rig(book() + Skin::slotColour("Book", 2, yellow));
    for (const auto& [page, colour] : {std::pair("#page1", yellow), {"#page9", Skin::pageColour}}) {
        rig.viewMan().tree().setActiveLayerName(page);
        rig.tick();
        // The spot is one pixel below the book's upper edge, where nothing but the frame is drawn.
        // No layer is called "#page9", so the frame goes and the page's colour returns.
        EXPECT_EQ(rig.pixel({150, 101}), colour) << page;
    }
}

TEST(Pane, OneThatHidesOnStartUpAppearsOnlyWhenItIsMeant) {
    GaugeRig rig(book() + Skin::property("Book", "hideOnInit", "YES"));
    EXPECT_FALSE(rig.control("BookRed").isVisible());
    // Showing the parent passes visibility down to its children, but this pane holds out until it
    // is called upon itself.
    rig.control("Page").setVisibleForLayer(true);
    EXPECT_FALSE(rig.control("BookRed").isVisible());
    rig.control("Book").setVisibleForLayer(true);
    EXPECT_TRUE(rig.control("BookRed").isVisible());
}

TEST(Pane, CollapsingTakesItsHeightFromTheParentOnce) {
    GaugeRig rig(Skin::control("Pane", "Rider", {0, 0, 100, 80}) +
                 Skin::control("CollPane", "Body", {0, 20, 100, 60}, "Rider") +
                 Skin::property("Body", "layer", "-", 1));
    // Body is 60 high, so collapsing leaves 80 - 60 = 20 of Rider. Each state is set twice,
    // because taking or giving the 60 again would yield -40 or 140.
    for (const auto& [layer, height] : {std::pair(1, 20), {1, 20}, {0, 80}, {0, 80}}) {
        rig.control("Body").setCurrentLayer(layer);
        EXPECT_EQ(rig.control("Rider").getBounds().height, height);
    }
}

TEST(Pane, ARaisedOneLiesOverLaterSiblingsForEyeAndMouse) {
    // Both panes cover the same square and Later comes second, so only the "Z Layer" puts the book
    // on top.
    GaugeRig rig(book() + Skin::property("Book", "Z Layer", "3") +
                 patch("Later", "Page", yellow, {}, {100, 100, 100, 100}));
    AM_ViewControl& page = rig.control("Page");
    EXPECT_EQ(rig.pixel(onPatch), red);
    EXPECT_EQ(page.getControlInPoint(onPatch), &rig.control("BookRed"));
    // This point is inside the book but outside its patch, which ends at 150, so the book itself
    // is hit. With "clickThrough" it no longer counts there, and the pane beneath gets the press.
    EXPECT_EQ(page.getControlInPoint({190, 190}), &rig.control("Book"));
    rig.control("Book").setProperty("clickThrough", 0, "YES");
    EXPECT_EQ(page.getControlInPoint({190, 190}), &rig.control("Later"));

    rig.control("Book").setProperty("Z Layer", 0, "0");
    rig.tick();
    EXPECT_EQ(rig.pixel(onPatch), yellow);
    EXPECT_EQ(page.getControlInPoint(onPatch), &rig.control("Later"));
}

TEST(Pane, ARaisedOneThatOverhangsItsParentLeavesNothingBehind) {
    // Flap reaches from 180 to 240 while its parent ends at 200. When it is hidden, the area to
    // repaint has to include the part outside the parent, or yellow would stay behind at 220,220.
    GaugeRig rig(book() + Skin::control("Pane", "Flap", {80, 80, 60, 60}, "Book") +
                 Skin::slotColour("Flap", 0, yellow) + Skin::property("Flap", "Z Layer", "3"));
    EXPECT_EQ(rig.pixel({220, 220}), yellow);
    rig.run([&] { rig.control("Flap").setVisibleForLayer(false); });
    EXPECT_EQ(rig.pixel({220, 220}), Skin::pageColour);
}

TEST(Pane, WhatHangsOverItsEdgeIsShownAndRepaintedWhole) {
    GaugeRig rig(book() + patch("Flap", "Book", yellow, {}, {80, 80, 60, 60}));
    constexpr vec2 outside{220, 220};
    EXPECT_EQ(rig.pixel(outside), yellow);
    // This area lies wholly outside the book, which ends at 200. A painter that skipped the book
    // for that reason would paint the page over the part of Flap that hangs out.
    rig.run([&] { rig.viewMan().painter().invalidateRect(AM_Rect{210, 210, 20, 20}); });
    EXPECT_EQ(rig.pixel(outside), yellow);
    // Moved 40 to the left, Flap spans x 140 to 200 and no longer covers 220,220. Its old place
    // must be repainted too.
    rig.run([&] { rig.control("Flap").moveBy({-40, 0}); });
    EXPECT_EQ(rig.pixel(outside), Skin::pageColour);
    EXPECT_TRUE(rig.isPictureCurrent());

    rig.control("Flap").moveBy({40, 0});
    // The same check is repeated with the book raised, as a raised pane is painted over its later
    // siblings instead of in their order.
    rig.control("Book").setProperty("Z Layer", 0, "3");
    rig.tick();
    rig.run([&] { rig.viewMan().painter().invalidateRect(AM_Rect{210, 210, 20, 20}); });
    EXPECT_EQ(rig.pixel(outside), yellow) << "also where the pane is raised";
}

TEST(Pane, AChildOnAllLayersStaysThereWhenItIsClonedOrReadAgain) {
    GaugeRig rig(book() + patch("Tab", "Book", yellow, allLayers, {60, 60, 20, 20}));
    // Tab is at 160 to 180 both ways, and its copy lies 50 higher, around 170,120. The copy has to
    // take over the mask of all layers; with the current layer alone it would vanish on the other
    // page.
    rig.run([&] { rig.control("Tab").clone(nullptr, {0, -50}); });
    for (int layer = 0; layer < 2; ++layer) {
        rig.run([&] { rig.control("Book").setCurrentLayer(layer); });
        EXPECT_EQ(rig.pixel({170, 170}), yellow) << layer;
        EXPECT_EQ(rig.pixel({170, 120}), yellow) << layer;
    }
}

TEST(Pane, OneAboveTheOverlaysStaysThereWhenAFurtherScriptIsLoaded) {
    GaugeRig rig(book() + Skin::property("Book", "Z Layer", "3") +
                     Skin::control("Pane", "Cover", {0, 0, 9, 9}) +
                     Skin::property("Cover", "isAboveOverlays", "YES"),
                 {.files = {{"Data/Scripts/Inject.txt", Skin::colour("Sky", blue)}}});
    rig.run([&] { rig.viewMan().skins().injectSetup(false, {}); });
    EXPECT_TRUE(rig.isPictureCurrent());
    // Cover is only 9 pixels wide and far from the patch, and yet the raised book is not seen
    // while Cover is shown. Hiding it brings the red back, so what counts is its being visible and
    // not its place.
    EXPECT_EQ(rig.pixel(onPatch), Skin::pageColour);
    rig.run([&] { rig.control("Cover").setVisibleForLayer(false); });
    EXPECT_EQ(rig.pixel(onPatch), red);
}

TEST(Pane, SelectorsKeepSeveralOnALayerThatAllOfThemHave) {
    // Long has layers 0 to 3, since naming layer 3 makes those below it too, and Short has 0 and
    // 1.
    GaugeRig rig(book("Long") + Skin::property("Long", "layer", "More", 3) + book("Short"));
    LayerSelectionExtension selection;
    EXPECT_TRUE(selection.toggleClient(&rig.control("Long")));
    selection.currentLayer = selection.highestLayer;
    selection.applyLayer();
    EXPECT_EQ(rig.control("Long").getCurrentLayer(), 3);

    selection.toggleClient(&rig.control("Short"));
    // With Short in the selection the highest common layer is 1, so Long is brought back from 3.
    EXPECT_EQ(rig.control("Long").getCurrentLayer(), 1);
    // Short is detached without being deselected first. The selection has to let go of it by
    // itself, after which the limit is that of Long again, 3.
    rig.control("Short").detach();
    selection.applyLayerLimits();
    EXPECT_EQ(selection.highestLayer, 3);
}

std::string offscreenBook() {
    return book() + Skin::property("Book", "useOffscreen", "YES") +
           Skin::parameter("BookRed", "Value", "Filter:Reso");
}

// The end of the scan for presets has everything painted anew.
int countDrawsAtRest(GaugeRig& rig) {
    EXPECT_TRUE(
        rig.waitUntil([&] { return !rig.viewMan().getViewInterface().isPresetScanRunning(); }));
    // A further second lets the painting that follows the scan take place before the draws are
    // counted; a count taken earlier would go up without any change in the pane.
    rig.wait(1000);
    return rig.control<Probe>("BookRed").numDraws;
}

TEST(OffscreenPane, KeepsItsPictureUntilSomethingInItChanges) {
    GaugeRig rig(offscreenBook());
    const Probe& child = rig.control<Probe>("BookRed");
    const int numDraws = countDrawsAtRest(rig);
    // Everything is painted again, yet the child is not asked to draw: the pane lays down the
    // picture that it kept.
    rig.viewMan().painter().redrawAll();
    EXPECT_EQ(child.numDraws, numDraws);
    EXPECT_EQ(rig.pixel(onPatch), red);

    // A new value does have to renew the picture: at 100 the probe shows white just inside the
    // left edge of its patch, which starts at x 110.
    rig.set("Filter:Reso", 100);
    EXPECT_EQ(rig.pixel({111, 115}), 0xFFFFFFFF);
    // The layer and the place change within one tick, so the picture must be both renewed and laid
    // down 50 further right, at 180,130.
    rig.control("Book").setCurrentLayer(1);
    rig.control("Book").moveBy({50, 0});
    rig.tick();
    EXPECT_EQ(rig.pixel(onPatch + vec2{50, 0}), blue);
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(OffscreenPane, LooksAsWithoutThePictureAtAnotherScale) {
    GaugeRig rig(offscreenBook());
    rig.run([&] { rig.viewMan().setScale(2.0f); });
    const std::vector<AM_Pixel> offscreen = rig.snapshot();
    rig.control("Book").setProperty("useOffscreen", 0, "NO");
    rig.run([&] { rig.viewMan().painter().redrawAll(); });
    // Every pixel is compared. A picture kept at the single size and enlarged would differ at its
    // edges, so it has to be made at the scale of the view.
    EXPECT_TRUE(offscreen == rig.snapshot());
}

// Glass is small and away from the patches; it matters by its place in the order. Over comes after
// it and lies exactly on the red patch, so it shows what the surface does to those that follow.
std::string surface(const std::string& compositing, const std::string& blendMode) {
    return Skin::control("Surface", "Glass", {0, 0, 10, 10}, "Book") +
           Skin::property("Glass", "compositing", compositing) +
           Skin::property("Glass", "BlendMode", blendMode) + patch("Over", "Book", blue);
}

TEST(OffscreenPane, ASurfacesBufferIsLaidOverWithItsModeOnce) {
    GaugeRig rig(offscreenBook() + surface("offscreen buffer", "difference"));
    // The difference of FF0000 and 0000FF is FF00FF, byte by byte. Laying the blue over that
    // result once more would give FF0000 again, which is why the second painting has to show the
    // same colour.
    EXPECT_EQ(rig.pixel(onPatch), 0xFF00FFFF);
    rig.run([&] { rig.viewMan().painter().redrawAll(); });
    EXPECT_EQ(rig.pixel(onPatch), 0xFF00FFFF);
}

TEST(OffscreenPane, WhatIsDrawnLiveLeavesThePictureAlone) {
    GaugeRig rig(offscreenBook() + surface("live drawing", "normal"));
    const int numDraws = countDrawsAtRest(rig);
    // Over now covers 140 to 180 both ways. The red at 115,130 comes out of the kept picture,
    // since its probe has not been drawn again.
    rig.control("Over").moveBy({30, 30});
    rig.tick();
    EXPECT_EQ(rig.pixel({115, 130}), red);
    EXPECT_EQ(rig.pixel({170, 170}), blue);
    EXPECT_EQ(rig.control<Probe>("BookRed").numDraws, numDraws);
}

}  // namespace AM_View_Pane_test
