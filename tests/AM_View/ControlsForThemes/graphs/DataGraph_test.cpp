// The data graph and the multi data graph: paths, frames, trails, measuring and drops.
#include "AM_View/ControlsForThemes/graphs/AM_GraphOutlines.h"
#include "AM_View/ControlsForThemes/graphs/AM_View_DataGraph.h"
#include "AM_View/core/AM_UndoHistory.h"
#include "AM_View/core/AM_View_Interface.h"
#include "AM_View/drawing/AM_AGG_Context.h"
#include "AM_View/manager/AM_ViewOptions.h"
#include "AM_View/manager/AM_ViewPreferences.h"
#include "AM_View/manager/AM_ViewUndo.h"
#include "support/TestFolder.h"
#include "support/editor/ControlChecks.h"
#include "support/editor/Picture.h"
#include "support/gallery/GalleryRig.h"
#include "support/gallery/GraphData.h"

#include <fstream>
#include <numbers>
#include <random>

extern const GalleryFamily graphFamily;

namespace DataGraph_test {

using namespace testing;
using Graph = AM_View_DataGraph;

constexpr AM_Rect large{100, 50, 900, 500};
constexpr uint32_t background = 0x101214FF;

std::string largeGraph(const std::string& port, const std::string& parameter) {
    return GraphData::dataGraph("G", large, port, parameter);
}

// The choice has to be made first, because the right click opens the menu that takes it.
void chooseMode(GalleryRig& rig, const char* graph, const char* mode) {
    rig.user().choose(mode);
    rig.rightClick(graph);
}

// A flat trace. High levels lie near the top of the graph and low ones near the bottom, so 250
// stays out of the lower part of the large graph and 30 runs through it.
ScopeRecord levelScope(uint8_t level) {
    ScopeRecord scope;
    scope.fill(level);
    return scope;
}

TEST(DataGraph, ASinePeaksInTheColumnOfItsFrequencyAtItsLevel) {
    GalleryRig rig(largeGraph("Plain Spectrum", "Spec"));
    for (const double hertz : {1000.0, 200.0, 12000.0}) {
        rig.setBytes("Graphs:Spec", GraphData::makeSpectrum([=](double time) {
                         return 0.5 * std::sin(2 * std::numbers::pi * hertz * time);
                     }));
        // Paths are relative to the control and y grows downwards, so the highest peak is the
        // point with the smallest y.
        const vec2 peak =
            std::ranges::min(rig.control<Graph>("G").getPaths().paths[0], {}, &vec2::y);
        // The axis is logarithmic from 50 Hz to 21 kHz. For 1000 Hz that is 900 * ln(20) /
        // ln(420), about 446.
        EXPECT_NEAR(peak.x, large.width * std::log(hertz / 50) / std::log(21000.0 / 50), 1.5);
        // The scale runs from 24 dB at the top to -24 dB at 9 pixels above the bottom. An
        // amplitude of 0.5 is 20 * log10(0.5), about -6 dB.
        EXPECT_NEAR(24 - 48 * peak.y / (large.height - 9), -6, 0.8);
        EXPECT_NE(rig.pixel(large.position() + peak + vec2{0, 1}), background);
    }
}

TEST(DataGraph, EveryFormOfACurveCoversItsValuesAndLittleElse) {
    DataGraphValueRecord record{};
    record.numCurves = 2;
    record.numValues = 400;
    record.kinds.fill(1);
    AM_GraphCurves curves;
    curves.read(GraphData::makeCurves(
        record, [](int curve, float x) { return curve == 0 ? x : DataGraphValueRecord::absent; }));
    for (int form = 0; form <= 4; ++form) {
        AM_GraphPaths paths;
        paths.reset({201, 101});
        paths.calculateHorizontalPath(curves,
                                      {AM_PolygonLine{form}, 2, 1, 0, 0, {0, 1}, 7, 0.1f, 5});
        // The second curve consists of absent values only, so it must leave no path at all and not
        // a line at some default level.
        EXPECT_THAT(paths.paths[1], IsEmpty());
        const auto [left, right] = std::ranges::minmax(paths.paths[0], {}, &vec2::x);
        EXPECT_NEAR(right.x - left.x, 200, 2) << form;
        // Values rise from 0 to 1 over a width of 200 and a height of 100, so the ideal line is y
        // = 100 - x / 2. The tolerance of 4 leaves room for the outline that some forms draw
        // around it.
        for (const vec2 point : paths.paths[0])
            ASSERT_NEAR(point.y, 100.5 - point.x / 2, 4) << form;
    }
}

TEST(DataGraph, OutlinesHaveTheirWidthAndNoSpikes) {
    const auto areaOf = [](const AM_Path& outline) {
        AM_AGG_Context context(100, 100);
        context.fillPolygon(outline);
        return coveredArea(context);
    };
    AM_Path outline;
    const AM_Path level{{10, 50}, {50, 50}, {90, 50}};
    strokeWithOffsetFunction(level, outline, {4});
    // The line is 80 long and 4 wide, and its ends are not extended. The band below is 20 high and
    // gains 2 on either side, hence 24.
    EXPECT_NEAR(areaOf(outline), 80 * 4, 1);
    strokeBandOutline(AM_Path{{10, 40}, {10, 60}, {50, 40}, {50, 60}, {90, 40}, {90, 60}}, outline,
                      {4});
    EXPECT_NEAR(areaOf(outline), 80 * 24, 1);
    // The line turns back on itself within 0.2 pixels. A pointed join would shoot far beyond the
    // turn, so the outline may leave the range from 40 to 60 by no more than half the width and
    // one pixel.
    strokeWithOffsetFunction(AM_Path{{50, 60}, {50.1f, 40}, {50.2f, 60}}, outline, {4});
    EXPECT_THAT(outline, Each(Field(&vec2::y, AllOf(Gt(37), Lt(63)))));
}

TEST(DataGraph, ScreenedCurvesLightenEachOther) {
    GalleryRig rig(largeGraph("DataGraph Value", "Waves") +
                   Skin::property("G", "PolygonLine", "1") + Skin::property("G", "Poly Yoff", "5") +
                   Skin::property("G", "Screen", "1"));
    chooseMode(rig, "G", "fast");
    DataGraphValueRecord record{};
    record.numCurves = 2;
    record.numValues = 100;
    rig.setBytes("Graphs:Waves", GraphData::makeCurves(record, [](int, float) { return 0.5f; }));
    // Screening multiplies the inverted colours and inverts the result. Green is 0xB0 in both, so
    // 255 - 79 * 79 / 255 gives about 231, which is 0xE7. Red and blue are 0xFF in one of the two
    // and stay there.
    EXPECT_EQ(rig.pixel("G"), 0xFFE7FFFF);  // of 0xFFB040 and 0x50B0FF
}

TEST(DataGraph, TheMeterHighlightsTheCurveAndAMaskHidesIt) {
    RigOptions options;
    // The shape leaves the first 100 of 900 units uncovered. The graph starts at x = 100 on the
    // page, so the curve is hidden up to 200: the probe at 150 shows the background and the one at
    // 400 the curve.
    options.files["Data/Images/Hole.svg"] =
        "<svg viewBox='0 0 900 500'><path fill='red' d='M100,0H900V500H100Z'/></svg>";
    GalleryRig rig(largeGraph("DataGraph Value", "Waves") +
                       Skin::parameter("G", "Meter Value (On)", "Graphs:Pos") +
                       Skin::property("G", "Line Width Graph", "4") +
                       Skin::property("G", "graphics", "Hole.svg", Graph::maskGraphic),
                   options);
    chooseMode(rig, "G", "fast");
    DataGraphValueRecord record{};
    record.numCurves = 1;
    record.numValues = 100;
    rig.setBytes("Graphs:Waves", GraphData::makeCurves(record, [](int, float) { return 0.5f; }));
    EXPECT_EQ(rig.pixel({400, 300}), 0x50B0FFFF);
    rig.setMeter("Graphs:Pos", 50);
    EXPECT_EQ(rig.pixel({150, 300}), background);
    EXPECT_EQ(rig.pixel({400, 300}), 0xFFB040FF);
    // One row below the line there is only background, since the highlight with its width of 4
    // does not reach as far as x = 700.
    EXPECT_EQ(rig.pixel({700, 301}), background);  // the rest is thin
}

TEST(DataGraph, TrailsFadeAndThenNothingIsPainted) {
    GalleryRig rig(largeGraph("Oscilloscope", "Scope"));
    const AM_Rect lowerPart{110, 400, 880, 140};
    // The modes are strings and not pointers to characters, so that the comparisons with "fast"
    // and "eco" below compare text.
    for (const std::string mode : {"fast", "eco", "glow", "fire", "wind"}) {
        SCOPED_TRACE(mode);
        chooseMode(rig, "G", mode.c_str());
        EXPECT_EQ(rig.viewMan().preferences().getPreference("DataGraph", "Graph Mode", 0), mode);
        rig.setRecord("Graphs:Scope", levelScope(250));
        // Gives the trail of the previous mode time to fade, since the next picture is the
        // reference for an empty lower part.
        rig.tick(40);
        const std::vector<AM_Pixel> empty = rig.snapshot(lowerPart);
        rig.setRecord("Graphs:Scope", levelScope(30));
        rig.tick(2);
        EXPECT_NE(rig.snapshot(lowerPart), empty);
        rig.setRecord("Graphs:Scope", levelScope(250));
        rig.tick(1);
        // One tick after the trace has gone back up, the modes with a trail still show it below,
        // while fast and eco have already cleared the place.
        EXPECT_EQ(rig.snapshot(lowerPart) != empty, mode != "fast" && mode != "eco");
        rig.tick(80);
        EXPECT_EQ(rig.snapshot(lowerPart), empty);
        // Once the trail is gone the picture no longer changes, so further ticks must not cause a
        // redraw, although the same record is still connected.
        const uint32_t redraws = rig.control("G").getRedrawCount();
        rig.tick(10);
        EXPECT_EQ(rig.control("G").getRedrawCount(), redraws);
    }
}

TEST(DataGraph, TheSecondGlowFunctionKeepsItsTrailAsLongAsBlurSays) {
    GalleryRig rig(largeGraph("Oscilloscope", "Scope") + Skin::property("G", "Glow Function", "1") +
                   Skin::parameter("G", "Blur", "Dials:Main"));
    const AM_Rect lowerPart{110, 400, 880, 140};
    chooseMode(rig, "G", "glow");
    // The round without persistence comes first and leaves no trail, so the reference picture of
    // the second round is not spoilt by the first.
    for (const float persistence : {0.0f, 80.0f}) {
        rig.set("Dials:Main", persistence);
        rig.setRecord("Graphs:Scope", levelScope(250));
        rig.tick(4);
        const std::vector<AM_Pixel> empty = rig.snapshot(lowerPart);
        rig.setRecord("Graphs:Scope", levelScope(30));
        rig.tick(2);
        rig.setRecord("Graphs:Scope", levelScope(250));
        rig.tick(4);
        // Four ticks are enough to clear the trace when the parameter is 0, but not when it is 80.
        EXPECT_EQ(rig.snapshot(lowerPart) != empty, persistence > 0);
    }
}

TEST(MultiDataGraph, ItsBackgroundIsBlurredByItsParameter) {
    GalleryRig rig(Skin::control("MultiDataGraph", "Multi", {100, 100, 200, 100}) +
                       Skin::property("Multi", "graphics", "Half.svg") +
                       Skin::parameter("Multi", "Blur", "Dials:Main"),
                   {.files = {{"Data/Images/Half.svg",
                               "<svg width='200' height='100'><rect width='200' height='100'/>"
                               "<rect width='100' height='100' fill='#fff'/></svg>"}}});
    // The white half ends at x = 200 on the page, so this is just inside the black half. Blur has
    // to bring light here, while the middle of the white half, 50 pixels from the edge, stays pure
    // white.
    const vec2 besideTheEdge{202, 150};
    EXPECT_EQ(rig.pixel(besideTheEdge), 0x000000FFu);
    rig.set("Dials:Main", 100);
    rig.tick(4);
    EXPECT_GT(rig.pixel(besideTheEdge), 0x101010FFu);
    EXPECT_EQ(rig.pixel({150, 150}), 0xFFFFFFFFu);
    EXPECT_TRUE(rig.isPictureCurrent());
}

TEST(DataGraph, WithoutAnUpdateItLooksOnlyEveryThirdTick) {
    GalleryRig rig(GraphData::dataGraph("G", {0, 0, 60, 40}, "Oscilloscope", "Scope") +
                   Skin::parameter("G", "DoUpdate", "Graphs:Update"));
    chooseMode(rig, "G", "fast");
    rig.tick(10);
    const auto countFrames = [&](int numTicks) {
        // The path is held by reference and follows the control, while the copy taken in the loop
        // keeps the state from before the new record.
        const AM_Path& path = rig.control<Graph>("G").getPaths().paths[0];
        int count = 0;
        for (int tick = 0; tick < numTicks; ++tick) {
            const AM_Path before = path;
            // Each record has another level, so a look at it cannot leave the path unchanged. The
            // second count starts at level 0 again, which differs from the last level seen, one of
            // 9, 10 or 11.
            rig.setRecord("Graphs:Scope", levelScope(uint8_t(tick)));
            count += path != before;
        }
        return count;
    };
    // One look in three ticks gives 12 / 3 = 4 new paths. Once the update parameter is set, each
    // tick brings one.
    EXPECT_EQ(countFrames(12), 4);
    rig.setMeter("Graphs:Update", 1);
    EXPECT_EQ(countFrames(4), 4);
}

TEST(DataGraph, PeaksAreHoveredPinnedAndCopied) {
    GalleryRig rig(largeGraph("DataGraph Value", "Peaks") +
                   Skin::property("G", "PolygonLine", "4"));
    const AM_GraphAnalysis& analysis = rig.control<Graph>("G").getAnalysis();
    const auto placeOf = [&](float hertz, float decibels) {
        return large.position() + analysis.curveToScreen({hertz, decibels}, 0).value();
    };
    const auto copyPeaks = [&] {
        rig.user().choose("Copy Peaks");
        // The click lands in the upper right corner of the graph, away from the peaks, so that it
        // opens the menu without touching a pin.
        rig.rightClick(vec2{990, 60});
        return rig.clipboardText().value_or("");
    };
    rig.setBytes("Graphs:Peaks",
                 GraphData::makePeaks({{40, -3}, {110, -12}, {220, -6}, {440, -20}}));
    // The fundamental is the peak at 110 Hz, although the one at 40 Hz is louder. The partials are
    // given as multiples of it, so the list begins with 40 / 110, about 0.36.
    EXPECT_THAT(copyPeaks(), ContainsRegex("^Spectral Peaks Fundamental 1.0 = 1(09|10)\\.[0-9]*Hz\n"
                                           "Graph Partials \\(4 peaks\\)\n0\\.36"));

    // The pointer is only near the peak at 440 Hz and -20 dB, yet the texts describe the peak
    // itself. The difference of about -17 is taken from the loudest peak, at -3 dB.
    rig.moveTo(placeOf(450, -25));
    EXPECT_THAT(analysis.getHoverTexts(), ElementsAre(HasSubstr("Hz (A5 "), HasSubstr("(x 1"),
                                                      StartsWith("-20."), HasSubstr("(d -16.9")));
    rig.click(placeOf(215, -10));
    showPicture(*rig.viewMan().getContext(), "data-graph-hover");
    EXPECT_TRUE(rig.isPictureCurrent());
    // With a peak pinned, the copy holds only that one, and it becomes its own fundamental with
    // the ratio 1.
    EXPECT_THAT(copyPeaks(), HasSubstr("(1 peaks)\n1,-6."));
    rig.setBytes("Graphs:Peaks", GraphData::makePeaks({{220, -30}}));
    ASSERT_THAT(analysis.getPins(0), SizeIs(1));
    // The pin stays with its peak when new data arrives and takes over its level, here from -6 to
    // -30.
    EXPECT_NEAR(analysis.getPins(0)[0].value, -30, 0.5);
    rig.click(placeOf(220, -30));
    EXPECT_THAT(analysis.getPins(0), IsEmpty());
    // Pins are part of the view and not of the parameters, so neither setting nor removing one may
    // leave an undo step.
    EXPECT_EQ(rig.viewMan().history().getUndoHistory().getUndoStep(), nullptr);
}

TEST(DataGraph, ItShowsThePortThatWasConnectedLast) {
    GalleryRig rig(largeGraph("Points", "Cloud") +
                   Skin::parameter("G", "Oscilloscope", "Graphs:Scope") +
                   Skin::parameter("G", "Plain Spectrum", "Graphs:Multi"));
    Graph& graph = rig.control<Graph>("G");
    // The spectrum port was given a record last, but one made for the multi graph. The scope is
    // still shown, so that link does not count. Taking ports away then falls back to the points
    // and finally to an empty path.
    EXPECT_EQ(graph.getShownPort(), Graph::scopePort);
    rig.run([&] { graph.connectParameterPort(Graph::scopePort, nullptr); });
    EXPECT_EQ(graph.getShownPort(), Graph::pointsPort);
    EXPECT_THAT(graph.getPaths().paths[0], SizeIs(2048));
    rig.run([&] { graph.connectParameterPort(Graph::pointsPort, nullptr); });
    EXPECT_THAT(graph.getPaths().paths[0], IsEmpty());
}

TEST(DataGraph, WheelSourcesAndSamplesReachTheirParameters) {
    GalleryRig rig(largeGraph("Wheel", "Zoom") +
                   Skin::parameter("G", "Sample Path", "Graphs:Sample") +
                   Skin::parameter("G", "ScopeSource1", "Graphs:Src1") +
                   Skin::parameter("G", "ScopeSource3", "Graphs:Src2") +
                   Skin::control("Knob", "Knob", {0, 0, 40, 40}) +
                   Skin::parameter("Knob", "Knob Value", "Filter:Cutoff"));
    rig.viewMan().options().setKeyControlEnabled(true);
    rig.click("Knob");
    rig.type("7\n");
    rig.wheel("G", 3);
    // The wheel takes the zoom from 2 to 4, and each undo takes back one step of it. The 7 typed
    // into the knob before must survive both.
    EXPECT_EQ(rig.get("Graphs:Zoom"), 4);
    rig.undo();
    EXPECT_EQ(rig.get("Graphs:Zoom"), 3);
    rig.undo();
    EXPECT_EQ(rig.get("Graphs:Zoom"), 2);
    EXPECT_EQ(rig.get("Filter:Cutoff"), 7) << "a step of its own";

    const AM_ModuleRequest tap{.kind = AM_ModuleRequest::Kind::matrixSlot,
                               .parameter = &rig.parameter("Graphs:Tap")};
    // The same request comes twice before another one. The repeat must not use up the second
    // connected source, which has to be left for the wheel.
    for (const AM_ModuleRequest& request : {tap, tap, AM_ModuleRequest{.name = "ModWhl"}})
        rig.run([&] { rig.control("G").selectModule(request); });
    EXPECT_EQ(rig.get("Graphs:Src1"), 1);
    EXPECT_EQ(rig.get("Graphs:Src2"), 2);

    // Each folder name is short enough for common file systems, but two of them make a path of
    // more than 500 characters. That one is refused, so the parameter keeps the near file after
    // both drops.
    const std::string longName(250, 'x');
    const auto near = testFolder() / "near.wav";
    const auto far = testFolder() / longName / longName / "far.wav";
    // The folders have to exist first, because opening an output stream creates only the file.
    std::filesystem::create_directories(far.parent_path());
    ASSERT_TRUE(
        rig.waitUntil([&] { return !rig.viewMan().getViewInterface().isPresetScanRunning(); }));
    rig.type("9\n");
    for (const auto& file : {near, far}) {
        // The stream is a temporary, so the file is written and closed before it is dropped.
        std::ofstream(file) << "RIFF";
        rig.dropFiles("G", {file});
        EXPECT_EQ(rig.getText("Graphs:Sample"), near.string());
    }
    // A single undo must reach back past both drops. If the refused one had left a step, the near
    // file would still be there; if the drop had joined the typed 9, that would be gone too.
    rig.undo();
    EXPECT_EQ(rig.getText("Graphs:Sample"), "");
    EXPECT_EQ(rig.get("Filter:Cutoff"), 9);
}

TEST(MultiDataGraph, CurvesLieOnTheirAxesAndAreNewWithTheirChangeCount) {
    GalleryRig rig(Skin::control("MultiDataGraph", "M", {0, 0, 304, 104}) +
                   Skin::parameter("M", "RenderData", "Graphs:Multi") +
                   Skin::property("M", "Line Width Normal", "4") +
                   Skin::slotColour("M", 0, 0xFF0000FF));
    chooseMode(rig, "M", "fast");
    MultiGraphRecord record{};
    const auto showBar = [&](vec2 top, uint32_t colour = 0) {
        rig.setBytes("Graphs:Multi",
                     GraphData::makeMultiGraph(
                         record, {{colour, MultiGraphCurve::Style::fromBottom, {top}}}));
        rig.tick(3);
    };
    // The colour has to begin just below y and be gone just above it, so a bar that is too high
    // fails as well as one that is too low.
    const auto hasBarUpTo = [&](float x, float y) {
        return rig.pixel({x, y + 1}) == 0xFF0000FF && rig.pixel({x, y - 2}) == Skin::pageColour;
    };
    // The control has a margin of 2 around an area of 300 by 100, so the middle is at 2 + 150 =
    // 152 and 2 + 50 = 52.
    showBar({0.5f, 0.5f});
    EXPECT_TRUE(hasBarUpTo(152, 52));
    showBar({0.5f, 0.5f}, 11);
    EXPECT_FALSE(hasBarUpTo(152, 52));

    // The x axis now runs logarithmically from 10 to 10000. A value of 1000 lies at two thirds, so
    // at 2 + 200 = 202, and -15 in a range from 0 down to -60 lies at a quarter, so at 2 + 25 =
    // 27.
    record.config = {-60, 0, 10, 10000, true, false};
    record.hasConfig = record.hasChangeCount = true;
    showBar({1000, -15});
    EXPECT_TRUE(hasBarUpTo(202, 27));
    // The data is new but the count is not, so the old bar has to stay. It moves to 2 + 100 = 102
    // only when the count has gone up.
    showBar({100, -15});
    EXPECT_TRUE(hasBarUpTo(202, 27));
    ++record.changeCount;
    showBar({100, -15});
    EXPECT_TRUE(hasBarUpTo(102, 27));

    // The axes from their own port replace those in the data. This x axis is linear from 0 to 400,
    // so 100 lies at a quarter, 2 + 75 = 77, and -15 is now halfway down, at 52.
    rig.setRecord("Graphs:Axes", RenderConfigRecord{-30, 0, 0, 400});
    rig.addToSkin(Skin::parameter("M", "RenderConfig", "Graphs:Axes"));
    rig.tick(3);
    EXPECT_TRUE(hasBarUpTo(77, 52));
}

TEST(DataGraph, HostileRecordsAndPropertiesDoNoHarm) {
    {
        GalleryRig rig(graphFamily);
        chooseMode(rig, "Lines", "fast");
        chooseMode(rig, "Multi", "fast");
        constexpr uint32_t oddWords[] = {uint32_t(-5), 33, 1'000'000'000, 0x7FC00000, 0x7F7FFFFF,
                                         0xFF800000,   1,  0x80000000,    5,          3};
        // The generator has a fixed seed and its output is used directly, so each run damages the
        // same places and a failure can be repeated.
        std::mt19937 random(1);
        for (int round = 0; round < 20; ++round) {
            for (const std::string name :
                 {"Waves", "Env", "Vectors", "Peaks", "Spec", "Cloud", "Multi"}) {
                GraphData::Bytes bytes = rig.getBytes("Graphs:" + name);
                // The first hit of each round goes to one of the first eight words, in turn, and
                // the others anywhere in the first 120. Each record must therefore hold at least
                // 480 bytes.
                for (int hit = 0; hit < 25; ++hit)
                    std::memcpy(&bytes[4 * (hit == 0 ? round % 8 : random() % 120)],
                                &oddWords[random() % std::size(oddWords)], 4);
                rig.setBytes("Graphs:" + name, bytes);
            }
            // Dragging and opening the menu make the graph use the damaged data for measuring as
            // well, not only for painting.
            rig.dragBy("Peaks", {30, 20});
            rig.rightClick("Peaks");
        }
        for (const std::size_t size : {0, 7, 70, 383, 390, 1000}) {
            const auto cut = [&](const char* name) {
                GraphData::Bytes bytes = graphFamily.describeModules()[0].contents[name];
                return GraphData::Bytes(bytes.begin(),
                                        bytes.begin() + std::min(size, bytes.size()));
            };
            AM_GraphCurves curves;
            curves.read(cut("Waves"));
            // The counts in the record still describe its full length, so the reader has to go by
            // the bytes it was given. What it keeps may not need more room than the cut has.
            EXPECT_LE(curves.getValues(1).size() * 2 * sizeof(float), size);
            AM_MultiGraphCurves multi;
            multi.read(cut("Multi"));
            EXPECT_LE(multi.points.size() * sizeof(vec2), size);
        }
    }
    maltreat("DataGraph");
    maltreat("MultiDataGraph");
}

TEST(DataGraph, HostilePropertiesDoNoHarmToAnyForm) {
    GalleryRig rig(GraphData::dataGraph("G", {10, 10, 120, 60}, "DataGraph Value", "Waves"));
    AM_ViewControl& graph = rig.control("G");
    for (const char* value : {"0", "-1000000000", "1000000000"}) {
        for (const AM_View_Property& row : graph.getPropertyDescriptions())
            graph.setProperty(row.name, 0, value);
        // Setting all properties also overwrites the form, so it is set again afterwards. The last
        // value lies beyond the forms from 0 to 4 and must be survived too.
        for (const char* form : {"0", "1", "2", "3", "4", "10"}) {
            graph.setProperty("PolygonLine", 0, form);
            graph.invalidate();
            // Invalidating alone paints nothing, so the tick is needed to draw each form with the
            // extreme values.
            rig.tick();
        }
    }
}

}  // namespace DataGraph_test
