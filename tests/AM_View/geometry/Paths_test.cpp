// Rectangles, crossings, thinning, outlines and arrays of segments.
#include "AM_View/geometry/AM_LineOutliner.h"
#include "AM_View/geometry/AM_PathThinning.h"
#include "AM_View/geometry/AM_PlaneGeometry.h"
#include "AM_View/geometry/AM_SplineArray.h"

#include <gmock/gmock.h>

namespace Paths_test {

using testing::Contains;
using testing::FloatNear;
using UnoSpline::Segment;

// The casts let a test pass whole numbers and doubles, which would otherwise be narrowed inside
// the braces.
MATCHER_P2(IsAt, x, y, "") {
    return (arg - vec2{float(x), float(y)}).length() < 1e-3f;
}

AM_Path outline(const AM_Path& line, AM_LineOutliner outliner = AM_LineOutliner(), float width = 2,
                bool isClosed = false) {
    AM_Path result;
    outliner.outlineLines(line, result, width, isClosed);
    return result;
}

// Gives how far the path extends from the origin in a direction. This is a distance only for a
// direction of length 1, and the path must hold a point, as an empty range has no maximum.
float reachAlong(const AM_Path& path, vec2 direction) {
    return std::ranges::max(path, {}, [&](vec2 point) { return point.dot(direction); })
        .dot(direction);
}

TEST(Rectangles, AlignAndOfferHandles) {
    AM_Rect rect{0, 0, 10, 10};
    // The rectangle comes to the left edge, centred in height: 200 + (40 - 10) / 2 = 215. The
    // second call places it anew, right of the edge at 150 and above the top at 200 - 10 = 190, so
    // only its size counts.
    alignRectTo(rect, {100, 200, 50, 40}, 15);
    EXPECT_EQ(rect, (AM_Rect{100, 215, 10, 10}));
    alignRectTo(rect, {100, 200, 50, 40}, 31);
    EXPECT_EQ(rect, (AM_Rect{150, 190, 10, 10}));

    EXPECT_EQ(hitTestResizeHandle({0, 0, 10, 10}, {5, 9}), AM_ResizeHandle::bottom);
    EXPECT_EQ(hitTestResizeHandle({0, 0, 10, 10}, {1, 1}), AM_ResizeHandle::topLeft);
    EXPECT_EQ(hitTestResizeHandle({0, 0, 10, 10}, {5, 5}), AM_ResizeHandle::none);
    // This place is 6.5 from both edges and still belongs to the corner.
    EXPECT_EQ(hitTestResizeHandle({0, 0, 100, 50}, {93.5f, 43.5f}), AM_ResizeHandle::bottomRight);
    // At the very top edge, but between the handles of the corner and of the middle at x = 50, so
    // it hits neither.
    EXPECT_EQ(hitTestResizeHandle({0, 0, 100, 50}, {25, 1}), AM_ResizeHandle::none);
}

TEST(PlaneGeometry, FindsCrossingsDistancesAndRoots) {
    EXPECT_THAT(intersectSegments({0, 0}, {2, 2}, {0, 2}, {2, 0}).point, IsAt(1, 1));
    // These segments share a line but don't touch, and still count as coinciding: the result
    // speaks of their lines.
    EXPECT_EQ(intersectSegments({0, 0}, {1, 0}, {2, 0}, {3, 0}).crossing, AM_Crossing::coinciding);
    EXPECT_EQ(intersectSegments({0, 0}, {1, 0}, {0, 1}, {3, 1}).crossing, AM_Crossing::parallel);
    // The first segment ends at x = 1 and the other stands at x = 2. Only the extended lines meet,
    // and their point is given all the same.
    const AM_Intersection beyond = vec2RayIntersect({0, 0}, {1, 0}, {2, -1}, {2, 1});
    EXPECT_EQ(beyond.crossing, AM_Crossing::linesOnly);
    EXPECT_THAT(beyond.point, IsAt(2, 0));
    // The second pair only gives a direction: its points at heights 7 and 8 are far from the
    // crossing at 5, 1, which is found nevertheless.
    EXPECT_THAT(intersectSegmentWithLine({4, 0}, {8, 4}, {5, 7}, {5, 8}).point, IsAt(5, 1));
    EXPECT_EQ(intersectSegmentWithLine({10, 0}, {12, 0}, {5, 0}, {5, 1}).crossing,
              AM_LineCrossing::beforeStart);

    // The offset leads from the nearest place on the segment to the point. Beyond the end that
    // place is the end 2, 0, which leaves 1, 1.
    EXPECT_THAT(pointToSegmentOffset({3, 1}, {0, 0}, {2, 0}), IsAt(1, 1));
    EXPECT_THAT(pointToSegmentOffset({1, 1}, {0, 0}, {2, 0}), IsAt(0, 1));
    const AM_Path path = {{0, 0}, {5, 0}, {5, 5}};
    // The point is at distance 1 from both segments, from 4, 0 and from 5, 1, so both are
    // reported.
    EXPECT_EQ(findNearestPathPoint({4, 1}, path).count, 2);
    // Past the end of the path, the end point itself comes first in the pair, before the point
    // that precedes it.
    EXPECT_EQ(findNearestPathPoint({9, 9}, path).segments[0], std::pair(path[2], path[1]));
    EXPECT_EQ(findNearestPathPoint({9, 9}, {}).count, 0);

    EXPECT_THAT(
        solveCubic(1, -6, 11, -6).roots,
        testing::UnorderedElementsAre(FloatNear(1, 1e-4), FloatNear(2, 1e-4), FloatNear(3, 1e-4)));
    // The slope 3x² + 1 is never 0, so there is one real root: 8 + 2 - 10 = 0 at x = 2.
    EXPECT_NEAR(solveCubic(1, 0, 1, -10).roots[0], 2, 1e-5);
    // Without a cubic term this is x² - 3x + 2 with the roots 2 and 1, and the unused third place
    // stays 0. Callers need the count to tell that 0 from a root.
    EXPECT_THAT(solveCubic(0, 1, -3, 2).roots, testing::ElementsAre(2, 1, 0));
    // A true cubic has at least one real root, so a count of 0 shows that such a small leading
    // coefficient is dropped. The quadratic that remains has none.
    EXPECT_EQ(solveCubic(0.0005f, 0.0005f, 0.0005f, 1).count, 0);
}

TEST(PathThinning, KeepsPeaksAndTheEndsOfEverySubPath) {
    AM_Path line = {{0, 0}, {1, 0.1f}, {2, 0}, {3, 5}, {4, 0}};
    // The point at 1, 0.1 is only 0.1 away from the line between its neighbours and goes, while
    // the peak of 5 stays.
    reducePoints(line, 0.5f);
    EXPECT_EQ(line, (AM_Path{{0, 0}, {2, 0}, {3, 5}, {4, 0}}));

    // Both runs lie on a line through the separator.
    const AM_Path diagonals = {{9, 9}, {5, 5}, pathSeparator, {1, 1}, {3, 3}};
    line = diagonals;
    reducePoints(line, 0.5f);
    EXPECT_EQ(line, diagonals);

    // The first polygon loses a point close to its start and one on a straight edge. The run of
    // two points encloses nothing and goes with its separator, as does the separator at the front.
    AM_Path polygons = {pathSeparator, {0, 0}, {0.01f, 0},    {4, 0}, {8, 0}, {8, 8}, pathSeparator,
                        {1, 1},        {2, 2}, pathSeparator, {3, 1}, {5, 1}, {5, 3}};
    simplifyPolygons(polygons, 0.125f);
    EXPECT_EQ(polygons, (AM_Path{{0, 0}, {8, 0}, {8, 8}, pathSeparator, {3, 1}, {5, 1}, {5, 3}}));

    // The path goes out to 1, 0 and straight back, a spike without width that has to vanish
    // together with the repeated start.
    AM_Path spiked = {{0, 0}, {1, 0}, {0, 0}, {5, 5}};
    optimizePath(spiked, 0.5f, 0.2f);
    EXPECT_EQ(spiked, (AM_Path{{0, 0}, {5, 5}}));
}

TEST(LineOutliner, EndsLinesWithTheirCaps) {
    using Cap = AM_LineOutliner::Cap;
    // The start is doubled, and a piece without length has no direction. It must be skipped for
    // the cap to stand at right angles to the line.
    const AM_Path line = {{0, 0}, {0, 0}, {10, 0}};
    EXPECT_EQ(outline(line), (AM_Path{{0, -1}, {0, 1}, {10, 1}, {10, -1}}));
    for (const Cap cap : {Cap::square, Cap::round}) {
        // These caps add half the width: 10 + 1 at the end and 1 before the start.
        EXPECT_NEAR(reachAlong(outline(line, AM_LineOutliner(cap)), {1, 0}), 11, 1e-4);
        EXPECT_NEAR(reachAlong(outline(line, AM_LineOutliner(cap)), {-1, 0}), 1, 1e-4);
    }
    // A run whose points all coincide, or that has one point, has no direction and so no outline.
    EXPECT_TRUE(outline({{3, 3}, {3, 3}, {3, 3}, pathSeparator, {1, 1}}).empty());

    AM_Path blunt;
    // The 2 reaches to either side here, from -2 to 12 along the line, while a width of 2 for
    // outlineLines() reaches 1.
    outlinePath(AM_Path{{0, 0}, {5, 0}, {10, 0}}, 2, blunt);
    ASSERT_EQ(blunt.size(), 12u);
    EXPECT_THAT((AM_Path{blunt[0], blunt[3], blunt[6], blunt[9]}),
                testing::ElementsAre(IsAt(-2, 0), IsAt(5, 2), IsAt(12, 0), IsAt(5, -2)));
}

TEST(LineOutliner, JoinsCornersAndCutsLongMiters) {
    using Join = AM_LineOutliner::Join;
    const AM_Path corner = {{0, 0}, {10, 0}, {10, 10}};
    // Both offset lines at distance 1 are extended until they meet: inside at 9, 1 and outside at
    // 11, -1.
    EXPECT_THAT(outline(corner), testing::AllOf(Contains(IsAt(9, 1)), Contains(IsAt(11, -1))));
    const vec2 outwards = vec2{1, -1}.normalized();
    for (const auto& [join, reach] : {std::pair{Join::bevel, 7.07f}, {Join::round, 10.0f}}) {
        // The corner lies at the origin, so the reach is measured from it. Half the width is 10: a
        // round join reaches just that, while a bevel cuts from 0, -10 to 10, 0 and reaches 10 /
        // √2 = 7.07.
        const AM_Path wide = outline({{-90, 0}, {0, 0}, {0, 90}}, AM_LineOutliner({}, join), 20);
        EXPECT_NEAR(reachAlong(wide, outwards), reach, 0.05);
    }

    // A full miter at this sharp tip would reach beyond 22, so it's cut at 1.5 past the corner.
    // The line below turns back on itself, where a miter would have no end, and is cut at the same
    // place.
    EXPECT_NEAR(reachAlong(outline({{0, -0.8f}, {10, 0}, {0, 0.8f}}), {1, 0}), 11.5, 1e-3);
    EXPECT_NEAR(reachAlong(outline({{0, 0}, {10, 0}, {0, 0}}), {1, 0}), 11.5, 1e-3);
    // Even a slight bend between long lines has its points.
    EXPECT_NEAR(reachAlong(outline({{0, 0}, {500, 2}, {1000, 0}}), {0, 1}), 3, 1e-3);
}

TEST(SplineArray, IsMendedAndFlattened) {
    const Segment first = Segment::straight({0, 0}, {1, 0});
    const Segment second = Segment::straight({2, 0}, {3, 3});
    AM_SplineArray segments = {first, second, splineSeparator, first};
    // Gaps inside a run are filled with straight segments, here from 1, 0 to 2, 0. With true each
    // run is also closed back to its own start and not across the separator.
    repairSplineArray(segments, true);
    EXPECT_EQ(segments, (AM_SplineArray{first, Segment::straight({1, 0}, {2, 0}), second,
                                        Segment::straight({3, 3}, {0, 0}), splineSeparator, first,
                                        Segment::straight({1, 0}, {0, 0})}));

    AM_SplineArray arc;
    // Three quarters of a circle become three segments of 90 degrees, the first of which ends at
    // 0, 100.
    appendArc(arc, {0, 0}, {100, 0}, 270);
    ASSERT_EQ(arc.size(), 3u);
    EXPECT_THAT(arc[0].end, IsAt(0, 100));
    AM_Path points;
    flattenSplineArray(points, arc);
    // Each segment gives 41 points and the joints aren't doubled, which leaves one extra point for
    // the open end: 124 in all.
    EXPECT_EQ(points.size(), 3u * 41 + 1);
    for (const vec2 point : points) {
        // A cubic can't follow a circle exactly. For a quarter the error is about 0.027 percent,
        // hence 0.03 at radius 100.
        EXPECT_NEAR(point.length(), 100, 0.03);
    }
}

TEST(SplineArray, IsCutToAPolygon) {
    const AM_Path square = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};
    const Segment inside = Segment::straight({0.2f, 0.2f}, {0.8f, 0.3f});
    const Segment arch{{0.1f, 0.5f}, {0.2f, 2}, {0.8f, 2}, {0.9f, 0.5f}};
    // The four cases are a segment wholly outside, one wholly inside, one that leaves, and an arch
    // that leaves and returns. They leave 0, 1, 1 and 2 pieces.
    AM_SplineArray segments = {Segment::straight({0, 2}, {1, 3}), inside,
                               Segment::straight({0.5f, 0.5f}, {0.5f, 1.5f}), arch};
    splitSplineArrayAtCrossings(segments, square);

    ASSERT_EQ(segments.size(), 4u);
    EXPECT_EQ(segments[0], inside);
    EXPECT_THAT(segments[1].end, IsAt(0.5, 1));
    // The arch is cut twice at the top edge, and the part above it is gone. Its second piece must
    // still end exactly where the arch did.
    EXPECT_NEAR(segments[2].end.y, 1, 1e-3);
    EXPECT_NEAR(segments[3].start.y, 1, 1e-3);
    EXPECT_EQ(segments[3].end, arch.end);
}

}  // namespace Paths_test
