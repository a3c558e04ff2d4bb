// Filling, stroking, clipping, blending and filtering, judged by the pixels that they leave.
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/drawing/AM_Colour.h"
#include "AM_View/drawing/AM_PolygonRasterizer.h"
#include "AM_View/geometry/AM_RectHelpers.h"
#include "AM_View/geometry/AM_SplineArray.h"
#include "support/editor/Picture.h"

#include <functional>
#include <gtest/gtest.h>
#include <random>

namespace Context_test {

// Drawings are run on small in-memory contexts and judged by covered area, painted bounds or
// single pixels. Areas are compared with geometry, and pictures made in two ways are compared with
// each other through largestDifference(). Coordinates are logical units that the context's scale
// turns into pixels. Pixels are read as alpha, red, green and blue from the highest byte down,
// with the colours already multiplied by alpha.
constexpr float pi = std::numbers::pi_v<float>;
using Drawing = std::function<void(AM_Context&)>;

// Writes the pixels directly, past clip, colour and blend mode, so a test can start from exact
// values.
void fillWith(AM_Context& context, AM_Pixel pixel) {
    std::fill_n(context.getPixels().pixels, context.getWidth() * context.getHeight(), pixel);
}

// Mixes a fading gradient, a translucent line that runs beyond the picture, and text. Translucent
// parts show up each place that is painted twice, which makes the scene fit for comparing two ways
// of drawing it.
void drawScene(AM_Context& context) {
    AM_Colour gradient({1, 0, 0, 1});
    gradient.addStop(std::make_unique<AM_Colour>(AM_RGBA{0, 0, 1, 0.5f})).setLocation(1);
    context.setColourObject(&gradient);
    context.fillCircle({40, 40}, 33.3f);
    context.setColour(0, 1, 0, 0.6f);
    context.drawPolyline(AM_Path{{-20, 5}, {70, 20.5f}, {10, 70}, {120, 60}}, 3, false);
    context.setFontSize(14);
    context.drawText("Quay jig", {5, 30, 70, 12}, AM_TextAlignment::centre);
}

TEST(Fill, CoversTheAreaOfRandomPolygons) {
    // The fixed seed gives the same polygons in every run.
    std::mt19937 random(7);
    std::uniform_real_distribution<float> radius(5, 60);
    for (int corners = 3; corners < 40; ++corners) {
        AM_Path polygon;
        for (int i = 0; i < corners; ++i) {
            // The corners go round the centre at even angles and only their distance varies, so
            // the edges never cross and the shoelace formula gives the true area. The largest
            // radius of 60 around 64 stays within the 128 pixels.
            polygon.push_back(vec2{64, 64} + unitVector(360.0f * i / corners + 7) * radius(random));
        }
        double shoelace = 0, perimeter = 0;
        for (int i = 0; i < corners; ++i) {
            shoelace += polygon[i].cross(polygon[(i + 1) % corners]) / 2;
            perimeter += (polygon[i] - polygon[(i + 1) % corners]).length();
        }
        AM_AGG_Context context(128, 128);
        // Without tolerance, no corner may be left out to simplify the outline, which would change
        // the area.
        context.setTolerance(0);
        context.fillPath(polygon);
        // Each pixel on an edge loses less than one step of alpha.
        EXPECT_NEAR(coveredArea(context), shoelace, 1.5 * perimeter / 255) << corners;
    }
}

TEST(Fill, ShapesHaveTheirAreas) {
    AM_SplineArray halfDisc;
    appendArc(halfDisc, {50, 50}, {90, 50}, 180);
    AM_Path holed;
    appendRectCorners(holed, {10, 10, 40, 40});
    holed.push_back(pathSeparator);
    // Copied now, while the path holds only the first square and the separator. The hole is added
    // to the other path afterwards.
    AM_Path overlapping = holed;
    appendRectCorners(overlapping, {30, 10, 40, 40});
    // The square of 40 by 40 loses a hole of 10 by 10, which leaves 1500. The two overlapping
    // squares cover 60 by 40, or 2400, since their common part counts once and is not cut out.
    holed.insert(holed.end(), {{30, 20}, {30, 30}, {20, 30}, {20, 20}});

    const std::pair<Drawing, float> cases[] = {
        {[](AM_Context& c) {
             c.fillRect({10.5f, 10, 10, 0.5f});
         },
         5},
        {[](AM_Context& c) {
             // A rectangle this thin leaves no pixel at all, and with an expected area of 0 the
             // allowed difference is 0 too.
             c.fillRect({10, 10, 0.1f, 50});
         },
         0},
        {[](AM_Context& c) {
             // The line lies half outside and half inside the rectangle: 52 * 32 - 48 * 28 = 320.
             c.frameRect({10, 10, 50, 30}, 2);
         },
         320},
        {[](AM_Context& c) {
             // The line is thicker than the rectangle is high, so the inside closes up and the
             // outer 13 by 5 is filled.
             c.frameRect({10, 10, 10, 2}, 3);
         },
         65},
        {[](AM_Context& c) {
             c.drawLine({10, 10}, {40, 50}, 3);
         },
         150},
        {[](AM_Context& c) {
             c.fillCircle({50, 50}, 40);
         },
         pi * 1600},
        {[](AM_Context& c) {
             c.strokeCircle({50, 50}, 40, 4);
         },
         pi * 320},
        {[](AM_Context& c) {
             // From -135 to 135 degrees is three quarters of the ring: 0.75 * (1600 - 400) = 900
             // times pi.
             c.fillRingSector({50, 50}, 20, 40, -135, 135);
         },
         pi * 900},
        {[&](AM_Context& c) { c.fillSplineArray(halfDisc); }, pi * 800},
        {[&](AM_Context& c) { c.strokeSplineArray(halfDisc, 2, true); }, (pi * 40 + 80) * 2},
        {[&](AM_Context& c) { c.fillPath(holed); }, 1500},
        {[&](AM_Context& c) { c.fillPath(overlapping); }, 2400},
    };
    for (const float scale : {1.0f, 2.5f}) {
        for (const auto& entry : cases) {
            AM_AGG_Context context(250, 250, scale);
            entry.first(context);
            // Pixels are counted, so the area grows with the square of the scale and is divided by
            // it. At 2.5 the 250 pixels still hold 100 units.
            EXPECT_NEAR(coveredArea(context) / (scale * scale), entry.second, entry.second * 0.012)
                << "case " << &entry - cases << " at " << scale;
        }
    }
}

TEST(Fill, LeavesExactPremultipliedPixels) {
    AM_AGG_Context context(30, 30);
    // The colour is given with alpha last, while the pixel below has it first.
    context.setColourRGBA(0xC86432FF);
    context.fillRect({10.5f, 10, 10, 10});
    // From 10.5 to 20.5 the rectangle touches eleven columns, the outer two by half.
    EXPECT_EQ(paintedBounds(context), (AM_PixelRect{10, 10, 11, 10}));
    EXPECT_EQ(context.getPixel(11, 10), 0xFFC86432);
    EXPECT_EQ(context.getPaintedPixelCount(), 110);

    context.setColour(1, 1, 1, 0.5f);
    context.fillRect({0, 0, 30, 30});
    // Half of 255 is 127, or 0x7F. White multiplied by it has the same value in all four bytes,
    // and opaque pixels stay opaque under it.
    EXPECT_EQ(context.getPixel(0, 0), 0x7F7F7F7Fu);
    EXPECT_EQ(context.getPixel(11, 10) >> 24, 0xFFu);
}

TEST(Fill, GradientsAndShadersColourThePixels) {
    const AM_GradientStop stops[] = {{{1, 0, 0, 1}, 0}, {{0, 0, 1, 1}, 1}};
    AM_AGG_Context context(20, 20);
    context.setGradient(stops);
    context.fillRect({0, 10, 20, 10});
    EXPECT_EQ(context.getPixel(19, 10), 0xFFFF0000);
    // The gradient runs down the filled rectangle, not the whole picture: row 15 is the middle
    // between 10 and 20, so red and blue are even.
    EXPECT_EQ(context.getPixel(3, 15), 0xFF7F007F);

    AM_Path square;
    appendRectCorners(square, {0, 0, 20, 20});
    const AM_PixelView pixels = context.getPixels();
    // The rasterizer is used without a context to turn the gradient sideways. Its end is a
    // fraction of the shape, so column 10 of 20 is the middle.
    AM_PolygonRasterizer().fill(
        {.target = pixels, .clip = pixels.bounds(), .paint = stops, .gradientEnd = {1, 0}}, square);
    EXPECT_EQ(context.getPixel(10, 2), 0xFF7F007F);

    struct : iView_Shader {
        void shade(vec2 point, AM_RGBA& colour) override {
            colour = {0, point.x == 3.25f ? 1.0f : 0, 0};
        }
    } stripe;
    context.setScaleAndSize(2, 20, 20);
    // The shader gets the centre of a pixel in logical units without the origin: pixel 8 gives 8.5
    // / 2 - 1 = 3.25 and is green, and pixel 9 gives 3.75 and is black.
    context.setOrigin(1, 0);
    context.fillPolygon(square, &stripe);
    EXPECT_EQ(context.getPixel(8, 5), 0xFF00FF00);
    EXPECT_EQ(context.getPixel(9, 5), 0xFF000000);
}

TEST(Fill, HostilePathsNeitherCrashNorHang) {
    AM_AGG_Context context(64, 64);
    // Nothing is compared in this loop. It is enough that each call returns with coordinates,
    // widths, angles and font sizes that are not finite or far too large.
    for (const float odd : {NAN, INFINITY, 3e38f, -3e38f, 1e9f}) {
        const AM_Path path = {{odd, 5}, {30, odd}, {-odd, 40}, {10, 10}};
        context.fillPath(path);
        context.strokePath(path, odd, true);
        context.fillRingSector({odd, 0}, odd, odd, odd, 0);
        context.strokeCircle({9, 9}, odd, 2);
        context.setFontSize(odd);
        context.drawWrappedText("a b", {0, 0, odd, odd}, AM_TextAlignment::right, odd);
        context.drawRectOutline({odd, odd, odd, odd});
        AM_AGG_Context(4, 4).drawInto(context, {0, odd, odd, 9});
    }

    // 40000 points over 64 pixels put 625 edges into every column. The teeth go between 30 and 32,
    // so the mean height is 31 and the area 64 * 31.
    AM_Path comb;
    for (int i = 0; i < 40000; ++i) {
        comb.push_back({i * 0.0016f, i % 2 ? 30.0f : 32.0f});
    }
    comb.insert(comb.end(), {{64, 0}, {0, 0}});
    // The odd shapes above may have left paint, which would count in the area.
    context.clearPixels();
    context.fillPath(comb);
    EXPECT_NEAR(coveredArea(context), 64 * 31, 2);
}

TEST(Clip, APictureRepaintedInTilesIsTheSame) {
    AM_AGG_Context whole(120, 120, 1.5f), tiled(120, 120, 1.5f);
    drawScene(whole);
    for (float y = 0; y < 80; y += 6) {
        for (float x = 0; x < 80; x += 14) {
            // A tile of 14 by 6 is 21 by 9 pixels at this scale, so tiles meet on whole pixels and
            // none is painted twice. The clip ends with each round.
            const AM_ClipScope clip(tiled, {x, y, 14, 6});
            drawScene(tiled);
        }
    }
    EXPECT_LE(largestDifference(whole, tiled), 2);
}

TEST(Clip, NestsDeeplyAndMovesWithTheOrigin) {
    AM_AGG_Context direct(200, 200, 2), layer(160, 160, 2), composed(200, 200, 2);
    const AM_Rect pane{10, 20, 80, 80};
    // Moves the pane's corner to the layer's corner, so the same coordinates draw in both
    // contexts. The layer has 160 / 2 = 80 units, exactly the pane.
    layer.setOrigin(-pane.x, -pane.y);
    EXPECT_EQ(layer.getClipRect(), pane);
    for (AM_Context* context : {&direct, &layer}) {
        for (int depth = 0; depth < 20; ++depth) {
            context->pushClip();
            context->intersectClipRect(pane.inset(depth * 0.5f));
        }
        drawScene(*context);
        // One more pop than there were pushes: the extra one must do no harm, and the full area is
        // the clip again.
        for (int depth = 0; depth < 21; ++depth) {
            context->popClip();
        }
    }
    layer.drawInto(composed, pane);
    // Drawing through a layer of the same scale must give every pixel exactly as direct drawing
    // does.
    EXPECT_EQ(largestDifference(direct, composed), 0);
    EXPECT_EQ(direct.getClipRect(), (AM_Rect{0, 0, 100, 100}));
}

TEST(Context, MapsClipsAndTintsInLogicalUnits) {
    AM_AGG_Context context(30, 30, 1.5f);
    // Position and size are rounded separately, 1.5 to 2 and 4.5 to 5. Rounding the right edge at
    // 6 would give a size of 4.
    EXPECT_EQ(context.mapRect({1, 1, 3, 3}), (AM_Rect{2, 2, 5, 5}));
    context.setFontSize(11);
    // 11 * 1.5 is 16.5, and the size used is 16.
    EXPECT_EQ(context.getScaledFontSize(), 16);

    const AM_Colour red({0.5f, 0, 0, 1}), blue({0, 0, 1, 0.5f});
    context.setTint(&blue);
    EXPECT_EQ(context.getTintedColour(red), (AM_RGBA{0.25f, 0, 0.25f, 1}));
    context.setTint(nullptr);
    EXPECT_EQ(context.getTintedColour(red), red.getRGBA());

    context.intersectClipRect({0, 0, 1, 1});
    // Setting replaces the clip, whereas intersecting could only shrink the tiny one from the line
    // before. At 1.5 the new one becomes 3, 6, 9, 12.
    context.setClipRect({2, 4, 6, 8});
    context.fillRect({0, 0, 20, 20});
    EXPECT_EQ(paintedBounds(context), (AM_PixelRect{3, 6, 9, 12}));
}

TEST(Blending, ModesFollowTheirFormulas) {
    using enum AM_BlendMode;
    // 0xC0, 0x80 and 0x40 under 0x40, 0x80 and 0x40.
    const std::pair<AM_BlendMode, AM_Pixel> cases[] = {
        {normal, 0xFF408040},          {multiply, 0xFE304010},   {screen, 0xFECFBF6F},
        {overlay, 0xFFA08020},         {darken, 0xFF407F40},     {lighten, 0xFFBF7F40},
        {colourDodge, 0xFFFEFE55},     {colourBurn, 0xFF040200}, {difference, 0xFF810101},
        {colour, 0xFF204020},          {alpha, 0xFEBF7F40},      {erase, 0},
        {AM_BlendMode{13}, 0xFFC08040}};
    for (const auto& [mode, expected] : cases) {
        AM_AGG_Context source(2, 2), target(2, 2);
        fillWith(source, 0xFF408040);
        fillWith(target, 0xFFC08040);
        target.setBlendMode(mode);
        // This value stands for the mode already chosen, so it must not replace the one set just
        // before.
        target.setBlendMode(selected);
        source.drawInto(target, {0, 0, 2, 2});
        // Multiply gives 0xC0 * 0x40 / 255 = 0x30 for red. An opaque source erases everything, and
        // a mode without a meaning leaves the target as it was.
        EXPECT_EQ(target.getPixel(1, 1), expected) << "mode " << int(mode);
    }
}

TEST(Blending, LayersAreScaledFadedAndMasked) {
    AM_AGG_Context source(4, 4), target(20, 20), mask(2, 20);
    fillWith(target, 0xFFFFFFFF);
    source.drawInto(target, {0, 0, 4, 4});
    EXPECT_EQ(target.getPixel(0, 0), 0xFFFFFFFF) << "transparent pixels change nothing";

    fillWith(source, 0xFF0000FF);
    // Four pixels are stretched to sixteen from -4 on, so they end before column 12, and the part
    // left of the picture is cut off.
    source.drawInto(target, {-4, 2, 16, 8});
    EXPECT_EQ(target.getPixel(5, 5), 0xFF0000FF);
    EXPECT_EQ(target.getPixel(12, 5), 0xFFFFFFFF);

    fillWith(target, 0xFFFFFFFF);
    fillWith(mask, 0x40000000);
    // The mask is used inverted: its alpha of 0x40 leaves about three quarters. It is two columns
    // wide, so column 2 keeps its full value, and the opacity below is measured there.
    target.maskWithAlpha(mask, 1, true);
    EXPECT_EQ(target.getPixel(1, 0), 0xBEBEBEBE);
    target.applyOpacity(0.5f);
    EXPECT_EQ(target.getPixel(2, 0), 0x7E7E7E7Eu);
    // The mask's alpha is written into all four bytes, whatever the target held before.
    target.alphaToGrey(mask);
    EXPECT_EQ(target.getPixel(0, 19), 0x40404040u);
}

TEST(Filters, ChangeAnEvenColourAsTheySay) {
    // Each filter gets an even 0xFF644020 and is judged by its corner pixel. The blur to the right
    // halves it, because nothing lies beyond the left edge to flow in. Turning the hue by 120
    // degrees moves the three colour values on by one place, and alphaFromBlue() copies 0x20 into
    // alpha alone.
    const struct {
        Drawing filter;
        AM_Pixel corner;
    } cases[] = {
        {[](AM_Context& c) { c.directionalBlur({}); }, 0xFF644020},
        {[](AM_Context& c) { c.directionalBlur({.leftToRight = 0.5f}); }, 0x7F322010},
        {[](AM_Context& c) { c.directionalBlurRamp({.rightToLeft = 0}, {.rightToLeft = 0.5f}); },
         0xFF644020},
        {[](AM_Context& c) { c.recursiveSharpen(0.5f); }, 0xFF060402},
        {[](AM_Context& c) { c.adjustBrightnessContrast(1, 0); }, 0xFFFFFFFF},
        {[](AM_Context& c) { c.adjustBrightnessContrast(0, 1); }, 0xFF480000},
        {[](AM_Context& c) { c.applyGamma(2); }, 0xFF9F7F5A},
        {[](AM_Context& c) { c.normalizePixels(); }, 0xFF7A7A7A},
        {[](AM_Context& c) { c.alphaFromBlue(); }, 0x20644020},
        {[](AM_Context& c) { c.colourize(240, 1); }, 0xFF000064},
        {[](AM_Context& c) { c.adjustHueSaturationValue(120, 0, 0); }, 0xFF206440},
    };
    for (const auto& entry : cases) {
        AM_AGG_Context context(16, 16), empty, expected(1, 1), corner(1, 1);
        fillWith(context, 0xFF644020);
        entry.filter(context);
        // A context without pixels goes through every filter as well, and must not make it fail.
        entry.filter(empty);
        fillWith(expected, entry.corner);
        // The corner is copied into a picture of one pixel so that the comparison works byte by
        // byte and allows a rounding step of one.
        fillWith(corner, context.getPixel(0, 0));
        EXPECT_LE(largestDifference(corner, expected), 1)
            << "case " << &entry - cases << " gave " << std::hex << context.getPixel(0, 0);
    }
}

TEST(Filters, BlursSpreadAlongTheirAxesAndNoiseFollowsItsSeed) {
    // Every picture holds the same grey square of 40 by 40, so pictures differ only by their
    // filter.
    const auto filtered = [](const Drawing& filter, int width = 100) {
        auto context = std::make_unique<AM_AGG_Context>(width, 100);
        context->setColour(0.5f, 0.5f, 0.5f, 1);
        context->fillRect({30, 30, 40, 40});
        filter(*context);
        return context;
    };
    const auto vertical = filtered([](AM_Context& c) { c.recursiveBlur(0.5f, 0.5f); });
    // With these two arguments the blur runs up and down only: the width stays 40 while the height
    // grows.
    EXPECT_EQ(paintedBounds(*vertical).width, 40);
    EXPECT_GT(paintedBounds(*vertical).height, 48);

    const auto gaussian = filtered([](AM_Context& c) { c.applyGaussianBlur(18); }, 4200);
    // Blurring spreads the paint but keeps its amount, the 40 * 40 of the square.
    EXPECT_NEAR(coveredArea(*gaussian), 1600, 25);
    EXPECT_EQ(gaussian->getPixel(50, 50), 0xFF7F7F7F);
    // The square reaches from column 30 to 69, so 25 and 74 are equally far outside and must
    // match.
    EXPECT_EQ(gaussian->getPixel(25, 50), gaussian->getPixel(74, 50));

    const Drawing seeded = [](AM_Context& c) { c.addNoise(1, 5); };
    const Drawing random = [](AM_Context& c) { c.addRandomNoise(0.2f); };
    // The same seed repeats the noise exactly, whereas two runs of the random noise must differ
    // clearly.
    EXPECT_EQ(largestDifference(*filtered(seeded), *filtered(seeded)), 0);
    EXPECT_NEAR(largestDifference(*filtered(seeded), *filtered([](AM_Context&) {})), 46, 1);
    EXPECT_GT(largestDifference(*filtered(random), *filtered(random)), 50);
}

}  // namespace Context_test
