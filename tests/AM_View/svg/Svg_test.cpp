// Reading SVG text, and curves on their way through it.
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/graphics/AM_View_SVG.h"
#include "AM_View/svg/AM_SvgCurves.h"
#include "support/editor/Picture.h"

#include <gmock/gmock.h>
#include <random>

namespace Svg_test {

using testing::HasSubstr;
using UnoSpline::Point;

// Feeds small SVG texts to the reader and judges what comes out: painted pixels, parsed shapes or
// curve values. The reader tests wrap their content with inSquare and either draw it and measure
// the picture or look into the parsed document. The curve tests also go the other way, from a
// UnoSpline::Array to text and back through loadCurveFromSvgText.
constexpr double pi = std::numbers::pi;

std::string inSquare(const std::string& content) {
    return "<svg width='100' height='100'>" + content + "</svg>";
}

// The expected numbers come from geometry. In 'm10,10 20-0v2e1h-20z' the minus separates two
// numbers and 2e1 is 20, giving a square of 400; the next 'm40 0' counts from the closed square's
// corner, so a square of 100 follows at 50,10. Arc flags may be packed: '10-20' reads as 1, 0, -20
// and gives three quarters of a circle.
TEST(SvgReader, ShapesHaveTheirPlacesAndAreas) {
    const struct {
        std::string text;
        // Left, top, width and height in the 100 by 100 target. A stroke counts: the line's width
        // of 3, doubled by its group, reaches from 7 to 13 around y = 10.
        AM_PixelRect bounds;
        double area;
    } cases[] = {
        {inSquare("<rect x='10' y='20' width='50%' height='30' rx='10'/>"),
         {10, 20, 50, 30},
         1100 + 100 * pi},
        {inSquare("<circle cx='50' cy='50' r='15pt'/>"), {30, 30, 40, 40}, 400 * pi},
        {inSquare("<ellipse rx='30' ry='10' transform='translate(50,50) rotate(90)'/>"),
         {40, 20, 20, 60},
         300 * pi},
        {inSquare("<polygon points='0,0 40,0 0,40' transform='matrix(1 0 0 -1 10 50)'/>"),
         {10, 10, 40, 40},
         800},
        {inSquare("<g transform='scale(2)' style='stroke: red; stroke-width:3'><line x2='20' "
                  "y1='5' y2='5'/></g>"),
         {0, 7, 40, 6},
         240},
        {inSquare("<path d='m10,10 20-0v2e1h-20zm40 0l10 0 0+10.0-10.0.0'/>"),
         {10, 10, 50, 20},
         500},
        {inSquare("<path d='M50 50h20a20 20 0 10-20 20z'/>"), {30, 30, 40, 40}, 300 * pi},
        {inSquare("<path d='M20 50A1 1 0 0 1 80 50'/>"), {20, 20, 60, 30}, 450 * pi},
        {inSquare("<path d='M0 50Q25 10 50 50T100 50'/>"), {0, 30, 100, 40}, 4000.0 / 3},
        {inSquare("<path d='M0 50C0 10 40 10 40 50s40 40 40 0'/>"), {0, 20, 80, 60}, 1920},
        {inSquare("<defs><rect width='9' height='9'/></defs><path d='M0 0H8V8H0Z 9 9 L7'/>"),
         {0, 0, 8, 8},
         64},
        {"<svg width='100' height='100' viewBox='5 5 10 5'><rect x='5' y='5' width='10' "
         "height='5'/></svg>",
         {0, 25, 100, 50},
         5000},
        {"<svg><rect x='5' y='5' width='5' height='5'/></svg>", {50, 50, 50, 50}, 2500},
    };
    for (const auto& [text, bounds, area] : cases) {
        // Four pixels stand for one unit, so bounds are compared times 4 and pixel areas divided
        // by 16. A new context keeps earlier cases out of the measurement.
        AM_AGG_Context context(400, 400, 4);
        AM_View_SVG(text).drawScaled(context, {0, 0, 100, 100});
        EXPECT_EQ(paintedBounds(context).toRect(), bounds.toRect().scaled(4)) << text;
        EXPECT_NEAR(coveredArea(context) / 16, area, area * 0.005) << text;
    }
}

TEST(SvgReader, PaintsAreInheritedAndOpaque) {
    // Packed as red, green, blue, alpha. The alpha stays FF despite 'fill-opacity', a style beats
    // the attribute, and 50% of 255 is cut from 127.5 to 7F.
    const std::pair<const char*, std::vector<uint32_t>> cases[] = {
        {"", {0x00FF00FF}},
        {"fill='none'", {}},
        {"fill='#f80' fill-opacity='0.5'", {0xFF8800FF}},
        {"fill='red' style='fill : #102030;'", {0x102030FF}},
        {"fill='rgb(255, 50%, 0)'", {0xFF7F00FF}},
        {"fill='currentColor' color='Navy'", {0x000080FF}},
        {"fill='url(#borrowed)'", {0xFF0000FF, 0x0000FFFF}},
        {"fill='url(#loop)'", {}},
    };
    for (const auto& [attributes, colours] : cases) {
        // The gradients follow the shape that refers to them, so a reference must also work
        // forwards. 'borrowed' takes its stops from 'own'; 'loop' names itself and must end with
        // none.
        const AM_SvgDocument document = parseSvgText(inSquare(
            "<g id='outer' fill='lime'><circle r='1' " + std::string(attributes) + R"(/></g>
            <radialGradient id="borrowed" xlink:href="#own"/><linearGradient id="loop" href="#loop"/>
            <linearGradient id="own"><stop stop-color="red"/>
            <stop offset="100%" style="stop-color:blue"/></linearGradient>)"));
        ASSERT_EQ(document.shapes.size(), 1u);
        EXPECT_EQ(document.shapes[0].name, "outer");
        std::vector<uint32_t> found;
        for (const AM_GradientStop& stop : document.shapes[0].fill) {
            EXPECT_EQ(stop.location, found.size());
            found.push_back(stop.colour.toPacked());
        }
        EXPECT_EQ(found, colours) << attributes;
    }
}

TEST(SvgReader, OnlyHostileTextsAreCutForTheTimeThatTheyTakeToPaint) {
    const auto countShown = [](std::string_view shape) {
        std::string all;
        for (int i = 0; i < 20'000; ++i) {
            all += shape;
        }
        return parseSvgText(inSquare(all)).shapes.size();
    };
    EXPECT_EQ(countShown("<path d='M9 9l.1 0 0 .1-.1 0 0-.1.1 0 0 .1-.1 0 0-.1z'/>"), 20'000u);
    EXPECT_LT(countShown("<rect width='100' height='100'/>"), 3000u);
    // The triangle is tiny, but its stroke covers the whole picture, so the limit has to count
    // strokes as well as fills.
    EXPECT_LT(countShown("<path d='M0 0H.1V.1' stroke='red' stroke-width='100'/>"), 3000u);
}

TEST(SvgReader, DamagedTextsGiveOnlySoundPaths) {
    std::string deep;
    // The scales multiply: four levels of 9e9 already exceed the range of a float. The circle
    // inside must then be left out.
    for (int i = 0; i < 50000; ++i) {
        deep += "<g transform='scale(9e9)'>";
    }
    EXPECT_TRUE(parseSvgText(inSquare(deep + "<circle r='1'/>")).shapes.empty());

    const std::string sound = inSquare(
        "<g transform='rotate(30 5 5) skewX(10)' style='stroke:#123;fill:url(#a)'>"
        "<path d='M1 2a30 9 5 1 0 40 40s1 2 3 4t9 9z'/><rect width='9' height='9' ry='2'/></g>");
    std::mt19937 random(3);
    AM_AGG_Context context(16, 16);
    for (int round = 0; round < 1500; ++round) {
        std::string text = sound;
        for (int damage = 0; damage < 3; ++damage) {
            // Replacing characters keeps the length but breaks numbers, brackets and quotes. The
            // 13 is the literal's length without its closing zero and must change with it.
            text[random() % text.size()] = "0e9-.( )#:'aZ"[random() % 13];
        }
        AM_View_SVG graphic(text);
        graphic.drawScaled(context, {0, 0, 16, 16});
        const UnoSpline::Array curve = extractCurve(graphic.getDocument());
        ASSERT_TRUE(UnoSpline::Array::fromBytes(std::as_bytes(std::span(&curve, 1)))) << text;
        for (const AM_SvgShape& shape : graphic.getDocument().shapes) {
            for (const AM_SvgPath& path : shape.paths) {
                // One start point and three more for each piece make 4, 7, 10 and so on; an empty
                // path would fail too.
                ASSERT_EQ(path.points.size() % 3, 1u) << text;
                ASSERT_TRUE(std::ranges::all_of(path.points, &vec2::isFinite)) << text;
            }
        }
    }
}

TEST(SvgCurves, AreWrittenInTwoGroups) {
    UnoSpline::Array curve;
    curve.insertPoint({.position = {0, 0}});
    EXPECT_THAT(curveToSvgText(curve, 100, 0), testing::Not(HasSubstr("Segments")));
    curve.insertPoint({.position = {1, 0.5f}});
    // A size of 20 with a margin of 2 leaves 16 for the unit range, and y points down: (1, 0.5)
    // lands at 2 + 16 = 18 and 18 - 8 = 10.
    EXPECT_THAT(
        curveToSvgText(curve, 20, 2),
        testing::AllOf(HasSubstr("viewBox=\"0 0 20 20\""),
                       HasSubstr("<g id=\"Curve\">\n\t<path fill=\"none\" stroke=\"#00FF00\" "
                                 "stroke-width=\"0.50\" stroke-miterlimit=\"1\" "
                                 "d=\"M2.00000,18.00000L18.00000,10.00000\"/>\n</g>\n"
                                 "<g id=\"Segments\">")));
}

TEST(SvgCurves, ComeBackWholeWhateverIsSelected) {
    const vec2 positions[] = {{0, 0},       {0.2f, 0.9f}, {0.5f, 0.6f},
                              {0.5f, 0.1f}, {0.7f, 0.3f}, {1, 1}};
    for (unsigned selection = 0; selection < 1 << std::size(positions); ++selection) {
        UnoSpline::Array curve;
        for (const vec2 position : positions) {
            Point point{.position = position, .inHandle = {0.6f, 0.9f}, .outHandle = {0.5f, 0.1f}};
            // numPoints is still the index of the point about to be inserted, so bit 0 selects the
            // first point; the 64 rounds cover each combination.
            point.set(Point::selected, selection >> curve.numPoints & 1);
            curve.insertPoint(point);
        }
        const UnoSpline::Array copy = loadCurveFromSvgText(curveToSvgText(curve, 100, 0));
        ASSERT_EQ(copy.numPoints, curve.numPoints) << selection;
        // Two points share x = 0.5, where the curve jumps. The steps pass from 0.49 to 0.55 and so
        // never compare values on the jump itself.
        for (float x = 0.01f; x < 1; x += 0.06f) {
            EXPECT_NEAR(copy.getValueAtX(x, true), curve.getValueAtX(x, true), 1e-4) << selection;
        }
    }
}

TEST(SvgCurves, ForeignDocumentsGiveAllTheirPaths) {
    const UnoSpline::Array curve =
        loadCurveFromSvgText(inSquare("<path d='M60 0L100 50'/><path d='M0 100L40 75'/>"));
    // Points of both paths are merged by x, although the second path starts further left. Its end
    // at 40,75 becomes 0.4 and 1 - 0.75 = 0.25.
    ASSERT_EQ(curve.numPoints, 4);
    EXPECT_EQ(curve.Points[1].position, (vec2{0.4f, 0.25f}));
    EXPECT_EQ(loadCurveFromSvgText("plain text").numPoints, 0);
}

}  // namespace Svg_test
