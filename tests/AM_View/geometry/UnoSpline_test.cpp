// The curve record: values, edits, clean-up and its stored form.
#include "AM_View/geometry/UnoSpline.h"

#include "AM_View/geometry/UnoSpline_Ranges.h"

#include <gtest/gtest.h>

namespace UnoSpline_test {

using UnoSpline::Array;
using UnoSpline::Point;

Array curveThrough(const AM_Path& positions, uint32_t options = 0) {
    Array curve;
    curve.flags = options;
    for (const vec2 position : positions) {
        curve.insertPoint({.position = position});
    }
    return curve;
}

AM_Path positionsOf(const Array& curve) {
    AM_Path positions;
    for (const Point& point : curve.points()) {
        positions.push_back(point.position);
    }
    return positions;
}

// The first handle leaves the start level and far to the right, so the curve is far from a
// straight line and an error in dividing it would show.
Array bentCurve() {
    Array curve = curveThrough({{0, 0}, {1, 0.8f}});
    curve.Points[0].outHandle = {0.9f, 0.0f};
    curve.Points[1].inHandle = {0.4f, 1.0f};
    return curve;
}

TEST(Curve, GivesItsLevelsAlsoAtStepsAndOutside) {
    // The points are given out of order and must be sorted by x. The two at 0.5 keep the order in
    // which they came and form a step from 0.2 to 0.6.
    const Array curve = curveThrough({{1, 1}, {0, 0}, {0.5f, 0.2f}, {0.5f, 0.6f}});
    EXPECT_NEAR(curve.getValueAtX(0.25f, true), 0.1f, 1e-6);
    EXPECT_NEAR(curve.getValueAtX(0.75f, false), 0.8f, 1e-6);
    // On a step the second argument chooses the side: true gives the level behind it, false the
    // one before it.
    EXPECT_EQ(curve.getValueAtX(0.5f, true), 0.6f);
    EXPECT_EQ(curve.getValueAtX(0.5f, false), 0.2f);
    // Outside, the curve doesn't hold its nearest level: to the right comes the first level, 0,
    // and to the left the last, 1.
    EXPECT_EQ(curve.getValueAtX(2, true), 0);
    EXPECT_EQ(curve.getValueAtX(-1, false), 1);
    EXPECT_EQ(curve.getWidth(), 1);
}

TEST(Curve, ARunIsStretchedAroundItsPivot) {
    Array curve = curveThrough({{0, 0}, {1, 1}, {2, 0}, {5, 1}, {20, 0}});
    // The point at x = 2 stays and its neighbours move away by a factor of 1.5: 2 - 1.5 = 0.5 and
    // 2 + 4.5 = 6.5. The points outside the run keep their places.
    stretchAroundPivot(curve, {1, 3}, 1, 3);
    EXPECT_EQ(positionsOf(curve), (AM_Path{{0, 0}, {0.5f, 1}, {2, 0}, {6.5f, 1}, {20, 0}}));
}

TEST(Curve, SegmentsAreInverted) {
    const Array curve = bentCurve();
    const UnoSpline::Segment segment = segmentFromPoints(curve.Points[0], curve.Points[1]);
    for (const float share : {0.01f, 0.3f, 0.62f, 0.99f}) {
        // Each search is checked by putting its result back into the curve. findTForXf() is held
        // to a coarser tolerance than findTForX().
        EXPECT_NEAR(bezierPoint(segment, findTForX(segment, share)).x, share, 1e-6);
        EXPECT_NEAR(cubicPointAt(segment, findTForXf(segment, share)).x, share, 1e-3);
        // The curve rises to 0.8 only, so the level searched for is scaled to stay within its
        // range.
        EXPECT_NEAR(cubicPointAt(segment, findTForY(segment, 0.8f * share)).y, 0.8f * share, 1e-5);
    }
}

TEST(Curve, KeepsItsShapeWhenSplitTrimmedOrConverted) {
    const Array whole = bentCurve();
    Array curve = whole;
    EXPECT_TRUE(curve.splitAtX(0.5f));
    // A second split at the same place finds a point there already and reports false.
    EXPECT_FALSE(curve.splitAtX(0.5f));
    // Trims the curve to the range. The new ends and the split at 0.5 make the three points
    // expected below.
    curve.splitAtRange(0.2f, 0.9f);
    // There and back must change nothing, which the comparison of levels below includes.
    curve.handlesToAbsolute();
    curve.handlesToRelative();

    ASSERT_EQ(curve.numPoints, 3);
    EXPECT_EQ(curve.Points[0].position.x, 0.2f);
    for (float x = 0.21f; x < 0.9f; x += 0.04f) {
        EXPECT_NEAR(curve.getValueAtX(x, true), whole.getValueAtX(x, true), 1e-4);
    }
}

TEST(Curve, SanitizeRemovesNeedlessPointsAndAppliesOptions) {
    // Of several points at one x, those that no level between neighbours depends on are dropped. A
    // step inside the curve keeps its first and last point, so 0, 0.3, 1 becomes 0, 1. The options
    // add a point at an end, but an empty curve has no end to extend and stays empty.
    const struct {
        AM_Path before;
        uint32_t options;
        AM_Path after;
    } cases[] = {
        {{{0, 0}, {0, 0.5f}, {0, 1}}, 0, {{0, 0.5f}, {0, 1}}},
        {{{0, 0}, {0, 1}, {1, 1}, {1, 0}}, 0, {{0, 1}, {1, 1}}},
        {{{0, 0}, {0.5f, 1}, {0.5f, 1}, {1, 0}}, 0, {{0, 0}, {0.5f, 1}, {1, 0}}},
        {{{0, 0}, {0.5f, 0}, {0.5f, 0.3f}, {0.5f, 1}, {1, 0}},
         0,
         {{0, 0}, {0.5f, 0}, {0.5f, 1}, {1, 0}}},
        {{{0, 0}, {1, 1}}, Array::startAtEndLevel, {{0, 1}, {0, 0}, {1, 1}}},
        {{{0, 0}, {1, 1}}, Array::endAtStartLevel, {{0, 0}, {1, 1}, {1, 0}}},
        {{{0, 0}, {0.7f, 0.5f}}, Array::endAtZero, {{0, 0}, {0.7f, 0.5f}, {1, 0}}},
        {{}, Array::endAtZero, {}},
    };
    for (const auto& [before, options, after] : cases) {
        Array curve = curveThrough(before, options);
        curve.sanitize();
        EXPECT_EQ(positionsOf(curve), after);
        for (int i = 0; i < curve.numPoints; ++i) {
            // Removed and added points shift the rest, so the marks for first and last and the
            // stored indices must be renewed. Leftover marks would show here.
            EXPECT_EQ(curve.Points[i].has(Point::first), i == 0);
            EXPECT_EQ(curve.Points[i].has(Point::last), i == curve.numPoints - 1);
            EXPECT_EQ(curve.Points[i].getIndexUnsorted(), i);
        }
    }
}

TEST(Curve, RefusesPointsWhenFull) {
    Array curve;
    curve.flags = Array::endAtStartLevel | Array::endAtZero;
    for (int i = 0; i < Array::maximumPoints; ++i) {
        // Each x is smaller than the one before, so the point goes to the front and its index is
        // 0. This moves all the others each time, up to a full curve.
        EXPECT_EQ(curve.insertPoint({.position = {float(-i), float(i + 1)}}), 0);
    }
    // A full curve answers -1 and stays as it is. Splitting needs a new point too, so it fails as
    // well.
    EXPECT_EQ(curve.insertPoint({}), -1);
    EXPECT_FALSE(curve.splitAtX(-0.5f));
    // Both options ask for another point at the end, but there is no room, and sanitize() must not
    // write past the array.
    curve.sanitize();
    EXPECT_EQ(curve.numPoints, Array::maximumPoints);
}

TEST(Curve, DamagedRecordsAreRefusedOrBroughtWithinBounds) {
    // Each case spoils one field of a good record and reads its bytes back, so a refusal can only
    // come from that field.
    const auto readBack = [](auto damage) {
        Array curve = bentCurve();
        damage(curve);
        return Array::fromBytes(std::as_bytes(std::span(&curve, 1)));
    };
    EXPECT_EQ(readBack([](Array&) {})->Points, bentCurve().Points);
    // An index that is too large is brought back to the last point, 1 in a curve of two. A wrong
    // count is different: it refuses the record, since it governs how much of the array is read.
    EXPECT_EQ(readBack([](Array& curve) { curve.regionFirst = 9999; })->regionFirst, 1);
    EXPECT_FALSE(readBack([](Array& curve) { curve.numPoints = 257; }));
    EXPECT_FALSE(readBack([](Array& curve) { curve.numPoints = -1; }));
    EXPECT_FALSE(readBack([](Array& curve) { curve.magic[0] = 'B'; }));
    EXPECT_FALSE(readBack([](Array& curve) { curve.Points[1].inHandle.y = NAN; }));
    EXPECT_FALSE(Array::fromBytes({}));
}

}  // namespace UnoSpline_test
