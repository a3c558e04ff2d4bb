// The outline of a line: its left side forwards, its right side backwards, caps and joins between.
#include "AM_View/geometry/AM_LineOutliner.h"

namespace {

constexpr float samePointDistance = 0.001f;
// The sine of the turn between two unit directions; this is about 0.006 degrees.
constexpr float straightOnSine = 1e-4f;
// The length of the sum of two unit directions, which nears 0 as the line turns back on itself.
constexpr float reversalLength = 0.001f;
constexpr float mostArcSteps = 256.0f;

bool isSamePoint(vec2 first, vec2 second) {
    return std::abs(first.x - second.x) < samePointDistance &&
           std::abs(first.y - second.y) < samePointDistance;
}

// The points between the two ends of an arc.
void addInnerArcPoints(AM_Path& side, vec2 centre, vec2 arm, float radians, float wantedSteps) {
    // The limit is applied before the cast, so a huge width can't overflow the int. A wish for 4.7
    // steps gives four and so three points; the callers add the arc's ends.
    const int steps =
        wantedSteps > 2.0f ? static_cast<int>(std::min(wantedSteps, mostArcSteps)) : 2;
    for (int step = 1; step < steps; ++step) {
        const float angle = radians * static_cast<float>(step) / static_cast<float>(steps);
        side.push_back(centre + turnedBy(arm, {std::cos(angle), std::sin(angle)}));
    }
}

}  // namespace

void AM_LineOutliner::outlineLines(AM_PathView path, AM_Path& outline, float width, bool isClosed) {
    // The path must not be a view of the outline, which is emptied before the path is read.
    outline.clear();
    halfWidth_ = std::abs(width) * 0.5f;
    forEachSubPath(path, [&](AM_PathView line) {
        takeDistinctPoints(line, isClosed);
        if (points_.size() < 2) {
            return;
        }
        if (!outline.empty()) {
            outline.push_back(pathSeparator);
        }
        leftSide_.clear();
        rightSide_.clear();
        // Two points enclose nothing, so a closed line of two gets caps like an open one.
        if (isClosed && points_.size() > 2) {
            outlineClosedLine(outline);
        } else {
            outlineOpenLine(outline);
        }
    });
}

void AM_LineOutliner::takeDistinctPoints(AM_PathView line, bool isClosed) {
    points_.clear();
    for (const vec2 point : line) {
        // Coinciding neighbours would have no direction for a cap or joint. The comparison is with
        // the last point kept, so many tiny steps still add up to a new one.
        if (points_.empty() || !isSamePoint(point, points_.back())) {
            points_.push_back(point);
        }
    }
    if (isClosed && points_.size() > 1 && isSamePoint(points_.front(), points_.back())) {
        points_.pop_back();
    }
}

void AM_LineOutliner::outlineOpenLine(AM_Path& outline) {
    const std::size_t last = points_.size() - 1;
    // Both caps go to the left side, since the polygon runs start cap, left side, end cap, right
    // side backwards. From (0, 0) to (10, 0) with width 2 and butt caps that is (0, -1), (0, 1),
    // (10, 1), (10, -1).
    addCap(leftSide_, points_[0], (points_[0] - points_[1]).normalized());
    for (std::size_t i = 1; i < last; ++i) {
        addJoint(points_[i - 1], points_[i], points_[i + 1]);
    }
    addCap(leftSide_, points_[last], (points_[last] - points_[last - 1]).normalized());
    outline.insert(outline.end(), leftSide_.begin(), leftSide_.end());
    outline.insert(outline.end(), rightSide_.rbegin(), rightSide_.rend());
}

void AM_LineOutliner::outlineClosedLine(AM_Path& outline) {
    const std::size_t count = points_.size();
    for (std::size_t i = 0; i < count; ++i) {
        addJoint(points_[i], points_[(i + 1) % count], points_[(i + 2) % count]);
    }
    outline.insert(outline.end(), leftSide_.begin(), leftSide_.end());
    outline.push_back(pathSeparator);
    outline.insert(outline.end(), rightSide_.rbegin(), rightSide_.rend());
}

void AM_LineOutliner::addCap(AM_Path& side, vec2 point, vec2 outwards) const {
    const vec2 centre = cap_ == Cap::square ? point + outwards * halfWidth_ : point;
    const vec2 arm = normalOf(outwards) * halfWidth_;
    side.push_back(centre + arm);
    if (cap_ == Cap::round) {
        // The turn is negative so that the arc passes through the outer tip and not back over the
        // line. A width of 9 gives 8 steps.
        addInnerArcPoints(side, centre, arm, -std::numbers::pi_v<float>, 2.0f * halfWidth_ - 1.0f);
    }
    side.push_back(centre - arm);
}

void AM_LineOutliner::addJoint(vec2 previous, vec2 corner, vec2 next) {
    const vec2 incoming = (corner - previous).normalized();
    const vec2 outgoing = (next - corner).normalized();
    const float turn = incoming.cross(outgoing);

    // Has to come before the straight-on test: the sine of a reversal is near 0 too, and its
    // corner would be dropped. addMiter would find no bisector here.
    if ((incoming + outgoing).length() < reversalLength) {
        const vec2 tip = corner + incoming * (halfWidth_ * miterFactor_ * 0.5f);
        const vec2 arm = normalOf(incoming) * halfWidth_;
        // Left and right change places at a reversal, so the two sides cross the tip in opposite
        // directions.
        leftSide_.insert(leftSide_.end(), {tip + arm, tip - arm});
        rightSide_.insert(rightSide_.end(), {tip - arm, tip + arm});
        return;
    }
    // The sides simply run on. Letting such corners through would have addMiter divide by nearly 0
    // when it cuts.
    if (std::abs(turn) < straightOnSine) {
        return;
    }

    const bool isLeftInner = turn > 0.0f;
    const float innerOffset = isLeftInner ? halfWidth_ : -halfWidth_;
    // The inner side is mitred whatever the join. Where a line of width 2 turns from +x to +y at
    // (10, 0), the inner corner is (9, 1) and the outer miter (11, -1).
    addMiter(isLeftInner ? leftSide_ : rightSide_, corner, incoming, outgoing, innerOffset);
    AM_Path& outerSide = isLeftInner ? rightSide_ : leftSide_;
    if (join_ == Join::miter) {
        addMiter(outerSide, corner, incoming, outgoing, -innerOffset);
    } else {
        addBluntJoin(outerSide, corner, incoming, outgoing, -innerOffset);
    }
}

// The offset is the side's distance from the line, positive for the left one.
void AM_LineOutliner::addMiter(AM_Path& side, vec2 corner, vec2 incoming, vec2 outgoing,
                               float offset) const {
    const vec2 bisector = normalOf(incoming + outgoing).normalized();
    const float halfTurnCosine = bisector.dot(normalOf(incoming));
    const float limit = miterFactor_ * 0.5f;
    // The tip lies 1 / halfTurnCosine half widths away. With miterFactor 3 the limit is 1.5: a
    // right angle, at 1.41, stays pointed, while a turn of 120 degrees, at 2, is cut.
    if (limit * halfTurnCosine > 1.0f) {
        side.push_back(corner + bisector * (offset / halfTurnCosine));
        return;
    }
    // Each offset line is followed to where it lies `limit` half widths along the bisector.
    for (const vec2 direction : {incoming, outgoing}) {
        // The bisector leans towards one direction and away from the other, so the two points come
        // to lie on either side of it.
        const float along = (limit - halfTurnCosine) / bisector.dot(direction);
        side.push_back(corner + (normalOf(direction) + direction * along) * offset);
    }
}

void AM_LineOutliner::addBluntJoin(AM_Path& side, vec2 corner, vec2 incoming, vec2 outgoing,
                                   float offset) const {
    const vec2 from = normalOf(incoming) * offset;
    const vec2 to = normalOf(outgoing) * offset;
    side.push_back(corner + from);
    if (join_ == Join::round) {
        // The signed angle takes the shorter way round, and the chord sets the steps: a right
        // angle at half width 10 has a chord of 14.1, so 14 steps.
        addInnerArcPoints(side, corner, from, std::atan2(from.cross(to), from.dot(to)),
                          (to - from).length());
    }
    side.push_back(corner + to);
}

// The whole view is one line: a pathSeparator in it would be outlined like a point. A line of n
// points gives 2n + 6, five of them around either end, 45 degrees apart.
void outlinePath(AM_PathView line, float distance, AM_Path& outline) {
    outline.clear();
    if (line.size() < 2) {
        return;
    }
    const auto add = [&](vec2 point, vec2 direction) {
        outline.push_back(point + direction.normalized() * distance);
    };
    const std::size_t last = line.size() - 1;
    const vec2 start = (line[1] - line[0]).normalized();
    const vec2 end = (line[last] - line[last - 1]).normalized();

    for (const vec2 direction : {-start, normalOf(start) - start, normalOf(start)}) {
        add(line[0], direction);
    }
    for (std::size_t i = 1; i < last; ++i) {
        // The point is set at `distance` from the corner itself, so at a sharp bend the outline
        // comes closer to the line than that.
        add(line[i], normalOf(line[i + 1] - line[i - 1]));
    }
    const vec2 side = normalOf(end);
    for (const vec2 direction : {side, end + side, end, end - side, -side}) {
        add(line[last], direction);
    }
    for (std::size_t i = last - 1; i > 0; --i) {
        add(line[i], -normalOf(line[i + 1] - line[i - 1]));
    }
    // The last two of the start's five points, which lead back to the tip where the polygon began.
    add(line[0], -normalOf(start));
    add(line[0], -start - normalOf(start));
}
