// Cubic segments along y = 1 - (1 - x)^e.
#include "AM_View/ControlsForThemes/curvetools/UNO_ExpoFormTool.h"

#include "AM_View/Controls/common/AM_ValueMapping.h"

namespace {

// A point of the form, which runs from (0, 0) to (1, 1), and its direction there.
struct FormPlace {
    vec2 point;
    // Of unit length, so a handle's length can be multiplied onto it.
    vec2 tangent;
};

// At a share of the way, which is measured as x + y so that steep parts get points too.
FormPlace findFormPlace(double exponent, double share) {
    constexpr int halvings = 48;
    // Share 0 gives a sum of 2, hence u = v = 1 and the point (0, 0); share 1 gives 0 and the
    // point (1, 1).
    const double sum = 2.0 * (1.0 - share);  // of u = 1 - x and v = 1 - y
    double low = 0.0;
    double high = 1.0;
    for (int i = 0; i < halvings; ++i) {
        // The sum u + u^e grows with u, so halving the interval closes in on the one place that
        // fits. For exponent 1 and share 0.5 the sum is 1, u and v are both 0.5, and the tangent
        // points up at 45 degrees.
        const double middle = (low + high) / 2.0;
        (middle + std::pow(middle, exponent) < sum ? low : high) = middle;
    }
    // The upper bound is above 0 even at share 1, which keeps the power below finite for exponents
    // under 1.
    const double u = high;
    const double v = std::clamp(sum - u, 0.0, 1.0);
    const double angle = std::atan(exponent * std::pow(u, exponent - 1.0));
    return {{static_cast<float>(1.0 - u), static_cast<float>(1.0 - v)},
            {static_cast<float>(std::cos(angle)), static_cast<float>(std::sin(angle))}};
}

// The handles lie along the tangents, and are so long that the segment meets the form halfway.
UnoSpline::Handles fitFormSegment(const FormPlace& start, vec2 halfway, const FormPlace& end) {
    constexpr float smallestBend = 1e-4f;
    // The sine of the angle between the two directions. Near 0 they are parallel, the divisions
    // below would blow up, and a straight segment fits anyway.
    const float bend = start.tangent.cross(end.tangent);
    if (std::abs(bend) < smallestBend)
        return {UnoSpline::straightOutHandle, UnoSpline::straightInHandle};
    // A cubic's middle lies 3/8 of the handles' difference away from the middle of its chord, so
    // 8/3 of the wanted offset equals the out handle minus the in handle. Crossing that with one
    // tangent removes its handle and leaves the length of the other.
    const vec2 bulge = (halfway - start.point.towards(end.point, 0.5f)) * (8.0f / 3.0f);
    // A negative length would turn the handle backwards, so it is limited to none.
    const float outLength = std::max(bulge.cross(end.tangent) / bend, 0.0f);
    const float inLength = std::max(bulge.cross(start.tangent) / bend, 0.0f);
    return UnoSpline::normalizeSegment({start.point, start.point + start.tangent * outLength,
                                        end.point - end.tangent * inLength, end.point},
                                       true);
}

struct FormSegment {
    FormPlace start;
    FormPlace end;
    UnoSpline::Handles handles;
};

FormSegment makeFormSegment(double exponent, double from, double to) {
    const FormPlace start = findFormPlace(exponent, from);
    const FormPlace end = findFormPlace(exponent, to);
    // Halfway means half the share, not half of x, so it is found by the same measure as the ends.
    return {start, end, fitFormSegment(start, findFormPlace(exponent, (from + to) / 2).point, end)};
}

// The largest distance between the segment and the form.
double measureDeviation(const FormSegment& fitted, double exponent) {
    constexpr int numSteps = 24;
    const UnoSpline::Segment segment = UnoSpline::segmentFromPoints(
        {.position = fitted.start.point, .outHandle = fitted.handles.out},
        {.position = fitted.end.point, .inHandle = fitted.handles.in});
    double largest = 0.0;
    // The ends lie on the form by construction, so just the steps between them are measured.
    for (int step = 1; step < numSteps; ++step) {
        const vec2 point = cubicPointAt(segment, static_cast<float>(step) / numSteps);
        const double u = std::clamp(1.0 - point.x, 0.0, 1.0);
        const double v = std::clamp(1.0 - point.y, 0.0, 1.0);
        const double across = std::abs(u - std::pow(v, 1.0 / exponent));
        const double up = std::abs(v - std::pow(u, exponent));
        // Legs of 0.03 and 0.04 give 0.03 * 0.04 / 0.05 = 0.024. A leg of 0 means that the point
        // is on the form, and two would divide 0 by 0.
        if (across > 0.0 && up > 0.0)  // the height of the triangle over the form's chord
            largest = std::max(largest, across * up / std::hypot(across, up));
    }
    return largest;
}

// The place at which a single point between the ends brings the two segments closest to the form.
double chooseMiddle(double exponent) {
    constexpr int numPlaces = 50;
    double best = 0.5;
    double smallest = 1.0;
    // Tries the shares 0.02 to 0.98 and judges each by the worse of its two segments. On a tie the
    // earlier share stays.
    for (int place = 1; place < numPlaces; ++place) {
        const double share = static_cast<double>(place) / numPlaces;
        const double deviation =
            std::max(measureDeviation(makeFormSegment(exponent, 0.0, share), exponent),
                     measureDeviation(makeFormSegment(exponent, share, 1.0), exponent));
        if (deviation < smallest) {
            smallest = deviation;
            best = share;
        }
    }
    return best;
}

}  // namespace

UNO_ExpoFormTool::UNO_ExpoFormTool()
    : Abstract_UNO_Edit({.hint = {"UnoSplineWave.ExpoForm",
                                  "Click & drag: Exponentially Form selection or segments."},
                         .snap = Snap::onDrag}) {}

UNO_Hint UNO_ExpoFormTool::getCursor(UNO_Part part) const {
    // The traits can name a single part, but this tool works on two.
    return part == UNO_Part::point || part == UNO_Part::segment ? traits().hint : UNO_Hint{};
}

void UNO_ExpoFormTool::selectRun() {
    UnoSpline::Array& curve = workSpline();
    const int pressed = target().index;
    const bool isSegment = target().part == UNO_Part::segment;
    // A pressed segment 2 gives the run 2 to 3, and a pressed point 2 gives 1 to 3. At the curve's
    // ends the missing neighbour is left out, so point 0 gives 0 to 1.
    run_ = {isSegment ? pressed : std::max(pressed - 1, 0),
            std::min(pressed + 1, curve.numPoints - 1)};
    // An existing selection survives only a press on a segment whose first point is selected; the
    // loops below then widen the run over the selected neighbours.
    if (!isSegment || !isSelected(curve, pressed))
        selectAll(curve, false);
    for (UnoSpline::Point& point : pointsOf(curve, run_))
        point.set(UnoSpline::Point::selected, true);
    // This may ask for index -1, and the next loop for the index behind the last point; both rely
    // on the answer being no.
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
    // Such a run spans no box for the form to fill, and the shares in buildForm would divide by
    // zero.
    if (start.x == end.x || start.y == end.y) {
        selectAll(curve, false);
        run_ = {};
    } else if (run_.last == run_.first + 1 && curve.splitAtX(start.towards(end, 0.5f).x)) {
        // The new point takes the index of the old end, which moves up by one. A run from 1 to 2
        // becomes 1 to 3, with the new point 2 selected.
        setSelected(curve, run_.last++, true);
    }
    prepared_ = curve;
    MouseDrag(position);
}

void UNO_ExpoFormTool::MouseDrag(vec2 position) {
    // Each step begins with the curve as it was at the press, which lacks the split and the new
    // selection. The indices in run_ fit the prepared copy, so it has to be put back first.
    workSpline() = prepared_;
    if (run_.first < run_.last)
        buildForm(position);
}

void UNO_ExpoFormTool::buildForm(vec2 position) {
    // At 0 the logarithm is 0 and at 1 it is infinite, so the mouse's shares are kept away from
    // both.
    constexpr AM_ValueRange reachable{0.01f, 0.99f};
    constexpr AM_ValueRange inner{0.0001f, 0.9999f};  // a point above an end would replace it
    const AM_ValueRange across{positionOf(run_.first).x, positionOf(run_.last).x};
    const AM_ValueRange up{positionOf(run_.first).y, positionOf(run_.last).y};
    // Solves 1 - y = (1 - x)^e for the form that passes through the mouse. Halfway across and
    // three quarters up gives ln 0.25 / ln 0.5 = 2, and 1 - 0.5^2 is 0.75 again.
    const double exponent = std::log1p(-reachable.clamp(up.shareOf(position.y))) /
                            std::log1p(-reachable.clamp(across.shareOf(position.x)));

    const int numSegments = run_.last - run_.first;
    // With a single inner point its place matters most, so it is searched for. Longer runs spread
    // their points evenly by share: four segments meet at 0.25, 0.5 and 0.75.
    const double middle = numSegments == 2 ? chooseMiddle(exponent) : 0.5;
    const auto shareOf = [&](int segment) {
        return numSegments == 2 && segment == 1 ? middle
                                                : static_cast<double>(segment) / numSegments;
    };
    auto& points = workSpline().Points;
    for (int segment = 0; segment < numSegments; ++segment) {
        const FormSegment fitted =
            makeFormSegment(exponent, shareOf(segment), shareOf(segment + 1));
        const int i = run_.first + segment;
        // The first point stays put, and so does the last, because only the starts of later
        // segments are placed. Each start equals the end of the segment before it, as both come
        // from the same share.
        if (segment > 0)
            points[i].position = {across.at(inner.clamp(fitted.start.point.x)),
                                  up.at(fitted.start.point.y)};
        // The handles are relative to their segment, so those fitted in the unit form hold in the
        // run's box without scaling.
        points[i].outHandle = fitted.handles.out;
        points[i + 1].inHandle = fitted.handles.in;
    }
}
