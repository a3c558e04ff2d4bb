// Where the fitter places its points.
#include "AM_View/geometry/AM_CurveFitting.h"

#include "AM_STD/AM_Trace.h"
#include "AM_View/geometry/AM_PathThinning.h"
#include "AM_View/geometry/AM_PlaneGeometry.h"
#include "AM_View/geometry/AM_SplineSmoothing.h"

#include <queue>

namespace {

// Handles are fractions of the segment's box. With both here the two controls meet in the middle
// of the chord, so an unfitted segment is a straight line.
constexpr vec2 centredHandle{0.5f, 0.5f};
constexpr float fitTension = 0.5f;

// Two is the least because placeAtEqualLengths divides by the count less one. Five samples and a
// maxPoints of 0 ask for 5 / 3 = 1 point and get two.
int limitedPointCount(int wanted) {
    return std::clamp(wanted, 2, UnoSpline::Array::maximumPoints);
}

UnoSpline::Point unfittedPoint(vec2 position) {
    return {.position = position, .inHandle = centredHandle, .outHandle = centredHandle};
}

// A stretch of samples and the one among them that lies furthest from its chord.
struct SampleEdge {
    // The distance stays 0 when nothing lies between the ends or off the chord; `furthest` then
    // names no sample and must not be used.
    SampleEdge(AM_PathView samples, std::size_t from, std::size_t to) : first(from), last(to) {
        for (std::size_t i = from + 1; i < to; ++i) {
            const vec2 offset = pointToSegmentOffset(samples[i], samples[from], samples[to]);
            if (offset.lengthSquared() > squaredDistance) {
                squaredDistance = offset.lengthSquared();
                furthest = i;
            }
        }
    }
    // The queue hands out its greatest element, so the larger distance comes first. On a tie
    // `first` is compared the other way round, which puts the stretch further left in front.
    bool operator<(const SampleEdge& other) const {
        return std::pair{squaredDistance, other.first} < std::pair{other.squaredDistance, first};
    }

    std::size_t first;
    std::size_t last;
    std::size_t furthest = 0;
    float squaredDistance = 0.0f;
};

// Needs two samples or more. Starting from the ends, it splits the stretch with the largest error
// until `count` is reached or the rest lies on the chords: a count of 5 allows three splits.
AM_Path mostTellingSamples(AM_PathView samples, int count) {
    std::vector<std::size_t> chosen{0, samples.size() - 1};
    std::priority_queue<SampleEdge> edges;
    edges.emplace(samples, chosen[0], chosen[1]);
    while (std::ssize(chosen) < count && edges.top().squaredDistance > 0.0f) {
        const SampleEdge split = edges.top();
        edges.pop();
        chosen.push_back(split.furthest);
        edges.emplace(samples, split.first, split.furthest);
        edges.emplace(samples, split.furthest, split.last);
    }
    // The splits came in order of error, but the subset has to be in ascending x again.
    std::ranges::sort(chosen);
    AM_Path subset(chosen.size());
    std::ranges::transform(chosen, subset.begin(), [&](std::size_t i) { return samples[i]; });
    return subset;
}

}  // namespace

AM_Path SplineFitter::getSampleSubset(float x0, float x1, int maxCount) const {
    if (samples.size() < 2) {
        return samples;
    }
    // The first sample beyond x. With samples at 0, 1, 2 and 3, the range 1.5 to 2 starts at 1,
    // the last one at or before 1.5, and ends before 3.
    const auto behind = [&](float x) { return std::ranges::upper_bound(samples, x, {}, &vec2::x); };
    // The clamp leaves room for a second sample, which mostTellingSamples relies on. Its own
    // bounds would cross without the size check above.
    const auto first = std::clamp(behind(x0), samples.begin() + 1, samples.end() - 1) - 1;
    const auto end = behind(x1) > first + 1 ? behind(x1) : samples.end();
    return end - first <= maxCount ? AM_Path(first, end)
                                   : mostTellingSamples({first, end}, maxCount);
}

std::optional<SplineFitter::Found> SplineFitter::findSegment(float x) const {
    const auto points = curve.points();
    // Put as a negation so that an x that is not a number is turned away too.
    if (points.size() < 2 || !(points.front().position.x <= x && x <= points.back().position.x)) {
        return std::nullopt;
    }
    const auto xOf = [](const UnoSpline::Point& point) { return point.position.x; };
    // The last point is left out of the search, so it is the answer when no earlier one reaches x.
    auto end = std::ranges::lower_bound(points.begin() + 1, points.end() - 1, x, {}, xOf);
    const auto start = end - 1;
    while (end + 1 != points.end() && xOf(end[1]) == x) {
        ++end;
    }
    return Found{static_cast<int>(start - points.begin()), segmentFromPoints(*start, *end)};
}

float SplineFitter::sampleError(vec2 sample) const {
    const std::optional<Found> found = findSegment(sample.x);
    if (!found) {
        AM_STD::trace("Oi, no spline for this!");
        // With an error of 0 a sample outside the curve doesn't attract a new point.
        return 0.0f;
    }
    const UnoSpline::Segment& segment = found->segment;
    if (closestMode) {
        float distance = 0.0f;
        closestPointParameter(segment, sample, &distance);
        return distance;
    }
    if (chordMode) {
        return pointToSegmentOffset(sample, segment.start, segment.end).length();
    }
    // On an upright segment x can't tell t, so the error is how far y lies outside the span: for
    // 0.2 to 0.6, a sample at 0.9 is off by 0.3.
    if (segment.start.x == segment.end.x) {
        const auto [low, high] = std::minmax(segment.start.y, segment.end.y);
        return std::abs(sample.y - std::clamp(sample.y, low, high));
    }
    return std::abs(bezierPoint(segment, findTForX(segment, sample.x)).y - sample.y);
}

// Errors outside the range keep their values, so after an insertion just the two changed segments
// are walked again. `errors` needs an entry for each sample.
void SplineFitter::measure(std::vector<float>& errors, float x0, float x1) const {
    for (std::size_t i = 0; i < samples.size(); ++i) {
        if (x0 <= samples[i].x && samples[i].x <= x1) {
            errors[i] = sampleError(samples[i]);
        }
    }
}

// On a steep flank a vertical error looks large though the curve passes close by: once the worst
// sample is on one and the fit is good, distances take over.
std::size_t SplineFitter::findWorstSample(std::vector<float>& errors) {
    constexpr float roughError = 0.1f;
    const std::size_t worst = std::ranges::max_element(errors) - errors.begin();
    // The product is positive if both steps go the same way: 0.2, 0.5, 0.9 gives -0.4 * -0.3. A
    // peak or a level step gives 0 or less.
    const bool isOnFlank =
        worst > 0 && worst + 1 < samples.size() &&
        (samples[worst].y - samples[worst + 1].y) * (samples[worst - 1].y - samples[worst].y) >
            0.0f;
    if (closestMode || errors[worst] >= roughError || !isOnFlank) {
        return worst;
    }
    // Vertical errors and distances can't be compared in one list, so everything is measured anew.
    // The mode stays on for the rest of the fit and stops the recursion after one level.
    closestMode = true;
    measure(errors, samples.front().x, samples.back().x);
    return findWorstSample(errors);
}

void SplineFitter::approximateSamples(int maxPoints, float maxError) {
    constexpr std::size_t samplesPerPoint = 3;
    if (samples.empty()) {
        return;
    }
    closestMode = closestInitial;
    const int limit = limitedPointCount(
        maxPoints != 0 ? maxPoints : static_cast<int>(samples.size() / samplesPerPoint));
    if (curve.numPoints != 2) {
        curve.numPoints = 0;
        curve.insertPoint(unfittedPoint(samples.front()));
        curve.insertPoint(unfittedPoint(samples.back()));
    }
    // Uses up modeA and modeB; the segments fitted later are searched with free handles.
    runApproximate(0, maxError);

    std::vector<float> errors(samples.size());
    measure(errors, samples.front().x, samples.back().x);
    while (curve.numPoints < limit) {
        const std::size_t worst = findWorstSample(errors);
        const std::optional<Found> found = findSegment(samples[worst].x);
        // A negative maxError counts as 0, so an exact fit still ends the search.
        if (!found || !(errors[worst] > std::max(maxError, 0.0f))) {
            return;
        }
        const int added = curve.insertPoint(unfittedPoint(samples[worst]), found->start);
        UnoSpline::Point& before = curve.Points[std::max(added - 1, 0)];
        UnoSpline::Point& after = curve.Points[std::min(added + 1, curve.numPoints - 1)];
        // The old handles were fractions of the box that has just been split, so both halves start
        // again from straight lines.
        before.outHandle = after.inHandle = centredHandle;
        // Both fits draw on the same `effort`. Once that is used up no search step runs, though
        // points are still added.
        runApproximate(added, maxError);
        runApproximate(added - 1, maxError);
        measure(errors, before.position.x, after.position.x);
    }
    // Reached when the point limit ends the search; a fit within maxError has returned above with
    // its handles as found.
    finishFit();
}

// Points beside a segment with hardly a sample in it are smoothed instead.
void SplineFitter::finishFit() {
    using UnoSpline::Array;
    using UnoSpline::Point;
    constexpr int enoughSamples = 4;
    const auto points = curve.points();
    const auto unmark = [&] {
        for (Point& point : points) {
            point.set(Point::selected | Point::segmentSelected, false);
        }
    };

    unmark();
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
        // The largest int as limit switches the thinning off, so the size is the real number of
        // samples.
        const AM_Path subset = getSampleSubset(points[i].position.x, points[i + 1].position.x,
                                               std::numeric_limits<int>::max());
        if (std::ssize(subset) < enoughSamples) {
            points[i].set(Point::selected, true);
            points[i + 1].set(Point::selected, true);
        }
    }
    if ((curve.flags & (Array::startAtEndLevel | Array::endAtStartLevel)) &&
        (points.front().has(Point::selected) || points.back().has(Point::selected))) {
        points.front().set(Point::selected, true);
        points.back().set(Point::selected, true);
    }
    smoothAllPoints(curve, fitTension);
    unmark();
}

void SplineFitter::keepImportantSamples(int maxPoints, float tolerance) {
    constexpr float smallestTolerance = 1e-7f;
    constexpr float growth = 1.5f;
    AM_Path kept = samples;
    // The tolerance grows by a factor, so 0 would stay 0.
    tolerance = std::max(smallestTolerance, tolerance);
    do {
        // Thins what the previous pass left: from 0.01 the tolerance goes on to 0.015 and 0.0225.
        // The check for a finite value ends the loop even if too many points remain.
        reducePoints(kept, tolerance);
        tolerance *= growth;
    } while (std::ssize(kept) > maxPoints && std::isfinite(tolerance));
    for (const vec2 sample : kept) {
        curve.insertPoint({.position = sample});
    }
}

void SplineFitter::placeAtEqualLengths(int maxPoints) {
    double total = 0.0;
    for (std::size_t i = 1; i < samples.size(); ++i) {
        total += (samples[i] - samples[i - 1]).length();
    }
    // A length of 10 and five points give 2.5. With samples at 0, 4 and 10 on a straight line, the
    // first stretch places 2.5 and ends with 1.5 walked; the second places 5 and 7.5.
    const double spacing = total / (maxPoints - 1);

    curve.insertPoint({.position = samples.front()});
    double walked = 0.0;
    for (std::size_t i = 1; i < samples.size(); ++i) {
        const double distance = (samples[i] - samples[i - 1]).length();
        // A jump between two samples may be long enough for several points.
        while (walked + distance > spacing && curve.numPoints < maxPoints - 1) {
            const auto share = static_cast<float>((spacing - walked) / distance);
            curve.insertPoint({.position = samples[i - 1].towards(samples[i], share)});
            // Now 0 or less: the new point lies that far ahead of samples[i - 1].
            walked -= spacing;
        }
        walked += distance;
    }
    curve.insertPoint({.position = samples.back()});
}

void SplineFitter::resampleByLength(int maxPoints, float tolerance) {
    curve.numPoints = 0;
    if (samples.empty()) {
        return;
    }
    if (lengthMode) {
        placeAtEqualLengths(limitedPointCount(maxPoints));
    } else {
        keepImportantSamples(limitedPointCount(maxPoints), tolerance);
    }
}

void SplineFitter::resampleSplineByLength(int maxPoints, float tolerance) {
    resampleByLength(maxPoints, tolerance);
    for (int i = 0; i < curve.numPoints; ++i) {
        smoothPoint(curve, i, fitTension);
    }
}
