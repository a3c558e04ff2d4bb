// The gallery's curves: a module with a set of eight, the curve editor and its palette.
#include "AM_View/ControlsForThemes/curves/AM_CurveModule.h"
#include "support/editor/SkinText.h"
#include "support/gallery/Gallery.h"

namespace {

// Builds a module with eight curves, their positions, a heard curve and three guides, and a page
// with a curve editor and a palette that works on it. The editor is bound to a single parameter,
// the descriptor, which names the module's other parameters. Those names must therefore agree with
// the parameters added here. Values that aren't plain numbers travel as bytes in the module's
// contents, under the name of their parameter.
constexpr int numGalleryCurves = 8;

UnoSpline::Array makeGalleryCurve(std::initializer_list<vec2> places) {
    UnoSpline::Array curve;
    for (const vec2 place : places)
        curve.insertPoint({.position = place});
    // Comes after the last point, so that it works on the whole curve.
    curve.sanitize();
    return curve;
}

std::vector<GalleryModule> describeCurveModules() {
    // "Curves" is the module's name before the colon, and "Curve%d" must yield the names given in
    // the loop below, "Curve1" to "Curve8".
    const ModuleDescriptor descriptor{.numCurves = numGalleryCurves,
                                      .switchModule = "Curves",
                                      .switchParameter = "Listen",
                                      .curveModule = "Curves",
                                      .curvePattern = "Curve%d",
                                      .positionsParameter = "Pos",
                                      .preListenParameter = "Heard",
                                      .guideModule = "Curves",
                                      .guideParameters = {"Guide1", "Guide2", "Guide3"}};
    // Three curves are in use, at 0, 50 and 100, and the first is also selected for editing. The
    // other five entries are zeroed, so they carry no flags.
    const CurvePosition positions[numGalleryCurves] = {
        {0, CurvePosition::inUse | CurvePosition::editSelected},
        {50, CurvePosition::inUse},
        {100, CurvePosition::inUse}};
    // Each size is taken from the very object whose bytes are stored, so the two can't drift apart
    // when a type changes.
    GalleryModule module{"Curves: Curves",
                         {{"CurveMD", "Descriptor", ComplexType::none, sizeof(descriptor), 0},
                          {"Pos", "Positions", positionsComplexType, sizeof(positions), 0},
                          {"Morph", "CurveMorph", ParamKind::continuous, 0, 100, 0},
                          {"Listen", "Listen", ParamKind::integer, 0, 1, 0}},
                         {{"CurveMD", bytesOf(descriptor)}, {"Pos", bytesOf(positions)}}};
    // Adds the parameter and its bytes together under one name; a curve needs both.
    const auto add = [&](const std::string& name, const UnoSpline::Array& curve) {
        module.parameters.emplace_back(name, name, curveComplexType, sizeof(curve), 0);
        module.contents[name] = bytesOf(curve);
    };
    const UnoSpline::Array peaks =
        makeGalleryCurve({{0, 0.5f}, {0.25f, 1}, {0.5f, 0.25f}, {0.75f, 0.75f}, {1, 0.5f}});
    const UnoSpline::Array triangle = makeGalleryCurve({{0, 0}, {0.5f, 1}, {1, 0}});
    const UnoSpline::Array saw = makeGalleryCurve({{0, 1}, {1, 0}});
    // Counts from 1 as the names do: Curve1 has the peaks, Curve2 the triangle, and Curve3 to
    // Curve8 the falling saw.
    for (int i = 1; i <= numGalleryCurves; ++i)
        add("Curve" + std::to_string(i), i == 1 ? peaks : i == 2 ? triangle : saw);
    // Starts out equal to Curve1, the one selected for editing.
    add("Heard", peaks);
    // Takes the names from the descriptor, so the guides exist under exactly the names it
    // announces.
    for (const char* guide : descriptor.guideParameters)
        add(guide, triangle);
    return {module};
}

std::string makeCurvePage() {
    // The palette finds its editor through the property "client", which holds the editor's name,
    // so renaming one means changing both.
    std::string page = Skin::control("UnoSplineWave", "Editor", {20, 20, 820, 430}) +
                       Skin::property("Editor", "Top Inset", "20") +
                       Skin::property("Editor", "Grid X Label Y", "386") +
                       Skin::parameter("Editor", "Module Descriptor", "Curves:CurveMD") +
                       Skin::control("Palette", "Tools", {850, 20, 340, 530}) +
                       Skin::property("Tools", "Cell Width", "50") +
                       Skin::property("Tools", "Label Inset X", "1") +
                       Skin::property("Tools", "client", "Editor");
    // The first pair fixes the type for the bare braces after it. Its suffix u matters: 0x14181DFF
    // alone would be an int, which can't hold 0x8A96A4FF.
    for (const auto& [slot, rgba] : {std::pair{0, 0x14181DFFu},
                                     {1, 0x20262EFFu},
                                     {2, 0x2C343EFFu},
                                     {19, 0x46515EFFu},
                                     {20, 0x8A96A4FFu}})
        page += Skin::slotColour("Editor", slot, rgba);
    for (const auto& [slot, rgba] :
         {std::pair{0, 0x14181DFFu}, {3, 0x2C343EFFu}, {4, 0x2F6F8FFFu}, {6, 0xD8DEE6FFu}})
        page += Skin::slotColour("Tools", slot, rgba);
    return page;
}

}  // namespace

extern const GalleryFamily curveFamily{"Curves", describeCurveModules, makeCurvePage};
