// Fitting curves to samples, and sampling curves.
#include "AM_View/ControlsForThemes/curves/AM_CurveExchange.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/geometry/AM_CurveFitting.h"
#include "AM_View/geometry/AM_SplineMorph.h"
#include "AM_View/geometry/UnoSpline_Selection.h"
#include "wavetables/analysis/WavetableAnalysis.h"

namespace {

constexpr float importTolerances[] = {0.000001f, 0.000003f, 0.000009f, 0.000081f,
                                      0.000243f, 0.000729f, 0.0021f,   0.0063f,
                                      0.018f,    0.06f,     0.24f};

// Unless the last sample is to lie at the cycle's end, the first is repeated there.
AM_Path makeCyclePath(std::span<const double> samples, const ImportSettings& settings) {
    constexpr double largestJoinedGap = 0.01;
    const auto count = static_cast<double>(samples.size());
    const double gap = samples.back() - samples.front();
    const bool joinsEnds = settings.optimizesEnds && std::abs(gap) < largestJoinedGap;
    const bool isClosed = !joinsEnds && !settings.optimizesPhase;
    const double numSteps = isClosed ? count : count - 1.0;
    const double slope = joinsEnds ? gap / numSteps : 0.0;

    AM_Path path;
    for (double i = 0.0; const double sample : samples) {
        path.push_back({static_cast<float>(i / numSteps),
                        static_cast<float>(0.5 * sample + 0.5 + (i - count / 2.0) * slope)});
        ++i;
    }
    if (isClosed)
        path.push_back({1.0f, path.front().y});
    return path;
}

std::vector<UnoSpline::Array> fitTypicalCycles(WavetableAnalysis analysis,
                                               const ImportSettings& settings) {
    constexpr uint32_t fewestBins = 256;
    const bool isKnownMode = settings.dissimilarity >= 0 && settings.dissimilarity <= 4;
    const std::vector<std::size_t> chosen =
        analyzePeaks(analysis, std::clamp(settings.maxFrames, 2, 16),
                     fewestBins << std::clamp(settings.precision, 0, 3), settings.takesAllFrames,
                     static_cast<SelectionMode>(isKnownMode ? settings.dissimilarity : 0))
            .frameIndices;
    const std::vector<std::vector<double>> cycles = analyzeFrames(analysis, chosen);
    const std::vector<float> places = convertAnalysisResult(analysis, chosen);

    std::vector<UnoSpline::Array> curves;
    for (std::size_t i = 0; i < cycles.size(); ++i) {
        if (auto curve = fitCurveToCycle(cycles[i], settings)) {
            curve->curvePosition =
                std::clamp(AM_PixelRect::truncate(100.0f * places.at(i)), 0, 100);
            curves.push_back(*curve);
        }
    }
    std::ranges::stable_sort(curves, {}, &UnoSpline::Array::curvePosition);
    return curves;
}

void appendCurveFrame(std::vector<float>& table, const UnoSpline::Array& curve) {
    for (int sample = 0; sample < samplesPerExportedFrame; ++sample) {
        const float share = static_cast<float>(sample) / (samplesPerExportedFrame - 1);
        const float x = std::lerp(firstX(curve), lastX(curve), share);
        table.push_back(2.0f * curve.getValueAtX(x, true) - 1.0f);
    }
}

}  // namespace

std::optional<UnoSpline::Array> fitCurveToCycle(std::span<const double> samples,
                                                const ImportSettings& settings) {
    constexpr int effort = 1000;
    if (samples.size() < 2)
        return std::nullopt;
    SplineFitter fitter;
    fitter.samples = makeCyclePath(samples, settings);
    fitter.iterations = fitter.maxSubset = effort;
    const float tolerance =
        importTolerances[std::clamp<int>(settings.tolerance, 0, std::size(importTolerances) - 1)];
    if (settings.reticulator == ImportSettings::smooth)
        fitter.resampleSplineByLength(settings.maxPoints, tolerance);
    else if (settings.reticulator == ImportSettings::linear)
        fitter.resampleByLength(settings.maxPoints, tolerance);
    else
        fitter.approximateSamples(settings.maxPoints, tolerance);
    return settleEdit(fitter.curve, {}) ? std::optional(fitter.curve) : std::nullopt;
}

std::vector<UnoSpline::Array> wavefile_2_multiple(std::span<const double> samples,
                                                  uint32_t sampleRate,
                                                  const ImportSettings& settings) {
    constexpr uint32_t usualRate = 44100;
    constexpr uint32_t mostFrames = 32;
    constexpr double shiftTolerance = 0.04;
    constexpr uint32_t transformLength = 1024;
    try {
        return fitTypicalCycles(
            analyzeSignalToWavetable(samples, mostFrames, sampleRate > 0 ? sampleRate : usualRate,
                                     shiftTolerance, transformLength),
            settings);
    } catch (const std::exception& error) {
        AM_STD::trace("wavefile_2_multiple: %s", error.what());
        return {};
    }
}

std::vector<float> renderCurveWavetable(std::span<const UnoSpline::Array> curves) {
    std::vector<float> table;
    const auto morph = std::make_unique<UnoSpline::MorphLogicSet>();
    std::size_t next = 0;  // the first curve behind the frame
    for (int frame = 0; frame < numExportedFrames; ++frame) {
        while (next < curves.size() && curves[next].curvePosition <= frame) {
            if (++next < curves.size())
                morph->prepare(curves[next - 1], curves[next]);
        }
        const UnoSpline::Array& before = curves[std::max<std::size_t>(next, 1) - 1];
        if (next == curves.size() || frame <= before.curvePosition) {
            appendCurveFrame(table, before);
        } else {
            const auto span = static_cast<float>(curves[next].curvePosition - before.curvePosition);
            appendCurveFrame(
                table, morph->curveAt(static_cast<float>(frame - before.curvePosition) / span));
        }
    }
    return table;
}
