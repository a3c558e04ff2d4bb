// The gallery's curve strip, on a module of its own, and the spline wave.
#include "AM_View/ControlsForThemes/curves/AM_CurveModule.h"
#include "support/editor/SkinText.h"
#include "support/gallery/Gallery.h"

namespace {

// The points go in from left to right, so the peak should lie between 0 and 1. With 0.25 the curve
// rises over the first quarter and falls over the rest.
std::vector<std::byte> makeTriangle(float peak) {
    UnoSpline::Array curve;
    for (const vec2 place : {vec2{0, 0}, vec2{peak, 1}, vec2{1, 0}})
        curve.insertPoint({.position = place});
    return bytesOf(curve);
}

std::vector<GalleryModule> describeSplineModules() {
    // This one number sizes the positions, fills the descriptor and bounds the loop, which keeps
    // the three in step.
    constexpr int numCurves = 6;
    // Two of the six slots are in use, at 20 and 80, with the first selected for editing. They
    // pair with the triangles given to Curve1 and Curve2 below.
    const std::array<CurvePosition, numCurves> positions{
        {{20, CurvePosition::inUse | CurvePosition::editSelected}, {80, CurvePosition::inUse}}};
    GalleryModule module{
        "Strip: Strip",
        {{"CurveMD", "Description", ComplexType::none, sizeof(ModuleDescriptor), 0},
         {"Pos", "Positions", positionsComplexType, sizeof(positions), 0},
         {"Morph", "Morph", ParamKind::continuous, 0, 100, 0}},
        {{"CurveMD",
          bytesOf(ModuleDescriptor{
              .numCurves = numCurves, .curveModule = "Strip", .curvePattern = "Curve%d"})},
         {"Pos", bytesOf(positions)},
         {"Curve1", makeTriangle(0.25f)},
         {"Curve2", makeTriangle(0.75f)}}};
    // Starts at 1 so that the names fit the pattern Curve%d in the descriptor, from Curve1 to
    // Curve6.
    for (int number = 1; number <= numCurves; ++number) {
        const std::string name = "Curve" + std::to_string(number);
        module.parameters.emplace_back(name, name, curveComplexType, sizeof(UnoSpline::Array), 0);
    }
    return {module};
}

// The strips share their parameters and differ only in place and line style. Rows are 130 apart
// and 110 high, so style 3 starts at 410.
std::string makeStrip(const std::string& name, int style) {
    // The float factor matters: a computed int inside the braces would be a narrowing conversion,
    // which doesn't compile.
    return Skin::control("UnoSplineSelect", name, {20, 20.0f + 130.0f * style, 600, 110}) +
           Skin::parameter(name, "Module Descriptor", "Strip:CurveMD") +
           Skin::parameter(name, "Curve Position", "Strip:Pos") +
           Skin::parameter(name, "CurveMorph", "Strip:Morph") +
           Skin::property(name, "SelectLine Style", std::to_string(style));
}

// The wave starts at 660, to the right of the strips, which end at 620. It is bound to no
// parameter here.
std::string makeSplinePage() {
    return Skin::colour("defaultPreviewBack", 0x101418FF) +
           Skin::colour("defaultLine", 0xE0E0E0FF) + makeStrip("Strip", 0) +
           makeStrip("Dotted", 1) + makeStrip("Ticked", 2) + makeStrip("Ringed", 3) +
           Skin::control("SplineWave", "Wave", {660, 20, 420, 240});
}

}  // namespace

extern const GalleryFamily splineFamily{"Splines", describeSplineModules, makeSplinePage};
