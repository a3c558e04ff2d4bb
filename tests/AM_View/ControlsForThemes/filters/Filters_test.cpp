// What filters, primitives and lights do to the picture of an off-screen pane.
#include "AM_View/ControlsForThemes/filters/AM_ViewPrimitive.h"
#include "AM_View/ControlsForThemes/filters/AM_View_GraphicsPlotter.h"
#include "AM_View/drawing/AM_AGG_Context.h"
#include "support/editor/EditorRig.h"
#include "support/editor/Picture.h"
#include "support/gallery/GalleryRig.h"

#include <gtest/gtest.h>

extern const GalleryFamily sceneFamily;

namespace Filters_test {

constexpr AM_Rect whole{0, 0, 100, 100};

// An off-screen pane at (20, 20), which holds a red square from (50, 50) to (90, 90) of the page.
std::string squareUnder(const std::string& type) {
    // The effect is added after the square and so lies above it in the same pane. It is named
    // Effect whatever its type, which lets callers append properties for it to the returned text.
    return Skin::page() + Skin::slotColour("Page", 0, 0xC0C0C0FF) +
           Skin::control("Pane", "Picture", {20, 20, 100, 100}) +
           Skin::property("Picture", "useOffscreen", "YES") +
           Skin::property("Picture", "colours", "none") +
           Skin::control("Pane", "Square", {30, 30, 40, 40}, "Picture") +
           Skin::slotColour("Square", 0, 0xC00000FF) +
           Skin::control(type, "Effect", whole, "Picture");
}

// Pixels are written as 0xRRGGBBAA, so red is the top byte: 0xC00000FF gives 192.
int red(uint32_t pixel) {
    return static_cast<int>(pixel >> 24);
}

TEST(Filters, ChangeThePictureOnceHoweverOftenItIsPainted) {
    // A hue of 0.5 is half a turn and makes red cyan. Half alpha mixes the square with the page,
    // so green is (0 + 0xC0) / 2 = 0x60. Multiplying 0xC0 by 0x80 gives 192 * 128 / 255, about
    // 0x60. The square ends at 90, so (91, 91) is in its shadow, while (48, 48) lies beyond the
    // upper left corner, where no shadow falls.
    const struct {
        const char* type;
        std::string settings;
        vec2 probe;
        uint32_t expected;
    } cases[] = {
        {"StandardFilter", "", {70, 70}, 0xC00000FF},
        {"StandardFilter", Skin::property("Effect", "hue", "0.5"), {70, 70}, 0x00C0C0FF},
        {"StandardFilter", Skin::property("Effect", "alpha", "0.5"), {70, 70}, 0xC06060FF},
        {"StandardFilter",
         Skin::slotColour("Effect", 0, 0x808080FF) +
             Skin::property("Effect", "Colour BlendMode", "multiply"),
         {70, 70},
         0x600000FF},
        {"Shadow",
         Skin::property("Effect", "blur", "0") + Skin::property("Effect", "alpha", "1"),
         {91, 91},
         0x000000FF},
        {"Shadow",
         Skin::property("Effect", "blur", "0") + Skin::property("Effect", "alpha", "1"),
         {48, 48},
         0xC0C0C0FF},
        {"BumpFilter", "", {70, 70}, 0xC00000FF},
        {"PNoise", "", {30, 30}, 0xC0C0C0FF},
    };
    for (const auto& [type, settings, probe, expected] : cases) {
        EditorRig rig(squareUnder(type) + settings);
        // Repainting the square must start from the unfiltered picture. A filter that ran on its
        // own result would show here: a second half turn of the hue would bring red back.
        rig.control("Square").invalidate();
        const uint32_t pixel = rig.pixel(probe);
        for (const int shift : {24, 16, 8})
            EXPECT_NEAR(pixel >> shift & 0xFF, expected >> shift & 0xFF, 3) << type << settings;
        EXPECT_TRUE(rig.isPictureCurrent()) << type;
    }
}

TEST(Filters, InAPlainPaneTheyWorkOnThePictureThatItFills) {
    // Neither Effect nor Sheet asks for an off-screen picture of its own, so Tint has to work on
    // the one of Picture. Sheet fills Picture exactly, and Patch covers the square.
    const std::string inner = Skin::control("Pane", "Sheet", whole, "Picture") +
                              Skin::property("Sheet", "colours", "none") +
                              Skin::control("Pane", "Patch", {30, 30, 40, 40}, "Sheet") +
                              Skin::slotColour("Patch", 0, 0xC00000FF) +
                              Skin::control("StandardFilter", "Tint", whole, "Sheet") +
                              Skin::property("Tint", "hue", "0.5");
    // The probe stays at (70, 70) for both scales, since it is given in units of the page and not
    // of the screen. At 1.5 the edges of the panes no longer all fall where they did, yet a
    // partial repaint must still match a full one.
    for (const float scale : {1.0f, 1.5f}) {
        EditorRig rig(squareUnder("Pane") + Skin::property("Effect", "colours", "none") + inner);
        rig.run([&] { rig.viewMan().setScale(scale); });
        EXPECT_EQ(rig.pixel({70, 70}), 0x00C0C0FFu);
        rig.run([&] { rig.control("Patch").moveBy({10, 0}); });
        EXPECT_TRUE(rig.isPictureCurrent());
    }
}

TEST(Filters, AShadowLeavesNothingBehindWhereItsControlMoves) {
    for (const char* isKept : {"YES", "NO"}) {
        EditorRig rig(squareUnder("Shadow") +
                      Skin::property("Picture", "keepOffscreenCached", isKept));
        // The shadow reaches beyond the square, so repainting only the rectangle that the square
        // leaves would keep a strip of the old shadow on the right and below.
        rig.run([&] { rig.control("Square").moveBy({-20, 0}); });
        EXPECT_TRUE(rig.isPictureCurrent()) << isKept;
    }
}

TEST(Filters, EdgesAreLitFromTheUpperLeft) {
    // With alpha at 0 the Shadow control casts no shadow but still has to light the edges, so both
    // kinds of control can pass the same checks.
    const std::string edges =
        Skin::property("Effect", "highLight", "1") + Skin::property("Effect", "shade", "1") +
        Skin::property("Effect", "depth", "0.7") + Skin::property("Effect", "alpha", "0");
    for (const std::string& skin : {squareUnder("BumpFilter"), squareUnder("Shadow") + edges}) {
        EditorRig rig(skin);
        // The square has no green at all, so green in its first column can only come from the
        // highlight. Column 89 is its last one and has to be darker than the middle.
        EXPECT_GT(rig.pixel({50, 70}) >> 16 & 0xFF, 40u);
        EXPECT_LT(red(rig.pixel({89, 70})), red(rig.pixel({70, 70})) - 30);
    }
}

TEST(Filters, TheTextureVariesAndStaysOnWhatIsCovered) {
    EditorRig rig(squareUnder("PNoise"));
    EXPECT_NE(rig.pixel({55, 55}), rig.pixel({80, 75}));
    // Red and green are equal here although the square below is pure red, so the texture replaces
    // its colour with a neutral one.
    EXPECT_EQ(red(rig.pixel({55, 55})), rig.pixel({55, 55}) >> 16 & 0xFF);
}

std::string lightAt(const char* x, const char* z) {
    return Skin::control("ViewLight", "Light", whole, "Picture") + Skin::property("Light", "x", x) +
           Skin::property("Light", "z", z);
}

TEST(Primitives, FaceTheirLightAndShadowEachOther) {
    EditorRig ball(squareUnder("ViewPrimitive") + Skin::property("Effect", "baseShape", "0") +
                   lightAt("-20", "20"));
    // The ball fills the pane, with its centre at (70, 70) and a radius of 50. The light stands to
    // the left, so the left probe is the brighter one. The corner at (22, 22) is about 68 from the
    // centre, outside the ball, and keeps the colour of the page.
    EXPECT_GT(red(ball.pixel({45, 70})), red(ball.pixel({110, 70})) + 40);
    EXPECT_EQ(ball.pixel({22, 22}), 0xC0C0C0FF);

    for (const char* shape : {"0", "1", "2"}) {
        for (const char* size : {"1", "2"}) {
            EditorRig rig(squareUnder("ViewPrimitive") +
                          Skin::property("Effect", "baseShape", "2") +
                          Skin::property("Effect", "extrusion", "0") +
                          Skin::control("ViewPrimitive", "Post", {40, 40, 20, 20}, "Picture") +
                          Skin::property("Post", "baseShape", shape) +
                          Skin::property("Post", "extrusion", "20") + lightAt("-20", "20") +
                          Skin::property("Light", "size", size));
            // The post stands from 60 to 80 on a flat plate and the light comes from the left, so
            // the shadow falls across (88, 70). The second probe is in the same column but 30
            // lower, clear of the shadow.
            EXPECT_LT(red(rig.pixel({88, 70})), red(rig.pixel({88, 100})) - 30)
                << shape << ' ' << size;
        }
    }
}

TEST(Primitives, AreaLightsGiveHalfShadowsAndBallsHaveSmoothEdges) {
    EditorRig rig(squareUnder("ViewPrimitive") + Skin::property("Effect", "baseShape", "0") +
                  Skin::property("Effect", "radius", "0.2") +
                  Skin::control("ViewPrimitive", "Floor", whole, "Picture") + lightAt("0", "10") +
                  Skin::property("Light", "size", "7"));
    auto& ball = rig.control<AM_ViewPrimitive>("Effect");
    auto& light = rig.control<AM_ViewLight>("Light");
    // Light and ball are added to the context by hand, because no page is painted here. The floor
    // is only the receiver and is not added, so the ball alone can block the light. Far away at
    // (300, 300) nothing is lost; near the ball a quarter is.
    AM_AGG_Context context(100, 100);
    context.addLight(light);
    context.addPrimitive(ball);
    EXPECT_FLOAT_EQ(
        light.illuminateArea(context, rig.control<AM_ViewPrimitive>("Floor"), {300, 300, 0})
            .intensity,
        1.0f);
    EXPECT_FLOAT_EQ(
        light.illuminateArea(context, rig.control<AM_ViewPrimitive>("Floor"), {95, 95, -10})
            .intensity,
        0.75f);

    ball.drawShadedSphere(context, {50, 50}, 30);
    // The area of a disc of radius 30 is about 2827. Being 15 off equals an error of less than 0.1
    // in the radius, so an edge of whole pixels that is drawn slightly too large would fail.
    EXPECT_NEAR(coveredArea(context), 3.1416 * 30 * 30, 15.0);
}

TEST(Filters, SurviveHostileSettings) {
    for (const char* type :
         {"StandardFilter", "BumpFilter", "Shadow", "PNoise", "ViewPrimitive", "ViewLight"}) {
        EditorRig rig(squareUnder(type) + Skin::control("ViewPrimitive", "Post", whole, "Picture") +
                      lightAt("0", "0"));
        for (const char* value : {"0", "-1000000", "1000000000", "nan"}) {
            for (const AM_View_Property& row : rig.control("Effect").getPropertyDescriptions())
                rig.addToSkin(Skin::property("Effect", std::string(row.name), value));
            rig.control("Square").invalidate();
            // The pane ends at 120, so however large a setting is, nothing may be painted out
            // here.
            EXPECT_EQ(rig.pixel({200, 200}), 0xC0C0C0FF);
        }
    }
}

TEST(GraphicsScene, FollowsItsRecordAndSkipsHostilePlacements) {
    constexpr uint32_t ground = 0x000000FF, tile = 0xFF0000FF;
    GalleryRig rig(sceneFamily);
    rig.tick();
    EXPECT_EQ(rig.pixel({115, 100}), tile);
    EXPECT_EQ(rig.pixel({125, 100}), ground);

    AM_GraphicsScene scene;
    // The count claims far more placements than the record has room for, so it has to be limited
    // before the loop over them.
    scene.count = ~uint64_t{0};
    scene.placements[0] = {{0.5f, 0.5f}, 1, 1.0f, 1.0f};  // an empty slot
    scene.placements[1] = {{0.5f, 0.5f}, 0xFFFFFFFF, 1.0f, 1.0f};
    scene.placements[2] = {{NAN, 0.5f}, 0, 1.0f, 1.0f};
    scene.placements[3] = {{0.5f, 0.5f}, 0, 0.0f, 1e30f};
    // The last slot is a valid one, which shows that the bad placements before it are skipped and
    // do not end the scene. Half alpha on black gives 0.5 * 255, about 128. At twice the size the
    // tile would reach past x = 200, but (205, 50) keeps the colour of the page, so it is clipped.
    scene.placements[15] = {{1.0f, 0.25f}, 0, 0.5f, 2.0f};
    rig.setRecord("Scene:Scene", scene);
    rig.tick();
    EXPECT_EQ(rig.pixel({100, 100}), ground);
    EXPECT_NEAR(red(rig.pixel({165, 50})), 128, 2);
    EXPECT_EQ(rig.pixel({205, 50}), Skin::pageColour);
    EXPECT_TRUE(rig.isPictureCurrent());
}

}  // namespace Filters_test
