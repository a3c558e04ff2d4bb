// The morph logics that pair points by their number or their place.
#include "AM_STD/AM_Trace.h"
#include "AM_View/geometry/AM_PlaneGeometry.h"
#include "AM_View/geometry/AM_SplineMorph.h"

#include <bitset>

namespace UnoSpline {
namespace {

// Turns an x of one curve into the x at the same share of the other's width.
float widthRatio(const Array& to, const Array& from) {
    // A width of zero, as with a single point, gives 1, so nothing is divided by zero. From a
    // width of 4 to a width of 2 the ratio is 0.5, and x 3 becomes 1.5.
    return from.getWidth() > 0.0f ? to.getWidth() / from.getWidth() : 1.0f;
}

// A weight of 0 takes that axis out of the comparison. Of equally near points the one with the
// lowest index wins.
int closestIndex(const Array& curve, vec2 place, vec2 weights) {
    const auto distance = [&](const Point& point) {
        const vec2 offset = point.position - place;
        return vec2{offset.x * weights.x, offset.y * weights.y}.lengthSquared();
    };
    return static_cast<int>(std::ranges::min_element(curve.points(), {}, distance) -
                            curve.points().begin());
}

// The ends are always paired with each other. Each inner source point then picks its nearest
// target, and the inner targets that nobody picked choose a source themselves, so no inner point
// is left without a partner. The second pass appends its pairs behind the first, so the list isn't
// in ascending order.
void pairClosest(UNO_MorphLogic::morphData& data, vec2 weights) {
    const Array& source = data.morphTargetCurve;
    const Array& target = data.target;
    const auto partnerOf = [&](const Array& curve, int index, const Array& other) {
        const vec2 place = curve.Points[index].position;
        return closestIndex(other, {place.x * widthRatio(other, curve), place.y}, weights);
    };

    std::bitset<Array::maximumPoints> isReached;
    data.matches.push_back({0, 0});
    for (int i = 1; i + 1 < source.numPoints; ++i) {
        data.matches.push_back({i, partnerOf(source, i, target)});
        // This may also mark an end of the target, which does no harm because the loop below reads
        // inner points only.
        isReached.set(data.matches.back().target);
    }
    for (int i = 1; i + 1 < target.numPoints; ++i) {
        if (!isReached[i]) {
            // The search runs the other way here, but the pair still names the source first.
            data.matches.push_back({partnerOf(target, i, source), i});
        }
    }
    data.matches.push_back({source.numPoints - 1, target.numPoints - 1});
}

// Places closer than this share of the width differ only by the rounding of widthRatio.
constexpr float samePlace = 1e-6f;

void splitAtPointsOf(const Array& model, Array& curve) {
    const float ratio = widthRatio(curve, model);
    const float slack = samePlace * curve.getWidth();
    // A region that ends before it starts means all points from regionFirst on. Otherwise the end
    // is held to the points in use.
    const int last = model.regionLast < model.regionFirst
                         ? model.numPoints - 1
                         : std::min(model.regionLast, model.numPoints - 1);
    for (int i = std::max(model.regionFirst, 0); i <= last; ++i) {
        const float x = model.Points[i].position.x * ratio;
        const auto isThere = [&](const Point& at) { return std::abs(at.position.x - x) <= slack; };
        // splitAtX refuses only an x that is exactly taken. Without the slack, a scaled x that is
        // off by rounding would put a second point right beside the existing one.
        if (std::ranges::none_of(curve.points(), isThere)) {
            curve.splitAtX(x);
        }
    }
}

bool hasStepAt(const Array& curve, int index) {
    return index + 1 < curve.numPoints &&
           curve.Points[index].position.x == curve.Points[index + 1].position.x;
}

// Opposite a vertical step, the other curve needs the same point twice.
void alignSteps(Array& source, Array& target) {
    // Both curves are walked by the same index, so they must already have been split at each
    // other's points.
    const float ratio = widthRatio(source, target);
    const float slack = samePlace * source.getWidth();
    // The limit is worked out anew on each pass, because an insertion makes one of the curves
    // longer.
    for (int i = 0; i < std::min(source.numPoints, target.numPoints); ++i) {
        const bool sourceSteps = hasStepAt(source, i);
        if (sourceSteps != hasStepAt(target, i)) {
            Array& smooth = sourceSteps ? target : source;
            // The copy goes directly behind point i, so both curves now step at i and the indices
            // after it line up again. Three points at one x get three opposite them, as the copy
            // is compared in its turn.
            smooth.insertPoint(smooth.Points[i], i);
        } else if (std::abs(source.Points[i].position.x - target.Points[i].position.x * ratio) >
                   2.0f * slack) {
            AM_STD::trace(
                "this should not of happened! SourceMatched[ i ].x() != TargetMatched[ i ].x()");
        }
    }
}

// A handle turns and stretches from one vector to the other, but ends no further along x than
// the straight way would take it. `side` is 1 for an out-handle and -1 for an in-handle.
vec2 turnHandle(const Point& from, const Point& to, vec2 Point::*handle, float side, float t) {
    const vec2 position = from.position.towards(to.position, t);
    const vec2 straight = (from.*handle).towards(to.*handle, t);
    // `side` flips an in-handle so that both kinds point forward along x while their angles are
    // mixed. The tip below is flipped back by the same factor.
    const vec2 first = (from.*handle - from.position) * side;
    const vec2 second = (to.*handle - to.position) * side;
    const float length = std::lerp(first.length(), second.length(), t);
    // Without a length there is no direction to turn, so the plain mix of the two positions
    // serves.
    if (length == 0.0f) {
        return straight;
    }
    // A negative zero would turn an upright handle the long way round.
    const auto angleOf = [](vec2 way) { return std::atan2(way.x == 0.0f ? 0.0f : way.x, -way.y); };
    // The angle is 0 towards negative y and a quarter turn towards positive x. Halfway from {0, 1}
    // to {0, -1} the handle is thus {1, 0} at full length, where a straight mix would shrink to
    // nothing.
    const float angle = std::lerp(angleOf(first), angleOf(second), t);
    const vec2 tip = position + vec2{std::sin(angle), -std::cos(angle)} * (length * side);
    // The cut is made where the handle crosses the vertical line through the straight mix, which
    // shortens it but keeps its direction.
    const AM_LineIntersection limit =
        intersectSegmentWithLine(position, tip, straight, straight + vec2{0.0f, 1.0f});
    return limit.crossing == AM_LineCrossing::within ? limit.point : tip;
}

}  // namespace

// The shorter curve repeats its last point: 3 points against 5 give 0-0, 1-1, 2-2, 2-3 and 2-4.
void PointByPoint_Morph::pairPoints() {
    const int lastSource = data.source.numPoints - 1;
    const int lastTarget = data.target.numPoints - 1;
    for (int i = 0; i <= std::max(lastSource, lastTarget); ++i) {
        data.matches.push_back({std::min(i, lastSource), std::min(i, lastTarget)});
    }
}

void ClosestX_Morph::pairPoints() {
    buildMorphTarget();
    pairClosest(data, {1.0f, 0.0f});
}

void ClosestXY_Morph::pairPoints() {
    // An offset of 0.1 in x counts as 0.314 and so loses against one of 0.3 in y.
    constexpr float weightOfX = 3.14f;
    buildMorphTarget();
    pairClosest(data, {weightOfX, 1.0f});
}

void Crossfade_Morph::pairPoints() {
    data.crossSource = data.source;
    data.crossTarget = data.target;
    // Both splits take their places from the untouched curves in data, not from the copies that
    // are being split. They need handles that are fractions, so the change to absolute handles
    // comes last.
    splitAtPointsOf(data.source, data.crossTarget);
    splitAtPointsOf(data.target, data.crossSource);
    alignSteps(data.crossSource, data.crossTarget);
    data.crossSource.handlesToAbsolute();
    data.crossTarget.handlesToAbsolute();
    // morphAt below doesn't read these pairs. It only takes a filled list as the sign that the two
    // crossfade curves are ready.
    data.matches = {{0, 0}, {data.source.numPoints - 1, data.target.numPoints - 1}};
}

void Crossfade_Morph::morphAt(float eased, Array& out) const {
    if (data.matches.empty()) {
        UNO_MorphLogic::morphAt(eased, out);
        return;
    }
    // The number of points and all settings besides positions and handles come from the source
    // side.
    out = data.crossSource;
    for (int i = 0; i < out.numPoints; ++i) {
        const Point& from = data.crossSource.Points[i];
        // If the target side has fewer points, the surplus source points all move to its last one.
        const Point& to = data.crossTarget.Points[std::min(i, data.crossTarget.numPoints - 1)];
        Point& point = out.Points[i];
        point.position = from.position.towards(to.position, eased);
        // The in-handle of the first point and the out-handle of the last belong to no segment and
        // were never made absolute, so they mustn't be mixed as positions.
        if (i > 0) {
            point.inHandle = turnHandle(from, to, &Point::inHandle, -1.0f, eased);
        }
        if (i + 1 < out.numPoints) {
            point.outHandle = turnHandle(from, to, &Point::outHandle, 1.0f, eased);
        }
    }
    out.handlesToRelative();
}

}  // namespace UnoSpline
