// Shapes and SVG graphics: what they paint, and what survives in a script.
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/graphics/AM_GraphicFactory.h"
#include "AM_View/graphics/AM_ValueShapes.h"
#include "AM_View/graphics/AM_View_SVG.h"
#include "support/TraceText.h"
#include "support/editor/Picture.h"
#include "support/editor/SkinOwner.h"

#include <gmock/gmock.h>
#include <regex>

namespace Shapes_test {

using Settings = std::vector<std::pair<const char*, const char*>>;

// The spellings are exact keys for createGraphicByType, which gives null for "Circ" with a
// capital. The record test and the extreme value test both loop over this table, so a new shape
// type gets their coverage only once it is listed here.
constexpr const char* shapeTypes[] = {"circ",       "rotate tri", "rounded rect", "captioned rect",
                                      "star shape", "tick ring",  "hexarect",     "miter test",
                                      "ring test",  "Cell Shape"};
// Slot colours are written as RGBA, while the pixels below are ARGB: slot 0 is 0xFF0000FF here and
// reads back from the context as 0xFFFF0000.
constexpr uint32_t slotColours[] = {0xFF0000FF, 0x00FF00FF, 0x0000FFFF, 0xFFFFFFFF};
constexpr AM_Pixel red = 0xFFFF0000, green = 0xFF00FF00, blue = 0xFF0000FF, white = 0xFFFFFFFF;

// The fixture hands each shape to the skin, which keeps it, so tests work with plain references.
// One context serves all draws of a test, and the skin notes the texts shown and the graphic
// changes reported to it.
struct Shapes : testing::Test {
    // The static_cast checks nothing, so the type must name an AM_Shape. Every shape is offered
    // all four slot colours, even one that has fewer slots.
    AM_Shape& make(std::string_view type, const Settings& settings = {}) {
        auto& shape = static_cast<AM_Shape&>(skin.keep(createGraphicByType(type, &skin, 0)));
        for (int slot = 0; slot < 4; ++slot) {
            const std::string name = "slot" + std::to_string(slot);
            // A test may make many shapes with one skin. The colours are added for the first and
            // then shared by name, so a change of "slot1" concerns every shape that uses it.
            if (!skin.findColour(name)) {
                skin.addColour(name, slotColours[slot]);
            }
            shape.setProperty("colour", slot, name);
        }
        for (const auto& [name, value] : settings) {
            shape.setProperty(name, 0, value);
        }
        return shape;
    }
    void draw(AM_Graphic& graphic, const AM_PaintOptions& options = {}) {
        // Without this, paint from an earlier draw would still count in getPixel, paintedBounds
        // and coveredArea.
        context.clearPixels();
        // The rect fills the 100 by 100 context, so pixel coordinates can be read as percentages
        // of the graphic.
        graphic.paint(context, {0, 0, 100, 100}, options);
    }
    static std::string recordOf(AM_Graphic& graphic) {
        std::ostringstream script;
        graphic.writeRecord(script);
        return script.str();
    }

    SkinOwner skin;
    AM_AGG_Context context{100, 100};
};

TEST_F(Shapes, PaintTheirPartsInTheirColours) {
    // With this arc, value 0.5 is expected to paint the left side and the top at (52, 10) but
    // leave the right side at (90, 50) empty.
    const Settings arc = {
        {"Shape Option", "1"}, {"Inner Min", "0.3"}, {"Outer Min", "0.5"}, {"Angle Min", "135"}};
    const Settings ring = {{"Inner Min", "0.2"}, {"Inner Max", "0.2"}};
    // Each row gives sample points with the exact pixel expected there, and 0 means that nothing
    // was painted. The triangle is found at the top for value 0.5 and at the right for 0.8. The
    // ring at 0.25 is 0xFF7F7F00, an even mix of slots 0 and 1, and at 1 it has the blue of slot
    // 2.
    const struct {
        const char* type;
        Settings settings;
        float value;
        std::vector<std::tuple<int, int, AM_Pixel>> pixels;
    } cases[] = {
        {"rotate tri", {}, 0.5f, {{50, 21, red}, {50, 13, 0}, {50, 78, 0}}},
        {"rotate tri", {}, 0.8f, {{78, 50, red}, {50, 21, 0}}},
        {"tick ring", {{"tickWidth", "8"}}, 0, {{50, 20, red}, {65, 76, red}, {60, 20, 0}}},
        {"circ", arc, 0.5f, {{10, 50, green}, {2, 50, red}, {52, 10, green}, {90, 50, 0}}},
        {"circ", {}, 1, {{7, 50, blue}, {20, 50, 0}}},
        {"circ", ring, 0.25f, {{20, 60, 0xFF7F7F00}, {50, 15, 0}}},
        {"circ", ring, 1, {{50, 15, blue}, {85, 50, blue}, {50, 85, 0}}},
        {"rounded rect", {{"radius", "0.3"}}, 0, {{50, 50, red}, {50, 0, green}, {3, 3, 0}}},
        {"rounded rect", {{"radius", "0"}, {"border", "0"}}, 0, {{0, 0, red}, {99, 99, red}}},
        {"captioned rect", {}, 0, {{50, 8, green}, {50, 20, red}, {0, 50, blue}, {99, 50, white}}},
        {"captioned rect", {{"radius", "0"}}, 0, {{50, 8, green}, {50, 0, blue}, {50, 99, white}}},
        {"star shape",
         {{"numEdges", "4"}, {"outlineWidth", "4"}},
         0,
         {{50, 50, red}, {25, 25, green}, {15, 15, 0}}},
        {"hexarect", {{"hexOut", "20"}}, 0, {{0, 50, red}, {50, 0, red}, {5, 5, 0}, {95, 95, 0}}},
    };
    for (const auto& entry : cases) {
        draw(make(entry.type, entry.settings), {.value = entry.value});
        for (const auto& [x, y, pixel] : entry.pixels) {
            EXPECT_EQ(context.getPixel(x, y), pixel)
                << "case " << &entry - cases << " at " << x << " " << y;
        }
    }

    // The replacement wins over the red of slot 0. Pixels are premultiplied: opaque blue at
    // opacity 0.5 gives alpha 0x7F and blue 0x7F, not blue 0xFF.
    const AM_Colour replacement({0, 0, 1, 1});
    draw(make("rounded rect"), {.opacity = 0.5f, .colour = &replacement});
    EXPECT_EQ(context.getPixel(50, 50), 0x7F00007Fu);
}

TEST_F(Shapes, HaveClosedOutlines) {
    const Settings bowed = {{"numEdges", "4"}, {"cornerRadius", "20"}, {"edgeBow", "50"}};
    AM_Path star;
    make("star shape", bowed).buildGeometry(star, {0, 0, 200, 200}, 0);
    // The 80 points are read as eight runs of ten, two runs for each of the four edges asked for.
    // The loop below relies on this count.
    ASSERT_EQ(star.size(), 80u);
    for (std::size_t joint = 9; joint < star.size(); joint += 10) {
        // The last point of a run has to meet the first of the next. The modulo takes point 79
        // back to point 0, which is what closes the outline.
        EXPECT_LT((star[joint] - star[(joint + 1) % star.size()]).length(), 0.01f) << joint;
    }

    AM_Path hexagon;
    // One path serves all three calls, so the numbers returned must not add up. On a rect 20 high,
    // a second argument of 1 gives 8, while 20, the whole height, gives 6.
    EXPECT_EQ(AM_ShapeHexaRect::buildOutline(hexagon, 0, {0, 0, 100, 20}), 0);
    EXPECT_EQ(AM_ShapeHexaRect::buildOutline(hexagon, 1, {0, 0, 100, 20}), 8);
    EXPECT_EQ(AM_ShapeHexaRect::buildOutline(hexagon, 20, {0, 0, 100, 20}), 6);
}

TEST_F(Shapes, SurviveTheirRecordsAtEitherEndOfEveryRange) {
    // An id has to follow the name directly, so the GRAPHIC line, where a path follows, does not
    // match and only property lines are replayed.
    const std::regex property("name='([^']*)' id='(\\d+)' value='([^']*)'");
    for (const char* type : shapeTypes) {
        // Zero steps keep the values a new shape has. The other two go far enough to push each
        // parameter to one end of its range.
        for (const float steps : {0.0f, -1e5f, 1e5f}) {
            AM_Shape& shape = make(type);
            for (int index = 0; index < shape.getNumParameters(); ++index) {
                shape.editParameter(index, steps);
            }
            const std::string record = recordOf(shape);
            const auto copy = createGraphicByType(shape.getTypeName(), &skin, 0);
            // The name is part of every property line, so the records could not be equal without
            // it. The rest of the copy's settings come from the record alone.
            copy->setName(shape.getName());
            for (std::sregex_iterator line(record.begin(), record.end(), property), end;
                 line != end; ++line) {
                copy->setProperty(line->str(1), std::stoi(line->str(2)), line->str(3));
            }
            EXPECT_EQ(recordOf(*copy), record);
            // Equal texts do not prove equal values. If 0.123 were written as 0.12, the copy would
            // write 0.12 again and the records would match, but the numbers would differ by 0.003
            // and fail here.
            const AM_Properties restored = copy->getPropertyDescriptions();
            for (const AM_View_Property& row : shape.getPropertyDescriptions()) {
                EXPECT_NEAR(restored.find(row.name)->getNumber(), row.getNumber(), 1e-5)
                    << row.name;
            }
        }
    }
    EXPECT_EQ(createGraphicByType("Circ", &skin, 0), nullptr);
}

TEST_F(Shapes, ReportEditsAndChangesOfTheirColours) {
    AM_Shape& ring = make("tick ring");
    ring.editParameter(ring.findParameter("outerRadius"), 99);
    EXPECT_EQ(skin.shownText, "outerRadius 100.00");
    AM_Shape& star = make("star shape");
    star.editParameter(star.findParameter("outline"), 3);
    EXPECT_EQ(skin.shownText, "RRParam outline: 3.00");
    // Two edits were made by now, one on the ring and one on the star, and just one of them counts
    // as a graphic change.
    EXPECT_EQ(skin.graphicChanges, 1);

    // Both shapes were offered "slot1", but the ring did not take it, so the message adds one
    // change and not two.
    skin.sendMessage(0, AM_Message_ColourChanged{*skin.findColour("slot1")});
    EXPECT_EQ(skin.graphicChanges, 2) << "the ring has one slot only";
    EXPECT_THAT(skin.writeRecords(),
                testing::HasSubstr(
                    "\n\nGRAPHIC name='Tick Ring 1' path='0' type='tick ring'"
                    "\nGR_PROPERTY graphic='Tick Ring 1' name='width' id='0' value='256.00'"));
}

TEST_F(Shapes, HostileRecordsArePaintedWithoutHarm) {
    for (const char* type : shapeTypes) {
        for (const char* value : {"1000000000", "-1000000000", "nan"}) {
            AM_Shape& shape = make(type);
            for (int index = 0; index < shape.getNumParameters(); ++index) {
                // The names come from the shape itself, so no parameter is left out, and the
                // values take the same text route as those of a record.
                shape.setProperty(std::string(shape.getParameterName(index)), 0, value);
            }
            // None of these ids is a colour slot, so setting a colour there must leave getColour
            // at null.
            for (const int id : {-1, 96, 500}) {
                shape.setProperty("colour", id, "slot0");
                shape.setProperty("angles", id, value);
                EXPECT_EQ(shape.getColour(id), nullptr);
            }
            // No pixel is checked, since returning from paint is all that is asked. The "nan"
            // round also paints with a value that is not a number.
            draw(shape, {.value = value[0] == 'n' ? NAN : 0.5f});
        }
    }
}

TEST_F(Shapes, SvgsArePlacedRecolouredAndAdjusted) {
    AM_View_SVG svg(R"(<svg width="100" height="50"><g id="ring" fill="red">
        <rect width="20" height="50"/><rect x="80" width="20" height="50"/></g>
        <path d="M50 0V50" fill="none" stroke="blue" stroke-width="4"/></svg>)");
    EXPECT_EQ(svg.getNumColours(), 4);
    EXPECT_EQ(svg.colourName(1), "ring fill*");
    EXPECT_EQ(svg.colourName(3), "SVG Shape 1 fill");
    draw(svg);
    // The 100 by 50 picture keeps its ratio in the square rect and is centred, which leaves 25
    // rows free above and below. The area is two bars of 20 and a stroke of 4, each 50 high.
    EXPECT_EQ(paintedBounds(context), (AM_PixelRect{0, 25, 100, 50}));
    EXPECT_EQ(coveredArea(context), 44 * 50);

    AM_Colour replacement({1, 1, 1, 1});
    svg.setColour(2, &replacement);
    // The picture now fills the whole rect, so the corner (0, 0) and the bottom row, both empty
    // before, can be sampled.
    svg.setProperty("flexRatio", 0, "1");
    // Turning the hue by 120 degrees makes the red bars green. The stroke, replaced by white
    // through colour 2, has no hue to turn and stays white.
    svg.setProperty("Hue", 0, "120");
    draw(svg, {.opacity = 0.5f});
    EXPECT_EQ(context.getPixel(0, 0), 0x7F007F00u);
    EXPECT_EQ(context.getPixel(50, 99), 0x7F7F7F7Fu);

    // Only the stroke is left, 4 wide around x = 50. It is 100 high because flexRatio still
    // applies.
    svg.setDrawOnePath(1);
    draw(svg);
    EXPECT_EQ(paintedBounds(context), (AM_PixelRect{48, 0, 4, 100}));
}

TEST_F(Shapes, SvgsMorphByTheValue) {
    // The trace must exist before the SVG is built, as the message comes from loading the third
    // path, which has more points than the others.
    TraceText trace;
    AM_View_SVG svg(R"(<svg viewBox="0 0 100 100"><g id="my morph">
        <path d="M0 0H10V10H0z"/><path d="M0 0H50V10H0z"/><path d="M0 0H50V90H0V0H1"/></g></svg>)");
    EXPECT_THAT(trace.take(), testing::HasSubstr("paths of different size"));
    // The three paths sit at 0, 0.5 and 1. Value 0.25 is halfway between widths 10 and 50, so 30
    // by 10 gives 300. Values outside 0 to 1 show the first or last path, as with 9 and its 50 by
    // 90.
    for (const auto& [value, area] :
         {std::pair{-3.0f, 100}, {0.25f, 300}, {0.5f, 500}, {9.0f, 4500}}) {
        draw(svg, {.value = value});
        EXPECT_NEAR(coveredArea(context), area, 0.5) << value;
    }
}

TEST_F(Shapes, AnSvgThatWasPaintedBeforeLooksLikeANewOne) {
    constexpr std::string_view text = R"(<svg viewBox="0 0 20 20" stroke="blue">
        <circle cx="10" cy="10" r="7" fill="red"/>
        <g id="morph"><path d="M2 2H6V6z"/><path d="M2 2H18V12z"/></g></svg>)";
    // Another picture is loaded and painted first, so anything kept from it would show up after
    // loadText.
    AM_View_SVG used("<svg viewBox='0 0 20 20'><rect width='9' height='9'/></svg>");
    draw(used);
    used.loadText(text);
    // Each differs from the one before in one respect; together they are more than it keeps.
    const struct {
        AM_Rect rect;
        float scale, value;
        const char* border;
    } cases[] = {{{0, 0, 100, 100}, 1, 0, "0"},      {{0, 0, 20, 20}, 1, 0, "0"},
                 {{7.5f, 3, 20, 20}, 1, 0, "0"},     {{7.5f, 3, 20, 20}, 4, 0, "0"},
                 {{7.5f, 3, 20, 20}, 4, 0.5f, "0"},  {{7.5f, 3, 20, 20}, 4, 0.5f, "0.5"},
                 {{7.5f, 3, 20, 12}, 4, 0.5f, "0.5"}};
    // The second round returns to cases whose results may have been dropped or replaced since, and
    // steps from the last case back to the first.
    for (int round = 0; round < 2; ++round) {
        for (const auto& [rect, scale, value, border] : cases) {
            AM_View_SVG fresh(text);
            AM_AGG_Context again(100, 100, scale), first(100, 100, scale);
            for (const auto& [svg, picture] : {std::pair{&used, &again}, {&fresh, &first}}) {
                // The used SVG carries its border from case to case, so it is set each time, also
                // back to "0" when the second round starts.
                svg->setProperty("borderX", 0, border);
                svg->paint(*picture, rect, {.value = value});
            }
            EXPECT_EQ(largestDifference(again, first), 0) << scale << " " << value << " " << border;
        }
    }
}

TEST_F(Shapes, MissingAndDamagedSvgsDrawNothing) {
    // A missing file still gives a graphic, named after the last part of the path, whereas an
    // unknown type gives null.
    const auto missing = createGraphicFromFile("/missing/icon.svg", &skin, 0);
    EXPECT_STREQ(missing->getName(), "icon.svg");
    draw(*missing);
    EXPECT_EQ(coveredArea(context), 0);
    // The text breaks off inside an attribute, and the result is an SVG without colours that
    // paints nothing.
    AM_View_SVG damaged("<svg><path d='M");
    draw(damaged);
    EXPECT_EQ(damaged.getNumColours(), 0);
    EXPECT_EQ(coveredArea(context), 0);
}

}  // namespace Shapes_test
