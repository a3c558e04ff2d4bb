// Cubic segments along y = 1 - (1 - x)^e.
#include "AM_View/Controls/curvetools/UNO_ExpoFormTool.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"

namespace {

// A point of the form, which runs from (0, 0) to (1, 1), and its direction there.
struct FormPlace {
    // Lies in the unit square; buildForm() maps it to the curve.
    vec2 point;
    vec2 tangent;
};

// At a share of the way, which is measured as x + y so that steep parts get points too.
FormPlace findFormPlace(double exponent, double share) {
    constexpr int halvings = 48;
    // On the form v = u^e, and x + y = 2 * share, so the loop looks for the u at which u + u^e
    // equals this sum. For e = 2 and a share of 0.5 the sum is 1, which gives u = 0.618 and the
    // point (0.382, 0.618).
    const double sum = 2.0 * (1.0 - share);  // of u = 1 - x and v = 1 - y
    double low = 0.0;
    double high = 1.0;
    for (int i = 0; i < halvings; ++i) {
        const double middle = (low + high) / 2.0;
        (middle + std::pow(middle, exponent) < sum ? low : high) = middle;
    }
    // The upper limit stays above 0, so the power below remains finite for exponents under 1 at
    // the end of the form.
    const double u = high;
    const double v = std::clamp(sum - u, 0.0, 1.0);
    // The slope dy/dx is e * u^(e - 1); its angle gives a tangent of unit length.
    const double angle = std::atan(exponent * std::pow(u, exponent - 1.0));
    return {{static_cast<float>(1.0 - u), static_cast<float>(1.0 - v)},
            {static_cast<float>(std::cos(angle)), static_cast<float>(std::sin(angle))}};
}

// The handles lie along the tangents, and are so long that the segment meets the form halfway.
UnoSpline::Handles fitFormSegment(const FormPlace& start, vec2 halfway, const FormPlace& end) {
    constexpr float smallestBend = 1e-4f;
    const float bend = start.tangent.cross(end.tangent);
    // With nearly parallel tangents the divisions below would blow up, and a straight segment is
    // close enough.
    if (std::abs(bend) < smallestBend)
        return {UnoSpline::straightOutHandle, UnoSpline::straightInHandle};
    // A cubic's middle is the middle of its chord plus 3/8 of (start tangent * outLength - end
    // tangent * inLength). Solved for the bracket this gives 8/3, and a cross product with one
    // tangent removes its term and leaves the other length.
    const vec2 bulge = (halfway - start.point.towards(end.point, 0.5f)) * (8.0f / 3.0f);
    const float outLength = std::max(bulge.cross(end.tangent) / bend, 0.0f);
    const float inLength = std::max(bulge.cross(start.tangent) / bend, 0.0f);
    return UnoSpline::normalizeSegment({start.point, start.point + start.tangent * outLength,
                                        end.point - end.tangent * inLength, end.point},
                                       true);
}

}  // namespace

UNO_ExpoFormTool::UNO_ExpoFormTool()
    : Abstract_UNO_Edit({.hint = {"UnoSplineWave.ExpoForm",
                                  "Click & drag: Exponentially Form selection or segments."},
                         .snap = Snap::onDrag}) {}

UNO_Hint UNO_ExpoFormTool::getCursor(UNO_Part part) const {
    return part == UNO_Part::point || part == UNO_Part::segment ? traits().hint : UNO_Hint{};
}

void UNO_ExpoFormTool::selectRun() {
    UnoSpline::Array& curve = workSpline();
    const int pressed = target().index;
    const bool isSegment = target().part == UNO_Part::segment;
    // A pressed segment gives its two ends. A pressed point takes in the segments on both sides:
    // point 3 gives 2 to 4, point 0 only 0 to 1.
    run_ = {isSegment ? pressed : std::max(pressed - 1, 0),
            std::min(pressed + 1, curve.numPoints - 1)};
    // Only a press on a selected segment keeps the selection, so that the run can grow over its
    // selected neighbours below.
    if (!isSegment || !isSelected(curve, pressed))
        selectAll(curve, false);
    for (UnoSpline::Point& point : pointsOf(curve, run_))
        point.set(UnoSpline::Point::selected, true);
    while (isSelected(curve, run_.first - 1))
        --run_.first;
    while (isSelected(curve, run_.last + 1))
        ++run_.last;
}

void UNO_ExpoFormTool::MouseDown(vec2 position) {
    UnoSpline::Array& curve = workSpline();
    selectRun();
    const vec2 start = positionOf(run_.first);
    const vec2 end = positionOf(run_.last);
    // A run without width or height leaves no share to measure, so it is emptied and MouseDrag()
    // only restores the curve.
    if (start.x == end.x || start.y == end.y) {
        selectAll(curve, false);
        run_ = {};
    } else if (run_.last == run_.first + 1 && curve.splitAtX(start.towards(end, 0.5f).x)) {
        // The split puts the new point at the old run_.last and moves the end up by one: a run
        // from 2 to 3 selects point 3 and becomes 2 to 4.
        setSelected(curve, run_.last++, true);
    }
    prepared_ = curve;
    MouseDrag(position);
}

void UNO_ExpoFormTool::MouseDrag(vec2 position) {
    // Each drag starts again from the curve as prepared at the press, so forms don't pile up on
    // each other.
    workSpline() = prepared_;
    if (run_.first < run_.last)
        buildForm(position);
}

void UNO_ExpoFormTool::buildForm(vec2 position) {
    constexpr AM_ValueRange reachable{0.01f, 0.99f};
    constexpr AM_ValueRange inner{0.0001f, 0.9999f};  // a point above an end would replace it
    const AM_ValueRange across{positionOf(run_.first).x, positionOf(run_.last).x};
    const AM_ValueRange up{positionOf(run_.first).y, positionOf(run_.last).y};
    // Solves 1 - y = (1 - x)^e for e, so that the form passes through the mouse: shares of 0.5
    // across and 0.75 up give 2. The clamp keeps both logarithms finite and the divisor away from
    // 0.
    const double exponent = std::log1p(-reachable.clamp(up.shareOf(position.y))) /
                            std::log1p(-reachable.clamp(across.shareOf(position.x)));

    const double step = 1.0 / (run_.last - run_.first);
    auto& points = workSpline().Points;
    for (int i = run_.first; i < run_.last; ++i) {
        const double share = (i - run_.first) * step;
        const FormPlace start = findFormPlace(exponent, share);
        const UnoSpline::Handles handles =
            fitFormSegment(start, findFormPlace(exponent, share + step / 2).point,
                           findFormPlace(exponent, share + step));
        // The ends of the run stay where they are, and so do their handles that point out of it.
        if (i > run_.first)
            points[i].position = {across.at(inner.clamp(start.point.x)), up.at(start.point.y)};
        points[i].outHandle = handles.out;
        points[i + 1].inHandle = handles.in;
    }
}
