// A drag step of the curve editor's dearest tools, and its dearest commands, on a crowded curve.
#include "AM_View/ControlsForThemes/curvetools/UNO_ExpoFormTool.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_PointTools.h"
#include "AM_View/ControlsForThemes/curvetools/UNO_TransformTools.h"
#include "AM_View/geometry/UnoSpline_Ranges.h"
#include "AM_View/geometry/UnoSpline_Shaping.h"

#include <benchmark/benchmark.h>

namespace {

// Inserts 251 points, one at each end and 249 between, at steps of 0.004 in x. The sine keeps y
// within 0 and 1, and `radians` is the angle it sweeps over the width, so 60 gives about nine and
// a half waves.
UnoSpline::Array makeCrowdedCurve(float radians) {
    constexpr int numSegments = 250;
    UnoSpline::Array curve;
    for (int i = 0; i <= numSegments; ++i) {
        const float x = static_cast<float>(i) / numSegments;
        curve.insertPoint({.position = {x, 0.5f + 0.5f * std::sin(radians * x)}});
    }
    return curve;
}

// Selects points 1 to `lastSelected`. With 249 that is all but the two end points, with 2 just a
// pair.
template <typename Tool, int lastSelected>
void dragStep(benchmark::State& state) {
    UnoSpline::Array before = makeCrowdedCurve(60.0f);
    for (int i = 1; i <= lastSelected; ++i)
        setSelected(before, i, true);
    UnoSpline::Array curve = before;
    Tool tool;
    tool.beginGesture(curve, {UNO_Part::segment, 1}, false);
    tool.MouseDown({0.005f, 0.5f});
    for (auto _ : state) {
        // Puts the untouched curve back, or each drag would build on the one before. It assigns to
        // the same object because the gesture began on it and the drag calls name no curve. The
        // copy is part of the measured time.
        curve = before;
        tool.MouseDrag({0.9f, 0.7f});
        tool.MouseDragDelta({1.0f, 0.5f});
        benchmark::DoNotOptimize(settleEdit(curve, before));
    }
}
BENCHMARK_TEMPLATE(dragStep, UNO_ExpoFormTool, 249)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(dragStep, UNO_MultiplyTool, 2)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(dragStep, UNO_ExpLogWarpTool, 249)->Unit(benchmark::kMillisecond);
BENCHMARK_TEMPLATE(dragStep, UNO_HandleRotate_Tool, 249)->Unit(benchmark::kMillisecond);

void simplify(benchmark::State& state) {
    for (auto _ : state) {
        // Built anew each time, since an already simplified curve would leave little to do.
        UnoSpline::Array curve = makeCrowdedCurve(60.0f);
        simplifyCurve(curve);
        benchmark::DoNotOptimize(curve.numPoints);
    }
}
BENCHMARK(simplify)->Unit(benchmark::kMillisecond);

void crossings(benchmark::State& state) {
    const UnoSpline::Array first = makeCrowdedCurve(60.0f);
    // Another angle, so that the two waves drift apart and cross.
    const UnoSpline::Array second = makeCrowdedCurve(47.0f);
    for (auto _ : state)
        benchmark::DoNotOptimize(findCrossings(first, second, true));
}
BENCHMARK(crossings)->Unit(benchmark::kMillisecond);

}  // namespace
