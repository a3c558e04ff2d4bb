// From a stroke of the mouse to points of the curve.
#include "AM_View/ControlsForThemes/curvetools/UNO_Paint_Tool.h"

#include "AM_View/geometry/AM_CurveFitting.h"
#include "AM_View/geometry/AM_PathThinning.h"
#include "AM_View/geometry/UnoSpline_Ranges.h"

// Collects a stroke as a path and writes it over the curve. During the drag the thinned path goes
// in point by point; the release puts a fitted curve in its place. A path of one point has no
// width, so it sets a height at its x instead. The press must come first, since the later steps
// read the path's ends.
UNO_Hint UNO_Paint_Tool::getCursor(UNO_Part part) const {
    if (part == UNO_Part::point)
        return {"UnoSplineWave.Arrow", "click & drag: Move points (multiple if selected)."};
    return {"UnoSplineWave.Paint", "click & drag: Paint freeform curve"};
}

vec2 UNO_Paint_Tool::attractedToCurve(vec2 position) const {
    constexpr float reach = 0.1f;
    const float level = workSpline().getValueAtX(position.x, true);
    return {position.x, std::abs(level - position.y) <= reach ? level : position.y};
}

void UNO_Paint_Tool::MouseDown(vec2 position) {
    path_.assign(1, attractedToCurve(limitedToCurve(position)));
    numReduced_ = 0;
}

void UNO_Paint_Tool::MouseDrag(vec2 position) {
    extendPath(limitedToCurve(position));
    if (path_.size() < 2)
        setValueAt(path_.back());
    else
        commitPath();
}

void UNO_Paint_Tool::extendPath(vec2 position) {
    constexpr std::size_t longestRawTail = 30;
    constexpr float thinningTolerance = 0.001f;
    const float start = path_.front().x;
    // True unless x lies strictly between the start and the mouse. From 0.2, with the mouse back
    // at 0.4, a point at 0.5 is dropped, which keeps x running in one direction.
    const auto isPassed = [&](float x) { return !((x - start) * (position.x - x) > 0.0f); };
    while (path_.size() > 1 && isPassed(path_.back().x))
        path_.pop_back();
    // Back at the start's x, the new position replaces the first point.
    if (position.x == start)
        path_.clear();
    path_.push_back(position);

    // Dropped points may have been among the reduced ones, so the count must shrink with the path.
    numReduced_ = std::min(numReduced_, path_.size() - 1);
    if (path_.size() > numReduced_ + longestRawTail) {
        reducePoints(path_, thinningTolerance, numReduced_);
        numReduced_ = path_.size() - 1;
    }
}

void UNO_Paint_Tool::commitPath() {
    constexpr float smallestDistance = 0.01f;
    UnoSpline::Array stroke;
    float previous = path_.front().x;
    for (const vec2& point : path_) {
        // The first and last points always go in, so the stroke keeps its full width.
        if (stroke.numPoints == 0 || &point == &path_.back() ||
            std::abs(point.x - previous) >= smallestDistance) {
            stroke.insertPoint({.position = point});
            previous = point.x;
        }
    }
    insertOverRange(workSpline(), stroke, true);
}

void UNO_Paint_Tool::setValueAt(vec2 position) {
    workSpline().splitAtX(position.x);
    const auto points = pointsOf(workSpline(), findPointsAt(workSpline(), position.x));
    const auto nearest = std::ranges::min_element(points, {}, [&](const UnoSpline::Point& point) {
        return std::abs(point.position.y - position.y);
    });
    if (nearest != points.end())
        nearest->position.y = position.y;
}

void UNO_Paint_Tool::MouseUp() {
    constexpr int samplesPerPoint = 3;
    constexpr float fittingTolerance = 0.0001f;
    if (path_.size() < 2)
        return setValueAt(path_.back());

    SplineFitter fitter;
    fitter.samples = path_;
    std::ranges::sort(fitter.samples, {}, &vec2::x);
    fitter.samples.back() = attractedToCurve(fitter.samples.back());
    const int count = static_cast<int>(path_.size());
    // Short strokes keep their count, longer ones get a third: 5 stays 5, 30 becomes 10.
    fitter.resampleSplineByLength(count < 2 * samplesPerPoint ? count : count / samplesPerPoint,
                                  fittingTolerance);
    insertOverRange(workSpline(), fitter.curve, true);
}
