// Morphing, fitting and smoothing of curves.
#include "AM_View/geometry/AM_CurveFitting.h"
#include "AM_View/geometry/AM_SplineMorph.h"
#include "AM_View/geometry/AM_SplineSmoothing.h"

#include <gtest/gtest.h>
#include <random>

namespace CurveShaping_test {

using namespace UnoSpline;

constexpr MorphMode allModes[] = {MorphMode::crossfade, MorphMode::pointByPoint,
                                  MorphMode::closestX, MorphMode::closestXAndY,
                                  MorphMode::peaksAndValleys};

// The mode is stored in the curve itself. The tests set it on the source and mostly leave the
// target at the default, so it's the source's mode that governs a morph.
Array curveThrough(const AM_Path& places, MorphMode mode = MorphMode::peaksAndValleys) {
    Array curve;
    for (const vec2 place : places) {
        curve.insertPoint({.position = place});
    }
    curve.morphMode = mode;
    return curve;
}

AM_Path placesOf(const Array& curve) {
    AM_Path places;
    for (const Point& point : curve.points()) {
        places.push_back(point.position);
    }
    return places;
}

template <typename Function>
AM_Path sampled(int count, Function function) {
    AM_Path samples;
    for (int i = 0; i < count; ++i) {
        const float x = static_cast<float>(i) / static_cast<float>(count - 1);
        samples.push_back({x, function(x)});
    }
    return samples;
}

// Stays within 0 to 1: it starts at 0.5, peaks at x = 0.25, has its valley at 0.75 and returns to
// 0.5.
float sineWave(float x) {
    return 0.5f + 0.5f * std::sin(2.0f * std::numbers::pi_v<float> * x);
}

TEST(CurveMorph, APeakTravelsOrFadesAsTheModeSays) {
    const Array target = curveThrough({{0, 0}, {0.75f, 1}, {1, 0}});
    for (const MorphMode mode : allModes) {
        const Array source = curveThrough({{0, 0}, {0.25f, 1}, {1, 0}}, mode);
        const Array half = morphCurves(source, target, 0.5f);
        if (mode == MorphMode::pointByPoint || mode == MorphMode::peaksAndValleys) {
            // Here the peak itself moves: halfway from 0.25 to 0.75 is 0.5, and its height stays 1
            // as both peaks have it.
            EXPECT_EQ(placesOf(half), (AM_Path{{0, 0}, {0.5f, 1}, {1, 0}}));
        } else if (mode == MorphMode::crossfade) {
            // A crossfade averages levels at the same x. At 0.25 the source has 1 and the target
            // 0.25 / 0.75 = 1/3, which gives 2/3.
            EXPECT_NEAR(half.getValueAtX(0.25f, true), 2.0f / 3.0f, 1e-5f);
        }
        // Whatever the mode, amount 0 must give the source's shape and amount 1 the target's.
        // Levels are compared instead of points, since a morph may use more points than either
        // curve.
        for (const float x : {0.1f, 0.5f, 0.9f}) {
            EXPECT_NEAR(morphCurves(source, target, 0).getValueAtX(x, true),
                        source.getValueAtX(x, true), 1e-4f);
            EXPECT_NEAR(morphCurves(source, target, 1).getValueAtX(x, true),
                        target.getValueAtX(x, true), 1e-4f);
        }
    }
}

TEST(CurveMorph, TheSmallestPeakIsLeftUnpaired) {
    const Array two = curveThrough({{0, 0}, {0.2f, 1}, {0.5f, 0}, {0.8f, 1}, {1, 0}});
    // The peak of 0.1 at x = 0.4 has no partner in the other curve. Pairing by order would join it
    // to the peak at 0.8 and pull that down to about half its height.
    const Array three =
        curveThrough({{0, 0}, {0.1f, 1}, {0.3f, 0}, {0.4f, 0.1f}, {0.5f, 0}, {0.9f, 1}, {1, 0}});
    const Array half = morphCurves(two, three, 0.5f);
    // The tall peaks meet midway, 0.2 with 0.1 at 0.15 and 0.8 with 0.9 at 0.85, both at full
    // height.
    EXPECT_NEAR(half.getValueAtX(0.15f, true), 1.0f, 1e-4f);
    EXPECT_NEAR(half.getValueAtX(0.85f, true), 1.0f, 1e-4f);
}

TEST(CurveMorph, AMorphTargetChoosesThePartnerAndEasingDelaysTheWay) {
    Array source = curveThrough({{0, 0}, {0.25f, 1}, {1, 0}}, MorphMode::closestX);
    Array target = curveThrough({{0, 0}, {0.3f, 1}, {0.75f, 1}, {1, 0}});
    source.Points[1].set(Point::hasMorphTarget, true);
    // By its own x of 0.25 the point would pair with index 1 at 0.3. The target place of 0.7 is
    // nearer to 0.75, so index 2 is expected.
    source.Points[1].morphTarget = {0.7f, 1};
    source.easeIn = 1.0f;
    // loopEnd serves as a plain number to watch the easing. A straight blend from 0 to 1 would be
    // at 0.5 halfway, but the eased one must still be below 0.2.
    target.loopEnd = 1.0f;
    MorphLogicSet logics;
    // prepare() finds the pairs, so it must run before matches are read or curveAt() is called.
    logics.prepare(source, target);
    EXPECT_EQ(logics.data.matches[1].target, 2);
    EXPECT_LT(logics.curveAt(0.5f).loopEnd, 0.2f);
    EXPECT_GT(logics.curveAt(0.5f).loopEnd, 0.0f);
}

TEST(CurveMorph, MorePairsThanPointsStillReachTheEnd) {
    const AM_Path even = sampled(200, sineWave);
    AM_Path crowded = sampled(200, [](float x) { return sineWave(x * x); });
    for (vec2& place : crowded) {
        // Raises x to its fourth power, which crowds the points towards 0: half of them end up
        // below 0.0625. Few then match the even ones by position, and the pairs can outnumber the
        // points a curve can hold.
        place.x *= place.x * place.x * place.x;
    }
    for (const MorphMode mode : allModes) {
        const Array half = morphCurves(curveThrough(even, mode), curveThrough(crowded), 0.5f);
        // Running out of room must not cut off the curve, so both ends are compared exactly.
        EXPECT_EQ(half.points().front().position.x, 0.0f) << static_cast<int>(mode);
        EXPECT_EQ(half.points().back().position.x, 1.0f) << static_cast<int>(mode);
    }
}

TEST(CurveMorph, HostileCurvesMorphToSortedFiniteOnes) {
    std::mt19937 random(1);
    // Only the nine values from 0 to 1 in steps of 1/8 occur, so equal positions and levels are
    // frequent. The fixed seed keeps a failure repeatable.
    const auto coarse = [&] { return static_cast<float>(random() % 9) / 8.0f; };
    const auto randomCurve = [&](MorphMode mode) {
        Array curve = curveThrough({}, mode);
        // The sizes include no point, a single point and 256 points, so that both empty and
        // crowded curves take part.
        for (int left = std::array{0, 1, 2, 5, 40, 256}[random() % 6]; left > 0; --left) {
            curve.insertPoint({.position = {coarse() * coarse(), coarse()},
                               .outHandle = {coarse(), coarse()},
                               .morphTarget = {coarse(), coarse()},
                               .flags = static_cast<uint16_t>(random() & Point::hasMorphTarget)});
        }
        return curve;
    };
    for (int round = 0; round < 100; ++round) {
        const MorphMode mode = allModes[round % std::size(allModes)];
        const Array result = morphCurves(randomCurve(mode), randomCurve(mode), coarse());
        // fromBytes() serves as the check here, as it refuses a record with a bad count or a value
        // that isn't finite.
        EXPECT_TRUE(Array::fromBytes(std::as_bytes(std::span(&result, 1)))) << round;
        EXPECT_TRUE(std::ranges::is_sorted(placesOf(result), {}, &vec2::x)) << round;
    }
}

TEST(CurveFitting, FewPointsFollowASineAndALineNeedsTwo) {
    SplineFitter fitter;
    fitter.samples = sampled(200, sineWave);
    // Seven points must do for 200 samples, so the handles have to carry the shape between them.
    fitter.approximateSamples(7, 1e-5f);
    EXPECT_EQ(fitter.curve.numPoints, 7);
    for (const vec2 sample : fitter.samples) {
        ASSERT_NEAR(fitter.curve.getValueAtX(sample.x, true), sample.y, 0.01f);
    }
    fitter.samples = sampled(30, [](float x) { return x; });
    // A straight line is already within the tolerance with its two ends, so no further point may
    // be added.
    fitter.approximateSamples(0, 1e-3f);
    EXPECT_EQ(fitter.curve.numPoints, 2);
}

TEST(CurveFitting, SubsetsKeepTheCornersAndLengthsAreEqual) {
    SplineFitter fitter;
    // Nine samples put one exactly on the corner at 0.25. The steps of 1/8 have no rounding error,
    // which allows the exact comparisons below.
    fitter.samples = sampled(9, [](float x) { return 1.0f - std::abs(x - 0.25f); });
    const AM_Path corners{{0, 0.75f}, {0.25f, 1}, {1, 0.25f}};
    EXPECT_EQ(fitter.getSampleSubset(0, 1, 3), corners);
    fitter.resampleByLength(3, 0.001f);
    EXPECT_EQ(placesOf(fitter.curve), corners);
    // In this mode points are spaced by distance along the path, not placed at corners. Both
    // flanks slope at 45 degrees, so half the length is reached at x = 0.5.
    fitter.lengthMode = true;
    fitter.resampleSplineByLength(3, 0.0f);
    ASSERT_EQ(fitter.curve.numPoints, 3);
    EXPECT_NEAR(fitter.curve.Points[1].position.x, 0.5f, 1e-5f);
}

TEST(CurveFitting, EqualLengthsStayOnThePathBehindAJump) {
    const auto square = [](float x) { return x < 0.5f ? 1.0f : 0.0f; };
    SplineFitter fitter;
    fitter.samples = sampled(1000, square);
    fitter.lengthMode = true;
    fitter.resampleByLength(32, 0.01f);
    EXPECT_EQ(fitter.curve.numPoints, 32);
    for (const vec2 place : placesOf(fitter.curve)) {
        // The samples beside the jump are at 499/999 and 500/999, and the path between them is a
        // steep flank. A point on it may have any level from 0 to 1, so that narrow strip is left
        // out.
        if (std::abs(place.x - 0.5f) > 0.001f) {
            EXPECT_EQ(place.y, square(place.x)) << place.x;
        }
    }
}

TEST(CurveFitting, HostileBudgetsEnd) {
    std::mt19937 random(2);
    SplineFitter fitter;
    // Two iterations bound the time, since noise can't be fitted with a tolerance of 0.
    fitter.iterations = 2;
    fitter.samples = sampled(600, [&](float) { return static_cast<float>(random() % 100) / 99; });
    // A request for 0 points still gives the two ends, and one for 1000 is held to the maximum
    // below.
    fitter.resampleByLength(0, 0.0f);
    EXPECT_EQ(fitter.curve.numPoints, 2);
    fitter.approximateSamples(1000, 0.0f);
    EXPECT_EQ(fitter.curve.numPoints, Array::maximumPoints);
}

TEST(CurveSmoothing, PeaksBecomeLevelAndFlanksLoseTheirCorner) {
    // The second point lies on a rising flank and the third is the peak, so both rules of
    // smoothing show in one curve.
    Array curve = curveThrough({{0, 0}, {0.1f, 0.6f}, {0.5f, 1}, {1, 0}});
    for (Point& point : curve.points()) {
        point.set(Point::selected, true);
    }
    smoothAllPoints(curve, 0.5f);
    EXPECT_EQ(curve.Points[2].outHandle, (vec2{0.5f, 0}));
    const Segment before = segmentFromPoints(curve.Points[0], curve.Points[1]);
    const Segment after = segmentFromPoints(curve.Points[1], curve.Points[2]);
    // The cross product of the directions into and out of the point is 0 when they are parallel,
    // which means that the corner is gone.
    EXPECT_NEAR((before.end - before.control2).cross(after.control1 - after.start), 0, 1e-6f);

    float distance = 0.0f;
    // On this straight segment the parameter equals x, so the nearest place to 0.3, 0.002 has the
    // parameter 0.3 and the distance is the height 0.002.
    EXPECT_NEAR(closestPointParameter(Segment::straight({0, 0}, {1, 0}), {0.3f, 2e-3f}, &distance),
                0.3f, 1e-4f);
    EXPECT_NEAR(distance, 2e-3f, 1e-6f);
}

}  // namespace CurveShaping_test
