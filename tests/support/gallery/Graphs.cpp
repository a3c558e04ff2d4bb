// The gallery's data graphs.
#include "support/editor/SkinText.h"
#include "support/gallery/Gallery.h"
#include "support/gallery/GraphData.h"

#include <numbers>

namespace {

constexpr float graphTurn = 2 * std::numbers::pi_v<float>;

// Everything else stays zero, and callers change what they need afterwards.
DataGraphValueRecord describeGraphCurves(int numCurves, int numValues) {
    DataGraphValueRecord record{};
    record.numCurves = numCurves;
    record.numValues = numValues;
    record.kinds.fill(1);
    return record;
}

GraphData::Bytes makeGraphWaves() {
    // The levels and scales keep the curves apart: the sine runs from 0.54 to 0.90 and the decay
    // within 0.10 and 0.46. The formula reads both from the record, so the drawn heights agree
    // with the numbers stored beside them.
    DataGraphValueRecord record = describeGraphCurves(2, 512);
    std::ranges::copy("Sine", record.names[0]);
    std::ranges::copy("Decay", record.names[1]);
    std::ranges::copy("two waves", record.text);
    record.zeroLevels = {0.72f, 0.28f};
    record.scales = {0.18f, 0.18f};
    record.axisFirst = 0.125f;
    return GraphData::makeCurves(record, [&](int curve, float x) {
        const float wave = curve == 0 ? std::sin(2 * graphTurn * x)
                                      : std::sin(12 * graphTurn * x) * std::exp(-3 * x);
        return record.zeroLevels[curve] + record.scales[curve] * wave;
    });
}

// Minima and maxima take turns.
GraphData::Bytes makeGraphEnvelope() {
    DataGraphValueRecord record = describeGraphCurves(1, 1024);
    record.outlineForms[0] = DataGraphValueRecord::bandForm;
    // The formula keeps its side between calls and so depends on being called once for each value,
    // in order. The first call turns the side to -1, which makes even indices minima and odd ones
    // maxima. Around x = 0.125 the pair is about 0.23 and 0.77.
    return GraphData::makeCurves(record, [side = 1.0f](int, float x) mutable {
        side = -side;
        return 0.5f + side * 0.4f * std::exp(-3 * x) * std::abs(std::sin(2 * graphTurn * x));
    });
}

GraphData::Bytes makeGraphVectors() {
    DataGraphValueRecord record = describeGraphCurves(3, 16);
    record.kinds[0] = DataGraphValueRecord::vectors;
    // Row 0 holds the places themselves. The other two rows fall along them, from 1.6 to 0.4 and
    // from 0.9 to 0.225.
    return GraphData::makeCurves(record, [](int row, float x) {
        return row == 0 ? x : (row == 1 ? 1.6f : 0.9f) / (1 + 3 * x);
    });
}

GraphData::Bytes makeGraphScope() {
    ScopeRecord scope;
    for (std::size_t index = 0; index < scope.size(); ++index) {
        const float angle = 3 * graphTurn * float(index) / float(scope.size());
        // The two sines together stay within 100 of the middle, so the result lies between 28 and
        // 228 and fits a byte.
        scope[index] = uint8_t(128 + 70 * std::sin(angle) + 30 * std::sin(3 * angle));
    }
    return bytesOf(scope);
}

GraphData::Bytes makeGraphCloud() {
    // At two floats a point this fills the 16384 bytes of the parameter "Cloud" exactly; more
    // points would be cut off there.
    std::array<vec2, 2048> points;
    float angle = 0;
    for (vec2& point : points) {
        // The angle moves on before it is used, so the last point completes the turn and closes
        // the figure.
        angle += graphTurn / float(points.size());
        point = vec2{std::sin(3 * angle), std::sin(4 * angle)} * 85;
    }
    return bytesOf(points);
}

GraphData::Bytes makeGraphOfAllStyles() {
    std::vector<GraphData::Curve> curves;
    for (uint32_t style = 0; style < 5; ++style) {
        // The number of the style is also the curve's colour number, from 0 to 4.
        GraphData::Curve& curve = curves.emplace_back(style, MultiGraphCurve::Style{style});
        for (int step = 0; step <= 24; ++step) {
            const float x = float(step) / 24;
            const float hump = std::sin(x * graphTurn / 2);
            // Styles 0 to 3 stand side by side, each 0.189 wide in a column of 0.21: style 2
            // starts at 0.57 and ends at 0.759. Style 4 has its axes swapped and runs up the left
            // edge, no further in than 0.12, where the others have not begun.
            curve.points.push_back(
                style == 4 ? vec2{0.12f * hump, x}
                           : vec2{0.15f + 0.21f * (float(style) + 0.9f * x), 0.1f + 0.7f * hump});
        }
    }
    return GraphData::makeMultiGraph({}, curves);
}

std::vector<GalleryModule> describeGraphModules() {
    using enum ComplexType;
    constexpr uint32_t shown = ParamFlag::readOnly | ParamFlag::hidden;
    // The room after the record is for 4096 floats. The largest blocks here use 1024, and the rest
    // of the buffer is zeros.
    constexpr float curvesSize = sizeof(DataGraphValueRecord) + 16384;
    // Static, so that the names outlive this call, as the returned descriptions do.
    static constexpr ValueName scopeSources[] = {"none", "ModWhl", "Graphs:Tap"};
    // A saw of 220 Hz that rises from -2 to 2 in each cycle.
    const auto saw = [](double time) { return 4 * (std::fmod(time * 220, 1.0) - 0.5); };
    return {{"Graphs: Graphs",
             {{"Waves", "Waves", bytes, curvesSize, 0, shown},
              {"Env", "Envelope", bytes, curvesSize, 0, shown},
              {"Vectors", "Vectors", bytes, curvesSize, 0, shown},
              {"Peaks", "Peaks", bytes, curvesSize, 0, shown},
              {"Scope", "Scope", bytes, sizeof(ScopeRecord), 0, shown},
              {"Spec", "Spectrum", none, sizeof(SpectrumRecord), 0, shown},
              {"Cloud", "Cloud", points, 16384, 0, shown},
              {"Multi", "Curves", none, 4096, 0, shown},
              {"Axes", "Axes", none, sizeof(RenderConfigRecord), 0, shown},
              {"Sample", "Sample Path", text, 512, 0},
              {"Update", "Update", ParamKind::meter, 0, 100, 0},
              {"Pos", "Position", ParamKind::meter, 0, 100, 0},
              {"Zoom", "Zoom", ParamKind::continuous, 0, 4, 2},
              {"Grid", "Grid", ParamKind::integer, 0, 3, 2},
              {"Tap", "Tap", ParamKind::continuous, 0, 1, 0, 0x10000},
              {"Src1", "Scope Source 1", ParamKind::integer, 0, 2, 0, 0, scopeSources},
              {"Src2", "Scope Source 2", ParamKind::integer, 0, 2, 0, 0, scopeSources}},
             {{"Waves", makeGraphWaves()},
              {"Env", makeGraphEnvelope()},
              {"Vectors", makeGraphVectors()},
              {"Peaks", GraphData::makePeaks({{100, -12}, {200, -6}, {300, -20}, {2450, -40}})},
              {"Scope", makeGraphScope()},
              {"Spec", GraphData::makeSpectrum(saw)},
              {"Cloud", makeGraphCloud()},
              {"Multi", makeGraphOfAllStyles()},
              {"Axes", bytesOf(RenderConfigRecord{})}}}};
}

std::string makeGraphPage() {
    // The next free cell, shared by the helpers below, so the order of the calls is the layout of
    // the page.
    int cell = 0;
    // The cell moves on after the bounds are made: cell 4 gives 410, 188. Twelve cells fit the
    // page's height of 720, since a fifth row would start at 716.
    const auto nextBounds = [&] {
        const AM_Rect bounds{15 + 395 * float(cell % 3), 12 + 176 * float(cell / 3), 380, 166};
        return ++cell, bounds;
    };
    const auto graph = [&](const char* name, const char* port, const char* parameter) {
        return GraphData::dataGraph(name, nextBounds(), port, parameter);
    };
    const auto curves = [&](const char* name, const char* parameter, int form) {
        return graph(name, "DataGraph Value", parameter) +
               Skin::property(name, "PolygonLine", std::to_string(form));
    };

    // Each statement makes one graph. Two in one sum could swap their cells, because C++ does not
    // fix which operand of + is evaluated first.
    std::string page = curves("Lines", "Waves", 0);
    page += Skin::parameter("Lines", "Grid Y Level", "Graphs:Grid");
    // This graph and the next show the same waves as Lines in other forms, just as Penned and Band
    // share one envelope.
    page += curves("Averaged", "Waves", 1) + Skin::property("Averaged", "hexagonClip", "20") +
            Skin::property("Averaged", "Label Position", "center");
    page += curves("Outlined", "Waves", 4) + Skin::property("Outlined", "OffsetFunction", "1") +
            Skin::property("Outlined", "OffsetFunctionDepth", "80") +
            Skin::property("Outlined", "Screen", "1");
    page += curves("Penned", "Env", 3);
    page += curves("Band", "Env", 4);
    page += curves("Vectors", "Vectors", 0);
    page += curves("Peaks", "Peaks", 4);
    page += graph("Scope", "Oscilloscope", "Scope");
    page += graph("Spectrum", "Plain Spectrum", "Spec") +
            Skin::property("Spectrum", "range dB", "96") +
            Skin::property("Spectrum", "FontSize", "8");
    page += graph("Cloud", "Points", "Cloud");

    // This control is not made by dataGraph, so it takes its cell and its colours here.
    page += Skin::control("MultiDataGraph", "Multi", nextBounds()) +
            Skin::parameter("Multi", "RenderData", "Graphs:Multi");
    // Slots 0 to 4 have the same numbers as the colours that makeGraphOfAllStyles gives its five
    // curves.
    for (const auto& [slot, colour] : std::map<int, uint32_t>{{0, 0xFFB040FF},
                                                              {1, 0x50B0FFFF},
                                                              {2, 0x70E08080},
                                                              {3, 0xFF70B0FF},
                                                              {4, 0xE0E0E0FF},
                                                              {10, 0x101214FF},
                                                              {11, 0x50565CFF},
                                                              {14, 0x606060B0}})
        page += Skin::slotColour("Multi", slot, colour);
    return page;
}

}  // namespace

extern const GalleryFamily graphFamily{"Graphs", describeGraphModules, makeGraphPage};
