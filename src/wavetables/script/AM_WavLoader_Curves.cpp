// The commands that build curves: Curve, PX and FitCurve.
#include "AM_STD/AM_Text.h"
#include "AM_STD/AM_Trace.h"
#include "AM_View/geometry/AM_CurveFitting.h"
#include "AM_View/geometry/UnoSpline_Text.h"
#include "wavetables/script/AM_WavLoader.h"

#include <bit>

namespace {

// Builds the curves of a script, which live in `curves` and are found by id. Curve finds or adds
// one and sets how it morphs, PX adds a point to the newest, and FitCurve replaces a curve's
// spline with one fitted to a frame of a table. The arguments come from settings_, where the
// parsed line has left them.
constexpr size_t mostCurves = 1024;
constexpr size_t fittedSamples = 2040;  // of a frame's 2,048

// A text that isn't two words gives (0, 0). False for a pair that isn't finite.
bool readBitPatterns(const std::optional<std::string>& text, vec2& pair) {
    // A text that was not given is no error; the pair keeps the value it had.
    if (!text)
        return true;
    uint32_t x = 0;
    uint32_t y = 0;
    // The first number may have been read before the second failed, so both are reset.
    if (AM_STD::SScanf(*text, "%X/%X", &x, &y) != 2)
        x = y = 0;
    // The numbers are the bits of floats, which keeps values exact: "3F800000/BF000000" is (1,
    // -0.5).
    pair = {std::bit_cast<float>(x), std::bit_cast<float>(y)};
    return std::isfinite(pair.x) && std::isfinite(pair.y);
}

AM_Path pathOfFrame(WaveScript::ConstFrame frame) {
    AM_Path path;
    for (size_t i = 0; i < fittedSamples; ++i) {
        // Positions run from 0 for the first sample to exactly 1 for sample 2,039. Values that
        // aren't finite become 0, so that the fitter never meets one.
        path.push_back({static_cast<float>(i) / static_cast<float>(fittedSamples - 1),
                        std::isfinite(frame[i]) ? frame[i] : 0.0f});
    }
    return path;
}

}  // namespace

AM_WavLoader::Curve* AM_WavLoader::findOrAddCurve(int id) {
    const auto found = std::ranges::find(curves, id, &Curve::id);
    if (found != curves.end())
        return &*found;
    // Adding a curve can move the others in memory, so a pointer from here is good only until the
    // next one is added.
    return curves.size() < mostCurves ? &curves.emplace_back(Curve{id, {}}) : nullptr;
}

AM_WavLoader::Result AM_WavLoader::selectCurve() {
    const WaveScript::CurveSettings& wanted = settings_.curve;
    Curve* curve = findOrAddCurve(wanted.id);
    if (!curve)
        return Result::badLine;
    // Ids from 100 on have a curve but no morph position. A negative id turns into a huge number
    // here and is left out as well.
    if (static_cast<size_t>(wanted.id) < morphPositions.size())
        morphPositions[static_cast<size_t>(wanted.id)] = wanted.morphPosition;
    curve->spline.morphMode = wanted.morphMode;
    AM_STD::trace("Curve ID=%d MorphPosition=%f MorphType=%d", wanted.id, wanted.morphPosition,
                  wanted.morphMode);
    return Result::ok;
}

// The point goes to the curve that was made last.
AM_WavLoader::Result AM_WavLoader::addPoint() {
    const WaveScript::PointTexts& texts = settings_.point;
    UnoSpline::Point point;
    // One bad pair is enough to reject the whole point.
    if (!readBitPatterns(texts.position, point.position) ||
        !readBitPatterns(texts.inHandle, point.inHandle) ||
        !readBitPatterns(texts.outHandle, point.outHandle) ||
        !readBitPatterns(texts.morphTarget, point.morphTarget))
        return Result::badLine;
    // Before there is a curve, the point is dropped and the line still succeeds.
    if (!curves.empty())
        curves.back().spline.insertPoint(point);
    return Result::ok;
}

AM_WavLoader::Result AM_WavLoader::fitCurve() {
    AM_STD::trace("------------------------\nCurveFit\n");
    const WaveScript::CurveSettings& wanted = settings_.curve;
    Curve* curve = findOrAddCurve(wanted.id);
    if (!curve)
        return Result::badLine;

    SplineFitter fitter;
    fitter.samples = pathOfFrame(getTable(settings_.source).frame(settings_.startFrame));
    AM_STD::trace("simplifyPath %d -> %d", fittedSamples, fitter.samples.size());
    fitter.iterations = wanted.maxRounds;
    fitter.maxSubset = wanted.simplifyTo;
    // The fitter starts with what earlier lines have left of the effort, and its remainder is
    // stored again below, so many FitCurve lines share one allowance.
    fitter.effort = fittingEffort_;
    fitter.approximateSamples(wanted.maxPoints, wanted.maxError);
    fittingEffort_ = fitter.effort;
    // Points that PX had added to this curve are replaced too.
    curve->spline = fitter.curve;
    AM_STD::traceText(UnoSpline::toCurveText(curve->spline, false, curve->id));
    return Result::ok;
}
